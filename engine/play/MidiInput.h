#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <span>

#include "ports/ShortLock.h"

class CMidiPort;
class Take;
class Transport;

/// The way of everything that arrives from MIDI keyboards: by the main window in front it is sent on, recorded or
/// played live. Keys and pedals are let go where they were pressed, whatever has changed since.
class MidiInput {
public:
    /// Takes the channel messages of the live windows.
    using Live = std::function<void(int32_t status, int32_t data1, int32_t data2)>;

    MidiInput(CMidiPort& port, Transport& transport, Take& take, const std::atomic<int32_t>& window)
        : port_(port), transport_(transport), take_(take), window_(window) {}

    /// Before the first source is opened.
    void Use(Live live) { live_ = std::move(live); }

    /// A message from a source, on any thread.
    void operator()(std::span<const uint8_t> message);

    /// While a song is edited, messages go to this channel, 1 to 16; any other number leaves them where they are.
    void SetSequencerChannel(int32_t channel) { sequencerChannel_ = channel; }

    /// While a style is edited, messages are recorded on the channel of its track and heard on another, -1 none.
    void SetStyleTrack(int32_t track, int32_t destination);

    /// Drops everything that arrives. The keys that are held end first, since their note-offs would be lost.
    void Block(bool block);
    void EndKeys();

private:
    /// Where a message goes. Channels are -1 for none.
    struct Way {
        int8_t sent = -1, recorded = -1;
        bool live = false;
        bool operator==(const Way&) const = default;
    };

    Way WayOf(int32_t channel) const;
    void Pass(const Way& way, int32_t status, int32_t data1, int32_t data2);
    void End(const Way& way, int32_t channel, size_t key);

    CMidiPort& port_;
    Transport& transport_;
    Take& take_;
    const std::atomic<int32_t>& window_;
    Live live_;

    std::atomic<int32_t> sequencerChannel_{0};
    std::atomic<int32_t> styleTrack_{0}, styleDestination_{-1};

    ShortLock lock_;
    bool blocked_ = false;
    static constexpr size_t pedal = 128;               // behind the keys
    std::array<std::array<Way, pedal + 1>, 16> keys_;  // of all that is held
};
