#pragma once

#include <cstdint>
#include <functional>

#include "style/Style.h"
#include "style/StylePreferences.h"

/// A channel message of a pattern as it sounds.
struct StyleMessage {
    int32_t status = 0, data1 = 0, data2 = 0;
    bool drums = false;       // the live transposition leaves it alone
    int32_t muteChannel = 0;  // whose mute flag counts
    bool damped = false;      // a stroke on muted strings, which is over at once however long it is written
};

enum class StyleGroup { Drums, Bass, Other };
StyleGroup GroupOf(const CStyleTrack& track) noexcept;

/// A sound by its bank and program.
struct StyleInstrument {
    int32_t msb = 0, lsb = 0, program = 0;
};

/// How a style's instruments sound on the devices at hand: styles are made for keyboards with more banks, drum channels
/// and ways of playing than most devices have. Has no memory and allocates nothing.
class StyleSound {
public:
    /// `isSynth` tells whether a channel goes to the software synthesizer; without it none does.
    explicit StyleSound(const StylePreferences& preferences, std::function<bool(int32_t channel)> isSynth = {})
        : preferences(preferences), isSynth_(std::move(isSynth)) {}

    /// The channel on which a track sounds.
    int32_t Channel(const CStyleTrack& track) const noexcept;

    /// A channel event of a track with its channel, instrument and way of playing, its key not yet moved to a chord.
    /// False for what must not be sent.
    bool Convert(const CStyle& style, int32_t eventId, const CStyleTrack& track, StyleMessage& message) const noexcept;

    /// The instrument that a track gets when its style asks for one.
    StyleInstrument Instrument(const CStyleTrack& track, StyleInstrument wanted) const noexcept;

    /// One event over one chord, as the style editor plays it: every track sounds, without a chord as recorded. False
    /// when it is silent.
    bool Message(const CStyle& style, int32_t eventId, const CChord& chord, StyleMessage& message) const noexcept;

    /// Volumes and velocities brought to those of the other styles.
    int32_t Volume(const CStyle& style, int32_t volume) const noexcept;
    int32_t Velocity(const CStyle& style, int32_t velocity) const noexcept;

    const StylePreferences& preferences;

private:
    bool IsSecondDrums(const CStyleTrack& track) const noexcept;
    int32_t Corrected(int32_t value, double mean, int32_t target) const noexcept;

    std::function<bool(int32_t)> isSynth_;
};
