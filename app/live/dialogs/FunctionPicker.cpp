#include <QLabel>

#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "pickers/Functions.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"

namespace {

/// A key gets a function of the band.
class FunctionPicker final : public KeyDialog {
public:
    FunctionPicker(KeyAction& key, Live& live) : KeyDialog("Select a Function", {381, 527}, key, live) {
        Place(FunctionList, {20, 15, 341, 307});
        Place(btnCancel, {242, 487, 80, 20});
        On(btnCancel, "FunctionPicker.btnCancel.Action", [this] { reject(); });
        Place(btnOK, {58, 487, 80, 20});
        On(btnOK, "FunctionPicker.btnOK.Action",
           [this] { Store({.type1 = KeyActionType::Function, .func = Selected()}); });
        FunctionDescription.setTextFormat(Qt::PlainText);
        FunctionDescription.setWordWrap(true);
        FunctionDescription.setAlignment(Qt::AlignTop);
        Place(FunctionDescription, {20, 334, 341, 149});

        On(FunctionList, "FunctionPicker.FunctionList.Change", [this] { ShowDescription(); });
        Guarded("FunctionPicker.Open", [&] {
            GlobalStuff::PopulateFunctionList(FunctionList, false);
            int row = key.type1 == KeyActionType::Function ? FunctionList.count() - 1 : 0;
            while (row > 0 && FunctionList.RowData(row).toInt() != key.func) --row;
            FunctionList.SetListIndexNoAction(row);
            ShowDescription();
        });
    }

private:
    /// -1 for a heading.
    int32_t Selected() const {
        const int row = FunctionList.ListIndex();
        return row < 0 ? -1 : FunctionList.RowData(row).toInt();
    }

    void ShowDescription() {
        char help[1024] = "";
        const int32_t function = Selected();
        if (function >= 0) Engine(GetFunctionDescription)(function, nullptr, 0, nullptr, 0, help, sizeof help);
        FunctionDescription.setText(help);
        btnOK.setEnabled(function >= 0);
    }

    CListBox FunctionList{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
    QLabel FunctionDescription{this};
};

}  // namespace

bool ShowFunctionPicker(KeyAction& key, Live& live) { return ShowKeyDialog<FunctionPicker>(key, live); }
