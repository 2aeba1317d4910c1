#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

/// What one channel of the loop library plays from a marker to the next one. Never changes once it is made.
struct MidiLoop {
    /// Times are 480ths of a quarter note from the loop's start. Kinds are statuses without channel.
    struct Event {
        int32_t tick, length;
        int32_t kind, data1, data2;

        bool operator==(const Event&) const = default;
    };

    std::string name;  // of the group to which it belongs
    int32_t channel = 0, program = 0, bankMsb = 0, bankLsb = 0, volume = 127;
    int32_t start = 0, end = 0;  // in the library's ticks
    int32_t barTicks = 0, bars = 0;
    std::vector<Event> setUp;  // chooses the instrument
    std::vector<Event> events;

    bool IsDrums() const { return channel == MidiChannel::Drums; }

    /// Whether another loop is this one in a library that was edited; program and banks may be other ones.
    bool IsLike(const MidiLoop& other) const { return name == other.name && channel == other.channel; }
    bool HasSoundOf(const MidiLoop& other) const {
        return program == other.program && bankMsb == other.bankMsb && bankLsb == other.bankLsb;
    }
};

using MidiLoops = std::vector<std::shared_ptr<const MidiLoop>>;

/// Each marker opens a group, one called "END" only ends the last. A group has a loop for the drums and one for each
/// program that is chosen at its marker, if they play anything.
MidiLoops ReadLoops(const CMidiSequence& library);

/// Writes a loop's volume into the library, with undo step.
void SetLoopVolume(CMidiSequence& library, const MidiLoop& loop, int32_t volume);
