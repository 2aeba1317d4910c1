#pragma once

#include "sequence/MidiSequence.h"

// The bars of a song as its styles need them. None makes an undo step.

/// From each style event on, a bar of the song lasts as long as one of the style. Events keep their distance from the
/// start of their bar, notes their length.
void FitBars(CMidiSequence& song);

/// Inserts bars into intros and endings that are shorter than in their style, and deletes empty ones from longer ones.
void FitIntrosAndEndings(CMidiSequence& song);

/// Deletes the bars of each intro behind its first one, when nothing happens in them.
void CloseIntros(CMidiSequence& song);
