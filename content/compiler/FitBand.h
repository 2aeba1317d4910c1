#pragma once

#include <bitset>
#include <cstdint>

#include "sequence/MidiSequence.h"

namespace content {

/// Notes whatever their octave; bit 0 is C.
using Pitches = std::bitset<12>;

/// Ticks of a song in which a tune is played, and the notes that the tune has.
struct Passage {
    int32_t start, end;
    Pitches tune;
};

/// A style knows the chord, musicians also know the tune. What the band plays beside the chord moves to the nearest
/// note that the tune has and that does not rub against what the voices sing at that time.
void FitBand(CMidiSequence& song, const Passage& passage);

}  // namespace content
