#include "shared/music/Keyboard.h"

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

}  // namespace

QString GlobalStuff::KeyName(int32_t liveKey) {
    QString name;
    Guarded("Global.KeyName", [&] { name = keyNames[Engine(GetKeyCode)(liveKey) & 127]; });
    return name;
}

void GlobalStuff::InitKeyChords() {
    KeyChord = {};
    for (CKeyChord& chord : KeyChord) chord.Key.fill(-1);
    for (size_t chord = 0; chord < std::size(chordKeyCodes); ++chord) KeyChord[chord].KeyCode = chordKeyCodes[chord];
}
