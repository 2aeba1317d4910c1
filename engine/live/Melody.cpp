#include "live/Melody.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "zephnumbers.h"

namespace {

bool HasMidiChannel(const VoiceChannel& channel) { return channel.midiChannel >= 0 && channel.midiChannel < 16; }

}  // namespace

CMelody::CMelody(MidiMessageOut& out, const StylePreferences& controllers, const LivePreferences& preferences)
    : out_(out), controllers_(controllers), preferences_(preferences), voices_(size_t(LiveSettings::voiceCount)) {}

// Multi-voices

std::vector<CMultiVoice> CMelody::Voices() const {
    const std::lock_guard lock(lock_);
    return voices_;
}

void CMelody::SetVoices(std::vector<CMultiVoice> voices, int32_t current) {
    voices.resize(size_t(LiveSettings::voiceCount));
    const std::lock_guard lock(lock_);
    voices_.swap(voices);
    voice_ = current;
    channels_ = voices_[size_t(current)].channels;
}

std::string CMelody::VoiceName(int32_t voice) const {
    const std::lock_guard lock(lock_);
    return HasVoice(voice) ? voices_[size_t(voice)].name : std::string();
}

void CMelody::SetVoiceName(int32_t voice, std::string_view name) {
    const std::lock_guard lock(lock_);
    if (HasVoice(voice)) voices_[size_t(voice)].name = name;
}

VoiceChannel CMelody::Channel(int32_t voice, int32_t index) const {
    const std::lock_guard lock(lock_);
    return voices_[size_t(voice)].channels[size_t(index)];
}

void CMelody::SetChannel(int32_t voice, int32_t index, const VoiceChannel& channel) {
    const std::lock_guard lock(lock_);
    voices_[size_t(voice)].channels[size_t(index)] = channel;
}

int32_t CMelody::Voice() const {
    const std::lock_guard lock(lock_);
    return voice_;
}

void CMelody::SetVoice(int32_t voice) {
    if (!HasVoice(voice)) return;
    const std::lock_guard lock(lock_);
    const std::array before{MidiChannels(Hand::Right), MidiChannels(Hand::Left), MidiChannels(Hand::Bass)};
    voice_ = voice;
    channels_ = voices_[size_t(voice)].channels;

    for (const VoiceChannel& sound : channels_) {
        if (sound.hand <= VoiceChannel::Off || !HasMidiChannel(sound)) continue;
        SetUp(sound, controllers_,
              [&](int32_t kind, int32_t number, int32_t value) { out_(kind + sound.midiChannel, number, value); });
    }
    SendVolumes(true, true);

    // A pedal held down stays with the hand, not with the channels that it leaves.
    for (const Hand hand : {Hand::Right, Hand::Left, Hand::Bass}) {
        if (bends_[size_t(hand)] == Bend()) continue;
        const uint32_t old = before[size_t(hand)], now = MidiChannels(hand);
        SendBend(old & ~now, {});
        SendBend(now & ~old, bends_[size_t(hand)]);
    }
}

// Playing

void CMelody::NoteOn(Hand hand, int32_t key, int32_t velocity) {
    const std::lock_guard lock(lock_);
    Key& held = keys_[size_t(hand)][size_t(key & 127)];
    End(held);
    ++held.presses;
    const int32_t lowest = hand == Hand::Right ? 1 : 0;
    const int32_t softer = std::clamp(velocity * preferences_.harmonyPercent / 100, 1, 127);
    for (const VoiceChannel& sound : channels_) {
        if (!Plays(sound, hand)) continue;
        int32_t note = key + sound.octave * 12;
        if (note < lowest || note > 127) note = key;
        const auto begin = [&](int32_t steps) {
            const int32_t sounding = steps ? Harmony(note, steps) : note;
            if (sounding < 0) return;
            Begin(held, {int8_t(sound.midiChannel), int8_t(sounding), int8_t(note), int8_t(steps),
                         int8_t(steps ? softer : velocity)});
        };
        begin(0);
        if (sound.HasClose()) begin(1);
        if (sound.HasWide()) begin(2);
    }
}

void CMelody::NoteOff(Hand hand, int32_t key) {
    const std::lock_guard lock(lock_);
    Key& held = keys_[size_t(hand)][size_t(key & 127)];
    if (held.presses > 0 && --held.presses == 0) End(held);
}

void CMelody::KeyPressure(Hand hand, int32_t key, int32_t value) {
    const std::lock_guard lock(lock_);
    const Key& held = keys_[size_t(hand)][size_t(key & 127)];
    for (int32_t i = 0; i < held.count; ++i)
        out_(MidiStatus::KeyPressure + held.sounds[size_t(i)].channel, held.sounds[size_t(i)].key, value);
}

