#include "sequence/NoteEdits.h"

#include <algorithm>

#include "chords/Chord.h"
#include "zephnumbers.h"

namespace {

using Places = std::vector<std::pair<int32_t, int32_t>>;

/// Hands over the events of the bars; of a note only its beginning.
template <class Body>
void ForEach(const CMidiSequence& sequence, const TickRange& range, Body body) {
    for (int32_t id = sequence.FirstAt(range.from), next; id && sequence.At(id).ticks < range.to; id = next) {
        next = sequence.Next(id);
        if (!IsNoteOff(sequence.At(id).status)) body(id, CMidiEvent(sequence.At(id)));
    }
}

bool IsNoteOf(const CMidiEvent& event, Mask channels) {
    return IsNoteOn(event.status) && Has(channels, ChannelOfStatus(event.status));
}

/// Moves an event with what belongs to it; the end of a note stays in its part.
void AddPlace(const CMidiSequence& sequence, int32_t id, int32_t tick, Places& places) {
    const CMidiEvent& event = sequence.At(id);
    places.emplace_back(id, tick);
    if (!event.partner) return;
    const int64_t end = int64_t{tick} + sequence.At(event.partner).ticks - event.ticks;
    places.emplace_back(event.partner, int32_t(std::min<int64_t>(end, sequence.PartLastTick(event.ticks))));
}

/// The grid point nearest to a tick, half-way the later one, but inside the event's part; -1 without one.
int64_t GridPoint(const CMidiSequence& sequence, int32_t tick, int64_t grid) {
    int64_t point = (tick + grid / 2) / grid * grid;
    if (point > sequence.PartLastTick(tick)) point -= grid;
    if (point < sequence.PartFirstTick(tick)) point += grid;
    return point > sequence.PartLastTick(tick) ? -1 : point;
}

}  // namespace

void Quantize(CMidiSequence& sequence, const BarRange& bars, Mask channels, int32_t resolution) {
    if (resolution < 0 || resolution > 7) return;
    const int64_t quarter = sequence.ticksPerQuarter;
    const int64_t grid = resolution % 2 ? 2 * quarter / (3 << resolution / 2) : quarter / (1 << resolution / 2);
    Places places;
    ForEach(sequence, TicksOf(sequence, bars), [&](int32_t id, const CMidiEvent& event) {
        if (!IsNoteOf(event, channels)) return;
        const int64_t point = GridPoint(sequence, event.ticks, grid);
        if (point >= 0 && point != event.ticks && point <= INT32_MAX) AddPlace(sequence, id, int32_t(point), places);
    });
    sequence.MoveAll(places);
    sequence.PairNotes();
}

void Transpose(CMidiSequence& sequence, const BarRange& bars, Mask channels, int32_t semitones, bool chords) {
    ForEach(sequence, TicksOf(sequence, bars), [&](int32_t id, CMidiEvent event) {
        if (IsNoteOf(event, channels)) {
            event.value1 = int32_t(std::clamp<int64_t>(int64_t{event.value1} + semitones, 0, 127));
        } else if (chords && event.status == PseudoEventStatus::Chord && event.value1 >= 0) {
            event.value1 = TransposedRoot(event.value1, semitones);
            event.value3 = TransposedRoot(event.value3, semitones);
        } else {
            return;
        }
        sequence.Change(id, event);
    });
    sequence.PairNotes();
}

void Adjust(CMidiSequence& sequence, const BarRange& bars, Mask channels, const Adjustment& adjustment) {
    ForEach(sequence, TicksOf(sequence, bars), [&](int32_t id, CMidiEvent event) {
        const auto& [velocities, controllers, controller, low, high] = adjustment;
        const bool note = velocities && IsNoteOn(event.status);
        const bool other = controllers && KindOfStatus(event.status) == MidiStatus::Controller &&
                           IsChannelMessage(event.status) && (controller < 0 || controller == event.value1);
        if ((!note && !other) || !Has(channels, ChannelOfStatus(event.status))) return;
        const int64_t value = low + int64_t{event.value2} * (int64_t{high} - low) / 127;
        event.value2 = int32_t(std::clamp<int64_t>(value, note ? 1 : 0, 127));
        sequence.Change(id, event);
    });
    sequence.Changed();
}

void SwitchChannels(CMidiSequence& sequence, const BarRange& bars, const std::array<uint8_t, 16>& map) {
    ForEach(sequence, TicksOf(sequence, bars), [&](int32_t id, CMidiEvent event) {
        if (!IsChannelMessage(event.status) || map[size_t(ChannelOfStatus(event.status))] > 15) return;
        event.status = int16_t(OnChannel(event.status, map[size_t(ChannelOfStatus(event.status))]));
        sequence.Change(id, event);
    });
    sequence.PairNotes();
}

void Slide(CMidiSequence& sequence, const BarRange& bars, Slides what, int32_t channel, int32_t ticks) {
    const TickRange range = TicksOf(sequence, bars);
    if (!ticks || int64_t{sequence.LastTick()} + ticks > INT32_MAX) return;
    const auto taken = [&](const CMidiEvent& event) {
        if (what != Slides::Channel) return event.status == (what == Slides::Lyrics ? MetaType::Lyric : MetaType::Text);
        return IsChannelMessage(event.status) && (channel < 0 || channel == ChannelOfStatus(event.status));
    };
    const bool everything = what == Slides::Channel && channel < 0;
    const TickRange room{std::max<int64_t>(range.from + ticks, 0), range.from};
    TakeOut(sequence, room, false, [&](const CMidiEvent& event) {
        return everything ? event.status != MetaType::TimeSignature : taken(event);
    });

    Places places;
    std::vector<int32_t> gone;  // notes that would end ahead of the song
    ForEach(sequence, range, [&](int32_t id, const CMidiEvent& event) {
        if (!taken(event)) return;
        const int32_t tick = event.ticks + ticks, last = sequence.PartLastTick(event.ticks);
        if (tick > last) return;
        places.emplace_back(id, std::max(tick, sequence.PartFirstTick(event.ticks)));
        if (!event.partner) return;
        const int32_t end = sequence.At(event.partner).ticks + ticks;
        if (tick < 0 && end <= 0) {
            places.pop_back();
            gone.push_back(id);
        } else {
            places.emplace_back(event.partner, std::min(end, last));
        }
    });
    for (const int32_t id : gone) sequence.Remove(id);
    sequence.MoveAll(places);
    sequence.PairNotes();
}
