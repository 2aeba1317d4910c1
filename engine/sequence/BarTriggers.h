#pragma once

#include <cstdint>

#include "sequence/MidiSequence.h"

// A freely played song gets its bars: a trigger note marks each first beat. Channels count from 0; no undo step.

struct TriggerNote {
    int32_t channel = 0;
    int32_t key = -1;  // -1 any
};

/// Moves triggers onto the nearest notes of another channel, when one is near: within an eighth, a sixteenth or a
/// thirty-second note for resolution 0 to 2.
void SnapTriggers(CMidiSequence& sequence, const TriggerNote& trigger, int32_t channel, int32_t resolution);

/// Stretches the music so that each trigger begins a bar, and puts a tempo in its place by which all sounds as before.
void MakeBars(CMidiSequence& sequence, const TriggerNote& trigger);
