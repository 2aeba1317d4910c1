#pragma once

#include <memory>
#include <span>

#include "ports/PortLayer.h"

/// Where sound can go. PulseAudio's protocol is PipeWire's too.
enum class SoundOutput { Jack, PulseAudio, Alsa };

struct OpenedSynthesizer {
    std::unique_ptr<OutPort> port;  // null when there is no sound; not connected any more when its output has ended
    SoundOutput output = SoundOutput::PulseAudio;
    const char* problem = "";  // why there is no sound
};

/// Starts the software synthesizer on the first of these outputs that works. No JACK server is started. Any thread.
OpenedSynthesizer OpenSynthesizer(std::span<const SoundOutput> outputs);
