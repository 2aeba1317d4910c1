#include <RtMidi.h>
#include <alsa/asoundlib.h>

#include <cstdio>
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

/// Whether the engine is still connected to the port of that name, which ends with its address. RtMidi doesn't tell:
/// the system ends a connection when the device is unplugged, and a device that is back often has its old address.
bool IsSubscribed(const std::string& name, snd_seq_query_subs_type_t direction) {
    snd_seq_addr_t address{};
    snd_seq_t* sequencer = nullptr;
    if (std::sscanf(name.c_str() + name.rfind(' ') + 1, "%hhu:%hhu", &address.client, &address.port) != 2) return true;
    if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_OUTPUT, SND_SEQ_NONBLOCK) < 0) return true;
    snd_seq_query_subscribe_t* query = nullptr;
    snd_seq_client_info_t* client = nullptr;
    snd_seq_query_subscribe_alloca(&query);
    snd_seq_client_info_alloca(&client);
    snd_seq_query_subscribe_set_root(query, &address);
    snd_seq_query_subscribe_set_type(query, direction);
    bool found = false;
    for (int i = 0; !found; ++i) {
        snd_seq_query_subscribe_set_index(query, i);
        if (snd_seq_query_port_subscribers(sequencer, query) < 0) break;
        found = snd_seq_get_any_client_info(sequencer, snd_seq_query_subscribe_get_addr(query)->client, client) == 0 &&
                snd_seq_client_info_get_name(client) == std::string_view(MidiService::clientName);
    }
    snd_seq_close(sequencer);
    return found;
}

class Out final : public OutPort {
public:
    Out(std::unique_ptr<RtMidiOut> midi, std::string name) : midi_(std::move(midi)), name_(std::move(name)) {}

    bool IsConnected() const override { return IsSubscribed(name_, SND_SEQ_QUERY_SUBS_WRITE); }

    void Send(const uint8_t* data, int size) noexcept override {
        try {
            midi_->sendMessage(data, size_t(size));
        } catch (const RtMidiError&) {
        }
    }

private:
    std::unique_ptr<RtMidiOut> midi_;
    const std::string name_;
};

class In final : public InPort {
public:
    In(std::unique_ptr<RtMidiIn> midi, std::string name, bool timing, PortLayer::Received received)
        : name_(std::move(name)), received_(std::move(received)), midi_(std::move(midi)) {
        midi_->ignoreTypes(false, !timing, true);
        midi_->setCallback([](double, std::vector<unsigned char>* message,
                              void* self) { static_cast<In*>(self)->received_(message->data(), int(message->size())); },
                           this);
    }

    bool IsConnected() const override { return IsSubscribed(name_, SND_SEQ_QUERY_SUBS_READ); }

private:
    const std::string name_;
    PortLayer::Received received_;
    std::unique_ptr<RtMidiIn> midi_;  // ends first, with its thread
};

struct AlsaPorts final : MidiService {
    std::vector<std::string> Destinations() override { return Names<RtMidiOut>(); }
    std::vector<std::string> Sources() override { return Names<RtMidiIn>(); }

    std::unique_ptr<OutPort> OpenOut(const std::string& name) override {
        std::unique_ptr<RtMidiOut> midi = Connect<RtMidiOut>(name);
        return midi ? std::make_unique<Out>(std::move(midi), name) : nullptr;
    }

    std::unique_ptr<InPort> OpenIn(const std::string& name, bool timing, PortLayer::Received received) override {
        std::unique_ptr<RtMidiIn> midi = Connect<RtMidiIn>(name);
        return midi ? std::make_unique<In>(std::move(midi), name, timing, std::move(received)) : nullptr;
    }
};

}  // namespace

std::unique_ptr<MidiService> FindAlsa() {
    std::error_code none;
    return std::filesystem::exists("/dev/snd/seq", none) ? std::make_unique<AlsaPorts>() : nullptr;
}
