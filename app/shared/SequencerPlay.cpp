#include "shared/SequencerPlay.h"

#include "platform/Guarded.h"
#include "shared/Engine.h"
#include "shared/Program.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"

using namespace GlobalStuff;

namespace {

void KeepRecording() {
    if (!std::exchange(SequencerRecording, false)) return;
    SequencerRecordedEvents = Engine(StopPlaying)();  // also right when the recording ended by itself
    if (SequencerRecordedEvents == 1) Engine(SmfKeepRecording)(CurrentSeqId);
}

}  // namespace

void CSequencerPlay::Tick() {
    if (!bSequencerPlaying) return Begin();
    if (bPaused || Engine(IsPlaying)() == 1) return Follow();
    End();
}

void CSequencerPlay::Begin() {
    if (bClosing) return;
    bSequencerPlaying = true;
    position_ = {};
}

void CSequencerPlay::Follow() {
    const SongPosition last = position_;
    position_.ticks = static_cast<int32_t>(Engine(GetSeqPlayTime)() / 1000);
    position_.time = EngineText(
        [this](char* text, int32_t size) { return Engine(SmfGetTimeA)(CurrentSeqId, position_.ticks, text, size); });
    position_.time.chop(5);  // the ticks
    position_.bar = playbar = Engine(SmfTicksToBars)(CurrentSeqId, position_.ticks);
    position_.beat = position_.time.section(':', 1).toInt();
    position_.newBar = position_.bar != last.bar;
    position_.newBeat = position_.time != last.time;
    MainWindow::ForEach("CSequencerPlay.Follow", [this](MainWindow& window) { window.FollowSong(position_); });
}

void CSequencerPlay::End() {
    Guarded("CSequencerPlay.MidifileEnd", KeepRecording);
    playbar = 0;
    MainWindow::ForEach("CSequencerPlay.MidifileEnd", [](MainWindow& window) { window.SongEnded(); });
    bSequencerPlaying = false;
    SequencerPlay.Enabled = false;
}
