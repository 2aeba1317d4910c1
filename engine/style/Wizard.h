#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <random>
#include <string_view>

#include "style/Style.h"

// The style wizard: makes styles of the bars of a song. The song's channels become tracks of the same number.

using WizardChannels = std::array<uint8_t, 16>;  // where each channel of the song plays, 1 to 16, 0 nowhere

/// What the song offers by itself: the bar with the fullest band, and channels for its instruments.
struct WizardAdvice {
    int32_t firstBar = 1;
    WizardChannels channels{};
};
WizardAdvice AdviseOn(const CMidiSequence& song);

/// A style without variations, with the song's instruments, and the time signature, tempo and bend ranges of a bar.
std::shared_ptr<CStyle> NewStyleOf(const CMidiSequence& song, int32_t bar);

/// How some bars become a variation.
struct WizardPart {
    std::string_view name;
    int32_t firstBar = 1, bars = 1;
    WizardChannels channels{};
    bool keepsMelody = false;  // on every chord; else the notes follow the chord's type
    WizardEffect::Code effect = WizardEffect::None;
    int32_t velocity = 100;  // percent
    int32_t repeats = 0;     // further rounds, each a little different
};
void AddPartOf(const CMidiSequence& song, const WizardPart& wanted, CStyle& style, std::mt19937& random);
