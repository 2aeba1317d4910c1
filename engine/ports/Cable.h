#pragma once

#include <memory>

#include "ports/PortLayer.h"

/// The system holds 4 kB for a device and drops, without a word, what doesn't fit. The port that this returns passes
/// messages on at once as long as they fit, and keeps the rest, in order, until a MIDI cable would have made room. The
/// device must take system exclusive messages in pieces. Closing waits for what is left, three seconds at most.
std::unique_ptr<OutPort> AtCableSpeed(std::unique_ptr<OutPort> device);
