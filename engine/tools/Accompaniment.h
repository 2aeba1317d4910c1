#pragma once

#include "sequence/MidiSequence.h"
#include "style/StylePreferences.h"

// The accompaniment of a song, in channels 9 to 16: what the style player would play to the song's styles, parts and
// chords. Without a loaded style nothing is done. Neither makes an undo step.

/// Brings the song's bars into line with its styles, then writes the accompaniment of the whole song.
void BuildAccompaniment(CMidiSequence& song, const StylePreferences& preferences);

/// Removes all that an earlier build wrote.
void RemoveAccompaniment(CMidiSequence& song);
