#include <RtMidi.h>

#include <filesystem>

#include "ports/MidiService.h"

namespace {

/// RtMidi throws when the system refuses something, or tells its callback.
void IgnoreErrors(RtMidiError::Type, const std::string&, void*) {}

template <class Midi>
std::unique_ptr<Midi> OpenClient() {
    try {
        auto midi = std::make_unique<Midi>(RtMidi::LINUX_ALSA, MidiService::clientName);
        midi->setErrorCallback(IgnoreErrors);
        return midi;
    } catch (const RtMidiError&) {
        return nullptr;
    }
}

template <class Midi>
std::vector<std::string> Names() {
    std::vector<std::string> names;
    const std::unique_ptr<Midi> midi = OpenClient<Midi>();
    const unsigned count = midi ? midi->getPortCount() : 0;
    for (unsigned i = 0; i < count; ++i) {
        std::string name = midi->getPortName(i);
        if (!name.empty() && !name.starts_with(MidiService::clientName)) names.push_back(std::move(name));
    }
    return names;
}

/// A client of its own, connected to the port of that name. Null when there is none.
template <class Midi>
std::unique_ptr<Midi> Connect(const std::string& name) {
    std::unique_ptr<Midi> midi = OpenClient<Midi>();
    const unsigned count = midi ? midi->getPortCount() : 0;
    for (unsigned i = 0; i < count; ++i) {
        if (midi->getPortName(i) != name) continue;
        try {
            midi->openPort(i, name);
        } catch (const RtMidiError&) {
        }
        return midi->isPortOpen() ? std::move(midi) : nullptr;
    }
    return nullptr;
}

class Out final : public OutPort {
public:
    explicit Out(std::unique_ptr<RtMidiOut> midi) : midi_(std::move(midi)) {}

    void Send(const uint8_t* data, int size) noexcept override {
        try {
            midi_->sendMessage(data, size_t(size));
        } catch (const RtMidiError&) {
        }
    }

private:
    std::unique_ptr<RtMidiOut> midi_;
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

struct AlsaPorts final : MidiService {
    std::vector<std::string> Destinations() override { return Names<RtMidiOut>(); }
    std::vector<std::string> Sources() override { return Names<RtMidiIn>(); }

    std::unique_ptr<OutPort> OpenOut(const std::string& name) override {
        std::unique_ptr<RtMidiOut> midi = Connect<RtMidiOut>(name);
        return midi ? std::make_unique<Out>(std::move(midi)) : nullptr;
    }

    std::unique_ptr<InPort> OpenIn(const std::string& name, bool timing, PortLayer::Received received) override {
        std::unique_ptr<RtMidiIn> midi = Connect<RtMidiIn>(name);
        return midi ? std::make_unique<In>(std::move(midi), timing, std::move(received)) : nullptr;
    }
};

}  // namespace

std::unique_ptr<MidiService> FindAlsa() {
    std::error_code none;
    return std::filesystem::exists("/dev/snd/seq", none) ? std::make_unique<AlsaPorts>() : nullptr;
}
