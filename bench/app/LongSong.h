#pragma once

#include "shared/engine/Engine.h"

/// Fills song 0 with 100,000 events in 1,000 bars.
inline void MakeLongSong() {
    constexpr int32_t events = 100'000, bars = 1'000, ticksPerBar = 4 * 480;
    Engine(SmfInit)(0);
    for (int32_t event = 0; event < events / 2; ++event) {
        const int32_t ticks = int32_t(int64_t{event} * bars * ticksPerBar / (events / 2));
        const auto add = [ticks](int32_t later, int32_t status, int32_t value1, int32_t value2) {
            Engine(SmfAddEventNoPointer)(0, ticks + later, status, value1, value2, 0, "");
        };
        if (event % 50) {
            add(0, MidiStatus::NoteOn + event % 16, 60, 100);
            add(50, MidiStatus::NoteOff + event % 16, 60, 0);
        } else {
            add(0, MidiStatus::Controller + event / 50 % 16, ControllerNumber::Volume, 100);
            add(50, MidiStatus::Controller + event / 50 % 16, ControllerNumber::Pan, 0);
        }
    }
}
