#include "play/Transport.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <utility>

#include "play/Clock.h"

bool Transport::Begin(int32_t tick, int32_t ticksPerQuarter) noexcept {
    const std::lock_guard lock(lock_);
    if (playing_ || closed_) return false;
    ticksPerQuarter_ = ticksPerQuarter;
    ApplyTempo(tempo_);
    Anchor(tick, Clock::Now());
    clockTick_ = tick;
    clockSeen_ = false;
    end_ = INT32_MAX;
    pass_ = 0;
    stop_ = false;
    playing_ = true;
    return true;
}

void Transport::End() noexcept {
    const std::lock_guard lock(lock_);
    Anchor(Shown(), Clock::Now());
    playing_ = false;
}

void Transport::Close() noexcept {
    const std::lock_guard lock(lock_);
    closed_ = true;
    stop_ = true;
}

void Transport::SetTempo(int32_t bpm) noexcept {
    const std::lock_guard lock(lock_);
    if (Led()) return;
    const int64_t now = Clock::Now();
    if (playing_) Anchor(std::max(Tick(now), tick_), std::max(now, time_));
    ApplyTempo(bpm);
}

void Transport::SetTempo(int32_t bpm, int32_t tick) noexcept {
    const std::lock_guard lock(lock_);
    if (Led()) return;
    Anchor(tick, Time(tick));
    ApplyTempo(bpm);
}

int32_t Transport::Tempo() const noexcept {
    const std::lock_guard lock(lock_);
    return tempo_;
}

int64_t Transport::Position() const noexcept {
    const std::lock_guard lock(lock_);
    return Thousandths();
}

Transport::Moment Transport::Now() const noexcept {
    const std::lock_guard lock(lock_);
    return {pass_, int32_t(Thousandths() / 1000)};
}

int64_t Transport::TimeOf(double tick) const noexcept {
    const std::lock_guard lock(lock_);
    return Time(tick);
}

double Transport::TickAt(int64_t time) const noexcept {
    const std::lock_guard lock(lock_);
    return Tick(time);
}

void Transport::SetPosition(double tick, int64_t time) noexcept {
    const std::lock_guard lock(lock_);
    Jump(tick, time);
}

void Transport::Repeat(double tick, int64_t time) noexcept {
    const std::lock_guard lock(lock_);
    Jump(tick, time);
    ++pass_;
}

void Transport::SetResolution(int32_t ticksPerQuarter) noexcept {
    const std::lock_guard lock(lock_);
    const double ratio = double(ticksPerQuarter) / std::exchange(ticksPerQuarter_, ticksPerQuarter);
    tick_ *= ratio;
    clockTick_ *= ratio;
    ApplyTempo(tempo_);
}

void Transport::SetEnd(int32_t tick) noexcept {
    const std::lock_guard lock(lock_);
    end_ = tick;
}

void Transport::ClockArrived() noexcept {
    const std::lock_guard lock(lock_);
    const int64_t now = Clock::Now();
    if (!Led()) clockCount_ = 0;
    clocks_[clockCount_++ % clocks_.size()] = now;
    if (!playing_) return;
    clockSeen_ = true;
    clockTick_ += double(ticksPerQuarter_) / clocksPerQuarter;
    Anchor(clockTick_, now);
    const size_t intervals = std::min(clockCount_ - 1, clocksPerQuarter);
    if (intervals == 0) return;
    const int64_t first = clocks_[(clockCount_ - 1 - intervals) % clocks_.size()];
    ApplyTempo(int32_t(std::lround(60e9 * double(intervals) / double(now - first) / clocksPerQuarter)));
}

/// Whether another device's clocks arrive.
bool Transport::Led() const noexcept {
    return clockCount_ > 0 && Clock::Now() - clocks_[(clockCount_ - 1) % clocks_.size()] < 500'000'000;
}

int64_t Transport::Time(double tick) const noexcept {
    return time_ + std::llround((tick - tick_) / ticksPerNanosecond_);
}

double Transport::Shown() const noexcept {
    if (!playing_) return tick_;
    return std::min(std::max(Tick(Clock::Now()), tick_), std::max(end_, 0.0));
}

/// Times are whole nanoseconds: at a tick's own time it must be that tick.
int64_t Transport::Thousandths() const noexcept { return int64_t(Shown() * 1000 + 0.02); }

void Transport::Anchor(double tick, int64_t time) noexcept {
    tick_ = tick;
    time_ = time;
}

/// The other device's clocks count on from the new place.
void Transport::Jump(double tick, int64_t time) noexcept {
    clockTick_ = clockSeen_ ? clockTick_ + tick - Tick(time) : tick;
    Anchor(tick, time);
}

void Transport::ApplyTempo(int32_t bpm) noexcept {
    tempo_ = std::clamp(bpm, slowest, fastest);
    ticksPerNanosecond_ = double(tempo_) * ticksPerQuarter_ / 60e9;
}
