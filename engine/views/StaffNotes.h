#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <vector>

#include "sequence/MidiEvent.h"

// From what was played to what is written: chords and rests with values, dots, ties and triplets. Written time is
// counted in 96ths of a whole note, so that a thirty-second note and an eighth of a triplet are both whole numbers.

constexpr int32_t wholeNote = 96, quarterNote = 24, thirtySecond = 3;

/// A bar as the staff writes it.
struct StaffBar {
    StaffBar(const CMidiSequence& sequence, int32_t number);

    int32_t Tick(int64_t unit) const;
    int32_t Unit(int64_t tick) const;  ///< the nearest one

    /// Ticks until a written length is over.
    int64_t Ticks(int64_t units) const;

    int32_t Beat() const { return wholeNote / signature.denominator; }

    /// In 6/8, 9/8 and the like three beats belong together.
    bool HasTriples() const { return signature.numerator > 3 && signature.numerator % 3 == 0; }

    int32_t number, firstTick, endTick;
    int32_t wholeTicks;  // of a whole note
    int32_t length;      // in units
    TimeSignature signature;
};

/// The steps on which notes begin, and those to which they last, in units.
struct StaffGrid {
    int32_t start = 6, length = 24;
};

struct StaffNote {
    int32_t tick, key, id;
};

/// Several notes as one, or a rest.
struct StaffChord {
    int32_t start = 0;  // in its bar, in units
    int32_t value = 1;  // 1 a whole note, 2 a half, up to 32
    int32_t dots = 0;
    int32_t triplet = 0;  // length in units of the triplet that it is part of, 0 none
    bool fillsBar = false;
    bool tiedBack = false, tiedOn = false;
    std::vector<StaffNote> notes;  // a key each, from the lowest up; none in a rest
};

/// From this tick on played notes are written in this bar and not in the one before: a little early counts.
int32_t FirstWrittenTick(const CMidiSequence& sequence, int32_t bar, const StaffGrid& grid);

/// Swing reads best as a dotted note and a short one, unless the bar has true triplets. That is decided for all staves
/// together, so that what sounds together stands in one column.
class StaffSwing {
public:
    StaffSwing(const CMidiSequence& sequence, const StaffGrid& grid) : sequence_(sequence), grid_(grid) {}

    void AddStaff(std::span<const StaffNote> notes) { staves_.push_back(notes); }
    bool IsInTriplets(const StaffBar& bar);

private:
    const CMidiSequence& sequence_;
    const StaffGrid grid_;
    std::vector<std::span<const StaffNote>> staves_;
    std::map<int32_t, bool> bars_;  // that have been asked for
};

/// Writes the notes of one staff, which come in the order of time, for some bars in a row.
std::vector<std::vector<StaffChord>> WriteNotes(const CMidiSequence& sequence, std::span<const StaffNote> notes,
                                                std::span<const StaffBar> bars, const StaffGrid& grid,
                                                StaffSwing& swing);
