#include "sequence/EventEdits.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <optional>

#include "chords/Chord.h"
#include "sequence/SongData.h"
#include "zephnumbers.h"

namespace {

constexpr size_t longestPosition = 24;  // characters of a time or length

/// The number at the text's start; what follows is left in the text.
std::optional<int32_t> TakeNumber(std::string_view& text) {
    text = Trimmed(text);
    int32_t number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec != std::errc{}) return {};
    text.remove_prefix(size_t(read.ptr - text.data()));
    return number;
}

std::optional<int32_t> NumberWithin(std::string_view text, int32_t low, int32_t high) {
    const auto number = TakeNumber(text);
    return number && *number >= low && *number <= high ? number : std::nullopt;
}

int32_t Sum(int64_t a, int64_t b) { return int32_t(std::clamp<int64_t>(a + b, INT32_MIN, INT32_MAX)); }

/// Numbers with ":" between them.
using Position = std::array<int32_t, 3>;

/// False without any number; missing ones keep their value.
bool ReadPosition(std::string_view text, Position& numbers) {
    for (size_t i = 0; i < numbers.size(); ++i) {
        const auto number = TakeNumber(text);
        if (!number) return i > 0;
        numbers[i] = *number;
        if (!text.starts_with(':')) return true;
        text.remove_prefix(1);
    }
    return true;
}

/// What an edit of this event or its like has changed besides it.
void Settle(CMidiSequence& sequence, int32_t id, int32_t oldStatus, std::string_view oldText) {
    const int32_t status = sequence.Holds(id) ? sequence.At(id).status : 0;
    if (status == MetaType::TimeSignature || oldStatus == MetaType::TimeSignature) sequence.LineUpSignatures();
    if (status == MetaType::Marker || oldStatus == MetaType::Marker) sequence.MarkerChanged(id, oldText);
}

void SetText(CMidiSequence& sequence, int32_t id, std::string_view text) {
    const std::string old = sequence.Details(id).text;
    const auto step = sequence.Record("Edit", id);
    sequence.SetText(id, text);
    Settle(sequence, id, 0, old);
}

void ChangeValues(CMidiSequence& sequence, int32_t id, const CMidiEvent& event) {
    const auto step = sequence.Record("Edit", id);
    sequence.Change(id, event);
    if (event.status == MetaType::TimeSignature) sequence.LineUpSignatures();
}

