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
        FindService();
        return sources_ = service_ ? service_->Sources() : std::vector<std::string>();
    }

    std::unique_ptr<OutPort> OpenOut(int index) override { return service_->OpenOut(destinations_[size_t(index)]); }

    std::unique_ptr<InPort> OpenIn(int index, bool timing, Received received) override {
        return service_->OpenIn(sources_[size_t(index)], timing, std::move(received));
    }

    std::unique_ptr<OutPort> OpenSynth() override { return OpenSynthesizer(isJack_); }

private:
    /// ALSA's sequencer, else a JACK server, which may come later.
    void FindService() {
        if (service_) return;
        service_ = FindAlsa();
        isJack_ = !service_ && (service_ = FindJack());
    }

    std::unique_ptr<MidiService> service_;  // null when the machine has none
    bool isJack_ = false;
    std::vector<std::string> destinations_, sources_;
};

}  // namespace

std::unique_ptr<PortLayer> PortLayer::System() { return std::make_unique<SystemPorts>(); }
