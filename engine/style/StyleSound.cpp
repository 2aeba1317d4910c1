#include "style/StyleSound.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int32_t drumChannel = 9;
constexpr int32_t velocityBank = 8;  // guitars and basses in it choose the way of playing by the velocity
constexpr int32_t firstNoiseKey = 96;

int32_t DrumKit(int32_t program) {
    for (const int32_t kit : {0, 8, 16, 24, 25, 32, 40, 48, 56})
        if (program == kit) return program;
    return 0;
}

/// The ordinary instrument in place of one of the velocity bank.
int32_t PlainProgram(int32_t program) {
    if (program == 0) return 24;
    if (program < 3) return 25;
    if (program < 16) return 27;
    return program == 16 ? 32 : 33;
}

}  // namespace

StyleGroup GroupOf(const CStyleTrack& track) noexcept {
    if (track.drum || track.destination == drumChannel) return StyleGroup::Drums;
    return track.destination == 10 ? StyleGroup::Bass : StyleGroup::Other;
}

/// Most styles have drums on two channels, General MIDI on one.
bool StyleSound::IsSecondDrums(const CStyleTrack& track) const noexcept {
    return preferences.compatibility == StylePreferences::Gm && track.drum && track.IsFixed() &&
           track.destination != drumChannel;
}

int32_t StyleSound::Channel(const CStyleTrack& track) const noexcept {
    const bool moves = IsSecondDrums(track) && !(isSynth_ && isSynth_(track.destination));
    return moves ? drumChannel : track.destination;
}

bool StyleSound::Convert(const CStyle& style, int32_t eventId, const CStyleTrack& track,
                         StyleMessage& message) const noexcept {
    const CMidiEvent& event = style.At(eventId);
    if (event.status < 128 || event.status > 239 || track.destination < 0) return false;
    const int32_t channel = Channel(track), kind = event.status & 0xF0, source = event.status & 15;
    message = {.status = kind | channel,
               .data1 = event.value1,
               .data2 = event.value2,
               .drums = GroupOf(track) == StyleGroup::Drums,
               .muteChannel = preferences.simpleView ? track.destination : source};

    const int32_t compatibility = preferences.compatibility;
    const bool plain = compatibility == StylePreferences::Gm || compatibility == StylePreferences::Xg;
    const StyleFacts& facts = style.Facts();
    if (kind <= 160) {
        if (!plain || !(facts.articulated >> source & 1)) return true;
        if (kind == 144) message.data2 = 64 + event.value2 / 4;
        return event.value1 < firstNoiseKey;
    }
    // its settings would spoil those of the first drums
    if (channel != track.destination && facts.hasDrumChannel) return false;
    const int32_t bank = facts.Bank(eventId);
    if (kind == 192) message.data1 = Instrument(track, {.msb = bank, .program = event.value1}).program;
    if (kind == 176 && event.value1 == 0) message.data2 = Instrument(track, {.msb = event.value2}).msb;
    if (kind == 176 && event.value1 == 32) message.data2 = Instrument(track, {.msb = bank, .lsb = event.value2}).lsb;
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
    if (GroupOf(track) == StyleGroup::Drums) wanted.program = DrumKit(wanted.program);
    const bool drumsOnSynth = IsSecondDrums(track) && Channel(track) == track.destination;
    wanted.msb = drumsOnSynth ? 127 : preferences.gmMsb.load();
    wanted.lsb = drumsOnSynth ? 0 : preferences.gmLsb.load();
    return wanted;
}

bool StyleSound::Message(const CStyle& style, int32_t eventId, const CChord& chord,
                         StyleMessage& message) const noexcept {
    const CMidiEvent& event = style.At(eventId);
    if (event.status < 128 || event.status > 239) return false;
    const int32_t part = style.PartAt(event.ticks);
    const size_t source = size_t(event.status & 15);
    const CStyleTrack& track = style.Track(part, int32_t(source));
    if (!Convert(style, eventId, track, message)) return false;
    if (event.status < 176)
        message.data1 = track.Key(event.value1, chord, style.Facts().parts[size_t(part)].chordDegrees[source]);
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
