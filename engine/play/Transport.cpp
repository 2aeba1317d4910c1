#include "play/Transport.h"

#include <algorithm>
#include <cmath>
#include <mutex>

#include "play/Clock.h"

bool Transport::Begin(int32_t tick, int32_t ticksPerQuarter) noexcept {
    const std::lock_guard lock(lock_);
    if (playing_ || closed_) return false;
    ticksPerQuarter_ = ticksPerQuarter;
    ApplyTempo(tempo_);
    Anchor(tick, Clock::Now());
    end_ = INT32_MAX;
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
    const int64_t now = Clock::Now();
    if (playing_) Anchor(std::max(Tick(now), tick_), std::max(now, time_));
    ApplyTempo(bpm);
}

void Transport::SetTempo(int32_t bpm, int32_t tick) noexcept {
    const std::lock_guard lock(lock_);
    Anchor(tick, Time(tick));
    ApplyTempo(bpm);
}

int32_t Transport::Tempo() const noexcept {
    const std::lock_guard lock(lock_);
    return tempo_;
}

int64_t Transport::Position() const noexcept {
    const std::lock_guard lock(lock_);
    return int64_t(Shown() * 1000 + 0.02);  // times are whole nanoseconds: a tick's own time must show that tick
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
    Anchor(tick, time);
}

void Transport::SetEnd(int32_t tick) noexcept {
    const std::lock_guard lock(lock_);
    end_ = tick;
}

int64_t Transport::Time(double tick) const noexcept {
    return time_ + std::llround((tick - tick_) / ticksPerNanosecond_);
}

double Transport::Shown() const noexcept {
    if (!playing_) return tick_;
    return std::min(std::max(Tick(Clock::Now()), tick_), std::max(end_, 0.0));
}

void Transport::Anchor(double tick, int64_t time) noexcept {
    tick_ = tick;
    time_ = time;
}

void Transport::ApplyTempo(int32_t bpm) noexcept {
    tempo_ = std::clamp(bpm, slowest, fastest);
    ticksPerNanosecond_ = double(tempo_) * ticksPerQuarter_ / 60e9;
}
