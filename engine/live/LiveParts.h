#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "live/LivePreferences.h"
#include "play/MidiOut.h"
#include "play/Transport.h"
#include "ports/MidiPort.h"
#include "style/StyleSound.h"
#include "zephnumbers.h"

/// What the engine gives live control to work with.
struct LiveParts {
    LivePreferences& preferences;
    const StyleSound& styleSound;
    CMidiPort& port;
    MidiMessageOut& out;
    Transport& transport;
    const std::atomic<int32_t>& window;                      // the main window in front
    const std::array<std::shared_ptr<CStyle>, 100>& styles;  // for the program's thread only
};
