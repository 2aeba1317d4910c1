#pragma once

#include <array>
#include <cstdint>

#include "sequence/BarEdits.h"

// Edits of all notes and controllers of a range of bars. None makes an undo step. A note belongs to the range in which
// it begins, and in a style it stays in its part.

/// Moves notes to the grid: 0 quarters, 1 their triplets, 2 eighths, 3 triplets, up to 7.
void Quantize(CMidiSequence& sequence, const BarRange& bars, Mask channels, int32_t resolution);

/// Chords move with their bass, whatever the channels.
void Transpose(CMidiSequence& sequence, const BarRange& bars, Mask channels, int32_t semitones, bool chords);

/// Brings the values 0 to 127 into the range from low to high.
struct Adjustment {
    bool velocities = false, controllers = false;
    int32_t controller = -1;  // only this one; below 0 all
    int32_t low = 0, high = 127;
};
void Adjust(CMidiSequence& sequence, const BarRange& bars, Mask channels, const Adjustment& adjustment);

/// The new channel for each; above 15 it stays.
void SwitchChannels(CMidiSequence& sequence, const BarRange& bars, const std::array<uint8_t, 16>& map);

/// Moves channel messages (of a channel, -1 all), lyrics or texts. What they meet on their way to the front makes room.
enum class Slides { Channel, Lyrics, Texts };
void Slide(CMidiSequence& sequence, const BarRange& bars, Slides what, int32_t channel, int32_t ticks);
