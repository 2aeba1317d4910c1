#pragma once

#include <cstdint>
#include <string_view>

/// Live functions by number. Rows of like functions are named by their first and last one.
enum LiveFunction : int32_t {
    VariationUp = 0,
    VariationDown = 1,
    FillIn = 2,
    IntroEnding = 3,
    StartStop = 4,
    IntroA = 5,  // Intro, Main, fill and Ending for each letter; D has Main and fill only
    FillInMainD = 18,
    MelodyUp = 19,  // up and down for melody, accompaniment, drums, bass and other instruments
    OtherDown = 28,
    TempoUp = 29,
    TempoDown = 30,
    TransposeUp = 31,
    TransposeDown = 32,
    LeftHandSwitch = 33,
    DrumsSwitch = 34,
    BassSwitch = 35,
    OtherSwitch = 36,
    TapTempo = 37,
    FullFingered = 39,  // methods of chord recognition in their order
    Guitar = 44,
    Silence = 47,
    PauseRestart = 48,
    Attention = 49,
    FreeForm = 50,
    PresetVoice1 = 51,
    PresetVoice4 = 54,
    BlockTempo = 55,
    MinorPedal = 56,
    ExitMenu = 57,
    MaximizeLyrics = 58,
    ScrollDown = 59,
    ScrollUp = 60,
    BigFont = 61,
    ChordsSwitch = 65,
    DefineHighestChordKey = 66,
    DefineSplitArea = 67,
    BarLoop = 68,
    HeldFillA = 69,
    HeldFillD = 72,
    VelocityVarietyUp = 73,  // up and down for velocity, pitch and bass
    BassVarietyDown = 78,
    liveFunctionCount = 79,
    FirstVoiceFunction = 100,  // + multi-voice
};

/// How a live function is named on a key, in a list, and explained.
struct FunctionTexts {
    std::string_view shortName, name, help;
};

/// Empty texts outside 0 to 78.
const FunctionTexts& TextsOf(int32_t function);
