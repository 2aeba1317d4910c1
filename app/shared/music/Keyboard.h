#pragma once

#include <QString>
#include <array>
#include <cstdint>
#include <vector>

/// A key of the computer keyboard that plays a chord in the sequencer window.
struct CKeyChord {
    std::array<int32_t, 10> Key;  // keys of the 88-key piano, the lowest is 0 (note 21); -1 for an empty place
    int32_t KeyCode = 0;          // as in KeyTable; 0 for a chord that no key plays
};

/// A key of the computer keyboard that plays a note.
struct NoteKey {
    int32_t note;
    int32_t liveKey;  // for KeyName and GetKeyCode
};

namespace GlobalStuff {

inline std::array<CKeyChord, 20> KeyChord;

/// What is printed on the key that plays a live key (0 to 127).
QString KeyName(int32_t liveKey);

bool IsBlackKey(int32_t note);

/// The computer keyboard as three octaves of a piano: from G3 up, or moved by some white keys.
std::vector<NoteKey> NoteKeys(int32_t shift);

/// Gives the chord keys their places on the keyboard, F1 to Page Down, and empties their chords.
void InitKeyChords();

}  // namespace GlobalStuff
