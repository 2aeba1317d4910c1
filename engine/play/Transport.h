#pragma once

#include <cstdint>

/// The one play position and the one playing tempo, shared by the song player and the style player, of which only one
/// runs at a time. Any thread may call; the lock behind it is held only to copy a few numbers.
class Transport {
public:
    /// Claims the transport for a player, at a tick. False while another has it.
    bool Begin(int32_t tick, int32_t ticksPerQuarter) noexcept;

    /// A player's last step: from here on nothing plays.
    void End() noexcept;

    bool IsPlaying() const noexcept;
    void RequestStop() noexcept;
    bool StopRequested() const noexcept;  ///< cleared by Begin

    /// Quarter notes a minute, held within 10 to 250. The position goes on from where it is.
    void SetTempo(int32_t bpm) noexcept;
    int32_t Tempo() const noexcept;

    /// In thousandths of a tick, moving with the clock.
    int64_t Position() const noexcept;

    /// A player sets its own place: the position was `tick` at `time` (the engine's clock, nanoseconds).
    void SetPosition(double tick, int64_t time) noexcept;

    Transport();
    ~Transport();
    Transport(const Transport&) = delete;

private:
    struct State;
    State* state_;
};
