#include "views/StaffChords.h"

#include <algorithm>

using namespace StaffKind;

namespace {

constexpr int32_t headWidth = 11, headHeight = 9;
constexpr int32_t unknown = -1;  // an accidental that a tie has brought over the bar line: the next one is written out

/// A bar of one staff on its way to signs.
class BarOfChords {
public:
    BarOfChords(const StaffBar& bar, const Staff& staff, const Spelling& spelling, const StaffScale& scale)
        : bar_(bar), staff_(staff), spelling_(spelling), scale_(scale) {}

    std::vector<ChordSigns> Signs(const std::vector<StaffChord>& written);

private:
    int32_t Y(int32_t step) const { return staff_.Y(step, scale_); }
    int32_t BeamedTime(const StaffChord& chord) const;
    void SetStems(std::vector<ChordSigns>& chords) const;
    void SetStems(std::vector<ChordSigns>::iterator first, std::vector<ChordSigns>::iterator end) const;
    void Add(ChordSigns& chord, int32_t kind, const Box& box, int32_t eventId = -1) const;
    void AddRest(ChordSigns& rest) const;
    void AddNotes(ChordSigns& chord);
    void AddLedgerLines(ChordSigns& chord) const;
    void AddAccidentals(ChordSigns& chord);
    void AddDots(ChordSigns& chord) const;
    void AddStem(ChordSigns& chord) const;

