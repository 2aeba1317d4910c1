#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/NumberField.h"

namespace {

/// A key opens a menu of further keys, which the live window shows next.
class MenuDefinition final : public KeyDialog {
public:
    MenuDefinition(KeyAction& key, Live& live) : KeyDialog("Sub Menu", {456, 208}, key, live) {
        AddLabel(this, "Label:", {7, 14, 77, 20});
        AddLabel(this, "Description:", {7, 47, 77, 20});
        Place(Label, {96, 13, 141, 22});
        Place(Description1, {96, 47, 340, 54});
        Place(chkAutoReturn, {96, 124, 100, 20},
              "Return to the main menu automatically after a selection is made in the sub menu.");
        Place(btnOK, {131, 168, 80, 20});
        On(btnOK, "MenuDefinition.btnOK.Action", [this] {
            Store({.type1 = KeyActionType::SubMenu,
                   .autoReturn = chkAutoReturn.isChecked(),
                   .KeyLabel = Label.text(),
                   .KeyDescription = Description1.Text()});
        });
        Place(btnCancel, {261, 168, 80, 20});
        On(btnCancel, "MenuDefinition.btnCancel.Action", [this] { reject(); });
        Label.setFocus();

        const bool isMenu = key.type1 == KeyActionType::SubMenu;
        chkAutoReturn.setChecked(!isMenu || key.autoReturn == 1);
        if (!isMenu) return;
        Label.setText(key.KeyLabel);
        Description1.SetText(key.KeyDescription);
    }

private:
    NumberField Label{this};
    CTextField Description1{this};
    CCheckBox chkAutoReturn{"Auto Return", this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

bool ShowMenuDefinition(KeyAction& key, Live& live) { return ShowKeyDialog<MenuDefinition>(key, live); }
