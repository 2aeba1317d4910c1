#pragma once

#include <functional>
#include <memory>
#include <span>

/// Sound to a PulseAudio or PipeWire server, for as long as this lives. The sound is made in the small pieces that the
/// server asks for, and only then. FluidSynth's own driver makes as much at once as it keeps in advance: with enough
/// of that not to crackle, every note would be late by another 0 to 16 ms.
class PulseOutput {
public:
    /// Fills the samples, left and right in turn. Called on the output's own thread; no more once the server has gone.
    using Render = std::function<void(std::span<float> samples)>;

    /// Null when no server answers within two seconds.
    static std::unique_ptr<PulseOutput> Open(int sampleRate, Render render);

    virtual ~PulseOutput() = default;
};
