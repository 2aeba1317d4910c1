#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

struct _jack_client;

/// A JACK server that runs. Sending through it waits without end once it has stopped and the buffer is full, so those
/// who send watch the beat of its cycles.
class JackServer {
public:
    /// Null when none runs. Never starts one.
    static std::shared_ptr<JackServer> Find();
    ~JackServer();

    /// Counts on with every cycle, in which it takes what was sent.
    uint32_t Cycle() const noexcept { return cycle_; }

    bool HasEnded() const noexcept { return ended_; }

private:
    JackServer() = default;

    _jack_client* client_ = nullptr;
    std::atomic<uint32_t> cycle_{0};
    std::atomic<bool> ended_{false};
};
