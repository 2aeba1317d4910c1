#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <limits>
#include <optional>

#include "chords/Chord.h"

/// How held keys make a chord.
enum class ChordMethod : int32_t {
    FullFingered,    // all tones are played
    SingleYamaha,    // the highest key is the root, white and black keys below it choose the type
    SingleRoland,    // the root, and a key that chooses the type
    FingeredOnBass,  // full fingered, and the lowest key is the bass
    FullKeyboard,    // the same for the lowest octave that is played, on the whole keyboard
    Guitar,          // full fingered, for strings that ring on
    FreeForm,        // any keys give the chord that fits best
};

using KeySet = std::bitset<128>;

/// The chord that keys make; none when the method knows no chord of them.
CChord ChordOfKeys(ChordMethod method, const KeySet& keys);

/// The lowest of three adjacent keys when these are the lowest of the set, else -1. With the full fingered method this
/// is a signal and no chord.
int32_t SignalOfKeys(const KeySet& keys);

/// The type that makes a minor chord of another one.
int32_t MinorType(int32_t type);

/// Follows the keys that a musician holds. The keys of a grip never go down together, so a chord counts a moment after
/// the last of them; letting go changes nothing. All times are nanoseconds and come from the caller.
class CChordReader {
public:
    static constexpr int64_t never = std::numeric_limits<int64_t>::max();

    struct Reading {
        CChord chord;
        int32_t velocity;  // of the hardest key
        int64_t played;    // when the last key went down
        int64_t due;       // when the chord counts
        bool letGo;        // what is left of another grip
    };

    /// Forgets the keys and what waits.
    void SetMethod(ChordMethod method);
    ChordMethod Method() const { return method_; }

    /// Returns the signal that this key completes, -1 for none.
    int32_t KeyDown(int32_t key, int32_t velocity, int64_t time);
    void KeyUp(int32_t key, int64_t time);

    /// The newest chord that nobody has taken yet, whether it counts already or not.
    const std::optional<Reading>& Waiting(int64_t now);

    /// The same once it counts.
    std::optional<Reading> Take(int64_t now);

    /// When to ask again; never when only a key can bring something new.
    int64_t NextTime() const;

private:
    struct Key {
        int32_t velocity = 0;
        int64_t struck = 0;
    };

    void Match(const KeySet& keys, int64_t now);
    KeySet Ringing(int64_t now) const;

    ChordMethod method_ = ChordMethod::FullFingered;
    KeySet down_, struck_;  // struck_: ever
    std::array<Key, 128> keys_;
    std::optional<Reading> waiting_;
    CChord newest_;  // that was read
    int64_t lastDown_ = 0;
    int64_t matchAgain_ = never;
};
