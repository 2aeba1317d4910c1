#pragma once

#include <QLabel>
#include <functional>

#include "live/Live.h"
#include "live/keys/KeyAction.h"
#include "platform/Dialog.h"

/// The frame of the dialogs that give a live key another action.
class KeyDialog : public Dialog {
protected:
    /// key: what it does now; after a stored action, what it does then.
    KeyDialog(const QString& title, QSize size, KeyAction& key, Live& live);

    /// Runs with each click; a failure is in the log with the place.
    PushButton* AddButton(const QString& caption, QRect place, const char* logPlace, std::function<void()> work);
    void AddCancel(QRect place);

    QLabel* AddLabel(const QString& text, QRect place);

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
