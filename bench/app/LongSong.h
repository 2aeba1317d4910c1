#pragma once

#include "shared/engine/Engine.h"

/// Fills song 0 with 100,000 events in 1,000 bars.
inline void MakeLongSong() {
    constexpr int32_t events = 100'000, bars = 1'000, ticksPerBar = 4 * 480;
    Engine(SmfInit)(0);
    for (int32_t event = 0; event < events / 2; ++event) {
        const int32_t ticks = int32_t(int64_t{event} * bars * ticksPerBar / (events / 2));
        const int32_t status = event % 50 ? 0x90 + event % 16 : 0xB0 + event / 50 % 16;
        Engine(SmfAddEventNoPointer)(0, ticks, status, event % 50 ? 60 : 7, 100, 0, "");
        Engine(SmfAddEventNoPointer)(0, ticks + 50, event % 50 ? status - 16 : status, event % 50 ? 60 : 10, 0, 0, "");
    }
}
