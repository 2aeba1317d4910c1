#pragma once

#include <gtest/gtest.h>

#include <map>

#include "sequence/MidiSequence.h"

/// Events in time order, every note with its end behind it, none overlapping another of its key.
inline void ExpectSound(const CMidiSequence& sequence) {
    std::map<int32_t, int32_t> sounding;
    int32_t last = 0;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        ASSERT_GE(event.ticks, last);
        last = event.ticks;
        if (!IsNote(event.status)) continue;
        int32_t& note = sounding[(event.status & 15) * 128 + event.value1];
        ASSERT_EQ(sequence.At(event.partner).partner, id);
        ASSERT_EQ(note, IsNoteOn(event.status) ? 0 : event.partner);
        note = IsNoteOn(event.status) ? id : 0;
    }
    for (const auto& [key, note] : sounding) ASSERT_EQ(note, 0);
}
