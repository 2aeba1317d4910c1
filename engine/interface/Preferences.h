#pragma once

#include <array>
#include <cstdint>

#include "live/LivePreferences.h"
#include "style/StylePreferences.h"

/// The engine's settings. Each room of the engine is given its own part, and players read it while they run.
struct Preferences {
    StylePreferences style;
    LivePreferences live;

    struct Files {
        int32_t metaChords = 1;  // 1 chords as meta events, 0 as markers
        int32_t type = 0, subType = 0;
    } files;

    struct Devices {
        int32_t output = 1;  // of all channels; only kept for the dialog
        int32_t master = 0;  // whose clock leads: 0 none, n source n - 1
        int32_t masterOpen = 0;
    } devices;

    // The same in groups, in the order in which the program and the configuration have them

    using LiveControl = std::array<int32_t, 13>;
    LiveControl GetLiveControl() const;
    void SetLiveControl(const LiveControl& values);

    using Advanced = std::array<int32_t, 12>;
    Advanced GetAdvanced() const;
    void SetAdvanced(const Advanced& values);
};
