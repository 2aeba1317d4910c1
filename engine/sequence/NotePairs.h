#pragma once

#include <array>

#include "sequence/MidiSequence.h"

/// Finds each note's end as the events pass by in time order. Note-offs that end nothing go, doubled notes too, and a
/// note that begins while another of its key sounds ends that one. In a file a note ends in its own track.
class CMidiSequence::NotePairs {
public:
    explicit NotePairs(CMidiSequence& sequence) : sequence_(sequence) {}

    /// Returns the event to go on with.
    int32_t Pass(int32_t id);

    /// Ends what still sounds, at the last tick.
    void End();

private:
    struct Key {
        int32_t sounding = 0, ended = 0;  // notes
        int32_t surplus = 0;              // note-offs still to come of notes that were cut short
        int32_t elsewhere = 0;            // the same for notes of other tracks
    };

    int32_t NoteOff(int32_t id, Key& key);
    int32_t NoteOn(int32_t id, Key& key);
    int32_t KeepLouder(int32_t id, Key& key);
    bool IsFromOtherTrack(int32_t a, int32_t b) const;
    void EndSounding(Key& key, int32_t next);
    int32_t NewEnd(int32_t noteOn);
    int32_t Drop(int32_t id);

    CMidiSequence& sequence_;
    std::array<Key, size_t{16} * 128> keys_{};
};
