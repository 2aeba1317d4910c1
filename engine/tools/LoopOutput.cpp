#include "tools/LoopOutput.h"

#include <algorithm>
#include <array>
#include <utility>

#include "tools/BeatCount.h"
#include "zephnumbers.h"

namespace {

using Entry = LoopOutput::Entry;

constexpr size_t room = 1 << 16;  // messages between two looks of the program, which come every few milliseconds

/// The meter may change in the middle of a bar, so only the next bar line tells how long one was.
void WriteSignatures(const std::deque<Entry>& take, CMidiSequence& song) {
    std::vector<Entry> bars;
    for (const Entry& entry : take) {
        if (entry.status != Entry::bar) continue;
        if (!bars.empty()) bars.back().value1 = (entry.tick - bars.back().tick) / BeatCount::beatTicks;
        bars.push_back(entry);
    }
    int32_t beats = 0;
    for (const Entry& bar : bars) {
        if (std::exchange(beats, bar.value1) == beats) continue;
        if (bar.tick == 0)
            song.SetSignature({beats, 4}, BeatCount::beatTicks);
        else
            song.Add({.ticks = bar.tick, .value1 = beats, .value2 = 4, .status = MetaType::TimeSignature});
    }
}

}  // namespace

void LoopOutput::Send(int32_t status, int32_t data1, int32_t data2) {
    port_.SendMidiMessage(status, data1, data2);
    Add(status, std::clamp(data1, 0, 127), std::clamp(data2, 0, 127));
}

void LoopOutput::Reserve() { entries_.reserve(room); }

void LoopOutput::MoveTo(int64_t tick, int32_t tempo) {
    tick_ = tick;
    if (tempo > 0 && std::exchange(tempo_, tempo) != tempo) Add(MetaType::Tempo, tempo);  // a song can't stand still
}

void LoopOutput::Begin() {
    records_ = true;
    start_ = tick_;
    Add(MetaType::Tempo, tempo_);
    for (int32_t channel = 0; channel < 16; ++channel)
        State(channel).Complete({},
                                [&](int32_t kind, int32_t data1, int32_t data2) { Add(kind | channel, data1, data2); });
}

void LoopOutput::Add(int32_t status, int32_t value1, int32_t value2) {
    const size_t forTheEnd = status == Entry::end ? 0 : 1;
    if (records_ && entries_.size() + forTheEnd < entries_.capacity())
        entries_.push_back({int32_t(tick_ - start_), status, value1, value2});
}

void LoopOutput::End() {
    Add(Entry::end);
    records_ = false;
}

void LoopOutput::Fetch(std::deque<Entry>& take) {
    take.insert(take.end(), entries_.begin(), entries_.end());
    entries_.clear();
}

void WriteTake(const std::deque<Entry>& take, CMidiSequence& song) {
    WriteSignatures(take, song);
    std::array<std::array<int32_t, 128>, 16> sounding{};  // ids of the notes
    const auto endNote = [&](int32_t& note, int32_t tick) {
        if (note) song.AddEnd(std::exchange(note, 0), tick);
    };
    for (const auto& [tick, status, value1, value2] : take) {
        const CMidiEvent event{.ticks = tick, .value1 = value1, .value2 = value2, .status = int16_t(status)};
        if (IsNote(status)) {
            int32_t& note = sounding[size_t(ChannelOfStatus(status))][size_t(value1)];
            endNote(note, tick);
            if (IsNoteOn(status) && value2 > 0) note = song.Add(event);
        } else if (status == MetaType::Tempo && tick == 0) {
            song.SetTempo(value1);
        } else if (status == Entry::end) {
            for (auto& channel : sounding)
                for (int32_t& note : channel) endNote(note, tick);
        } else if (status != Entry::bar) {
            song.Add(event);
        }
    }
}
