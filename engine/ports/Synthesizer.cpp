#include "ports/Synthesizer.h"

#include <alsa/asoundlib.h>
#include <dlfcn.h>
#include <fluidsynth.h>

#include <array>
#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

namespace {

template <auto function>
struct Delete {
    void operator()(auto* object) const { function(object); }
};
using Settings = std::unique_ptr<fluid_settings_t, Delete<delete_fluid_settings>>;
using Synth = std::unique_ptr<fluid_synth_t, Delete<delete_fluid_synth>>;
using Driver = std::unique_ptr<fluid_audio_driver_t, Delete<delete_fluid_audio_driver>>;

class Synthesizer final : public OutPort {
public:
    Synthesizer(Settings settings, Synth synth, Driver driver)
        : settings_(std::move(settings)), synth_(std::move(synth)), driver_(std::move(driver)) {}

    void Send(const uint8_t* data, int size) noexcept override {
        const int channel = data[0] & 15, data1 = size > 1 ? data[1] : 0, data2 = size > 2 ? data[2] : 0;
        fluid_synth_t* const synth = synth_.get();
        switch (data[0] & 0xF0) {
            case 0x80:
                fluid_synth_noteoff(synth, channel, data1);
                return;
            case 0x90:
                fluid_synth_noteon(synth, channel, data1, data2);
                return;
            case 0xA0:
                fluid_synth_key_pressure(synth, channel, data1, data2);
                return;
            case 0xB0:
                if (data1 == 0 && channel != 9) ChooseKind(channel, data2);
                fluid_synth_cc(synth, channel, data1, data2);
                return;
            case 0xC0:
                fluid_synth_program_change(synth, channel, data1);
                return;
            case 0xD0:
                fluid_synth_channel_pressure(synth, channel, data1);
                return;
            case 0xE0:
                fluid_synth_pitch_bend(synth, channel, data1 + data2 * 128);
                return;
            default:
                return;
        }
    }

private:
    /// Most styles have drums on a second channel, which they choose by its bank.
    void ChooseKind(int channel, int bank) {
        const bool drums = bank == 120 || bank == 126 || bank == 127;
        fluid_synth_set_channel_type(synth_.get(), channel, drums ? CHANNEL_TYPE_DRUM : CHANNEL_TYPE_MELODIC);
    }

    // In this order: the driver reads the synthesizer, and both read the settings.
    Settings settings_;
    Synth synth_;
    Driver driver_;
};

/// In the order of choice: one that was put beside the engine, the one on which the delivered styles and songs are
/// balanced, then whatever the system has.
std::vector<std::string> SoundFonts(fluid_settings_t* settings) {
    std::vector<std::string> fonts;
    Dl_info library{};
    if (dladdr(reinterpret_cast<void*>(&OpenSynthesizer), &library))
        fonts.push_back(std::filesystem::path(library.dli_fname).replace_filename("GeneralMidi.sf2"));
    constexpr std::array folders{"/usr/share/sounds/sf2/", "/usr/share/sounds/sf3/", "/usr/share/soundfonts/",
                                 "/usr/local/share/soundfonts/", "/opt/homebrew/share/soundfonts/"};
    for (const char* folder : folders) fonts.push_back(std::string(folder) + "TimGM6mb.sf2");
    char* own = nullptr;
    if (fluid_settings_dupstr(settings, "synth.default-soundfont", &own) == FLUID_OK && own) fonts.push_back(own);
    fluid_free(own);
    for (const char* folder : folders)
        for (const char* name : {"default-GM.sf2", "default-GM.sf3", "default.sf2", "FluidR3_GM.sf2"})
            fonts.push_back(std::string(folder) + name);
    return fonts;
}

bool LoadSoundFont(fluid_settings_t* settings, fluid_synth_t* synth) {
    std::error_code none;
    for (const std::string& font : SoundFonts(settings))
        if (std::filesystem::exists(font, none) && fluid_synth_sfload(synth, font.c_str(), 1) != FLUID_FAILED)
            return true;
    return false;
}

void IgnoreAlsa(const char*, int, const char*, int, const char*, ...) {}

Driver StartSound(fluid_settings_t* settings, fluid_synth_t* synth, bool jack) {
    char* usual = nullptr;
    fluid_settings_dupstr(settings, "audio.driver", &usual);
    std::vector<std::string> names{usual ? usual : "", "pulseaudio", "alsa"};
    fluid_free(usual);
    if (jack) names = {"jack"};
    fluid_settings_setint(settings, "audio.jack.autoconnect", 1);
    fluid_settings_setstr(settings, "audio.jack.id", "zephseq synthesizer");
    for (const std::string& name : names) {
        fluid_settings_setstr(settings, "audio.driver", name.c_str());
        if (Driver driver{new_fluid_audio_driver(settings, synth)}) return driver;
    }
    return nullptr;
}

}  // namespace

std::unique_ptr<OutPort> OpenSynthesizer(bool jack) {
    snd_lib_error_set_handler(IgnoreAlsa);
    for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN, FLUID_INFO, FLUID_DBG})
        fluid_set_log_function(level, nullptr, nullptr);
    Settings settings(new_fluid_settings());
    fluid_settings_setnum(settings.get(), "synth.gain", 0.5);
    fluid_settings_setstr(settings.get(), "synth.midi-bank-select", "gs");
    fluid_settings_setnum(settings.get(), "synth.chorus.level", 0.25);  // by itself it makes strings 14 dB louder
    Synth synth(new_fluid_synth(settings.get()));
    if (!synth) return nullptr;
    Driver driver = StartSound(settings.get(), synth.get(), jack);
    if (!driver) {
        std::puts("The software synthesizer is silent: no sound output found");
        return nullptr;
    }
    if (!LoadSoundFont(settings.get(), synth.get())) {  // last, since it takes the longest
        std::puts("The software synthesizer is silent: no General MIDI sound font found");
        return nullptr;
    }
    return std::make_unique<Synthesizer>(std::move(settings), std::move(synth), std::move(driver));
}
