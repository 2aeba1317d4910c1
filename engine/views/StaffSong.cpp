#include "views/StaffSong.h"

#include <algorithm>

#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

StaffSong::StaffSong(const CMidiSequence& sequence) {
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        const int32_t status = event.status;
        if (IsNoteOff(status)) {
            lastEnd = event.ticks;
            continue;
        }
        lastTick = event.ticks;
        if (IsNoteOn(status)) {
            notes[size_t(status & 15)].push_back({event.ticks, event.value1 & 127, id});
        } else if ((status & 0xF0) == MidiStatus::Program && IsChannelMessage(status)) {
            patches[size_t(status & 15)].push_back({event.ticks, event.value1, id});
        } else if (status == MetaType::Lyric || status == MetaType::Text || status == PseudoEventStatus::Chord) {
            texts.push_back({event.ticks, status, id});
        } else if (status == PseudoEventStatus::Style || status == PseudoEventStatus::Variation ||
                   status == PseudoEventStatus::MultiVoice) {
            changes.push_back({event.ticks, status, id});
        }
    }
}

int32_t StaffSong::LastBar(const CMidiSequence& sequence, const StaffGrid& grid) const {
    const int32_t little = std::min(grid.start, grid.length) * 2 * sequence.ticksPerQuarter / wholeNote;
    int32_t bar = std::max(sequence.BarAt(lastTick), sequence.BarAt(lastEnd - little - 1));
    for (const auto& channel : notes)
        if (!channel.empty() && channel.back().tick >= FirstWrittenTick(sequence, bar + 1, grid)) ++bar;
    return bar;
}

std::span<const StaffSong::Event> EventsIn(const std::vector<StaffSong::Event>& events, const StaffBar& bar) {
    const auto from = [&](int32_t tick) {
        return std::partition_point(events.begin(), events.end(), [&](const auto& event) { return event.tick < tick; });
    };
    return {from(bar.firstTick), from(bar.endTick)};
}
