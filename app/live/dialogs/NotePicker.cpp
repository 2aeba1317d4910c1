#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/music/Instruments.h"

namespace {

/// A key gets a note, with a single click.
class NotePicker final : public KeyDialog {
public:
    NotePicker(KeyAction& key, Live& live) : KeyDialog("Select a Note", {300, 374}, key, live) {
        auto* NoteList = new CListBox(this);
        Place(*NoteList, {20, 15, 264, 307});
        AddCancel({204, 334, 80, 20});
        Guarded("NotePicker.Open", [&] {
            for (int32_t note = 0; note < 128; ++note) NoteList->AddRowNoAction(GlobalStuff::NoteName(note));
            if (key.type1 == 4) NoteList->SetListIndexNoAction(key.note);
        });
        connect(NoteList, &CListBox::itemClicked, this, [this, NoteList](const QListWidgetItem* clicked) {
            Guarded("NotePicker.NoteList.CellClick", [&] { Store({.type1 = 4, .note = NoteList->row(clicked)}); });
        });
    }
};

}  // namespace

bool ShowNotePicker(KeyAction& key, Live& live) { return ShowKeyDialog<NotePicker>(key, live); }
