#include "tools/BeatCount.h"

int64_t BeatCount::Next(const Meter& meter) const {
    const int64_t passed = step_ - beatStart_, steps = meter.stepsPerBeat;
    for (int64_t step = passed * steps / beatTicks; step < steps; ++step)
        if (const int64_t tick = step * beatTicks / steps; tick > passed) return beatStart_ + tick;
    return beatStart_ + beatTicks;
}

void BeatCount::Step(const Meter& meter) {
    step_ = Next(meter);
    if (step_ < beatStart_ + beatTicks) return;
    beatStart_ = step_;
    if (++beat_ < meter.beatsPerBar) return;
    beat_ = 0;
    ++bar_;
}

int32_t BeatCount::StepInBar(const Meter& meter) const {
    const int64_t passed = step_ - beatStart_;
    return beat_ * meter.stepsPerBeat + int32_t((passed * meter.stepsPerBeat + beatTicks - 1) / beatTicks);
}