    const StaffBar& bar_;
    const Staff& staff_;
    const Spelling& spelling_;
    const StaffScale& scale_;
    std::array<int32_t, 96> accidentals_{};  // in force on each step
};

std::vector<ChordSigns> BarOfChords::Signs(const std::vector<StaffChord>& written) {
    std::vector<ChordSigns> chords;
    for (const StaffChord& chord : written) {
        chords.push_back({.chord = &chord});
        for (const StaffNote& note : chord.notes)
            chords.back().heads.push_back({spelling_.Step(note.key), note.key, chord.tiedBack ? -1 : note.id});
    }
    SetStems(chords);
    for (ChordSigns& chord : chords) {
        if (chord.heads.empty()) {
            AddRest(chord);
        } else {
            AddNotes(chord);
        }
    }
    return chords;
}

void BarOfChords::Add(ChordSigns& chord, int32_t kind, const Box& box, int32_t eventId) const {
    chord.signs.push_back({.kind = kind, .box = box, .eventId = eventId, .tick = bar_.Tick(chord.chord->start)});
    if (kind == Line) return;
    chord.left = std::max(chord.left, -box.x);
    chord.right = std::max(chord.right, box.x + box.width);
}

// Stems and beams

/// Chords of the same time can share a beam: a group of three beats, or a quarter note.
int32_t BarOfChords::BeamedTime(const StaffChord& chord) const {
    if (bar_.HasTriples()) return chord.start / (3 * bar_.Beat());
    const bool isThreeEighths = bar_.signature == TimeSignature{3, 8};
    return isThreeEighths ? 0 : chord.start / quarterNote;
}

void BarOfChords::SetStems(std::vector<ChordSigns>& chords) const {
    const auto hasFlags = [](const ChordSigns& chord) { return !chord.heads.empty() && chord.chord->value >= 8; };
    for (auto first = chords.begin(); first != chords.end();) {
        auto end = first + 1;
        if (hasFlags(*first))
            while (end != chords.end() && hasFlags(*end) && BeamedTime(*end->chord) == BeamedTime(*first->chord)) ++end;
        if (!first->heads.empty()) SetStems(first, end);
        first = end;
    }
}

/// Gives chords that share a beam, or a single one, their stems.
void BarOfChords::SetStems(std::vector<ChordSigns>::iterator first, std::vector<ChordSigns>::iterator end) const {
    int32_t lowest = first->heads.front().step, highest = lowest;
    for (auto chord = first; chord != end; ++chord) {
        lowest = std::min(lowest, chord->heads.front().step);
        highest = std::max(highest, chord->heads.back().step);
    }
    const bool isBeamed = end - first > 1;
    const int32_t length = isBeamed ? 3 * scale_.line : 7 * scale_.line / 2;
    const int32_t top = std::min(Y(highest) - length, Y(staff_.middleStep));
    const int32_t bottom = std::max(Y(lowest) + length, Y(staff_.middleStep));
    const bool wouldBeUp = staff_.middleStep - lowest > highest - staff_.middleStep;
    const bool isUp = wouldBeUp ? top >= staff_.highestStem : bottom > staff_.lowestStem;
    for (auto chord = first; chord != end; ++chord) {
        chord->isUp = isUp;
        chord->isBeamed = isBeamed;
        chord->isLastOfBeam = chord + 1 == end;
        chord->stemX = isUp ? scale_(headWidth) - 1 : 0;
        chord->stemEnd = isUp ? top : bottom;
    }
}

void BarOfChords::AddStem(ChordSigns& chord) const {
    const int32_t value = chord.chord->value;
    if (value == 1) return;
    const int32_t farHead = Y(chord.isUp ? chord.heads.front().step : chord.heads.back().step);
    const int32_t top = std::min(farHead, chord.stemEnd), bottom = std::max(farHead, chord.stemEnd);
    if (value >= 8 && !chord.isBeamed) {
        const int32_t flags = value == 8 ? 0 : value == 16 ? 1 : 2;
        const int32_t height = scale_(11 + 7 * flags);
        const int32_t y = chord.isUp ? top : bottom - height;
        Add(chord, (chord.isUp ? FlagUp : FlagDown) + flags, {chord.stemX, y, scale_(6), height});
    }
    Add(chord, Stem, {chord.stemX, top, 0, bottom - top});
}

// Rests

void BarOfChords::AddRest(ChordSigns& rest) const {
    const int32_t line = scale_.line, top = staff_.top;
    switch (rest.chord->value) {
        case 1:
            return Add(rest, BlockRest, {0, top + line, 3 * line / 2, line / 2});
        case 2:
            return Add(rest, BlockRest, {0, top + 2 * line - line / 2, 3 * line / 2, line / 2});
        case 4:
            return Add(rest, QuarterRest, {0, top + scale_(6), scale_(8), scale_(21)});
        case 8:
            return Add(rest, EighthRest, {0, top + scale_(10), scale_(10), scale_(14)});
        case 16:
            return Add(rest, SixteenthRest, {0, top + scale_(10), scale_(13), scale_(20)});
        default:
            return Add(rest, ThirtySecondRest, {0, top + scale_(3), scale_(16), scale_(27)});
    }
}

// Notes

void BarOfChords::AddNotes(ChordSigns& chord) {
    auto& heads = chord.heads;
    const bool isWhole = chord.chord->value == 1, isHalf = chord.chord->value == 2;
    const int32_t width = scale_(isWhole ? 12 : headWidth), height = scale_(headHeight);

    // Heads that would touch stand beside each other, beginning at the far end of the stem.
    const size_t count = heads.size();
    const auto fromFarEnd = [&](size_t i) -> ChordSigns::Head& { return heads[chord.isUp ? i : count - 1 - i]; };
    for (size_t i = 1; i < count; ++i) {
        ChordSigns::Head& head = fromFarEnd(i);
        for (size_t other = i; other-- > 0;)
            if (std::abs(fromFarEnd(other).step - head.step) <= 1 && fromFarEnd(other).column == head.column)
                ++head.column, other = i;
    }
    for (ChordSigns::Head& head : heads) {
        head.x = head.column * (chord.isUp ? width - 1 : 1 - width);
        const int32_t kind = isWhole ? int32_t{WholeHead} : (isHalf ? HalfHead : FilledHead) - (head.column > 0);
        Add(chord, kind, {head.x, Y(head.step) - height / 2, width, height}, head.id);
    }
    AddLedgerLines(chord);
    AddAccidentals(chord);
    AddDots(chord);
    AddStem(chord);
}

void BarOfChords::AddLedgerLines(ChordSigns& chord) const {
    const int32_t line = scale_.line;
    for (int32_t column = 0; column < 3; ++column) {
        int32_t lowest = staff_.middleStep, highest = lowest, x = 0;
        for (const ChordSigns::Head& head : chord.heads) {
            if (head.column != column) continue;
            lowest = std::min(lowest, head.step);
            highest = std::max(highest, head.step);
            x = head.x + scale_(headWidth) / 2 - line;
        }
        for (const int32_t step : staff_.LedgerLines(lowest, highest)) Add(chord, Line, {x, Y(step), 2 * line, 0});
    }
}

void BarOfChords::AddAccidentals(ChordSigns& chord) {
    int32_t edge = 0;
    for (const ChordSigns::Head& head : chord.heads) edge = std::min(edge, head.x);
    std::vector<int32_t> columns;  // the lowest step of each
    for (auto head = chord.heads.rbegin(); head != chord.heads.rend(); ++head) {
        const int32_t accidental = spelling_.Accidental(head->key);
        int32_t& inForce = accidentals_[size_t(ptrdiff_t{head->step} + 48)];
        if (chord.chord->tiedBack) {
            if (accidental != Natural && inForce != accidental) inForce = unknown;
            continue;
        }
        const auto isBeside = [&](const ChordSigns::Head& other) {
            return &other != &*head && other.step == head->step;
        };
        const bool isAmbiguous = std::any_of(chord.heads.begin(), chord.heads.end(), isBeside);
        if (!isAmbiguous && accidental == (inForce ? inForce : int32_t{Natural})) continue;
        inForce = accidental;

        size_t column = 0;
        while (column < columns.size() && columns[column] - head->step < 6) ++column;
        if (column == columns.size()) columns.push_back(0);
        columns[column] = head->step;
        const int32_t right = edge - 1 - int32_t(column) * (scale_(6) + 1), y = Y(head->step);
        const auto add = [&](int32_t width, int32_t above, int32_t height) {
            Add(chord, accidental, {right - scale_(width), y - scale_(above), scale_(width), scale_(height)}, head->id);
        };
        if (accidental == Sharp) add(6, 6, 13);
        if (accidental == Flat) add(5, 8, 12);
        if (accidental == Natural) add(4, 7, 15);
    }
}

void BarOfChords::AddDots(ChordSigns& chord) const {
    if (!chord.chord->dots) return;
    const int32_t size = 2 * scale_.line / 5, right = chord.right + 2;
    int32_t lowest = INT32_MAX;  // space that has a dot
    for (auto head = chord.heads.rbegin(); head != chord.heads.rend(); ++head) {
        int32_t space = head->step | 1;  // that of a note on a line is above it
        if (space >= lowest) space = head->step % 2 ? lowest : head->step - 1;
        if (space >= lowest) continue;
        lowest = space;
        for (int32_t dot = 0; dot < chord.chord->dots; ++dot)
            Add(chord, Dot, {right + dot * (size + 2), Y(space) - size / 2, size, size}, head->id);
    }
}

}  // namespace

