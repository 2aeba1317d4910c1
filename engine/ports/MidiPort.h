#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ports/PortLayer.h"

/// All MIDI that leaves or reaches the engine. Each of the 16 channels has a destination: 0 none, 1 the software
/// synthesizer, n system destination n - 2. Sending may be done on any thread and never waits longer than for one
/// message; opening and choosing ports belong to the program's thread.
class CMidiPort {
public:
    /// A message from a source, on that source's thread.
    using Input = std::function<void(int32_t source, std::span<const uint8_t> message)>;

    CMidiPort(std::unique_ptr<PortLayer> layer, Input input);
    ~CMidiPort();

    // Sending

    /// A channel message as it is; data is held within 0 to 127.
    void SendMidiMessage(int32_t status, int32_t data1, int32_t data2) noexcept;

    /// Messages as text: "90 3c 64 f8 ", lower case, a byte every three characters.
    void SendMidiData(std::string_view hex) noexcept;

    /// A system exclusive message as text, to every open system destination: "F0 7E 7F 09 01 F7 ".
    void SysexMessage(std::string_view hex) noexcept;

    /// Ends every sounding note where it began, the last first, and silences all channels.
    void AllNotesOff() noexcept;

    /// Whether the channel goes to the software synthesizer.
    bool IsSynth(int32_t channel) const noexcept;

    /// What the channel was last sent; -1 for nothing.
    struct ChannelState {
        int32_t program = -1, pressure = -1, wheel = -1;  // wheel 0 to 16383
        std::array<int8_t, 120> controllers;
        ChannelState() { controllers.fill(-1); }
    };
    ChannelState State(int32_t channel) const noexcept;

    // Destinations and sources

    std::vector<std::string> Destinations() const;  ///< "None", "Software synthesizer", then the system's
    std::vector<std::string> Sources() const;
    void ReadPorts();  ///< finds chosen devices again by their names
    int32_t Destination(int32_t channel) const;
    void SetDestination(int32_t channel, int32_t destination);
    bool IsOpen(int32_t source) const;
    void SetOpen(int32_t source, bool open);

private:
    struct Ports;
    std::unique_ptr<Ports> ports_;
};
