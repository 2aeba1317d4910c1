#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

/// A port of the system that is open; it closes when this goes.
struct OpenPort {
    virtual ~OpenPort() = default;

    /// False once the device was unplugged, even if it is back under its name.
    virtual bool IsConnected() const { return true; }
};

/// A destination. Sending never waits.
struct OutPort : OpenPort {
    virtual void Send(const uint8_t* data, int size) noexcept = 0;
};

/// A source.
struct InPort : OpenPort {};

/// The system's MIDI ports and the software synthesizer, or a test's.
struct PortLayer {
    using Received = std::function<void(const uint8_t* data, int size)>;  // on the source's thread

    virtual ~PortLayer() = default;
    virtual std::vector<std::string> Destinations() = 0;  // without "None" and the synthesizer; asked first
    virtual std::vector<std::string> Sources() = 0;
    virtual std::unique_ptr<OutPort> OpenOut(int index) = 0;  // null when it fails
    virtual std::unique_ptr<InPort> OpenIn(int index, bool timing, Received received) = 0;
    virtual std::unique_ptr<OutPort> OpenSynth() = 0;  // null when there is no sound

    /// The synthesizer again, on the output that has ended; null until that is back. Called on a thread of its own.
    virtual std::unique_ptr<OutPort> ResumeSynth() { return OpenSynth(); }

    /// Why the synthesizer is silent, when it is.
    virtual const char* SynthProblem() const { return "no sound output found"; }

    /// How the names of the ports begin that hand back whatever they are sent.
    static constexpr const char* throughName = "Midi Through";

    /// Writes a line into the program's log. On the program's thread only.
    static inline void (*Report)(const std::string& text) = [](const std::string&) {};

    /// The ports of this machine.
    static std::unique_ptr<PortLayer> System();

    /// What the engine starts with. A test puts its own there before.
    static inline std::unique_ptr<PortLayer> (*Make)() = System;
};
