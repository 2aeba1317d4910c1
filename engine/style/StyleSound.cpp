#include "style/StyleSound.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr int32_t velocityBank = 8;               // guitars and basses in it choose the way of playing by the velocity
constexpr int32_t firstBass = 16, lastBass = 23;  // its programs; the guitars stand before them
constexpr int32_t firstMutedVelocity = 61, lastMutedVelocity = 90;
constexpr int32_t percussionBank = 126, kitBank = 127;
constexpr int32_t firstGmDrum = 35, lastGmDrum = 81;

/// A drum of General MIDI that stands in for another, and how much of the velocity it gets.
struct StandIn {
    int32_t key, percent;
};

/// The kits of keyboards have more drums below and above those of General MIDI. Key 0 where nothing is like it.
StandIn KitDrum(int32_t key) {
    constexpr int32_t firstLow = 13;
    constexpr std::array<StandIn, firstGmDrum - firstLow> low{{
        {43, 70}, {41, 90},                        // surdo, muted and open
        {37, 70}, {39, 80}, {0, 0},    {0, 0},     // zap, whip, scratches
        {37, 80}, {37, 50}, {37, 70},  {81, 70},   // finger snap, click, metronome and its bell
        {37, 70}, {37, 80},                        // clicks that count in
        {38, 55}, {69, 55}, {38, 75},  {69, 65},   // brushes: tap, swirl, slap, tap with swirl
        {38, 65}, {75, 70},                        // snare roll, castanets
        {38, 90}, {37, 90}, {35, 100}, {40, 100},  // soft snare, sticks, soft kick, rim shot
    }};
    constexpr std::array<StandIn, 3> high{{{70, 100}, {54, 80}, {81, 80}}};  // shaker, jingle bells, bell tree
    if (key < firstLow || key > lastGmDrum + int32_t(high.size())) return {0, 0};
    if (key < firstGmDrum) return low[size_t(key - firstLow)];
    return key > lastGmDrum ? high[size_t(key - lastGmDrum - 1)] : StandIn{key, 100};
}

/// Sets of hand percussion have many layouts, so a key tells no more than that drums lie low and shakers high.
/// Neighbours stay different, which keeps the figure alive.
StandIn HandDrum(int32_t key) {
    constexpr std::array drums{64, 63, 62, 61, 60};
    constexpr std::array shakers{69, 70};
    constexpr int32_t firstShaker = 72;
    return {key < firstShaker ? drums[size_t(key) % drums.size()] : shakers[size_t(key) % shakers.size()], 70};
}

/// Brings a note of a keyboard's drums to those of General MIDI. False when they have nothing like it.
bool ToGmDrums(int32_t bank, StyleMessage& note) {
    if (bank != kitBank && bank != percussionBank) return true;
    const StandIn drum = bank == kitBank ? KitDrum(note.data1) : HandDrum(note.data1);
    note.data1 = drum.key;
    if (IsNoteOn(note.status)) note.data2 = std::max(1, note.data2 * drum.percent / 100);
    return drum.key != 0;
}

/// Brings a note of the velocity bank to an ordinary instrument. False for a noise.
bool ToPlainNote(int32_t program, StyleMessage& note) {
    if (IsNoteOn(note.status)) {
        note.damped = program < firstBass && note.data2 >= firstMutedVelocity && note.data2 <= lastMutedVelocity;
        note.data2 = note.damped ? 10 + note.data2 / 2 : 64 + note.data2 / 4;
    }
    return note.data1 < firstNoiseKey;
}

int32_t DrumKit(int32_t program) {
    for (const int32_t kit : {0, 8, 16, 24, 25, 32, 40, 48, 56})
        if (program == kit) return program;
    return 0;
}

/// The ordinary instrument in place of one of the velocity bank.
int32_t PlainProgram(int32_t program) {
    if (program == 0) return 24;
    if (program < 3) return 25;
    if (program < firstBass) return 27;
    if (program == firstBass) return 32;
    return program <= lastBass ? 33 : program;
}

}  // namespace

StyleGroup GroupOf(const CStyleTrack& track) noexcept {
    if (track.drum || track.destination == MidiChannel::Drums) return StyleGroup::Drums;
    return track.destination == MidiChannel::Bass ? StyleGroup::Bass : StyleGroup::Other;
}

/// Most styles have drums on two channels, General MIDI on one.
bool StyleSound::IsSecondDrums(const CStyleTrack& track) const noexcept {
    return preferences.compatibility == StylePreferences::Gm && track.drum && track.IsFixed() &&
           track.destination != MidiChannel::Drums;
}

