#include "ports/Synthesizer.h"

#include <dlfcn.h>
#include <fluidsynth.h>

#include <array>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

#include "ports/MidiService.h"
#include "ports/Owner.h"
#include "ports/PulseOutput.h"

namespace {

using Time = std::chrono::steady_clock;

constexpr int sampleRate = 48000;  // that of most sound servers

class Synthesizer final : public OutPort {
public:
    Synthesizer();

    bool Start(SoundOutput output);
    bool LoadSoundFont();

    bool IsConnected() const override {
        return jack_ ? !jack_->HasEnded() : Time::now() - asked_.load() < std::chrono::milliseconds(1500);
    }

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

    bool StartOnJack();
    bool StartOnPulse();
    bool StartOnAlsa();
    static int Render(void* self, int frames, int, float**, int channels, float** sound);

    std::atomic<Time::time_point> asked_{Time::now()};  // for sound, last: a driver tells nobody when it gives up

    // In this order: the driver reads the synthesizer, both read the settings, and JACK can't be joined anew before
    // the driver is gone.
    std::unique_ptr<MidiService> jack_;
    Owner<fluid_settings_t, delete_fluid_settings> settings_{new_fluid_settings()};
    Owner<fluid_synth_t, delete_fluid_synth> synth_;
    Owner<fluid_audio_driver_t, delete_fluid_audio_driver> driver_;
    std::unique_ptr<PulseOutput> pulse_;  // in place of a driver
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

Synthesizer::Synthesizer() {
    fluid_settings_t* const settings = settings_.get();
    fluid_settings_setnum(settings, "synth.gain", 0.5);
    fluid_settings_setstr(settings, "synth.midi-bank-select", "gs");
    fluid_settings_setnum(settings, "synth.chorus.level", 0.25);  // by itself it makes strings 14 dB louder
    fluid_settings_setnum(settings, "synth.sample-rate", sampleRate);
    synth_.reset(new_fluid_synth(settings));
    if (!synth_) throw std::bad_alloc();
}

bool Synthesizer::Start(SoundOutput output) {
    switch (output) {
        case SoundOutput::Jack:
            return StartOnJack();
        case SoundOutput::PulseAudio:
            return StartOnPulse();
        case SoundOutput::Alsa:
            return StartOnAlsa();
    }
    return false;
}

bool Synthesizer::StartOnJack() {
    std::unique_ptr<MidiService> jack = FindJack();  // the driver by itself would start a server
    if (!jack) return false;
    fluid_settings_t* const settings = settings_.get();
    fluid_settings_setstr(settings, "audio.driver", "jack");
    fluid_settings_setint(settings, "audio.jack.autoconnect", 1);
    fluid_settings_setstr(settings, "audio.jack.id", "zephseq synthesizer");
    driver_.reset(new_fluid_audio_driver(settings, synth_.get()));
    if (driver_) jack_ = std::move(jack);
    return driver_ != nullptr;
}

bool Synthesizer::StartOnPulse() {
    pulse_ = PulseOutput::Open(sampleRate, [this](std::span<float> samples) {
        asked_ = Time::now();
        fluid_synth_write_float(synth_.get(), int(samples.size() / 2), samples.data(), 0, 2, samples.data(), 1, 2);
    });
    return pulse_ != nullptr;
}

bool Synthesizer::StartOnAlsa() {
    fluid_settings_t* const settings = settings_.get();
    fluid_settings_setstr(settings, "audio.driver", "alsa");
    fluid_settings_setint(settings, "audio.period-size", 256);  // with the periods about 20 ms; less crackles
    fluid_settings_setint(settings, "audio.periods", 4);
    driver_.reset(new_fluid_audio_driver2(settings, Render, this));
    return driver_ != nullptr;
}

int Synthesizer::Render(void* self, int frames, int, float**, int channels, float** sound) {
    auto& synthesizer = *static_cast<Synthesizer*>(self);
    synthesizer.asked_ = Time::now();
    float* effects[] = {sound[0], sound[1], sound[0], sound[1]};  // reverb and chorus are mixed in
    return fluid_synth_process(synthesizer.synth_.get(), frames, 4, effects, channels, sound);
}

bool Synthesizer::LoadSoundFont() {
    std::error_code none;
    for (const std::string& font : SoundFonts(settings_.get()))
        if (std::filesystem::exists(font, none) && fluid_synth_sfload(synth_.get(), font.c_str(), 1) != FLUID_FAILED)
            return true;
    return false;
}

}  // namespace

OpenedSynthesizer OpenSynthesizer(std::span<const SoundOutput> outputs) {
    for (const int level : {FLUID_PANIC, FLUID_ERR, FLUID_WARN, FLUID_INFO, FLUID_DBG})
        fluid_set_log_function(level, nullptr, nullptr);
    auto synthesizer = std::make_unique<Synthesizer>();
    for (const SoundOutput output : outputs) {
        if (!synthesizer->Start(output)) continue;
        if (!synthesizer->LoadSoundFont())  // last, since it takes the longest
            return {.problem = "no General MIDI sound font found"};
        return {std::move(synthesizer), output};
    }
    return {.problem = "no sound output found"};
}
