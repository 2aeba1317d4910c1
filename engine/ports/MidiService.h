#pragma once

#include <memory>
#include <string>
#include <vector>

#include "ports/PortLayer.h"

/// A system service that connects MIDI programs and devices, which are known by their names.
struct MidiService {
    virtual ~MidiService() = default;
    virtual bool HasEnded() const { return false; }
    virtual std::vector<std::string> Destinations() = 0;  // without the engine's own
    virtual std::vector<std::string> Sources() = 0;
    virtual std::unique_ptr<OutPort> OpenOut(const std::string& name) = 0;  // null when it fails
    virtual std::unique_ptr<InPort> OpenIn(const std::string& name, bool timing, PortLayer::Received received) = 0;

    /// How the engine appears to others.
    static constexpr const char* clientName = "zephseq";
};

/// Null when the machine has no ALSA sequencer.
std::unique_ptr<MidiService> FindAlsa();

/// Null when no JACK server runs; none is started. After a server's end the next one is found only when everything
/// that came from the old one is closed. Any thread.
std::unique_ptr<MidiService> FindJack();
