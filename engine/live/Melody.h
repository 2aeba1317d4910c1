#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "live/LivePreferences.h"
#include "live/LiveSettings.h"
#include "play/MidiOut.h"
#include "ports/ShortLock.h"
#include "style/StylePreferences.h"
#include "zephnumbers.h"

/// Plays the musician's own notes on the sounds of the current multi-voice, with harmony notes of the chord. A key's
/// release ends just what its press began, whatever was changed in between. Any thread may call.
class CMelody {
public:
    enum class Hand { Right, Left, Bass };  // Left: the chord area. Bass: the split area and the bass channel

    CMelody(MidiMessageOut& out, const StylePreferences& controllers, const LivePreferences& preferences);

    // Multi-voices, 0 to 499

    static bool HasVoice(int32_t voice) { return voice >= 0 && voice < LiveSettings::voiceCount; }
    std::vector<CMultiVoice> Voices() const;
    void SetVoices(std::vector<CMultiVoice> voices, int32_t current);  ///< sends nothing
    std::string VoiceName(int32_t voice) const;
    void SetVoiceName(int32_t voice, std::string_view name);
    VoiceChannel Channel(int32_t voice, int32_t index) const;
    void SetChannel(int32_t voice, int32_t index, const VoiceChannel& channel);  ///< counts from the next SetVoice on

    /// Sends the multi-voice's settings; the next notes play it.
    void SetVoice(int32_t voice);
    int32_t Voice() const;

    /// Calls with each message that sets up a voice channel: kind, number and value.
    template <class Send>
    static void SetUp(const VoiceChannel& sound, const StylePreferences& defaults, Send send) {
        if (sound.bankMsb >= 0) send(MidiStatus::Controller, ControllerNumber::BankMsb, sound.bankMsb);
        if (sound.bankLsb >= 0) send(MidiStatus::Controller, ControllerNumber::BankLsb, sound.bankLsb);
        if (sound.patch >= 0) send(MidiStatus::Program, sound.patch, 0);
        const std::array values{sound.modulation, sound.volume, sound.pan, sound.reverb, sound.chorus};
        for (size_t i = 0; i < values.size(); ++i)
            send(MidiStatus::Controller, StylePreferences::defaulted[i],
                 values[i] < 0 ? defaults.controllers[i].load() : values[i]);
    }

    // Playing

    void NoteOn(Hand hand, int32_t key, int32_t velocity);
    void NoteOff(Hand hand, int32_t key);
    void KeyPressure(Hand hand, int32_t key, int32_t value);
    void Message(Hand hand, int32_t kind, int32_t data1, int32_t data2);  ///< for all notes: 176, 208 or 224
    void EndNotes(Hand hand);

    /// Harmony notes that the chord lacks move to it.
    void SetChord(const CChord& chord);

    /// In percent. The left hand's volume is that of the bass voices too.
    void SetVolumes(int32_t melody, int32_t leftHand);

private:
    struct Sound {
        int8_t channel, key;
        int8_t from;   // a harmony note's melody note, -1 for that itself
        int8_t steps;  // 1 close, 2 wide
        int8_t velocity;
    };
    struct Key {
        int32_t presses = 0;
        int32_t count = 0;
        std::array<Sound, 12> sounds;
    };
    struct Bend {
        int32_t pedal = 0, wheelLow = 0, wheelHigh = wheelAtRest;
        bool operator==(const Bend&) const = default;
    };
    using Channels = std::array<VoiceChannel, 4>;

    static bool Plays(const VoiceChannel& channel, Hand hand);
    uint32_t MidiChannels(Hand hand) const;
    void SendVolumes(bool right, bool left);
    void Begin(Key& key, Sound sound);
    void Strike(const Sound& sound);
    void End(const Sound& sound);
    void End(Key& key);
    int32_t Harmony(int32_t note, int32_t steps) const;
    void SendBend(uint32_t midiChannels, const Bend& bend);

    MidiMessageOut& out_;
    const StylePreferences& controllers_;
    const LivePreferences& preferences_;

    mutable ShortLock lock_;
    std::vector<CMultiVoice> voices_;
    int32_t voice_ = 0;
    Channels channels_;  // of the current voice, as they were when it was chosen
    int32_t melodyVolume_ = 100, leftVolume_ = 100;
    CChord chord_;
    std::array<std::array<Key, 128>, 3> keys_;             // by hand
    std::array<std::array<uint8_t, 128>, 16> sounding_{};  // keys that sound a note
    std::array<Bend, 3> bends_;                            // by hand
};
