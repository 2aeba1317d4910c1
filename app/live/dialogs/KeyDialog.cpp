#include "live/dialogs/KeyDialog.h"

#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"

KeyDialog::KeyDialog(const QString& title, QSize size, KeyAction& key, Live& live)
    : Dialog(title, size, &live), key_(key) {}

PushButton* KeyDialog::AddButton(const QString& caption, QRect place, const char* logPlace,
                                 std::function<void()> work) {
    auto* button = new PushButton(caption, this);
    Place(*button, place);
    connect(button, &PushButton::clicked, this, [=] { Guarded(logPlace, work); });
    return button;
}

void KeyDialog::AddCancel(QRect place) {
    AddButton("Cancel", place, "KeyDialog.btnCancel.Action", [this] { reject(); });
}

QLabel* KeyDialog::AddLabel(const QString& text, QRect place) {
    auto* label = new QLabel(text, this);
    Place(*label, place);
    return label;
}

void KeyDialog::Store(KeyAction action) {
    action.SelectedKey = key_.SelectedKey;
    StoreKeyAction(action);
    key_ = action;
    accept();
}
