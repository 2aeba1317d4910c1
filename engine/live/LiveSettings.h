#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "chords/Chord.h"
#include "sequence/FileBuffer.h"
#include "zephnumbers.h"

/// What a live key does.
struct CKeyAction {
    KeyActionType::Code type = KeyActionType::None;
    int32_t function = 0, voice = 0, note = 0;
    CChord chord{0, 0, 0};
    std::string midiDown, midiUp;  // bytes as "90 3c 64 "
    int32_t preset = 0, subMenu = 0;
    std::string label, description;
};

/// The actions of 128 keys. Menu 0 is the top menu; the others are opened by keys.
struct CSubMenu {
    std::string name;
    bool autoReturn = false;  // any key leads back
    std::array<CKeyAction, 128> keys;
};

/// Settings that a key brings back, all or some of them.
struct CPreset {
    /// Numbers that a preset leaves alone are kept less 1000, a variation with "*" in front.
    static constexpr int32_t unset = 1000;
    static bool IsSet(int32_t value) { return value >= -499; }

    int32_t fileType = 0;  // 0 style, 1 MIDI file, 2 karaoke file
    std::string path;
    std::vector<uint8_t> saveInfo;
    std::string variation;
    int32_t tempo = 0;
    std::array<int32_t, 4> voices{};
    int32_t transposition = 0;
    int32_t drumsOff = 0, drumsVolume = 0;
    int32_t bassOff = 0, bassVolume = 0;
    int32_t otherOff = 0, otherVolume = 0;
    int32_t leftOff = 0, leftVolume = 0;
    int32_t accompanimentVolume = 0, melodyVolume = 0;
    int32_t reserved = 0;
    std::string lyricsFont;
    int32_t lyricsSize = 0, lyricsOption = 0;
    std::string lyrics;
    int32_t highestChordKey = 0;
    int32_t splitKey = 0;  // -1 none

    /// The numbers from tempo to reserved, in the order of files and calls.
    static auto Fields(auto& preset) {
        return std::array{&preset.tempo,        &preset.voices[0],   &preset.voices[1],
                          &preset.voices[2],    &preset.voices[3],   &preset.transposition,
                          &preset.drumsOff,     &preset.drumsVolume, &preset.bassOff,
                          &preset.bassVolume,   &preset.otherOff,    &preset.otherVolume,
                          &preset.leftOff,      &preset.leftVolume,  &preset.accompanimentVolume,
                          &preset.melodyVolume, &preset.reserved};
    }
};

/// One of the four sounds of a multi-voice. -1: patch and banks are not sent, controllers take their defaults.
struct VoiceChannel {
    enum Hand : int32_t { Off, Right, RightClose, RightWide, RightBoth, Left, Bass };  // close and wide harmony

    int32_t hand = Off, octave = 0, patch = -1, bankMsb = -1, bankLsb = -1;
    int32_t volume = -1, pan = -1, reverb = -1, chorus = -1, modulation = -1;
    int32_t midiChannel = 0;

    bool HasClose() const { return hand == RightClose || hand == RightBoth; }
    bool HasWide() const { return hand == RightWide || hand == RightBoth; }

    /// All of them, in the order of files and calls.
    static auto Fields(auto& sound) {
        return std::array{&sound.hand,    &sound.octave,     &sound.patch,      &sound.bankMsb,
                          &sound.bankLsb, &sound.volume,     &sound.pan,        &sound.reverb,
                          &sound.chorus,  &sound.modulation, &sound.midiChannel};
    }
};

struct CMultiVoice {
    std::string name;
    std::array<VoiceChannel, 4> channels;
};

/// Percent, 0 to 200.
struct LiveVolumes {
    int32_t melody = 100, accompaniment = 100, drums = 100, bass = 100, other = 100, leftHand = 100;
};

/// What a musician has set up for playing live, as the configuration keeps it.
struct LiveSettings {
    static constexpr int32_t voiceCount = 500;

    int32_t voice = 17;  // that the right hand plays
    std::array<int32_t, 4> presetVoices{17, 14, 31, 38};
    LiveVolumes volumes;

    static constexpr uint8_t noKeyCode = 127;

    /// Only the arranger's configuration has these.
    struct Keys {
        std::array<uint8_t, 128> codes;  // computer key of each live key
        std::vector<CSubMenu> menus;     // never empty
        std::vector<CPreset> presets;
        std::vector<CMultiVoice> voices;  // voiceCount
    };
    std::optional<Keys> keys;

    /// So that the program can be played from the computer keyboard as delivered.
    static LiveSettings Default();

    /// A KeySurfaceType, and for the buttons their grid.
    struct Surface {
        int32_t type, buttons;
    };

    /// Keys that are still as delivered for one surface become those of another. The musician's own stay.
    static void FitDeliveredKeys(CSubMenu& topMenu, Surface from, Surface to);

    void Write(CFileWriter& file) const;

    /// Nothing when the file is damaged.
    static std::optional<LiveSettings> Read(CFileBuffer& file);
};

/// The text, cut at a character boundary when it has more bytes.
std::string Limited(std::string_view text, size_t bytes);