int32_t StyleSound::Channel(const CStyleTrack& track) const noexcept {
    const bool moves = IsSecondDrums(track) && !(isSynth_ && isSynth_(track.destination));
    return moves ? MidiChannel::Drums : track.destination;
}

bool StyleSound::Convert(const CStyle& style, int32_t eventId, const CStyleTrack& track,
                         StyleMessage& message) const noexcept {
    const CMidiEvent& event = style.At(eventId);
    if (!IsChannelMessage(event.status) || track.destination < 0) return false;
    const int32_t channel = Channel(track), kind = KindOfStatus(event.status), source = ChannelOfStatus(event.status);
    message = {.status = kind | channel,
               .data1 = event.value1,
               .data2 = event.value2,
               .drums = GroupOf(track) == StyleGroup::Drums,
               .muteChannel = preferences.simpleView ? track.destination : source};

    const int32_t compatibility = preferences.compatibility;
    const bool plain = compatibility == StylePreferences::Gm || compatibility == StylePreferences::Xg;
    const StyleFacts& facts = style.Facts();
    if (kind <= MidiStatus::KeyPressure) {
        const int32_t startBank = facts.startBanks[size_t(source)];
        if (plain && startBank == velocityBank) return ToPlainNote(facts.startPrograms[size_t(source)], message);
        return compatibility != StylePreferences::Gm || !message.drums || ToGmDrums(startBank, message);
    }
    // its settings would spoil those of the first drums
    if (channel != track.destination && facts.hasDrumChannel) return false;
    const int32_t bank = facts.Bank(eventId);
    if (kind == MidiStatus::Program) message.data1 = Instrument(track, {.msb = bank, .program = event.value1}).program;
    if (kind == MidiStatus::Controller && event.value1 == ControllerNumber::BankMsb)
        message.data2 = Instrument(track, {.msb = event.value2}).msb;
    if (kind == MidiStatus::Controller && event.value1 == ControllerNumber::BankLsb)
        message.data2 = Instrument(track, {.msb = bank, .lsb = event.value2}).lsb;
    return true;
}

StyleInstrument StyleSound::Instrument(const CStyleTrack& track, StyleInstrument wanted) const noexcept {
    const int32_t compatibility = preferences.compatibility;
    if (compatibility != StylePreferences::Gm && compatibility != StylePreferences::Xg) return wanted;
    if (wanted.msb == velocityBank) wanted.program = PlainProgram(wanted.program);
    if (compatibility == StylePreferences::Xg) {
        if (IsRareBank(wanted.msb)) wanted.msb = wanted.lsb = 0;
        return wanted;
    }
    if (GroupOf(track) == StyleGroup::Drums)
        wanted.program = wanted.msb == percussionBank ? 0 : DrumKit(wanted.program);
    const bool drumsOnSynth = IsSecondDrums(track) && Channel(track) == track.destination;
    wanted.msb = drumsOnSynth ? kitBank : preferences.gmMsb.load();
    wanted.lsb = drumsOnSynth ? 0 : preferences.gmLsb.load();
    return wanted;
}

bool StyleSound::Message(const CStyle& style, int32_t eventId, const CChord& chord,
                         StyleMessage& message) const noexcept {
    const CMidiEvent& event = style.At(eventId);
    if (!IsChannelMessage(event.status)) return false;
    const int32_t part = style.PartAt(event.ticks);
    const size_t source = size_t(ChannelOfStatus(event.status));
    const CStyleTrack& track = style.Track(part, int32_t(source));
    if (!Convert(style, eventId, track, message)) return false;
    if (event.status < MidiStatus::Controller)
        message.data1 = track.Key(message.data1, chord, style.Facts().parts[size_t(part)].chordDegrees[source]);
    return true;
}

int32_t StyleSound::Volume(const CStyle& style, int32_t volume) const noexcept {
    return Corrected(volume, style.Facts().volume, preferences.loudnessVolume);
}

int32_t StyleSound::Velocity(const CStyle& style, int32_t velocity) const noexcept {
    return std::max(1, Corrected(velocity, style.Facts().velocity, preferences.loudnessVelocity));
}

int32_t StyleSound::Corrected(int32_t value, double mean, int32_t target) const noexcept {
    const int32_t mode = preferences.loudnessMode;
    if (mode == StylePreferences::Fixed) value = target;
    if (mode == StylePreferences::Average && mean > 0) value = int32_t(std::lround(value * target / mean));
    return std::clamp(value, 0, 127);
}
