#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "sequence/MidiSequence.h"

/// Turns drum notes of one kit into those of another: each note gets another key and velocity, or goes.
struct NoteTable {
    struct Entry {
        int32_t note = 0;
        int32_t velocity = 0;  // change in percent
        bool remove = false;
    };
    std::array<Entry, 128> entries;

    NoteTable();  ///< changes nothing

    static constexpr size_t fileSize = 770;
    bool Read(std::span<const uint8_t> data);  ///< false, and nothing changed, when the file is too short
    std::vector<uint8_t> Write() const;

    /// Converts the chosen notes of a sequence, each once.
    void Convert(CMidiSequence& sequence, const std::function<bool(const CMidiEvent& noteOn)>& isChosen) const;
};
