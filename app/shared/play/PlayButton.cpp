#include "platform/Controls.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/play/Transport.h"
#include "shared/program/Karaoke.h"
#include "shared/program/MainWindows.h"

using namespace GlobalStuff;

namespace {

/// The value of a controller event of the song; -1 when the channel has none.
int32_t ControllerValue(int32_t eventId, const char* name) {
    const auto values = ValuesOf(CurrentSeqId, eventId, QByteArray("PlayButtonAction ") + name);
    return values ? values->value2 : -1;
}

/// From here on the knobs show what is turned during the recording.
void BeginRecording() {
    SequencerRecording = true;
    for (CSeqChannel& channel : SeqChannel) {
        channel.ModRecordingValue = ControllerValue(channel.ModEventId, "mod");
        channel.VolRecordingValue = ControllerValue(channel.VolEventId, "vol");
        channel.PanRecordingValue = ControllerValue(channel.PanEventId, "pan");
        channel.ReverbRecordingValue = ControllerValue(channel.ReverbEventId, "reverb");
        channel.ChorusRecordingValue = ControllerValue(channel.ChorusEventId, "chorus");
    }
}

}  // namespace

void GlobalStuff::PlayButtonAction(const PushButton& button, int32_t fromBar, int32_t thruBar, bool loop,
                                   bool halfSpeed, int32_t record, bool metronome) {
    Guarded("Global.PlayButtonAction", [&] {
        bKaraokeBarscrolling = false;
        if (button.Caption() == "Stop") return StopPlayingAndWait();
        if (button.Caption() != "Play" || Engine(IsPlaying)() != 0) return;

        EnsureSequenceStyles(CurrentSeqId);
        if (!bEditStyleTrack) SendChannelsAt(fromBar);  // a style's track has the style's
        if (record > 0) BeginRecording();
        MainWindow::ForEach("MainWindow.SongStarts", [fromBar](MainWindow& window) { window.SongStarts(fromBar); });
        Engine(SmfPlay)(CurrentSeqId, fromBar, thruBar, loop, record, metronome, halfSpeed);
        SequencerPlay.Enabled = true;
    });
}
