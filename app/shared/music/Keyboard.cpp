#include "shared/music/Keyboard.h"

#include <cstdlib>
#include <iterator>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"

namespace {

// By code, as printed on a US keyboard.
constexpr const char* keyNames[] = {
    // clang-format off
    "A", "S", "D", "F", "H", "G", "Z", "X", "C", "V", "<", "B", "Q", "W", "E", "R",
    "Y", "T", "1", "2", "3", "4", "6", "5", "=", "9", "7", "-", "8", "0", "]", "O",
    "U", "[", "I", "P", "Return", "L", "J", "'", "K", ";", "\\", ",", "/", "N", "M", ".",
    "Tab", "Space", "`", "Back", "", "Esc", "Super", "Super", "Shift", "Caps Lock", "Alt", "Ctrl", "Shift", "Alt", "Ctrl", "",
    "", "Num .", "", "Num *", "", "Num +", "", "Num Lock", "", "", "", "Num /", "Enter", "", "Num -", "",
    "", "", "Num 0", "Num 1", "Num 2", "Num 3", "Num 4", "Num 5", "Num 6", "Num 7", "", "Num 8", "Num 9", "", "", "",
    "F5", "F6", "F7", "F3", "F8", "F9", "", "F11", "", "Print", "", "", "", "F10", "", "F12",
    "", "", "Insert", "Home", "PgUp", "Delete", "F4", "End", "F2", "PageDn", "F1", "Left", "Right", "Down", "Up", "",
    // clang-format on
};
static_assert(std::size(keyNames) == 128);

constexpr int32_t chordKeyCodes[] = {122, 120, 99,  118, 96,  97,  98,  100, 101,   // F1 to F9
                                     109, 103, 111, 114, 117, 115, 119, 116, 121};  // F10 to F12, Insert to Page Down

/// The rows of the computer keyboard that play white and black keys, as keys of the live window, from left to right.
constexpr int32_t whiteRow[] = {56, 57, 58, 59, 60, 61, 62, 63, 64, 65, 29, 30, 31, 32, 33, 34, 35, 36, 37, 38, 39, 40};
constexpr int32_t blackRow[] = {44, 45, 46, 47, 48, 49, 50, 51, 52, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26};
constexpr int32_t homeNote = 43;  // of the first white key, when nothing is shifted

}  // namespace

QString GlobalStuff::KeyName(int32_t liveKey) {
    QString name;
    Guarded("Global.KeyName", [&] { name = keyNames[Engine(GetKeyCode)(liveKey) & 127]; });
    return name;
}

bool GlobalStuff::IsBlackKey(int32_t note) {
    const int32_t inOctave = note % 12;
    return inOctave == 1 || inOctave == 3 || inOctave == 6 || inOctave == 8 || inOctave == 10;
}

std::vector<NoteKey> GlobalStuff::NoteKeys(int32_t shift) {
    int32_t note = homeNote;
    for (int32_t step = shift < 0 ? -1 : 1, left = std::abs(shift); left > 0; --left) {
        note += step;
        if (IsBlackKey(note)) note += step;
    }
    std::vector<NoteKey> keys;
    for (size_t white = 0; white < std::size(whiteRow); ++white, ++note) {
        keys.push_back({note, whiteRow[white]});
        // The computer key between two white ones plays nothing where the piano has no black key.
        if (white < std::size(blackRow) && IsBlackKey(note + 1)) keys.push_back({++note, blackRow[white]});
    }
    return keys;
}

void GlobalStuff::InitKeyChords() {
    KeyChord = {};
    for (CKeyChord& chord : KeyChord) chord.Key.fill(-1);
    for (size_t chord = 0; chord < std::size(chordKeyCodes); ++chord) KeyChord[chord].KeyCode = chordKeyCodes[chord];
}
