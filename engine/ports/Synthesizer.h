#pragma once

#include <memory>

#include "ports/PortLayer.h"

/// Starts the software synthesizer on the system's sound output, or on a JACK server. Null, and a line on the console,
/// when there is no sound output or no sound font.
std::unique_ptr<OutPort> OpenSynthesizer(bool jack);
