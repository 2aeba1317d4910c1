#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "interface/Preferences.h"
#include "live/LiveSettings.h"
#include "ports/MidiPort.h"
#include "tools/GeneratorSettings.h"
#include "zephnumbers.h"

/// Everything that a configuration file holds: the engine's settings, three paths, and the program's own settings as
/// lists without names. A new one holds the settings of a new engine.
struct Configuration {
    static constexpr int32_t newestVersion = 16;

    int32_t edition = EditionCode::Tavrolo;
    int32_t version = newestVersion;
    int32_t isDefault = 0;  // 1 as delivered, 0 as saved by the program

    /// Devices are known by their names; numbers are those of the machine that wrote the file.
    struct Device {
        int32_t number = CMidiPort::synth;
        std::string name = CMidiPort::synthName;
    };
    Device output;
    std::array<Device, 16> channels;
    int32_t compatibility = 0, gmMsb = 0, gmLsb = 0;
    Device master{0, {}};
    int32_t masterOpen = 0;

    /// To listen to.
    struct Sources {
        bool all = true;  // whatever there is
        std::vector<std::string> names;
    } sources;

    Preferences::LiveControl liveControl = Preferences().GetLiveControl();
    Preferences::Advanced advanced = Preferences().GetAdvanced();
    std::array<MidiTrigger, LivePreferences::sliders> bindings;
    std::array<MidiTrigger, LivePreferences::functions> triggers;
    LiveSettings live = LiveSettings::Default();
    std::optional<GeneratorSettings> generators;  // only the loop generator's edition has them

    struct Reference {
        std::string path;
        std::span<const uint8_t> saveInfo;  // not owned
    };
    Reference styleFolder, midiFolder, styleFile;
    int32_t window = WindowId::Live;

    std::vector<int32_t> values;
    std::vector<std::string> texts;

    std::vector<uint8_t> Write() const;

    /// Nothing when the bytes are damaged, of another program or of a newer version. The save infos are places in them.
    static std::optional<Configuration> Read(std::span<const uint8_t> data);
};
