#include "play/Take.h"

#include <algorithm>
#include <array>
#include <mutex>
#include <utility>

#include "ports/ChannelState.h"
#include "sequence/MidiSequence.h"
#include "sequence/SongData.h"
#include "zephnumbers.h"

void Take::Begin(bool record) {
    const std::lock_guard lock(lock_);
    events_.clear();
    bent_ = 0;
    recording_ = record;
}

void Take::End(int32_t rangeEnd) noexcept {
    end_ = transport_.Now();
    rangeEnd_ = rangeEnd;
    recording_ = false;
}

void Take::Record(int32_t status, int32_t data1, int32_t data2) {
    const int32_t kind = KindOfStatus(status);
    if (!recording_ || !IsChannelMessage(status)) return;
    if (kind == MidiStatus::Controller && data1 >= ControllerNumber::AllSoundOff) return;
    const std::lock_guard lock(lock_);
    if (kind == MidiStatus::PitchWheel) {
        const uint16_t channel = uint16_t(1 << ChannelOfStatus(status));
        const bool centred = data1 == 0 && data2 == wheelAtRest;
        if (centred && !(bent_ & channel)) return;
        bent_ = uint16_t(centred ? bent_ & ~channel : bent_ | channel);
    }
    const Transport::Moment now = transport_.Now();
    events_.push_back({now.pass, now.tick, status, std::clamp(data1, 0, 127), std::clamp(data2, 0, 127), {}});
}

void Take::RecordSysex(std::span<const uint8_t> bytes) {
    if (!recording_) return;
    std::string text = HexText(bytes);
    const std::lock_guard lock(lock_);
    const Transport::Moment now = transport_.Now();
    events_.push_back({now.pass, now.tick, PseudoEventStatus::SystemExclusive, 0, 0, std::move(text)});
}

bool Take::HasEvents() const {
    const std::lock_guard lock(lock_);
    return !events_.empty();
}

void Take::Keep(CMidiSequence& song) {
    const std::lock_guard lock(lock_);
    if (events_.empty() || recording_) return;
    const auto isNote = [](const Event& event) { return IsNoteOn(event.status) && event.data2 > 0; };
    const auto lastNote = std::find_if(events_.rbegin(), events_.rend(), isNote);
    const int32_t pass = lastNote == events_.rend() ? events_.back().pass : lastNote->pass;
    const bool isWhole = pass < end_.pass || end_.tick + 1 == rangeEnd_;
    const int32_t end = isWhole ? rangeEnd_ : end_.tick;

    std::array<ChannelState, 16> states;
    for (auto event = events_.begin(); event != events_.end(); ++event) {
        if (event->pass != pass) continue;
        CMidiEvent added{event->tick, event->data1, event->data2, 0, 0, 0, 0, int16_t(event->status), -1, 0};
        if (!IsNote(event->status)) {
            song.Add(added, event->text);
            if (IsChannelMessage(event->status))
                states[size_t(ChannelOfStatus(event->status))].Apply(event->status, event->data1, event->data2);
            continue;
        }
        if (!isNote(*event)) continue;  // a note-off, found by its note
        const auto noteOff = std::find_if(event + 1, events_.end(), [&](const Event& later) {
            return later.pass == pass && later.data1 == event->data1 &&
                   ChannelOfStatus(later.status) == ChannelOfStatus(event->status) && IsNote(later.status);
        });
        song.AddNote(added, std::max(noteOff == events_.end() ? end : noteOff->tick, event->tick + 1));
    }
    for (int16_t channel = 0; channel < 16; ++channel) {  // a pedal or wheel held on would change the rest of the song
        const auto& values = states[size_t(channel)].values;
        const int16_t wheel = values[ChannelState::wheel];
        if (values[ControllerNumber::Pedal] > 0)
            song.Add(
                {.ticks = end, .value1 = ControllerNumber::Pedal, .status = int16_t(MidiStatus::Controller + channel)});
        if (wheel >= 0 && wheel != ChannelState::centre)
            song.Add({.ticks = end, .value2 = wheelAtRest, .status = int16_t(MidiStatus::PitchWheel + channel)});
    }
    events_.clear();
}
