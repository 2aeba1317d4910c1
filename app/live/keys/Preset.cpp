#include "live/keys/Preset.h"

#include "shared/engine/Engine.h"

CPreset ReadPreset(int32_t key) {
    CPreset preset;
    char path[4096] = "", variation[80] = "", lyrics[10000] = "";
    Engine(LiveGetPreset)(key, &preset.FileType, path, sizeof path, variation, sizeof variation, &preset.Tempo,
                          &preset.Voice1, &preset.Voice2, &preset.Voice3, &preset.Voice4, &preset.Transposition,
                          &preset.DrumsMute, &preset.DrumsVolume, &preset.BassMute, &preset.BassVolume,
                          &preset.OtherMute, &preset.OtherVolume, &preset.LeftMute, &preset.LeftVolume,
                          &preset.AccompVolume, &preset.RightVolume, nullptr, nullptr, 0, nullptr, nullptr, lyrics,
                          sizeof lyrics, &preset.HighestChordKey, &preset.KeyboardSplit);
    preset.FilePath = QString::fromUtf8(path);
    preset.Variation = variation;
    preset.LyricsText = QString::fromUtf8(lyrics);
    return preset;
}

void StorePreset(int32_t key, const CPreset& preset) {
    Engine(LiveSetPreset)(key, preset.FileType, preset.FilePath.toUtf8(), nullptr, 0, preset.Variation, preset.Tempo,
                          preset.Voice1, preset.Voice2, preset.Voice3, preset.Voice4, preset.Transposition,
                          preset.DrumsMute, preset.DrumsVolume, preset.BassMute, preset.BassVolume, preset.OtherMute,
                          preset.OtherVolume, preset.LeftMute, preset.LeftVolume, preset.AccompVolume,
                          preset.RightVolume, 0, "Monaco", 13, 1, preset.LyricsText.toUtf8(), preset.HighestChordKey,
                          preset.KeyboardSplit);
}
