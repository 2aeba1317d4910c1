#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "sequence/MidiSequence.h"

// Edits of one event as lists, fields and menus make them: each is an undo step, and a text that makes no sense changes
// nothing. In a style an event stays in its part, and times count from the part's start.

/// Without a test of the values; a note needs its note-off added too.
int32_t AddEvent(CMidiSequence& sequence, const CMidiEvent& event, std::string_view text);

/// A copy directly behind the event, or a new event of a kind from 0 to 10 at the start of a bar; -1 for another kind.
int32_t InsertCopy(CMidiSequence& sequence, int32_t id);
int32_t InsertEvent(CMidiSequence& sequence, int32_t kind, int32_t channel, int32_t bar);

/// The note-off has the same values.
int32_t InsertNote(CMidiSequence& sequence, const CMidiEvent& noteOn, int64_t end);

/// Returns the event before it.
int32_t DeleteEvent(CMidiSequence& sequence, int32_t id);

void MoveEvent(CMidiSequence& sequence, int32_t id, int64_t tick);    ///< a note keeps its length
void MoveEnd(CMidiSequence& sequence, int32_t noteOn, int64_t tick);  ///< of a note alone

void SetValues(CMidiSequence& sequence, int32_t id, int32_t value1, int32_t value2, int32_t value3);

/// Another kind of event with that kind's first values; channel 0 to 15.
void SetKind(CMidiSequence& sequence, int32_t id, int32_t kind, int32_t channel);

void SetTimeText(CMidiSequence& sequence, int32_t id, std::string_view text);     ///< bar:beat:tick
void SetChannelText(CMidiSequence& sequence, int32_t id, std::string_view text);  ///< 1 to 16
void SetValue1Text(CMidiSequence& sequence, int32_t id, std::string_view text);
void SetValue2Text(CMidiSequence& sequence, int32_t id, std::string_view text);
void SetLengthText(CMidiSequence& sequence, int32_t id, std::string_view text);  ///< quarter notes:ticks

/// A program change with the bank selects in front of it; -1 for a missing one.
struct Patch {
    int32_t program = -1, msb = -1, lsb = -1;
};
Patch PatchOf(const CMidiSequence& sequence, int32_t id);
void SetPatch(CMidiSequence& sequence, int32_t id, const Patch& patch);

/// Steps the value that a field shows. fieldPart: 1 bars or, in a length, quarter notes, 2 beats, else ticks.
enum class EventField { Time = 1, Channel, Value1, Value2, Length };
std::string Scrolled(const CMidiSequence& sequence, int32_t id, EventField field, int32_t fieldPart, int32_t delta,
                     std::string_view text);
