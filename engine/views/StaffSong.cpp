#include "views/StaffSong.h"

#include <algorithm>
#include <string>

#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

namespace {

bool IsLetter(char byte) { return (byte & 0x80) || ((byte | 0x20) >= 'a' && (byte | 0x20) <= 'z'); }

/// A word goes on where a letter follows a letter. Where no blank parts the words, each text is taken for one.
void JoinSyllables(const CMidiSequence& sequence, int32_t status, std::vector<StaffSong::Event>& texts) {
    std::vector<StaffSong::Event*> joined;
    StaffSong::Event* open = nullptr;
    bool hasBlanks = false;
    for (StaffSong::Event& event : texts) {
        if (event.status != status) continue;
        const std::string& text = sequence.Details(event.id).text;
        if (open && !text.empty() && IsLetter(text.front())) joined.push_back(open);
        open = !text.empty() && IsLetter(text.back()) ? &event : nullptr;
        hasBlanks |= text.starts_with(' ') || text.ends_with(' ');
    }
    for (StaffSong::Event* event : joined) event->wordGoesOn = hasBlanks;
}

}  // namespace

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
            notes[size_t(ChannelOfStatus(status))].push_back({event.ticks, event.value1 & 127, id});
        } else if (KindOfStatus(status) == MidiStatus::Program) {
            patches[size_t(ChannelOfStatus(status))].push_back({event.ticks, event.value1, id});
        } else if (status == MetaType::Lyric || status == MetaType::Text || status == PseudoEventStatus::Chord) {
            texts.push_back({event.ticks, status, id});
        } else if (status == PseudoEventStatus::Style || status == PseudoEventStatus::Variation ||
                   status == PseudoEventStatus::MultiVoice) {
            changes.push_back({event.ticks, status, id});
        }
    }
    JoinSyllables(sequence, MetaType::Lyric, texts);
    JoinSyllables(sequence, MetaType::Text, texts);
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
