#include "sequence/ArrangerBar.h"

#include <algorithm>
#include <vector>

#include "chords/Chord.h"

ArrangerBar ReadArrangerBar(const CMidiSequence& sequence, int32_t bar, int32_t from) {
    const int32_t start = sequence.BarStart(bar), end = sequence.BarStart(bar + 1);
    ArrangerBar result;
    int32_t beat = 0;  // of the last chord, from 1
    int32_t id = from;
    for (; id && sequence.At(id).ticks < end; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (event.ticks < start) continue;
        if (event.status == PseudoEventStatus::Style) result.style = id;
        if (event.status == PseudoEventStatus::Variation) result.variation = id;
        if (event.status == PseudoEventStatus::MultiVoice) result.multiVoice = id;
        const int32_t at = (event.ticks - start) / sequence.ticksPerQuarter + 1;
        if (event.status != PseudoEventStatus::Chord || at == beat) continue;
        result.chords.append(size_t(at - std::max(beat, 1)), ',');
        result.chords += CChord{event.value1, event.value2, event.value3}.Name();
        beat = at;
    }
    result.next = id;
    return result;
}

namespace {

void RemoveOld(CMidiSequence& sequence, int32_t start, int32_t end, int32_t keptStyle, bool chords) {
    std::vector<int32_t> gone;
    for (int32_t id = sequence.FirstAt(start); id && sequence.At(id).ticks < end; id = sequence.Next(id)) {
        const int32_t status = sequence.At(id).status;
        const bool old = status == PseudoEventStatus::Variation || status == PseudoEventStatus::MultiVoice ||
                         (status == PseudoEventStatus::Style && id != keptStyle);
        if (old || (chords && status == PseudoEventStatus::Chord)) gone.push_back(id);
    }
    for (const int32_t id : gone) sequence.Remove(id);
}

void AddChords(CMidiSequence& sequence, int32_t start, std::string_view chords) {
    for (int64_t tick = start;; tick += sequence.ticksPerQuarter) {
        const size_t comma = chords.find(',');
        const std::string_view piece = chords.substr(0, comma);
        if (piece.find_first_not_of(' ') != piece.npos && tick <= INT32_MAX) {
            const CChord chord = CChord::Read(piece);
            sequence.Add({.ticks = int32_t(tick),
                          .value1 = chord.root,
                          .value2 = chord.type,
                          .value3 = chord.bass,
                          .status = PseudoEventStatus::Chord});
        }
        if (comma == chords.npos) return;
        chords.remove_prefix(comma + 1);
    }
}

}  // namespace

int32_t ChangeArrangerBar(CMidiSequence& sequence, int32_t bar, const ArrangerChange& change) {
    using Style = ArrangerChange::Style;
    const int32_t start = sequence.BarStart(bar), end = sequence.BarStart(std::max(bar, 1) + 1);
    int32_t style = change.style == Style::None ? 0 : change.keptStyle;
    const bool stands = sequence.Holds(style) && sequence.At(style).status == PseudoEventStatus::Style &&
                        sequence.At(style).ticks >= start && sequence.At(style).ticks < end;
    if (!stands) style = 0;
    RemoveOld(sequence, start, end, style, change.chords.has_value());

    int32_t previous = style && sequence.At(style).ticks == start ? style : sequence.Before(start);
    const auto add = [&](int16_t status, int32_t value, std::string_view text) {
        previous = sequence.AddBehind(previous, {.ticks = start, .value1 = value, .status = status}, text);
        return previous;
    };
    const bool unloaded = style && sequence.Details(style).text.empty();
    if (change.style == Style::Add && !unloaded) style = add(PseudoEventStatus::Style, 0, {});
    if (change.multiVoice >= -1) add(PseudoEventStatus::MultiVoice, change.multiVoice, {});
    if (!change.variation.empty()) add(PseudoEventStatus::Variation, 0, change.variation);
    if (change.chords) AddChords(sequence, start, *change.chords);
    return style;
}