int32_t Staff::Y(int32_t step, const StaffScale& scale) const {
    const int32_t halves = step * scale.line;
    return middleC - (halves - (halves & 1)) / 2;
}

std::vector<int32_t> Staff::LedgerLines(int32_t lowest, int32_t highest) const {
    std::vector<int32_t> steps;
    for (int32_t step = middleStep + 6; step <= highest; step += 2) steps.push_back(step);
    for (int32_t step = middleStep - 6; step >= lowest; step -= 2) steps.push_back(step);
    return steps;
}

Spelling::Spelling(const std::array<int32_t, 12>& tones) {
    constexpr std::array<bool, 12> major{true, false, true, false, true, true, false, true, false, true, false, true};
    int32_t best = -1, sharps = 0;
    for (const int32_t key : {0, 1, -1, 2, -2, 3, -3, 4, -4, 5, -5, 6}) {
        int32_t inScale = 0;
        for (int32_t tone = 0; tone < 12; ++tone)
            if (major[size_t(tone - 7 * key + 84) % 12]) inScale += tones[size_t(tone)];
        // In its minor key the leading note takes the place of the major's fifth.
        const auto count = [&](int32_t tone) { return tones[size_t(tone + 7 * key + 84) % 12]; };
        inScale += std::max(count(8) - count(7), 0);
        if (inScale > best) best = inScale, sharps = key;
    }
    flats_[10] = sharps < 2;  // Bb, Eb, Ab, Db and Gb, one after the other
    flats_[3] = sharps < 1;
    flats_[8] = sharps < 0;
    flats_[1] = sharps < -1;
    flats_[6] = sharps < -2;
}

int32_t Spelling::Accidental(int32_t key) const {
    constexpr std::array<bool, 12> black{false, true, false, true, false, false, true, false, true, false, true, false};
    if (!black[size_t(key % 12)]) return Natural;
    return flats_[size_t(key % 12)] ? Flat : Sharp;
}

int32_t Spelling::Step(int32_t key) const {
    constexpr std::array<int32_t, 12> below{0, 0, 1, 1, 2, 3, 3, 4, 4, 5, 5, 6};
    return (key / 12 - 5) * 7 + below[size_t(key % 12)] + flats_[size_t(key % 12)];
}

std::vector<ChordSigns> ChordsOf(const StaffBar& bar, const std::vector<StaffChord>& chords, const Staff& staff,
                                 const Spelling& spelling, const StaffScale& scale) {
    return BarOfChords(bar, staff, spelling, scale).Signs(chords);
}
