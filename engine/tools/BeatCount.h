#pragma once

#include <cstdint>

/// Counts steps, beats and bars for a player whose meter may change at any moment. A beat has 480 ticks.
class BeatCount {
public:
    static constexpr int32_t beatTicks = 480;

    struct Meter {
        int32_t beatsPerBar, stepsPerBeat;
    };

    /// The tick of the step that comes next. The first one is a bar's.
    int64_t Next(const Meter& meter) const;

    /// Goes on to it.
    void Step(const Meter& meter);

    int64_t Tick() const { return step_; }  ///< of the last step
    bool IsBeat() const { return step_ == beatStart_; }
    bool IsBar() const { return IsBeat() && beat_ == 0; }
    int64_t Bar() const { return bar_; }  ///< since the start, from 0
    int32_t StepInBar(const Meter& meter) const;

private:
    int64_t step_ = -1, beatStart_ = -beatTicks;
    int32_t beat_ = INT32_MAX - 1;  // of the bar, from 0; at first past the end of any
    int64_t bar_ = -1;
};
