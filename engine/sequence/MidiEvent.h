#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string>

#include "zephnumbers.h"

class CMidiSequence;

/// One event. Its id is its place in the store.
struct CMidiEvent {
    int32_t ticks;
    int32_t value1, value2, value3;
    int32_t previous, next;  // ids in time order; those of head 0 are the last and the first event
    int32_t partner;         // a note's other half, 0 none
    int16_t status;          // a channel message with its channel, a meta type, or below 0 song data
    int8_t track;            // of the file that it came from, -1 for an added event
    uint8_t chain;           // 0 while it stands in the sequence, 1 when its place is free
};
static_assert(sizeof(CMidiEvent) == 32);

/// The note-off that ends a note-on.
constexpr int16_t NoteOffOf(int32_t noteOn) { return int16_t(MidiStatus::NoteOff + ChannelOfStatus(noteOn)); }

/// Whether it sets a channel's instrument or one of its controllers.
constexpr bool IsSetting(int32_t status) {
    return KindOfStatus(status) == MidiStatus::Controller || KindOfStatus(status) == MidiStatus::Program;
}

/// The eight basses of General MIDI.
constexpr int32_t firstBassProgram = 32, bassPrograms = 8;
constexpr bool IsBassProgram(int32_t program) {
    return program >= firstBassProgram && program < firstBassProgram + bassPrograms;
}

/// What few events have. One object never changes; a new value is a new object.
struct EventDetails {
    std::string text;
    std::weak_ptr<CMidiSequence> style;  // loaded for a style event
    int32_t microseconds = 0;            // exact length of a quarter note, 0 when the rounded tempo says it all
    int16_t width = 0, height = 0;       // pixels of the text on the staff
};
using DetailsPtr = std::shared_ptr<const EventDetails>;

/// An event on its way into a sequence. A note brings its end.
struct NewEvent {
    CMidiEvent event;
    int32_t end = 0, release = 0;  // tick and velocity of a note's note-off
    EventDetails details;
};

struct TimeSignature {
    int32_t numerator = 4, denominator = 4;

    /// The nearest possible one: numerator 1 to 99; a denominator that is no note value from 1 to 32 becomes 4.
    TimeSignature Corrected() const;
    bool operator==(const TimeSignature&) const = default;
};

/// The nearest number of ticks in a quarter note that a sequence can have.
constexpr int32_t PossibleResolution(int32_t ticksPerQuarter) { return std::clamp(ticksPerQuarter, 24, 7680); }

/// Bar and beat from 1, tick within the beat from 0.
struct BarPosition {
    int32_t bar = 1, beat = 1, tick = 0;
};
