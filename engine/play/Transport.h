#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "ports/ShortLock.h"

/// The one play position and the one playing tempo, shared by the song player and the style player, of which only one
/// runs at a time. Any thread may call; the lock behind it is held only to copy a few numbers.
///
/// Players take the times of their events from here. Times follow from the last change of tempo or place, never from
/// the moment at which somebody woke up, so lateness doesn't add up.
class Transport {
public:
    static constexpr int32_t slowest = 10, fastest = 250;

    // One player at a time

    /// Claims the transport for a player, at a tick. False while another has it, and after Close.
    bool Begin(int32_t tick, int32_t ticksPerQuarter) noexcept;

    /// A player's last step: from here on nothing plays. The position stays where it is.
    void End() noexcept;

    bool IsPlaying() const noexcept { return playing_; }
    void RequestStop() noexcept { stop_ = true; }
    bool StopRequested() const noexcept { return stop_; }  ///< cleared by Begin
    void Close() noexcept;                                 ///< the engine ends: stops the player, lets none begin

    // Tempo

    /// Quarter notes a minute, held within 10 to 250, from now on. The position goes on from where it is.
    void SetTempo(int32_t bpm) noexcept;

    /// A player reached a change of tempo at this tick, however late it comes to say so.
    void SetTempo(int32_t bpm, int32_t tick) noexcept;

    int32_t Tempo() const noexcept;

    // Place

    /// In thousandths of a tick, moving with the clock.
    int64_t Position() const noexcept;

    /// The tick and the pass of a repeated range, from 0, that a message of this moment belongs to.
    struct Moment {
        int32_t pass, tick;
    };
    Moment Now() const noexcept;

    /// When a tick is due, and the place at a time, on the engine's clock in nanoseconds.
    int64_t TimeOf(double tick) const noexcept;
    double TickAt(int64_t time) const noexcept;

    /// The player goes on from another place: `tick` is due at `time`.
    void SetPosition(double tick, int64_t time) noexcept;

    /// The same, for the next pass of a repeated range.
    void Repeat(double tick, int64_t time) noexcept;

    /// The song counts other ticks from now on. Place and speed stay.
    void SetResolution(int32_t ticksPerQuarter) noexcept;

    /// The position never shows more than this tick, until the next Begin.
    void SetEnd(int32_t tick) noexcept;

    /// A clock of another device arrived, one of 24 to a quarter note. While they come, they set place and tempo, and
    /// SetTempo changes nothing.
    void ClockArrived() noexcept;

private:
    double Tick(int64_t time) const noexcept { return tick_ + double(time - time_) * ticksPerNanosecond_; }
    int64_t Time(double tick) const noexcept;
    double Shown() const noexcept;
    int64_t Thousandths() const noexcept;
    bool Led() const noexcept;
    void Anchor(double tick, int64_t time) noexcept;
    void Jump(double tick, int64_t time) noexcept;
    void ApplyTempo(int32_t bpm) noexcept;

    mutable ShortLock lock_;
    std::atomic<bool> playing_{false}, stop_{false};
    bool closed_ = false;
    int32_t tempo_ = 120;
    int32_t ticksPerQuarter_ = 480;
    double ticksPerNanosecond_ = 0;
    double tick_ = 0;  // due at time_
    int64_t time_ = 0;
    double end_ = 0;
    int32_t pass_ = 0;

    static constexpr size_t clocksPerQuarter = 24;
    std::array<int64_t, clocksPerQuarter + 1> clocks_;  // arrival times, the newest at clockCount_ - 1
    size_t clockCount_ = 0;                             // since they began to come
    bool clockSeen_ = false;                            // since the start
    double clockTick_ = 0;                              // place of the last one
};
