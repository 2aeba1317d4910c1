#pragma once

#include <cstdint>
#include <random>

#include "sequence/BarEdits.h"

/// How much each aspect of the notes varies: 0 not at all, up to 10.
struct Varieties {
    int32_t bass = 0;  // other bass instruments for single bars
    int32_t pitch = 0, velocity = 0, start = 0, length = 0;
};

/// Varies the notes of some channels at random, as a band does that plays a bar again. Nothing crosses a beat, and
/// behind the bars all is as before. No undo step.
void Humanize(CMidiSequence& sequence, const BarRange& bars, Mask channels, const Varieties& varieties,
              std::mt19937& random);
