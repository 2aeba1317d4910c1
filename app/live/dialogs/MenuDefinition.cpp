#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/NumberField.h"

namespace {

/// A key opens a menu of further keys, which the live window shows next.
class MenuDefinition final : public KeyDialog {
public:
    MenuDefinition(KeyAction& key, Live& live)
        : KeyDialog("Sub Menu", {456, 208}, key, live),
          Label(new NumberField(this)),
          chkAutoReturn(new CCheckBox("Auto Return", this)) {
        AddLabel("Label:", {7, 14, 77, 20});
        AddLabel("Description:", {7, 47, 77, 20});
        Place(*Label, {96, 13, 141, 22});
        Place(*chkAutoReturn, {96, 124, 100, 20});
        SetHelpTag(chkAutoReturn, "Return to the main menu automatically after a selection is made in the sub menu.");
        AddButton("OK", {131, 168, 80, 20}, "MenuDefinition.btnOK.Action", [this] {
            Store({.type1 = 7,
                   .autoReturn = chkAutoReturn->isChecked(),
                   .KeyLabel = Label->text(),
                   .KeyDescription = Description1->Text()});
        });
        AddCancel({261, 168, 80, 20});
        Description1 = new CTextField(this);
        Place(*Description1, {96, 47, 340, 54});
        Label->setFocus();

        const bool isMenu = key.type1 == 7;
        chkAutoReturn->setChecked(!isMenu || key.autoReturn == 1);
        if (!isMenu) return;
        Label->setText(key.KeyLabel);
        Description1->SetText(key.KeyDescription);
    }

private:
    NumberField* Label;
    CCheckBox* chkAutoReturn;
    CTextField* Description1;
};

}  // namespace

bool ShowMenuDefinition(KeyAction& key, Live& live) { return ShowKeyDialog<MenuDefinition>(key, live); }
