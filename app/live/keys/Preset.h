#pragma once

#include <QByteArray>
#include <QString>
#include <cstdint>

#include "zephnumbers.h"

/// What a preset key brings: a file, and settings of the band. A setting that it leaves alone is kept less 1000, the
/// variation with a "*" in front.
struct CPreset {
    int32_t FileType = LiveFileType::Style;
    QString FilePath;
    QByteArray Variation;
    int32_t Tempo = 0;
    int32_t Voice1 = 0, Voice2 = 0, Voice3 = 0, Voice4 = 0;  // multi-voices; the first one is heard at once
    int32_t Transposition = 0;
    int32_t DrumsMute = 0, DrumsVolume = 0;
    int32_t BassMute = 0, BassVolume = 0;
    int32_t OtherMute = 0, OtherVolume = 0;
    int32_t LeftMute = 0, LeftVolume = 0;
    int32_t AccompVolume = 0;
    int32_t RightVolume = 0;
    QString LyricsText;
    int32_t HighestChordKey = 0;
    int32_t KeyboardSplit = 0;  // note + 1, 0 for none
};

/// The preset of a key of the current menu; for a key without one, the present settings.
CPreset ReadPreset(int32_t key);

/// The key must have the action of a preset.
void StorePreset(int32_t key, const CPreset& preset);
