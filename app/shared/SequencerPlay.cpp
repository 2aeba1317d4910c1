#include <bitset>

#include "platform/Guarded.h"
#include "shared/Channels.h"
#include "shared/Engine.h"
#include "shared/MainWindows.h"
#include "shared/Settings.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"

using namespace GlobalStuff;

namespace {

void KeepRecording() {
    if (!std::exchange(SequencerRecording, false)) return;
    SequencerRecordedEvents = Engine(StopPlaying)();  // also right when the recording ended by itself
    if (SequencerRecordedEvents == 1) Engine(SmfKeepRecording)(CurrentSeqId);
}

constexpr int32_t program = -1;  // beside the controllers

/// Notes that an event of the song is in force on its channel now.
void Reach(int32_t eventId, int32_t channel, int32_t controller, SongChanges& changes) {
    CSeqChannel& state = SeqChannel.at(channel);
    const struct {
        int32_t controller;
        int32_t& eventId;
        bool& changed;
    } cells[] = {
        {program, state.PatchEventId, changes.instruments.at(channel)},
        {0, state.MsbEventId, changes.instruments.at(channel)},
        {32, state.LsbEventId, changes.instruments.at(channel)},
        {1, state.ModEventId, changes.controllers.at(channel)[0]},
        {7, state.VolEventId, changes.controllers.at(channel)[1]},
        {10, state.PanEventId, changes.controllers.at(channel)[2]},
        {91, state.ReverbEventId, changes.controllers.at(channel)[3]},
        {93, state.ChorusEventId, changes.controllers.at(channel)[4]},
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
    void RewindEvents();
    void NextEvent();

    SongPosition position_;
    std::bitset<88> keysDown_;  // of the piano

    // The next event of the song that has not been reached
    int32_t eventId_ = 0;
    int32_t eventTicks_ = 0;
    int32_t status_ = 0;
    int32_t value1_ = 0;
    int32_t value2_ = 0;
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
    RewindEvents();
}

void CSequencerPlay::RewindEvents() {
    eventId_ = 0;
    NextEvent();
}

void CSequencerPlay::NextEvent() {
    Engine(SmfGetNextEvent)(CurrentSeqId, &eventId_, &eventTicks_, &status_, &value1_, &value2_, nullptr);
}

void CSequencerPlay::FollowEvents(bool repeats) {
    constexpr int32_t firstEvent = 100;
    constexpr int32_t lowestPianoNote = 21;
    if (!repeats && (eventId_ < firstEvent || eventTicks_ > position_.ticks)) return;
    SongChanges changes;
    for (int32_t key = 0; repeats && key < 88; ++key)  // what sounded at the end is over
        if (keysDown_.test(key)) changes.pianoKeys[key] = false;
    int32_t patience = 10'000;  // a start in the middle of a large song is caught up with in several ticks
    for (; eventId_ >= firstEvent && eventTicks_ <= position_.ticks && patience > 0; NextEvent(), --patience) {
        const int32_t channel = status_ & 15;
        const int32_t key = value1_ - lowestPianoNote;
        if (status_ >= 128 && status_ < 160 && channel == PianoChannel && key >= 0 && key < 88)
            keysDown_[key] = changes.pianoKeys[key] = status_ >= 144 && value2_ > 0;
        else if (status_ >= 176 && status_ < 192)
            Reach(eventId_, channel, value1_, changes);
        else if (status_ >= 192 && status_ < 208)
            Reach(eventId_, channel, program, changes);
    }
    MainWindow::ForEach("CSequencerPlay.FollowEvents", [&](MainWindow& window) { window.FollowChannels(changes); });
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
    const bool repeats = position_.ticks < last.ticks;
    if (repeats) RewindEvents();
    if (OpenWindowSequencer) FollowEvents(repeats);
    MainWindow::ForEach("CSequencerPlay.Follow", [this](MainWindow& window) { window.FollowSong(position_); });
}

void CSequencerPlay::End() {
    Guarded("CSequencerPlay.MidifileEnd", KeepRecording);
    playbar = 0;
    MainWindow::ForEach("CSequencerPlay.MidifileEnd", [](MainWindow& window) { window.SongEnded(); });
    bSequencerPlaying = false;
    SequencerPlay.Enabled = false;
}
