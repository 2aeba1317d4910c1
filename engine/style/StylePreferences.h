#pragma once

#include <array>
#include <atomic>
#include <cstdint>

/// The settings by which a style sounds as it should on the instruments at hand. Read by players while they run.
struct StylePreferences {
    std::atomic<int32_t> compatibility{0};  // 0 GM, 1 XG, 2 identical
    std::atomic<int32_t> gmMsb{0}, gmLsb{0};
    std::array<std::atomic<int32_t>, 5> controllers{0, 100, 64, 40, 0};  // defaults of 1, 7, 10, 91, 93
    std::atomic<int32_t> loudnessMode{0};                                // 0 average, 1 fixed, 2 unchanged
    std::atomic<int32_t> loudnessVolume{80}, loudnessVelocity{80};
};

/// Live volumes in percent, and what is switched off.
struct StyleVolumes {
    int32_t accompaniment = 100, drums = 100, bass = 100, other = 100;
    bool drumsOff = false, bassOff = false, otherOff = false;
};
