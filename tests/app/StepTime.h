#pragma once

#include <gtest/gtest.h>

#include "ZephTest.h"
#include "shared/engine/Engine.h"
#include "shared/play/Transport.h"

/// A fresh engine with a MIDI port each way. Time stands still but for what a stop waits, and for Play.
struct StepTime : testing::Test {
    StepTime() {
        Engine(ZephTestMidi)(1, 1, 1);
        Engine(ObjectsInit)(1);
        GlobalStuff::WaitAMillisecond = [] {
            ++waited;
            Engine(ZephTestAdvance)(1000);
        };
        waited = 0;
    }
    ~StepTime() override {
        GlobalStuff::WaitAMillisecond = wait_;
        Engine(ObjectsClose)();
    }

    /// Lets the song play on, and the windows follow it.
    static void Play(int32_t milliseconds) {
        for (int32_t time = 0; time < milliseconds; time += 15) {
            Engine(ZephTestAdvance)(15000);
            GlobalStuff::SequencerPlay.Run();
        }
    }

    inline static int waited;

private:
    void (*const wait_)() = GlobalStuff::WaitAMillisecond;
};
