#pragma once

#include <algorithm>
#include <cstdint>

#include "sequence/MidiEvent.h"

/// Small changes at random, so that a repeated pattern sounds played and not copied. `variety` is 1 to 10; `random`
/// gives a new non-negative number at each call.
namespace Variety {

int32_t Velocity(int32_t velocity, int32_t variety, auto random) {
    const int32_t room = velocity < 64 ? velocity - 1 : 127 - velocity;
    const bool softer = random() % 2;
    const int32_t most = variety * ((softer ? velocity - 1 : room) / 20);
    if (most < 2) return velocity;
    const int32_t change = random() % most;
    return std::clamp(softer ? velocity - change : velocity + change, 1, 127);
}

/// An octave up for a low key, down for a high one, now and then.
int32_t Key(int32_t key, int32_t variety, auto random) {
    if (random() % (20 - variety)) return key;
    return key < 60 ? key + 12 : key - 12;
}

/// Whether a bar has another bass, and which program.
bool ChangesBass(int32_t variety, auto random) { return random() % (11 - variety) == 0; }
int32_t BassProgram(auto random) { return firstBassProgram + random() % bassPrograms; }

}  // namespace Variety