/// System exclusive bytes in their standard form. A packet, which F7 begins, has no end of its own.
std::string SysexText(std::string_view text) {
    std::string bytes = HexBytes(text);
    const bool packet = bytes.size() > 1 && bytes.front() == '\xF7';
    if (!packet && !bytes.starts_with('\xF0')) bytes.insert(0, 1, '\xF0');
    if (!packet && (bytes.size() == 1 || bytes.back() != '\xF7')) bytes += '\xF7';
    return HexText({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

/// The first value, read from its text, for events that keep it as a number. Nothing when it can't be read.
std::optional<CMidiEvent> WithValue1(CMidiEvent event, std::string_view text) {
    std::optional<int32_t> value;
    switch (KindOfStatus(event.status)) {
        case MidiStatus::NoteOff:
        case MidiStatus::NoteOn:
        case MidiStatus::KeyPressure:
            value = NoteNumber(text);
            if (value < 0) return {};
            break;
        case MidiStatus::Controller:
        case MidiStatus::Program:
        case MidiStatus::ChannelPressure:
            value = NumberWithin(text, 0, 127);
            break;
        case MidiStatus::PitchWheel:
            value = NumberWithin(text, -8192, 8191);
            if (value) event.value2 = (*value + 8192) >> 7;
            if (value) value = *value & 127;
            break;
        case MetaType::Tempo:
            value = NumberWithin(text, 10, 1000);
            break;
        case MetaType::TimeSignature:
            value = NumberWithin(text, 1, 99);
            break;
        case PseudoEventStatus::MultiVoice:
        case PseudoEventStatus::ChannelVoice:
            value = TakeNumber(text);
            break;
        case PseudoEventStatus::Chord: {
            const CChord chord = CChord::Read(Trimmed(text));
            value = chord.root;
            event.value2 = chord.type;
            event.value3 = chord.bass;
            break;
        }
        default:
            break;
    }
    if (!value) return {};
    event.value1 = *value;
    return event;
}

bool HasText(int32_t status) {
    if (status > 0) return status < 32;
    return status == PseudoEventStatus::SystemExclusive || status == PseudoEventStatus::Style ||
           status == PseudoEventStatus::Variation || status == PseudoEventStatus::Melody ||
           status == PseudoEventStatus::Directive || status == PseudoEventStatus::Text ||
           status == PseudoEventStatus::NoteGenerator;
}

std::string StandardText(int32_t status, std::string_view text) {
    if (status == PseudoEventStatus::SystemExclusive) return SysexText(text);
    if (status == PseudoEventStatus::Variation) return std::string(PartName(text));
    const bool isBlank = text.find_first_not_of(' ') == text.npos;
    const bool sung = status == MetaType::Text || status == MetaType::Lyric;
    return std::string(sung && isBlank ? "\r" : text);  // an empty one would end the line's display
}

/// What a kind of event begins with.
struct KindStart {
    int32_t value1 = 0, value2 = 0, value3 = 0;
    std::string_view text;
};

KindStart StartOf(int32_t kind, int32_t channel) {
    switch (kind) {
        case MidiStatus::NoteOn:
            return {60, 100};
        case MidiStatus::PitchWheel:
            return {0, wheelAtRest};
        case MetaType::Tempo:
            return {120};
        case MetaType::TimeSignature:
            return {4, 4};
        case PseudoEventStatus::SystemExclusive:
            return {.text = "F0 F7 "};
        case PseudoEventStatus::Chord:
            return {0, 0, -1};
        case PseudoEventStatus::Variation:
            return {.text = "Main A"};
        case PseudoEventStatus::NoteGenerator:
            return {.value1 = channel, .text = "0,1,4,60,84,90,0"};
        default:
            return {};
    }
}

bool IsKind(int32_t kind) {
    if (kind >= MidiStatus::NoteOff)
        return kind >= MidiStatus::NoteOn && IsChannelMessage(kind) && !ChannelOfStatus(kind);
    return kind >= PseudoEventStatus::NoteGenerator && kind != 0;
}

std::string ScrolledNumber(std::string_view text, int32_t delta, int32_t low, int32_t high) {
    std::string_view left = text;
    const auto number = TakeNumber(left);
    return number ? std::to_string(std::clamp(Sum(*number, delta), low, high)) : std::string(text);
}

std::string ScrolledTime(const CMidiSequence& sequence, int32_t eventTick, int32_t fieldPart, int32_t delta,
                         std::string_view text) {
    Position position{1, 1, 0};
    if (!ReadPosition(text, position)) return std::string(text);
    const int32_t firstBar = sequence.BarAt(sequence.PartFirstTick(eventTick));
    const int32_t tick = sequence.TickOf({Sum(position[0], firstBar - 1), position[1], position[2]});
    const double step = fieldPart == 1 ? sequence.BarTicks(tick) : fieldPart == 2 ? sequence.BeatTicks(tick) : 1;
    const int32_t moved = int32_t(std::clamp(tick + delta * step, 0.0, double(INT32_MAX)));
    return sequence.TimeText(std::max(moved, sequence.BarStart(firstBar)), firstBar);
}

std::string ScrolledLength(const CMidiSequence& sequence, int32_t fieldPart, int32_t delta, std::string_view text) {
    Position length{};
    if (!ReadPosition(text, length)) return std::string(text);
    const int64_t quarter = sequence.ticksPerQuarter;
    const int64_t ticks = length[0] * quarter + length[1] + delta * (fieldPart == 1 ? quarter : 1);
    return NoteLengthText(int32_t(std::clamp<int64_t>(ticks, 0, INT32_MAX)), sequence.ticksPerQuarter);
}

std::string ScrolledValue1(int32_t status, int32_t delta, std::string_view text) {
    if (status == MetaType::Tempo) return ScrolledNumber(text, delta, 10, 1000);
    if (status == MetaType::TimeSignature) return ScrolledNumber(text, delta, 1, 99);
    if (!IsChannelMessage(status)) return std::string(text);
    if (status >= MidiStatus::PitchWheel) return ScrolledNumber(text, delta, -8192, 8191);
    if (status >= MidiStatus::Controller) return ScrolledNumber(text, delta, 0, 127);
    const int32_t key = NoteNumber(text);
    return key < 0 ? std::string(text) : NoteName(std::clamp(Sum(key, delta), 0, 127));
}

std::string ScrolledValue2(int32_t status, int32_t delta, std::string_view text) {
    if (status == PseudoEventStatus::ChannelVoice) return ScrolledNumber(text, delta, -2, 2);
    if (status != MetaType::TimeSignature) return ScrolledNumber(text, delta, IsNoteOn(status) ? 1 : 0, 127);
    std::string_view left = text;
    const auto value = TakeNumber(left);
    if (!value) return std::string(text);
    return std::to_string(std::clamp(delta > 0 ? Sum(*value, *value) : *value / 2, 1, 32));
}

/// The note that a new program or controller is meant for: the first of its channel and tick behind all like events. 0
/// for none.
int32_t NoteThatNeeds(const CMidiSequence& sequence, const CMidiEvent& event) {
    const int32_t kind = KindOfStatus(event.status);
    if (kind != MidiStatus::Program && kind != MidiStatus::Controller) return 0;
    int32_t note = 0;
    for (int32_t id = sequence.FirstAt(event.ticks); id && sequence.At(id).ticks == event.ticks;
         id = sequence.Next(id)) {
        const CMidiEvent& other = sequence.At(id);
        if (other.status == event.status && (kind == MidiStatus::Program || other.value1 == event.value1)) note = 0;
        if (!note && other.status == MidiStatus::NoteOn + ChannelOfStatus(event.status)) note = id;
    }
    return note;
}

}  // namespace

int32_t AddEvent(CMidiSequence& sequence, const CMidiEvent& event, std::string_view text) {
    const auto step = sequence.Record("Add");
    if (const int32_t note = NoteThatNeeds(sequence, event)) return sequence.AddAhead(note, event);
    const int32_t id = sequence.Add(event, text);
    Settle(sequence, id, 0, {});
    return id;
}

int32_t InsertCopy(CMidiSequence& sequence, int32_t id) {
    const auto step = sequence.Record("Add");
    const CMidiEvent event = sequence.At(id);
    if (event.status == PseudoEventStatus::ChannelVoice)
        return sequence.AddBehind(
            id, {.ticks = event.ticks, .status = int16_t(MidiStatus::Controller + (event.value2 & 15))});
    const EventDetails details = sequence.Details(id);
    const int32_t copy = sequence.AddBehind(id, event, details.text);
    if (const auto style = details.style.lock()) sequence.SetStyle(copy, style);
    if (event.partner) sequence.Pair(copy, sequence.AddBehind(event.partner, sequence.At(event.partner)));
    Settle(sequence, copy, 0, {});
    return copy;
}

int32_t InsertEvent(CMidiSequence& sequence, int32_t kind, int32_t channel, int32_t bar) {
    static constexpr int16_t statuses[] = {MidiStatus::NoteOn,
                                           MidiStatus::NoteOn,
                                           MidiStatus::Controller,
                                           MidiStatus::Program,
                                           MidiStatus::PitchWheel,
                                           MetaType::Tempo,
                                           PseudoEventStatus::SystemExclusive,
                                           MetaType::Lyric,
                                           PseudoEventStatus::Chord,
                                           PseudoEventStatus::Variation,
                                           PseudoEventStatus::MultiVoice};
    if (kind < 0 || kind >= int32_t(std::size(statuses))) return -1;
    const int32_t status = statuses[kind];
    KindStart start = StartOf(status, channel);
    if (status == MidiStatus::Controller) start = {ControllerNumber::Volume, 100};
    const CMidiEvent event{.ticks = sequence.BarStart(bar + 1),
                           .value1 = start.value1,
                           .value2 = start.value2,
                           .value3 = start.value3,
                           .status = int16_t(IsChannelMessage(status) ? status + channel : status)};
    const auto step = sequence.Record("Add");
    return status == MidiStatus::NoteOn ? sequence.AddNote(event, event.ticks) : sequence.Add(event, start.text);
}

int32_t InsertNote(CMidiSequence& sequence, const CMidiEvent& noteOn, int64_t end) {
    const auto step = sequence.Record("Add");
    return sequence.AddNote(noteOn, int32_t(std::min<int64_t>(end, sequence.PartLastTick(noteOn.ticks))));
}

int32_t DeleteEvent(CMidiSequence& sequence, int32_t id) {
    const CMidiEvent event = sequence.At(id);
    const std::string text = sequence.Details(id).text;
    const int32_t before =
        event.previous && event.previous == event.partner ? sequence.At(event.partner).previous : event.previous;
    const auto step = sequence.Record("Delete", id);
    sequence.Remove(id);
    Settle(sequence, id, event.status, text);
    return before;
}

void MoveEvent(CMidiSequence& sequence, int32_t id, int64_t wantedTick) {
    const CMidiEvent event = sequence.At(id);
    const int64_t first = sequence.PartFirstTick(event.ticks), last = sequence.PartLastTick(event.ticks);
    const int64_t tick = std::clamp(wantedTick, first, last);
    const auto step = sequence.Record("Edit", id);
    sequence.Move(id, int32_t(tick));
    if (event.partner) {
        const int32_t length = sequence.At(event.partner).ticks - event.ticks;
        sequence.Move(event.partner, int32_t(std::min(tick + length, last)));
    }
    Settle(sequence, id, event.status == MetaType::TimeSignature ? MetaType::TimeSignature : 0, {});
}

void MoveEnd(CMidiSequence& sequence, int32_t noteOn, int64_t tick) {
    const CMidiEvent event = sequence.At(noteOn);
    const int32_t end = int32_t(std::min<int64_t>(tick, sequence.PartLastTick(event.ticks)));
    const auto step = sequence.Record("Edit", noteOn);
    if (event.partner) {
        sequence.Move(event.partner, end);
    } else {
        sequence.AddEnd(noteOn, end);
    }
}

void SetValues(CMidiSequence& sequence, int32_t id, int32_t value1, int32_t value2, int32_t value3) {
    CMidiEvent event = sequence.At(id);
    event.value1 = value1;
    event.value2 = IsNoteOn(event.status) ? std::max(value2, 1) : value2;
    event.value3 = value3;
    ChangeValues(sequence, id, event);
}

void SetKind(CMidiSequence& sequence, int32_t id, int32_t kind, int32_t channel) {
    CMidiEvent event = sequence.At(id);
    const int32_t oldStatus = event.status;
    const int32_t oldKind = IsNote(oldStatus) ? MidiStatus::NoteOn : KindOfStatus(oldStatus);
    if (!IsKind(kind) || kind == oldKind) return;
    const std::string oldText = sequence.Details(id).text;
    const KindStart start = StartOf(kind, channel);
    const int32_t keptChannel = IsChannelMessage(oldStatus) ? ChannelOfStatus(oldStatus) : channel;
    event.status = int16_t(IsChannelMessage(kind) ? kind + keptChannel : kind);
    event.value1 = start.value1;
    event.value2 = start.value2;
    event.value3 = start.value3;

    const auto step = sequence.Record("Edit", id);
    sequence.SetStyle(id, nullptr);
    sequence.Change(id, event);
    sequence.SetText(id, start.text);
    if (kind == MidiStatus::NoteOn)
        sequence.AddEnd(id, std::min(event.ticks + sequence.ticksPerQuarter, sequence.PartLastTick(event.ticks)));
    Settle(sequence, id, oldStatus, oldText);
}

void SetTimeText(CMidiSequence& sequence, int32_t id, std::string_view text) {
    Position position{1, 1, 0};
    if (text.size() > longestPosition || !ReadPosition(text, position) || position[0] < 1) return;
    const int32_t firstBar = sequence.BarAt(sequence.PartFirstTick(sequence.At(id).ticks));
    MoveEvent(sequence, id, sequence.TickOf({Sum(position[0], firstBar - 1), position[1], position[2]}));
}

void SetChannelText(CMidiSequence& sequence, int32_t id, std::string_view text) {
    CMidiEvent event = sequence.At(id);
    const auto channel = NumberWithin(text, 1, 16);
    if (!channel || !IsChannelMessage(event.status)) return;
    event.status = int16_t(OnChannel(event.status, *channel - 1));
    ChangeValues(sequence, id, event);
}

void SetValue1Text(CMidiSequence& sequence, int32_t id, std::string_view text) {
    const CMidiEvent event = sequence.At(id);
    if (HasText(event.status)) return SetText(sequence, id, StandardText(event.status, text));
    if (const auto changed = WithValue1(event, text)) ChangeValues(sequence, id, *changed);
}

void SetValue2Text(CMidiSequence& sequence, int32_t id, std::string_view text) {
    CMidiEvent event = sequence.At(id);
    const auto value = TakeNumber(text);
    if (!value) return;
    if (event.status == PseudoEventStatus::ChannelVoice) {
        event.value3 = std::clamp(*value, -2, 2);
    } else if (event.status == MetaType::TimeSignature) {
        if (TimeSignature{event.value1, *value}.Corrected().denominator != *value) return;
        event.value2 = *value;
    } else if (event.status >= MidiStatus::NoteOff && event.status < MidiStatus::Program && *value >= 0 &&
               *value <= 127) {
        event.value2 = IsNoteOn(event.status) ? std::max(*value, 1) : *value;
    } else {
        return;
    }
    ChangeValues(sequence, id, event);
}

void SetLengthText(CMidiSequence& sequence, int32_t id, std::string_view text) {
    const CMidiEvent event = sequence.At(id);
    Position length{};
    if (!IsNoteOn(event.status) || (text.size() <= longestPosition && !ReadPosition(text, length))) return;
    const int64_t ticks = int64_t{length[0]} * sequence.ticksPerQuarter + length[1];
    if (ticks < 0) return;
    MoveEnd(sequence, id, event.ticks + ticks);
}

Patch PatchOf(const CMidiSequence& sequence, int32_t id) {
    const CMidiEvent& event = sequence.At(id);
    const int32_t controller = MidiStatus::Controller + ChannelOfStatus(event.status);
    Patch patch{.program = event.value1};
    for (int32_t at = event.previous; at && (patch.msb < 0 || patch.lsb < 0); at = sequence.At(at).previous) {
        const CMidiEvent& earlier = sequence.At(at);
        if (earlier.status != controller) continue;
        if (earlier.value1 == ControllerNumber::BankMsb && patch.msb < 0) patch.msb = earlier.value2;
        if (earlier.value1 == ControllerNumber::BankLsb && patch.lsb < 0) patch.lsb = earlier.value2;
    }
    return patch;
}

void SetPatch(CMidiSequence& sequence, int32_t id, const Patch& patch) {
    CMidiEvent event = sequence.At(id);
    if (KindOfStatus(event.status) != MidiStatus::Program) return;
    const int32_t channel = ChannelOfStatus(event.status);
    const auto step = sequence.Record("Edit", id);

    int32_t old[2] = {};  // bank selects that belong to this program change
    for (int32_t at = event.previous; at && event.ticks - sequence.At(at).ticks < sequence.ticksPerQuarter;
         at = sequence.At(at).previous) {
        const CMidiEvent& earlier = sequence.At(at);
        if (earlier.status == MidiStatus::Program + channel) break;
        if (earlier.status != MidiStatus::Controller + channel || !IsBankSelect(earlier.value1)) continue;
        int32_t& found = old[earlier.value1 == ControllerNumber::BankLsb];
        if (!found) found = at;
    }
    for (const int32_t bank : old)
        if (bank) sequence.Remove(bank);

    const auto select = [&](int32_t controller, int32_t value) {
        if (value < 0) return;
        const CMidiEvent bank{.ticks = event.ticks,
                              .value1 = controller,
                              .value2 = value,
                              .status = int16_t(MidiStatus::Controller + channel)};
        sequence.AddAhead(id, bank);
    };
    select(ControllerNumber::BankMsb, patch.msb);
    select(ControllerNumber::BankLsb, patch.lsb);
    if (patch.program >= 0) event.value1 = patch.program;
    sequence.Change(id, event);
}

std::string Scrolled(const CMidiSequence& sequence, int32_t id, EventField field, int32_t fieldPart, int32_t delta,
                     std::string_view text) {
    const CMidiEvent& event = sequence.At(id);
    switch (field) {
        case EventField::Time:
            return ScrolledTime(sequence, event.ticks, fieldPart, delta, text);
        case EventField::Length:
            return ScrolledLength(sequence, fieldPart, delta, text);
        case EventField::Channel:
            return ScrolledNumber(text, delta, 1, 16);
        case EventField::Value1:
            return ScrolledValue1(event.status, delta, text);
        case EventField::Value2:
            return ScrolledValue2(event.status, delta, text);
    }
    return std::string(text);
}
