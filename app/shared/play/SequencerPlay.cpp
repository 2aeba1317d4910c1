#include <bitset>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

void KeepRecording() {
    if (!std::exchange(SequencerRecording, false)) return;
    const bool hasEvents = Engine(StopPlaying)() == 1;  // also right when the recording ended by itself
    if (hasEvents) Engine(SmfKeepRecording)(CurrentSeqId);
}

constexpr int32_t program = -1;  // beside the controllers
constexpr int32_t pianoKeyCount = 88, lowestPianoNote = 21;

/// Notes that an event of the song is in force on its channel now.
void Reach(int32_t eventId, int32_t channel, int32_t controller, SongChanges& changes) {
    CSeqChannel& state = SeqChannel.at(channel);
    const struct {
        int32_t controller;
        int32_t& eventId;
        bool& changed;
    } cells[] = {
        {program, state.PatchEventId, changes.instruments.at(channel)},
        {ControllerNumber::BankMsb, state.MsbEventId, changes.instruments.at(channel)},
        {ControllerNumber::BankLsb, state.LsbEventId, changes.instruments.at(channel)},
        {ControllerNumber::Modulation, state.ModEventId, changes.controllers.at(channel)[0]},
        {ControllerNumber::Volume, state.VolEventId, changes.controllers.at(channel)[1]},
        {ControllerNumber::Pan, state.PanEventId, changes.controllers.at(channel)[2]},
        {ControllerNumber::Reverb, state.ReverbEventId, changes.controllers.at(channel)[3]},
        {ControllerNumber::Chorus, state.ChorusEventId, changes.controllers.at(channel)[4]},
    };
    for (const auto& cell : cells) {
        if (cell.controller != controller) continue;
        cell.eventId = eventId;
        cell.changed = true;
    }
}

/// Follows a song that plays, and brings all open windows along.
class CSequencerPlay {
public:
    void Tick();

private:
    void Begin();
    void Follow();
    void End();

    void FollowEvents(bool repeats);
    bool IsDue() const { return IsEvent(next_.id) && next_.ticks <= position_.ticks; }

    SongPosition position_;
    std::bitset<pianoKeyCount> keysDown_;
    SongEvent next_;  // the first that has not been reached
};

CSequencerPlay follower;

}  // namespace

GlobalStuff::Ticker GlobalStuff::SequencerPlay{"CSequencerPlay", [] { follower.Tick(); }};

void CSequencerPlay::Tick() {
    if (!bSequencerPlaying) return Begin();
    if (bPaused || Engine(IsPlaying)() == 1) return Follow();
    End();
}

void CSequencerPlay::Begin() {
    bSequencerPlaying = true;
    position_ = {};
    keysDown_ = {};
    next_ = EventAfter(CurrentSeqId, 0);
}

void CSequencerPlay::FollowEvents(bool repeats) {
    if (!repeats && !IsDue()) return;
    SongChanges changes;
    for (int32_t key = 0; repeats && key < pianoKeyCount; ++key)  // what sounded at the end is over
        if (keysDown_.test(key)) changes.pianoKeys[key] = false;
    int32_t patience = 10'000;  // a start in the middle of a large song is caught up with in several ticks
    for (; IsDue() && patience > 0; next_ = EventAfter(CurrentSeqId, next_.id), --patience) {
        const int32_t key = next_.value1 - lowestPianoNote;
        if (IsNote(next_.status) && next_.Channel() == PianoChannel && key >= 0 && key < pianoKeyCount)
            keysDown_[key] = changes.pianoKeys[key] = next_.StartsNote();
        else if (next_.Kind() == MidiStatus::Controller)
            Reach(next_.id, next_.Channel(), next_.value1, changes);
        else if (next_.Kind() == MidiStatus::Program)
            Reach(next_.id, next_.Channel(), program, changes);
    }
    MainWindow::ForEach("CSequencerPlay.FollowEvents", [&](MainWindow& window) { window.FollowChannels(changes); });
}

void CSequencerPlay::Follow() {
    const SongPosition last = position_;
    position_.ticks = static_cast<int32_t>(Engine(GetSeqPlayTime)() / 1000);
    position_.time = TextOf(Engine(SmfGetTimeA), CurrentSeqId, position_.ticks);
    position_.time.chop(5);  // the ticks
    position_.bar = playbar = Engine(SmfTicksToBars)(CurrentSeqId, position_.ticks);
    position_.beat = position_.time.section(':', 1).toInt();
    position_.newBar = position_.bar != last.bar;
    position_.newBeat = position_.time != last.time;
    const bool repeats = position_.ticks < last.ticks;
    if (repeats) next_ = EventAfter(CurrentSeqId, 0);
    if (MainWindow::Find(WindowId::Sequencer)) FollowEvents(repeats);
    MainWindow::ForEach("CSequencerPlay.Follow", [this](MainWindow& window) { window.FollowSong(position_); });
}

void CSequencerPlay::End() {
    Guarded("CSequencerPlay.MidifileEnd", KeepRecording);
    playbar = 0;
    MainWindow::ForEach("CSequencerPlay.MidifileEnd", [](MainWindow& window) { window.SongEnded(); });
    bSequencerPlaying = false;
    SequencerPlay.Enabled = false;
}
