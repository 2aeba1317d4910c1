#pragma once

#include <vector>

#include "live/LiveSettings.h"
#include "sequence/MidiSequence.h"
#include "style/StylePreferences.h"

// The harmony of a song: the melody in channel 1 is played by the multi-voices that the song names, in channels 1 to 4,
// with harmony notes of the chords. Only the stretches that have a multi-voice are touched. Neither makes an undo step.

using MultiVoices = std::vector<CMultiVoice>;

/// Softer harmony notes have this percentage of the melody's velocity.
void BuildHarmony(CMidiSequence& song, const MultiVoices& voices, const StylePreferences& defaults,
                  int32_t harmonyPercent);

/// Removes all that an earlier build wrote.
void RemoveHarmony(CMidiSequence& song, const MultiVoices& voices);
