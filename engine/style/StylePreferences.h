#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "zephnumbers.h"

/// The settings by which a style sounds as it should on the instruments at hand. Read by players while they run.
struct StylePreferences {
    enum Compatibility { Gm, Xg, Identical };
    enum Loudness { Average, Fixed, Unchanged };

    /// The controllers that have a default value.
    static constexpr std::array<int32_t, 5> defaulted{ControllerNumber::Modulation, ControllerNumber::Volume,
                                                      ControllerNumber::Pan, ControllerNumber::Reverb,
                                                      ControllerNumber::Chorus};

    std::atomic<int32_t> compatibility{Gm};
    std::atomic<int32_t> gmMsb{0}, gmLsb{0};
    std::array<std::atomic<int32_t>, defaulted.size()> controllers{0, 100, 64, 40, 0};  // their defaults
    std::atomic<int32_t> loudnessMode{Average};
    std::atomic<int32_t> loudnessVolume{80}, loudnessVelocity{80};
    std::atomic<bool> simpleView{false};  // the style editor's strips stand for channels, not for tracks
};

/// Live volumes in percent, and what is switched off.
struct StyleVolumes {
    int32_t accompaniment = 100, drums = 100, bass = 100, other = 100;
    bool drumsOff = false, bassOff = false, otherOff = false;
    bool asStored = false;  // in the style editor: no volume and no velocity is changed
};
