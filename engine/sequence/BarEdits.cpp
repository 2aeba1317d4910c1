#include "sequence/BarEdits.h"

#include <algorithm>

#include "zephnumbers.h"

namespace {

constexpr Mask channelKinds = 1 << EditKindMask::Notes | 1 << EditKindMask::Controllers | 1 << EditKindMask::Programs |
                              1 << EditKindMask::Wheel | 1 << EditKindMask::ChannelPressure;

/// The bit of an event's kind, -1 when it is never taken.
int32_t KindBit(int32_t status) {
    switch (KindOfStatus(status)) {
        case MidiStatus::NoteOff:
        case MidiStatus::NoteOn:
            return EditKindMask::Notes;
        case MidiStatus::Controller:
            return EditKindMask::Controllers;
        case MidiStatus::Program:
            return EditKindMask::Programs;
        case MidiStatus::PitchWheel:
            return EditKindMask::Wheel;
        case MidiStatus::ChannelPressure:
            return EditKindMask::ChannelPressure;
        case MetaType::Lyric:
            return EditKindMask::Lyrics;
        case PseudoEventStatus::Chord:
            return EditKindMask::Chords;
        case PseudoEventStatus::Style:
            return EditKindMask::Styles;
        case PseudoEventStatus::MultiVoice:
            return EditKindMask::MultiVoices;
        case PseudoEventStatus::SystemExclusive:
            return EditKindMask::SystemExclusive;
        case MetaType::Tempo:
            return EditKindMask::Tempo;
        case MetaType::Text:
            return EditKindMask::Texts;
        case MetaType::Marker:
            return EditKindMask::Markers;
        case PseudoEventStatus::Variation:
            return EditKindMask::Variations;
        case MetaType::TimeSignature:
            return EditKindMask::TimeSignatures;
        case PseudoEventStatus::Melody:
            return EditKindMask::Melody;
        default:
            return -1;
    }
}

/// The event with all that belongs to it, but for the loaded style.
NewEvent Taken(const CMidiSequence& sequence, int32_t id) {
    const CMidiEvent& event = sequence.At(id);
    NewEvent taken{.event = event, .end = event.ticks, .details = sequence.Details(id)};
    taken.details.style.reset();
    if (event.partner) taken.end = sequence.At(event.partner).ticks;
    if (event.partner) taken.release = sequence.At(event.partner).value2;
    return taken;
}

bool HasSignatures(const CMidiSequence& sequence) {
    for (int32_t id = sequence.First(); id; id = sequence.Next(id))
        if (sequence.At(id).status == MetaType::TimeSignature) return true;
    return false;
}

/// Moves what lies from a tick on later, but for the ends of notes that sound there and the events that stay.
void MakeRoom(CMidiSequence& sequence, int32_t tick, int64_t ticks, const EventFilter& stays) {
    const int32_t first = sequence.FirstAt(tick);
    if (ticks <= 0 || !first || sequence.LastTick() + ticks > INT32_MAX) return;
    std::vector<std::pair<int32_t, int32_t>> stay;
    for (int32_t id = first; id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        const bool ends = IsNoteOff(event.status) && event.partner && sequence.At(event.partner).ticks < tick;
        if (ends || stays(event)) stay.emplace_back(id, event.ticks);
    }
    sequence.MoveFrom(first, ticks);
    sequence.MoveAll(stay);
    sequence.PairNotes();
}

}  // namespace

TickRange TicksOf(const CMidiSequence& sequence, const BarRange& bars) {
    constexpr int64_t end = int64_t{INT32_MAX} + 1;
    const bool toEnd = bars.thru <= 0 || bars.thru == INT32_MAX;
    return {sequence.BarStart(bars.from), toEnd ? end : sequence.BarStart(bars.thru + 1)};
}

Mask ReadMask(std::string_view text) {
    Mask mask = 0;
    for (size_t i = 0; i < std::min<size_t>(text.size(), 16); ++i)
        if (text[i] == '1') mask = Mask(mask | 1 << i);
    return mask;
}

bool EventSelection::Takes(const CMidiEvent& event) const {
    if (!IsChannelMessage(event.status)) return KindBit(event.status) >= 0 && Has(kinds, KindBit(event.status));
    if (!Has(channels, ChannelOfStatus(event.status))) return false;
    const int32_t kind = KindOfStatus(event.status);
    if (kind == MidiStatus::KeyPressure) return kinds & channelKinds;
    return Has(kinds, KindBit(kind)) &&
           (kind != MidiStatus::Controller || controller < 0 || controller == event.value1);
}

void TakeOut(CMidiSequence& sequence, const TickRange& range, bool keepTails, const EventFilter& takes) {
    std::vector<int32_t> cut, gone, tails;
    for (int32_t id = sequence.First(); id && sequence.At(id).ticks < range.to; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (!takes(event)) continue;
        const int64_t end = event.partner ? sequence.At(event.partner).ticks : event.ticks;
        if (event.ticks < range.from) {
            const bool endsInside = IsNoteOn(event.status) && end > range.from && end < range.to;
            if (endsInside) (event.ticks + 1 < range.from ? cut : gone).push_back(id);
        } else if (!IsNoteOff(event.status) || !event.partner) {
            (keepTails && end > range.to ? tails : gone).push_back(id);
        }
    }
    for (const int32_t id : cut) sequence.Move(sequence.At(id).partner, int32_t(range.from - 1));
    for (const int32_t id : gone) sequence.Remove(id);
    for (const int32_t id : tails) sequence.Move(id, int32_t(range.to));
}

