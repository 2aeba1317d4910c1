#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "views/StaffNotes.h"

/// All that the staff shows of a song, in the order of time.
struct StaffSong {
    explicit StaffSong(const CMidiSequence& sequence);

    struct Event {
        int32_t tick, status, id;
        bool wordGoesOn = false;  // in the next text of its kind
    };
    std::array<std::vector<StaffNote>, 16> notes;    // of each channel
    std::array<std::vector<StaffNote>, 16> patches;  // the key is the program
    std::vector<Event> texts;                        // lyrics, texts and chords
    std::vector<Event> changes;                      // of style, variation and multi-voice
    int32_t lastTick = 0, lastEnd = 0;               // of all events but note-offs, and of these

    /// The last bar with something in it. A note that ends on a bar line, or a little later, is over by then.
    int32_t LastBar(const CMidiSequence& sequence, const StaffGrid& grid) const;
};

/// Those that begin in a bar.
std::span<const StaffSong::Event> EventsIn(const std::vector<StaffSong::Event>& events, const StaffBar& bar);
