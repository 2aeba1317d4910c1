#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

/// Files hold these numbers.
namespace ChordType {
enum Code : int32_t {
    Major,
    Six,
    Major7,
    Major7Sharp11,
    Add9,
    Major9,
    SixNine,
    Augmented,
    Minor,
    Minor6,
    Minor7,
    Minor7Flat5,
    MinorAdd9,
    Minor9,
    Minor11,
    MinorMajor7,
    MinorMajor9,
    Diminished,
    Diminished7,
    Seven,
    SevenSus4,
    SevenFlat5,
    Nine,
    SevenSharp11,
    Thirteen,
    SevenFlat9,
    SevenFlat13,
    SevenSharp9,
    Major7Augmented,
    SevenAugmented,
    Octave,
    Fifth,
    Sus4,
    Sus2,
};
}

/// A chord as a value: root 0 (C) to 11 or -1 for none, a ChordType, bass 0 to 11 or -1 for none of its own.
struct CChord {
    static constexpr int32_t types = ChordType::Sus2 + 1;

    int32_t root = -1;
    int32_t type = ChordType::Major;
    int32_t bass = -1;

    bool operator==(const CChord&) const = default;
    explicit operator bool() const { return root >= 0 && root < 12; }

    /// Reads "Am7/G". Without a root at the text's very start there is no chord.
    static CChord Read(std::string_view text);

    /// "Am7/G", or "none".
    std::string Name() const;

    /// Semitones above the root, some of them above the octave.
    std::span<const int8_t> Tones() const;

    /// Its notes whatever their octave: bit 0 for C to 11 for B.
    uint32_t Pitches() const;

    /// The highest chord tone at least three semitones below a melody note, which sounds well with it; -1 for none.
    int32_t HarmonyNote(int32_t key) const;

    /// "m7" for type 10; empty for a major chord and an impossible type.
    static std::string_view TypeName(int32_t type);
};

/// A root or bass, moved by any number of semitones. -1, for none, stays.
constexpr int32_t TransposedRoot(int32_t root, int32_t semitones) {
    return root < 0 ? root : (root % 12 + semitones % 12 + 12) % 12;
}

/// "C" to "B" for 0 to 11, else empty.
std::string_view RootName(int32_t root);

/// "C5" for key 60; empty outside 0 to 127.
std::string NoteName(int32_t key);

/// The key of a note name such as "Eb5" or "D#5"; -1 for any other text.
int32_t NoteNumber(std::string_view name);

/// A text without blanks and control characters around it.
std::string_view Trimmed(std::string_view text);
