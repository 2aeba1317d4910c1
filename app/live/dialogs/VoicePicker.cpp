#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "platform/Look.h"
#include "shared/music/Instruments.h"

namespace {

/// A key gets a multi-voice.
class VoicePicker final : public KeyDialog {
public:
    VoicePicker(KeyAction& key, Live& live)
        : KeyDialog("Select a Voice", {300, 374}, key, live), VoiceList(new CListBox(this)) {
        Place(*VoiceList, {20, 15, 264, 307});
        AddCancel({204, 334, 80, 20});
        AddButton("OK", {20, 334, 80, 20}, "VoicePicker.btnOK.Action", [this] {
            const int row = VoiceList->ListIndex();
            if (row >= 0) Store({.type1 = 2, .voice = VoiceList->RowData(row).toInt()});
        });
        Guarded("VoicePicker.Open", [&] {
            int selected = 0;
            for (const NamedVoice& voice : GlobalStuff::MultiVoicesByName(500)) {
                if (!voice.IsInUse()) continue;
                if (key.type1 == 2 && voice.number == key.voice) selected = VoiceList->count();
                VoiceList->AddRowNoAction(voice.name, voice.number);
            }
            VoiceList->SetListIndexNoAction(selected);
        });
    }

private:
    CListBox* VoiceList;
};

}  // namespace

bool ShowVoicePicker(KeyAction& key, Live& live) { return ShowKeyDialog<VoicePicker>(key, live); }
