#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "sequence/MidiSequence.h"

/// Takes down the channel messages of a player, in time order, and adds them to a song: notes with their ends, all
/// marked as made by the engine, so that they can be told from the musician's own.
class MessageWriter {
public:
    static constexpr int32_t mark = 1;  // third value of the events
    static bool IsMarked(const CMidiEvent& event) { return event.value3 == mark; }

    void Write(int32_t tick, int32_t status, int32_t data1, int32_t data2);
    void WriteTempo(int32_t tick, int32_t tempo);

    /// Behind the song's own events at each tick: banks, programs, controllers, notes. A tempo takes the place of the
    /// one that stands there.
    void AddTo(CMidiSequence& song);

private:
    std::vector<NewEvent> events_;
    std::array<std::array<size_t, 128>, 16> sounding_{};  // place of each key's note, from 1; 0 silent
};
