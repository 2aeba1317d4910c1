#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "sequence/MidiSequence.h"

// Edits of whole bars. None makes an undo step. Notes are whole: one that crosses an edge of the bars keeps its part
// outside of them.

/// Both bars belong to the range; 0 or less means the first and the last.
struct BarRange {
    int32_t from = 0, thru = 0;
};

/// The same in ticks; the end doesn't belong to it.
struct TickRange {
    int64_t from, to;
    bool Holds(int64_t tick) const { return tick >= from && tick < to; }
};
TickRange TicksOf(const CMidiSequence& sequence, const BarRange& bars);

/// Channels or kinds of events, a bit each.
using Mask = uint16_t;
constexpr Mask all = 0xFFFF;
constexpr bool Has(Mask mask, int32_t bit) { return mask >> bit & 1; }

/// From a text of "1" and other characters.
Mask ReadMask(std::string_view text);

/// Which events are copied. Bits of kinds: 0 notes, 1 controllers, 2 programs, 3 wheel, 4 lyrics, 5 chords, 6 styles, 7
/// multi-voices, 8 system exclusive, 9 tempo, 10 channel pressure, 11 texts, 12 markers, 13 variations, 14 time
/// signatures, 15 melody. Key pressure goes with any kind of channel message.
struct EventSelection {
    Mask channels = all, kinds = all;
    int32_t controller = -1;  // only this one; below 0 all

    bool Takes(const CMidiEvent& event) const;
};

/// Into the sequence's clipboard, timed from the start of the bars. A cut moves nothing.
void CopyBars(CMidiSequence& sequence, const BarRange& bars, const EventSelection& selection);
void CutBars(CMidiSequence& sequence, const BarRange& bars, const EventSelection& selection);

/// Adds all events of a source from a bar on, each behind those at its tick; in a style as far as the part goes. With a
/// channel from 0 to 15 all go there. What only means something in its own song can be left out.
void PasteBars(CMidiSequence& sequence, const CMidiSequence& source, int32_t bar, int32_t channel = -1,
               bool leaveSongData = false);

/// Pastes a whole song, with the time signature in which it begins.
void ImportBars(CMidiSequence& sequence, const CMidiSequence& source, int32_t bar, int32_t channel);

void DeleteBars(CMidiSequence& sequence, const BarRange& bars);    ///< what follows moves earlier
void ClearRange(CMidiSequence& sequence, const TickRange& range);  ///< nothing moves

/// Empty bars in the metre of the bar that they push away, or of the one that they follow.
void InsertBars(CMidiSequence& sequence, int32_t before, int32_t count);
void AppendBars(CMidiSequence& sequence, int32_t behind, int32_t count);

/// Ahead of the events at its tick. Nothing moves.
void AddSignature(CMidiSequence& sequence, int32_t tick, const TimeSignature& signature);

/// Removes the events of a range that are taken. Notes that begin ahead of it end there; of those that go on behind it
/// that part stays when asked for. Leaves the pairing of notes to the caller.
using EventFilter = std::function<bool(const CMidiEvent&)>;
void TakeOut(CMidiSequence& sequence, const TickRange& range, bool keepTails, const EventFilter& takes);
