#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "shared/music/Instruments.h"

namespace {

/// A key gets a note, with a single click.
class NotePicker final : public KeyDialog {
public:
    NotePicker(KeyAction& key, Live& live) : KeyDialog("Select a Note", {300, 374}, key, live) {
        Place(NoteList, {20, 15, 264, 307});
        Place(btnCancel, {204, 334, 80, 20});
        On(btnCancel, "NotePicker.btnCancel.Action", [this] { reject(); });
        Guarded("NotePicker.Open", [&] {
            for (int32_t note = 0; note < 128; ++note) NoteList.AddRowNoAction(GlobalStuff::NoteName(note));
            if (key.type1 == KeyActionType::Note) NoteList.SetListIndexNoAction(key.note);
        });
        On(NoteList, &QListWidget::itemClicked, "NotePicker.NoteList.CellClick",
           [this](const QListWidgetItem* clicked) {
               Store({.type1 = KeyActionType::Note, .note = NoteList.row(clicked)});
           });
    }

private:
    CListBox NoteList{this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

bool ShowNotePicker(KeyAction& key, Live& live) { return ShowKeyDialog<NotePicker>(key, live); }
