#include <RtMidi.h>

#include <algorithm>
#include <filesystem>

#include "ports/JackServer.h"
#include "ports/PortLayer.h"
#include "ports/Synthesizer.h"

namespace {

constexpr const char* clientName = "zephseq";

/// RtMidi throws when the system refuses something, or tells its callback.
void IgnoreErrors(RtMidiError::Type, const std::string&, void*) {}

template <class Midi>
std::unique_ptr<Midi> OpenMidi(RtMidi::Api api) {
    try {
        auto midi = std::make_unique<Midi>(api, clientName);
        midi->setErrorCallback(IgnoreErrors);
        return midi;
    } catch (const RtMidiError&) {
        return nullptr;
    }
}

/// The system's ports, without the engine's own.
template <class Midi>
std::vector<std::string> Names(RtMidi::Api api) {
    std::vector<std::string> names;
    if (api == RtMidi::UNSPECIFIED) return names;
    const std::unique_ptr<Midi> midi = OpenMidi<Midi>(api);
    const unsigned count = midi ? midi->getPortCount() : 0;
    for (unsigned i = 0; i < count; ++i) {
        std::string name = midi->getPortName(i);
        if (!name.empty() && !name.starts_with(clientName)) names.push_back(std::move(name));
    }
    return names;
}

/// Connects to the port of that name, whose number may have changed since the names were read.
template <class Midi>
bool Connect(Midi& midi, const std::string& name) {
    try {
        for (unsigned i = 0; i < midi.getPortCount(); ++i) {
            if (midi.getPortName(i) != name) continue;
            midi.openPort(i, name);
            return midi.isPortOpen();
        }
    } catch (const RtMidiError&) {
    }
    return false;
}

class Out final : public OutPort {
public:
    Out(std::unique_ptr<RtMidiOut> midi, std::shared_ptr<const JackServer> server)
        : midi_(std::move(midi)), server_(std::move(server)) {}

    void Send(const uint8_t* data, int size) noexcept override {
        if (server_ && !HasRoom(size)) return;
        try {
            midi_->sendMessage(data, size_t(size));
        } catch (const RtMidiError&) {
        }
    }

private:
    /// JACK empties RtMidi's buffer of 16384 bytes in each cycle. A third of it may fill in one, since some time passes
    /// between our sight of a cycle and that. More only comes together when the server has stopped.
    bool HasRoom(int size) noexcept {
        if (const uint32_t cycle = server_->Cycle(); cycle != cycle_) {
            cycle_ = cycle;
            sent_ = 0;
        }
        sent_ += size + int(sizeof(int));
        return sent_ < 5000;
    }

    std::unique_ptr<RtMidiOut> midi_;
    std::shared_ptr<const JackServer> server_;  // null for other systems
    uint32_t cycle_ = 0;
    int sent_ = 0;
};

class In final : public InPort {
public:
    In(std::unique_ptr<RtMidiIn> midi, bool timing, PortLayer::Received received)
        : received_(std::move(received)), midi_(std::move(midi)) {
        midi_->ignoreTypes(false, !timing, true);
        midi_->setCallback([](double, std::vector<unsigned char>* message,
                              void* self) { static_cast<In*>(self)->received_(message->data(), int(message->size())); },
                           this);
    }

private:
    PortLayer::Received received_;
    std::unique_ptr<RtMidiIn> midi_;  // ends first, with its thread
};

class SystemPorts final : public PortLayer {
public:
    SystemPorts() { FindSystem(); }

    std::vector<std::string> Destinations() override {
        FindSystem();
        return destinations_ = Names<RtMidiOut>(api_);
    }

    std::vector<std::string> Sources() override {
        FindSystem();
        return sources_ = Names<RtMidiIn>(api_);
    }

    std::unique_ptr<OutPort> OpenOut(int index) override {
        std::unique_ptr<RtMidiOut> midi = OpenMidi<RtMidiOut>(api_);
        if (!midi || !Connect(*midi, destinations_[size_t(index)])) return nullptr;
        return std::make_unique<Out>(std::move(midi), jack_);
    }

    std::unique_ptr<InPort> OpenIn(int index, bool timing, Received received) override {
        std::unique_ptr<RtMidiIn> midi = OpenMidi<RtMidiIn>(api_);
        if (!midi || !Connect(*midi, sources_[size_t(index)])) return nullptr;
        return std::make_unique<In>(std::move(midi), timing, std::move(received));
    }

    std::unique_ptr<OutPort> OpenSynth() override { return OpenSynthesizer(jack_ != nullptr); }

private:
    /// ALSA's sequencer, else a JACK server, which may come and go.
    void FindSystem() {
        std::error_code none;
        if (std::filesystem::exists("/dev/snd/seq", none)) {
            api_ = RtMidi::LINUX_ALSA;
            return;
        }
        if (!jack_ || jack_->HasEnded()) jack_ = JackServer::Find();
        api_ = jack_ ? RtMidi::UNIX_JACK : RtMidi::UNSPECIFIED;
    }

    RtMidi::Api api_ = RtMidi::UNSPECIFIED;  // that is: no system ports
    std::shared_ptr<JackServer> jack_;       // null for ALSA
    std::vector<std::string> destinations_, sources_;
};

}  // namespace

std::unique_ptr<PortLayer> PortLayer::System() { return std::make_unique<SystemPorts>(); }
