#pragma once

#include <array>
#include <cstdint>
#include <random>

#include "chords/Chord.h"
#include "zephnumbers.h"

namespace zeph {

using Random = std::minstd_rand;

/// A number from 0 to count - 1.
int32_t Draw(Random& random, int32_t count);

/// Whether something happens whose chance is given as a level from 0 (never) to 8 (always).
bool ChanceResult(int32_t level, Random& random);

}  // namespace zeph

/// A note generator: what it plays over a chord, how often, and on which sound. Values may be anything.
struct CInstrument {
    int32_t id = -1;  // -1 deleted
    int32_t program = 0, bankMsb = 0, bankLsb = 0;
    int32_t type = GeneratorType::Chord, subtype = ArpeggioType::AtRandom;
    int32_t lowestNote = 0, highestNote = 127;
    int32_t barFrequency = 0, beatFrequency = 0, tickFrequency = 0;  // chance levels
    int32_t volume = 100, velocity = 100;

    bool operator==(const CInstrument&) const = default;

    /// All of them, in the order of files and calls.
    static auto Fields(auto& instrument) {
        return std::array{
            &instrument.id,           &instrument.program,       &instrument.bankMsb,       &instrument.bankLsb,
            &instrument.type,         &instrument.subtype,       &instrument.lowestNote,    &instrument.highestNote,
            &instrument.barFrequency, &instrument.beatFrequency, &instrument.tickFrequency, &instrument.volume,
            &instrument.velocity};
    }
};

/// A drum that is struck by chance.
struct CPercussion {
    int32_t id = -1;
    int32_t drumNote = 0;
    int32_t barFrequency = 0, beatFrequency = 0, tickFrequency = 0;
    int32_t velocity = 0;

    bool operator==(const CPercussion&) const = default;

    static auto Fields(auto& percussion) {
        return std::array{&percussion.id,
                          &percussion.drumNote,
                          &percussion.barFrequency,
                          &percussion.beatFrequency,
                          &percussion.tickFrequency,
                          &percussion.velocity};
    }
};

/// The keys that are struck together.
struct GeneratedKeys {
    std::array<int32_t, 5> keys;
    size_t count = 0;

    void Add(int32_t key);  ///< once
    const int32_t* begin() const { return keys.data(); }
    const int32_t* end() const { return keys.data() + count; }
};

/// Chooses a generator's notes. Remembers the last one, so that a line goes on.
class NoteGenerator {
public:
    GeneratedKeys Next(const CInstrument& instrument, const CChord& chord, zeph::Random& random);

private:
    int32_t previous_ = -1;
    bool down_ = false;
};
