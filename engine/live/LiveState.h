#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>

#include "chords/ChordReader.h"
#include "live/LiveSettings.h"
#include "ports/ShortLock.h"
#include "zephnumbers.h"

/// What live control and the style player know of the moment. Whoever reads or writes it holds the lock, but for the
/// atomic values, which are on the way of every message.
struct LiveState {
    ShortLock lock;

    /// The kind of file that the live window works with.
    int32_t fileType = LiveFileType::Style;

    bool dashboardChanged = false;

    CChord chord;
    bool hasChord = false;  // one was set, if only "no chord"
    bool chordsOn = true;   // chord recognition
    bool chordFixed = false;
    bool minorPedal = false;  // waits for the next chord
    CChordReader reader;
    bool ChordsWork() const { return chordsOn && fileType == LiveFileType::Style; }

    int32_t tempo = 120;  // of the band, whatever songs and parts have set meanwhile
    bool tempoBlocked = false;
    bool paused = false;

    std::atomic<int32_t> transposition{0};
    LiveVolumes volumes;
    bool drumsOff = false, bassOff = false, otherOff = false, leftOff = true;
    std::array<int32_t, 4> presetVoices{17, 14, 31, 38};
    int32_t velocityVariety = 0, pitchVariety = 0, bassVariety = 0;  // 0 to 10

    struct Lyrics {
        int32_t maximised = 0, bigFont = 0;
        int32_t scroll = 0;  // asked for: -1 a page up, 1 down
        std::string font = "Monaco";
        int32_t size = 13, option = 1;
        std::string text;
    } lyrics;
};