void CopyBars(CMidiSequence& sequence, const BarRange& bars, const EventSelection& selection) {
    const TickRange range = TicksOf(sequence, bars);
    std::vector<NewEvent> events;
    for (int32_t id = sequence.First(); id && sequence.At(id).ticks < range.to; id = sequence.Next(id)) {
        if (!selection.Takes(sequence.At(id)) || IsNoteOff(sequence.At(id).status)) continue;
        NewEvent taken = Taken(sequence, id);
        const bool before = taken.event.ticks < range.from;
        const bool behind = taken.end > range.to;
        if (before && taken.end <= range.from) continue;
        const int64_t start = before ? range.from : taken.event.ticks, end = behind ? range.to - 1 : taken.end;
        if ((before || behind) && start == end) continue;
        taken.event.ticks = int32_t(start - range.from);
        taken.end = int32_t(end - range.from);
        events.push_back(std::move(taken));
    }
    auto clipboard = std::make_unique<CMidiSequence>();
    clipboard->ticksPerQuarter = sequence.ticksPerQuarter;
    clipboard->AddAll(events);
    clipboard->PairNotes();
    sequence.clipboard = std::move(clipboard);
}

void CutBars(CMidiSequence& sequence, const BarRange& bars, const EventSelection& selection) {
    CopyBars(sequence, bars, selection);
    TakeOut(sequence, TicksOf(sequence, bars), false, [&](const CMidiEvent& event) { return selection.Takes(event); });
    sequence.PairNotes();
}

void PasteBars(CMidiSequence& sequence, const CMidiSequence& source, int32_t bar, int32_t channel, bool leaveSongData) {
    const int64_t start = sequence.BarStart(bar);
    const int32_t last = sequence.PartLastTick(int32_t(start));
    const auto place = [&](int32_t tick) {
        return start + int64_t{tick} * sequence.ticksPerQuarter / source.ticksPerQuarter;
    };
    std::vector<NewEvent> events;
    for (int32_t id = source.First(); id && place(source.At(id).ticks) <= last; id = source.Next(id)) {
        const int32_t status = source.At(id).status;
        const bool songData = status < PseudoEventStatus::SystemExclusive || status == MetaType::Marker ||
                              status == MetaType::TimeSignature;
        if (IsNoteOff(status) || (leaveSongData && songData)) continue;
        NewEvent taken = Taken(source, id);
        taken.event.ticks = int32_t(place(taken.event.ticks));
        taken.end = int32_t(std::min<int64_t>(place(taken.end), last));
        if (channel >= 0 && IsChannelMessage(status)) taken.event.status = int16_t(OnChannel(status, channel));
        events.push_back(std::move(taken));
    }
    sequence.AddAll(events);
    if (!leaveSongData && HasSignatures(source)) sequence.LineUpSignatures();
    sequence.PairNotes();
}

void ImportBars(CMidiSequence& sequence, const CMidiSequence& source, int32_t bar, int32_t channel) {
    const int32_t start = sequence.BarStart(bar);
    const TimeSignature first = source.SignatureAt(0);
    const bool differs = sequence.SignatureAt(start) != first;
    if (differs) {
        TakeOut(sequence, {start, int64_t{start} + 1}, false,
                [](const CMidiEvent& event) { return event.status == MetaType::TimeSignature; });
        AddSignature(sequence, start, first);
    }
    PasteBars(sequence, source, bar, channel);
    if (differs) sequence.LineUpSignatures();
}

void AddSignature(CMidiSequence& sequence, int32_t tick, const TimeSignature& signature) {
    sequence.AddBehind(sequence.Before(tick), {.ticks = tick,
                                               .value1 = signature.numerator,
                                               .value2 = signature.denominator,
                                               .status = MetaType::TimeSignature});
}

void ClearRange(CMidiSequence& sequence, const TickRange& range) {
    const bool keepSignatures = range.from < range.to && sequence.FirstAt(range.to);
    TakeOut(sequence, range, true,
            [&](const CMidiEvent& event) { return !keepSignatures || event.status != MetaType::TimeSignature; });
    sequence.PairNotes();
}

void DeleteBars(CMidiSequence& sequence, const BarRange& bars) {
    const TickRange range = TicksOf(sequence, bars);
    if (range.from >= range.to) return;
    const int32_t follower = sequence.FirstAt(range.to);
    const TimeSignature behind = follower ? sequence.SignatureAt(int32_t(range.to)) : TimeSignature{};
    TakeOut(sequence, range, true, [](const CMidiEvent&) { return true; });
    if (follower) {
        sequence.MoveFrom(sequence.FirstAt(range.to), range.from - range.to);
        const int32_t from = int32_t(range.from);
        const bool beginsBar = sequence.BarStart(sequence.BarAt(from)) == from;  // a signature can cut a bar short
        if (!beginsBar || sequence.SignatureAt(from) != behind) AddSignature(sequence, from, behind);
    }
    sequence.PairNotes();
}

void InsertBars(CMidiSequence& sequence, int32_t before, int32_t count) {
    const int32_t tick = sequence.BarStart(before);
    MakeRoom(sequence, tick, int64_t{count} * sequence.BarTicks(tick), [tick](const CMidiEvent& event) {
        return event.status == MetaType::TimeSignature && event.ticks == tick;
    });
}

void AppendBars(CMidiSequence& sequence, int32_t behind, int32_t count) {
    MakeRoom(sequence, sequence.BarStart(behind + 1), int64_t{count} * sequence.BarTicks(sequence.BarStart(behind)),
             [](const CMidiEvent&) { return false; });
}
