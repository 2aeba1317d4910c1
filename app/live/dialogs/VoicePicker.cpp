#include "live/dialogs/KeyDialog.h"
#include "live/dialogs/KeyDialogs.h"
#include "platform/Forms.h"
#include "platform/Guarded.h"
#include "shared/music/Instruments.h"

namespace {

/// A key gets a multi-voice.
class VoicePicker final : public KeyDialog {
public:
    VoicePicker(KeyAction& key, Live& live) : KeyDialog("Select a Voice", {300, 374}, key, live) {
        Place(VoiceList, {20, 15, 264, 307});
        Place(btnCancel, {204, 334, 80, 20});
        On(btnCancel, "VoicePicker.btnCancel.Action", [this] { reject(); });
        Place(btnOK, {20, 334, 80, 20});
        On(btnOK, "VoicePicker.btnOK.Action", [this] {
            const int row = VoiceList.ListIndex();
            if (row >= 0) Store({.type1 = KeyActionType::Voice, .voice = VoiceList.RowData(row).toInt()});
        });
        Guarded("VoicePicker.Open", [&] {
            int selected = 0;
            for (const NamedVoice& voice : GlobalStuff::MultiVoicesByName(GlobalStuff::multiVoiceCount)) {
                if (!voice.IsInUse()) continue;
                if (key.type1 == KeyActionType::Voice && voice.number == key.voice) selected = VoiceList.count();
                VoiceList.AddRowNoAction(voice.name, voice.number);
            }
            VoiceList.SetListIndexNoAction(selected);
        });
    }

private:
    CListBox VoiceList{this};
    PushButton btnOK{"OK", this};
    PushButton btnCancel{"Cancel", this};
};

}  // namespace

bool ShowVoicePicker(KeyAction& key, Live& live) { return ShowKeyDialog<VoicePicker>(key, live); }
