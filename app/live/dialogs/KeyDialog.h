#pragma once

#include "live/Live.h"
#include "live/keys/KeyAction.h"
#include "platform/Dialog.h"
#include "platform/Forms.h"

/// The frame of the dialogs that give a live key another action.
class KeyDialog : public Dialog {
protected:
    /// key: what it does now; after a stored action, what it does then.
    KeyDialog(const QString& title, QSize size, KeyAction& key, Live& live);

    /// Gives the key its new action and closes.
    void Store(KeyAction action);

    KeyAction& key_;
};

/// Shows a key dialog. True when it has stored an action.
template <class SomeKeyDialog>
bool ShowKeyDialog(KeyAction& key, Live& live) {
    SomeKeyDialog dialog(key, live);
    return WindowOrder::Run(dialog) == QDialog::Accepted;
}
