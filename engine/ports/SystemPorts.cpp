#include <array>
#include <atomic>
#include <chrono>

#include "ports/MidiService.h"
#include "ports/Synthesizer.h"

namespace {

class SystemPorts final : public PortLayer {
public:
    SystemPorts() { FindService(); }

    std::vector<std::string> Destinations() override {
        FindService();
        return destinations_ = service_ ? service_->Destinations() : std::vector<std::string>();
    }

    std::vector<std::string> Sources() override {
        return sources_ = service_ ? service_->Sources() : std::vector<std::string>();
    }

    std::unique_ptr<OutPort> OpenOut(int index) override { return service_->OpenOut(destinations_[size_t(index)]); }

    std::unique_ptr<InPort> OpenIn(int index, bool timing, Received received) override {
        return service_->OpenIn(sources_[size_t(index)], timing, std::move(received));
    }

    /// A JACK server that runs has the sound card. ALSA comes last: it would take the card from a sound server.
    std::unique_ptr<OutPort> OpenSynth() override {
        using enum SoundOutput;
        OpenedSynthesizer opened = OpenSynthesizer(std::array{Jack, PulseAudio, Alsa});
        output_ = opened.output;
        const char* const ending = output_ == Jack ? "the JACK server has ended" : "the sound output has ended";
        problem_ = opened.port ? ending : opened.problem;
        return std::move(opened.port);
    }

    std::unique_ptr<OutPort> ResumeSynth() override { return OpenSynthesizer(std::array{output_.load()}).port; }
    const char* SynthProblem() const override { return problem_; }

private:
    /// ALSA's sequencer, else a JACK server, which may come later, and again.
    void FindService() {
        if (service_ && service_->HasEnded()) {
            service_.reset();
            return Report("The JACK server has ended, and its MIDI ports with it");
        }
        if (service_ || std::chrono::steady_clock::now() < nextSearch_) return;
        nextSearch_ = std::chrono::steady_clock::now() + std::chrono::seconds(2);  // one in vain takes milliseconds
        service_ = FindAlsa();
        if (!service_) service_ = FindJack();
    }

    std::unique_ptr<MidiService> service_;  // null when the machine has none
    std::chrono::steady_clock::time_point nextSearch_;
    std::vector<std::string> destinations_, sources_;
    std::atomic<SoundOutput> output_{SoundOutput::PulseAudio};
    const char* problem_ = "";
};

}  // namespace

std::unique_ptr<PortLayer> PortLayer::System() { return std::make_unique<SystemPorts>(); }