void CMelody::Message(Hand hand, int32_t kind, int32_t data1, int32_t data2) {
    const std::lock_guard lock(lock_);
    Bend& bend = bends_[size_t(hand)];
    if (kind == MidiStatus::Controller && data1 == ControllerNumber::Pedal) bend.pedal = data2;
    if (kind == MidiStatus::PitchWheel) bend.wheelLow = data1, bend.wheelHigh = data2;
    const uint32_t midiChannels = MidiChannels(hand);
    for (int32_t channel = 0; channel < 16; ++channel)
        if (midiChannels >> channel & 1) out_(kind + channel, data1, data2);
}

void CMelody::EndNotes(Hand hand) {
    const std::lock_guard lock(lock_);
    for (Key& key : keys_[size_t(hand)]) {
        End(key);
        key.presses = 0;
    }
}

void CMelody::SetChord(const CChord& chord) {
    const std::lock_guard lock(lock_);
    if (chord == chord_) return;
    chord_ = chord;
    const auto belongs = [&](int32_t key) {
        const auto tones = chord.Tones();
        return chord && std::any_of(tones.begin(), tones.end(),
                                    [&](int32_t tone) { return tone < 12 && (chord.root + tone) % 12 == key % 12; });
    };
    for (Key& held : keys_[size_t(Hand::Right)]) {
        const int32_t count = std::exchange(held.count, 0);
        for (int32_t i = 0; i < count; ++i) {
            Sound sound = held.sounds[size_t(i)];
            if (sound.steps && !belongs(sound.key)) {
                End(sound);
                const int32_t key = Harmony(sound.from, sound.steps);
                if (key < 0) continue;
                sound.key = int8_t(key);
                Strike(sound);
            }
            held.sounds[size_t(held.count++)] = sound;
        }
    }
}

void CMelody::SetVolumes(int32_t melody, int32_t leftHand) {
    const std::lock_guard lock(lock_);
    const bool right = std::exchange(melodyVolume_, melody) != melody;
    const bool left = std::exchange(leftVolume_, leftHand) != leftHand;
    SendVolumes(right, left);
}

bool CMelody::Plays(const VoiceChannel& channel, Hand hand) {
    if (!HasMidiChannel(channel)) return false;
    if (hand == Hand::Left) return channel.hand == VoiceChannel::Left;
    if (hand == Hand::Bass) return channel.hand == VoiceChannel::Bass;
    return channel.hand >= VoiceChannel::Right && channel.hand <= VoiceChannel::RightBoth;
}

uint32_t CMelody::MidiChannels(Hand hand) const {
    uint32_t channels = 0;
    for (const VoiceChannel& channel : channels_)
        if (Plays(channel, hand)) channels |= 1U << channel.midiChannel;
    return channels;
}

void CMelody::SendVolumes(bool right, bool left) {
    for (const VoiceChannel& sound : channels_) {
        if (sound.hand <= VoiceChannel::Off || !HasMidiChannel(sound)) continue;
        const bool isLeft = sound.hand >= VoiceChannel::Left;
        if (!(isLeft ? left : right)) continue;
        const int32_t volume = sound.volume < 0 ? controllers_.controllers[1].load() : sound.volume;
        const int32_t percent = isLeft ? leftVolume_ : melodyVolume_;
        out_(MidiStatus::Controller + sound.midiChannel, ControllerNumber::Volume,
             std::min(volume * percent / 100, 127));
    }
}

void CMelody::Begin(Key& key, Sound sound) {
    Strike(sound);
    key.sounds[size_t(key.count++)] = sound;
}

/// Two keys may sound one note: it is struck again, and ends with the last of them.
void CMelody::Strike(const Sound& sound) {
    if (sounding_[uint8_t(sound.channel)][uint8_t(sound.key)]++)
        out_(MidiStatus::NoteOff + sound.channel, sound.key, 0);
    out_(MidiStatus::NoteOn + sound.channel, sound.key, sound.velocity);
}

void CMelody::End(const Sound& sound) {
    if (--sounding_[uint8_t(sound.channel)][uint8_t(sound.key)] == 0)
        out_(MidiStatus::NoteOff + sound.channel, sound.key, 0);
}

void CMelody::End(Key& key) {
    for (int32_t i = 0; i < key.count; ++i) End(key.sounds[size_t(i)]);
    key.count = 0;
}

int32_t CMelody::Harmony(int32_t note, int32_t steps) const {
    for (; steps > 0 && note >= 0; --steps) note = chord_.HarmonyNote(note);
    return note;
}

void CMelody::SendBend(uint32_t midiChannels, const Bend& bend) {
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (!(midiChannels >> channel & 1)) continue;
        out_(MidiStatus::Controller + channel, ControllerNumber::Pedal, bend.pedal);
        out_(MidiStatus::PitchWheel + channel, bend.wheelLow, bend.wheelHigh);
    }
}
