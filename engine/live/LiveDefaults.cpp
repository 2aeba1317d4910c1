#include <algorithm>
#include <span>

#include "live/LiveFunctions.h"
#include "live/LiveSettings.h"

using namespace LiveFunctionNumber;

namespace {

struct Voice {
    std::string_view name;
    int32_t patch;
    int32_t second = -1;  // patch of a softer second sound
    VoiceChannel::Hand hand = VoiceChannel::Right;
};

constexpr Voice voices[] = {
    {"Grand Piano", 0},
    {"Bright Piano", 1},
    {"Electric Piano", 4},
    {"FM Piano", 5},
    {"Honky-tonk", 3},
    {"Harpsichord", 6},
    {"Clavinet", 7},
    {"Music Box", 10},
    {"Vibraphone", 11},
    {"Marimba", 12},
    {"Drawbar Organ", 16},
    {"Percussive Organ", 17},
    {"Rock Organ", 18},
    {"Church Organ", 19},
    {"Accordion", 21},
    {"Harmonica", 22},
    {"Bandoneon", 23},
    {"Piano & Strings", 0, 48},
    {"Nylon Guitar", 24},
    {"Steel Guitar", 25},
    {"Jazz Guitar", 26},
    {"Clean Guitar", 27},
    {"Overdrive Guitar", 29},
    {"Distortion Guitar", 30},
    {"Violin", 40},
    {"Cello", 42},
    {"Strings", 48},
    {"Slow Strings", 49},
    {"Synth Strings", 50},
    {"Choir Aahs", 52},
    {"Voice Oohs", 53},
    {"Trumpet", 56},
    {"Trombone", 57},
    {"Muted Trumpet", 59},
    {"French Horn", 60},
    {"Brass Section", 61},
    {"Synth Brass", 62},
    {"Soprano Sax", 64},
    {"Alto Sax", 65},
    {"Tenor Sax", 66},
    {"Oboe", 68},
    {"Clarinet", 71},
    {"Flute", 73},
    {"Pan Flute", 75},
    {"Whistle", 78},
    {"Ocarina", 79},
    {"Square Lead", 80},
    {"Saw Lead", 81},
    {"Warm Pad", 89},
    {"Polysynth", 90},
    {"Accordion Duet", 21, -1, VoiceChannel::RightClose},
    {"Trumpet Duet", 56, -1, VoiceChannel::RightClose},
    {"Sax Trio", 65, -1, VoiceChannel::RightBoth},
    {"Clarinet Duet", 71, -1, VoiceChannel::RightWide},
    {"Strings Harmony", 48, -1, VoiceChannel::RightBoth},
    {"Brass Harmony", 61, -1, VoiceChannel::RightBoth},
    {"Organ Harmony", 16, -1, VoiceChannel::RightBoth},
    {"Choir Harmony", 52, -1, VoiceChannel::RightBoth},
    {"Piano & Choir", 0, 52},
    {"Guitar & Strings", 24, 48},
};

constexpr std::string_view unusedVoice = "ZZZ";  // sorts last and is left out of lists

VoiceChannel Sound(VoiceChannel::Hand hand, int32_t patch, int32_t volume, int32_t midiChannel) {
    return {.hand = hand, .patch = patch, .volume = volume, .midiChannel = midiChannel};
}

CMultiVoice MultiVoice(const Voice& voice) {
    CMultiVoice multiVoice{std::string(voice.name), {}};
    multiVoice.channels = {Sound(voice.hand, voice.patch, -1, 0),
                           {.midiChannel = 1},
                           Sound(VoiceChannel::Left, 48, 70, 2),
                           Sound(VoiceChannel::Bass, 32, -1, 3)};
    if (voice.second >= 0) multiVoice.channels[1] = Sound(VoiceChannel::Right, voice.second, 70, 1);
    return multiVoice;
}

struct ChordKeys {
    size_t first;
    std::array<std::string_view, 11> chords;
};

// The three rows of letters, from the key beside the left hand's little finger on.
constexpr ChordKeys chordKeys[] = {
    {43, {"C", "D", "E", "F", "G", "A", "B", "Bb", "Eb", "Ab", "Db"}},
    {29, {"Cm", "Dm", "Em", "Fm", "Gm", "Am", "Bm", "F#m", "C#m", "Bbm"}},
    {56, {"C7", "D7", "E7", "F7", "G7", "A7", "B7", "Bb7", "Eb7", "Ab7"}},
};

struct FunctionKey {
    size_t key;
    int32_t function;
};

constexpr FunctionKey functionKeys[] = {
    {71, StartStop},          // Space
    {54, FillIn},             // Return
    {28, IntroEnding},        // Tab
    {0, Silence},             // Esc
    {14, PauseRestart},       // `
    {15, MainA},              // 1
    {16, MainB},              // 2
    {17, MainC},              // 3
    {18, MainD},              // 4
    {19, FillInMainA},        // 5
    {20, FillInMainB},        // 6
    {21, FillInMainC},        // 7
    {22, FillInMainD},        // 8
    {23, MinorPedal},         // 9
    {24, TapTempo},           // 0
    {25, TempoDown},          // -
    {26, TempoUp},            // =
    {1, IntroA},              // F1
    {2, IntroB},              // F2
    {3, IntroC},              // F3
    {4, MaximizeLyrics},      // F4
    {5, EndingA},             // F5
    {6, EndingB},             // F6
    {7, EndingC},             // F7
    {8, BarLoop},             // F8
    {9, PresetVoice1},        // F9
    {10, PresetVoice2},       // F10
    {11, PresetVoice3},       // F11
    {12, PresetVoice4},       // F12
    {39, TransposeDown},      // [
    {40, TransposeUp},        // ]
    {41, LeftHandSwitch},     // Backslash
    {27, BlockTempo},         // Backspace
    {67, AccompanimentUp},    // Page up
    {68, AccompanimentDown},  // Page down
    {69, ScrollUp},           // Home
    {70, ScrollDown},         // End
    {72, DrumsSwitch},        // Insert
    {73, BassSwitch},         // Delete
    {74, VariationUp},        // Up
    {75, MelodyDown},         // Left
    {76, VariationDown},      // Down
    {77, MelodyUp},           // Right
};

CKeyAction FunctionAction(int32_t function) { return {.type = KeyActionType::Function, .function = function}; }
CKeyAction ChordAction(std::string_view chord) { return {.type = KeyActionType::Chord, .chord = CChord::Read(chord)}; }

CSubMenu TopMenu() {
    CSubMenu menu;
    for (const ChordKeys& row : chordKeys)
        for (size_t i = 0; i < row.chords.size() && !row.chords[i].empty(); ++i)
            menu.keys[row.first + i] = ChordAction(row.chords[i]);
    for (const FunctionKey& key : functionKeys) menu.keys[key.key] = FunctionAction(key.function);
    return menu;
}

// The two small grids of buttons show only the first keys of that menu, without "Start/stop" and without major chords.
// So they have their own: a row of functions, then rows of chords.
struct SmallGrid {
    std::vector<int32_t> functions;
    std::vector<std::string_view> chords;
};

const SmallGrid* SmallGridOf(LiveSettings::Surface surface) {
    static const SmallGrid grids[] = {
        // clang-format off
        {{StartStop, IntroEnding, MainA, MainB, FillIn, TempoDown, TempoUp},
         {"C",  "D",  "E",  "F",  "G",  "A",  "Bb",
          "Am", "Dm", "Em", "Bm", "G7", "D7", "E7"}},
        {{StartStop, IntroEnding, MainA, MainB, MainC, MainD, FillIn, TempoDown, TempoUp},
         {"C",  "D",  "E",  "F",  "G",  "A",  "B",  "Bb",  "Eb",
          "Cm", "Dm", "Em", "Fm", "Gm", "Am", "Bm", "F#m", "C#m",
          "C7", "D7", "E7", "F7", "G7", "A7", "B7", "Bb7", "Eb7"}},
        // clang-format on
    };
    const bool isSmall = surface.type == KeySurfaceType::Buttons && size_t(surface.buttons) < std::size(grids);
    return isSmall ? &grids[surface.buttons] : nullptr;
}

/// The buttons pass over the row of F1 and over Caps Lock.
size_t KeyOfButton(size_t button) { return button == 0 ? 0 : button + (button > 28 ? 14 : 13); }

CSubMenu TopMenu(LiveSettings::Surface surface) {
    CSubMenu menu = TopMenu();
    const SmallGrid* grid = SmallGridOf(surface);
    if (!grid) return menu;
    size_t button = 0;
    for (const int32_t function : grid->functions) menu.keys[KeyOfButton(button++)] = FunctionAction(function);
    for (const std::string_view chord : grid->chords) menu.keys[KeyOfButton(button++)] = ChordAction(chord);
    return menu;
}

/// Enough for the kinds of keys that are delivered.
bool IsSame(const CKeyAction& key, const CKeyAction& delivered) {
    if (key.type != delivered.type) return false;
    if (key.type == KeyActionType::Function) return key.function == delivered.function;
    return key.type != KeyActionType::Chord || key.chord == delivered.chord;
}

// Computer keys by their macOS virtual key codes, row by row from the top left.
constexpr std::array<uint8_t, 78> keyCodes{
    53,  122, 120, 99,  118, 96,  97,  98,  100, 101, 109, 103, 111, 127,  // Esc, F1 to F12
    50,  18,  19,  20,  21,  23,  22,  26,  28,  25,  29,  27,  24,  51,   // ` to Backspace
    48,  12,  13,  14,  15,  17,  16,  32,  34,  31,  35,  33,  30,  42,   // Tab to backslash
    57,  0,   1,   2,   3,   5,   4,   38,  40,  37,  41,  39,  36,        // Caps lock to Return
    56,  6,   7,   8,   9,   11,  45,  46,  43,  47,  44,  60,             // Shift to Shift
    116, 121, 115, 119, 49,  114, 117, 126, 123, 125, 124,                 // the rest
};

}  // namespace

LiveSettings LiveSettings::Default() {
    LiveSettings settings;
    Keys& keys = settings.keys.emplace();
    keys.codes.fill(noKeyCode);
    std::copy(keyCodes.begin(), keyCodes.end(), keys.codes.begin());
    keys.menus.push_back(TopMenu());
    for (const Voice& voice : voices) keys.voices.push_back(MultiVoice(voice));
    keys.voices.resize(voiceCount, {std::string(unusedVoice), {}});
    return settings;
}

void LiveSettings::FitDeliveredKeys(CSubMenu& topMenu, Surface from, Surface to) {
    const CSubMenu before = TopMenu(from), after = TopMenu(to);
    for (size_t key = 0; key < topMenu.keys.size(); ++key)
        if (IsSame(topMenu.keys[key], before.keys[key])) topMenu.keys[key] = after.keys[key];
}
