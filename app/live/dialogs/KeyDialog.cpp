#include "live/dialogs/KeyDialog.h"

KeyDialog::KeyDialog(const QString& title, QSize size, KeyAction& key, Live& live)
    : Dialog(title, size, &live), key_(key) {}

void KeyDialog::Store(KeyAction action) {
    action.SelectedKey = key_.SelectedKey;
    StoreKeyAction(action);
    key_ = action;
    accept();
}
