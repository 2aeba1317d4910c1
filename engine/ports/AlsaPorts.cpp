#include <alsa/asoundlib.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <optional>
#include <thread>

#include "ports/Cable.h"
#include "ports/MidiService.h"
#include "ports/Owner.h"

namespace {

using Sequencer = Owner<snd_seq_t, snd_seq_close>;
using Coder = Owner<snd_midi_event_t, snd_midi_event_free>;  // between bytes and events

constexpr unsigned readable = SND_SEQ_PORT_CAP_READ | SND_SEQ_PORT_CAP_SUBS_READ;
constexpr unsigned writable = SND_SEQ_PORT_CAP_WRITE | SND_SEQ_PORT_CAP_SUBS_WRITE;

/// "Midi Through" hands back whatever it gets. What the engine has sent itself is known by this mark, and what it is
/// passing on from such a port doesn't go back there. A keyboard does get its own notes back: it may be the instrument.
const uint8_t ownTag = uint8_t(1 + getpid() % 255);
thread_local std::optional<snd_seq_addr_t> passingOnFrom;

/// A port of a device or of another program.
struct Peer {
    std::string name;  // "USB Keys:USB Keys MIDI 1 20:0"
    snd_seq_addr_t address;
    bool isHardware;
};

Sequencer OpenSequencer() {
    snd_seq_t* sequencer = nullptr;
    if (snd_seq_open(&sequencer, "default", SND_SEQ_OPEN_DUPLEX, SND_SEQ_NONBLOCK) < 0) return nullptr;
    snd_seq_set_client_name(sequencer, MidiService::clientName);
    return Sequencer(sequencer);
}

Coder NewCoder() {
    snd_midi_event_t* coder = nullptr;
    if (snd_midi_event_new(16, &coder) < 0) throw std::bad_alloc();
    snd_midi_event_no_status(coder, 1);
    return Coder(coder);
}

/// A client with one port, connected to a peer that has the given ability.
class Connection {
public:
    Connection(Peer to, unsigned ability) : peer(std::move(to)), sequencer_(OpenSequencer()) {
        if (!sequencer_) return;
        const bool sends = ability == writable;
        port_ = snd_seq_create_simple_port(Handle(), peer.name.c_str(), sends ? readable : writable,
                                           SND_SEQ_PORT_TYPE_MIDI_GENERIC | SND_SEQ_PORT_TYPE_APPLICATION);
        const snd_seq_addr_t own{uint8_t(snd_seq_client_id(Handle())), uint8_t(port_)};
        snd_seq_port_subscribe_t* subscription = nullptr;
        if (port_ < 0 || snd_seq_port_subscribe_malloc(&subscription) < 0) return;
        subscription_.reset(subscription);
        snd_seq_port_subscribe_set_sender(subscription, sends ? &own : &peer.address);
        snd_seq_port_subscribe_set_dest(subscription, sends ? &peer.address : &own);
        snd_seq_subscribe_port(Handle(), subscription);
    }

    /// The system ends a connection when the device is unplugged; one that is back often has its old address.
    bool Stands() const { return subscription_ && snd_seq_get_port_subscription(Handle(), subscription_.get()) == 0; }

    snd_seq_t* Handle() const { return sequencer_.get(); }
    uint8_t Port() const { return uint8_t(port_); }

    Peer peer;

private:
    Sequencer sequencer_;
    int port_ = -1;
    Owner<snd_seq_port_subscribe_t, snd_seq_port_subscribe_free> subscription_;
};

/// Takes system exclusive messages in pieces too.
class Out final : public OutPort {
public:
    explicit Out(Connection connection) : connection_(std::move(connection)) {}

    bool IsConnected() const override { return connection_.Stands(); }

    void Send(const uint8_t* data, int size) noexcept override {
        const snd_seq_addr_t to = connection_.peer.address;
        if (passingOnFrom && passingOnFrom->client == to.client && passingOnFrom->port == to.port) return;
        snd_seq_event_t event{};
        if (data[0] < 0x80 || data[0] == 0xF0 || data[0] == 0xF7) {
            constexpr int most = 4096;  // well within the library's buffer
            for (int sent = 0; sent < size; sent += most) {
                snd_seq_ev_set_sysex(&event, unsigned(std::min(most, size - sent)), const_cast<uint8_t*>(data + sent));
                Deliver(event);
            }
            return;
        }
        snd_midi_event_reset_encode(coder_.get());
        if (snd_midi_event_encode(coder_.get(), data, size, &event) > 0 && event.type != SND_SEQ_EVENT_NONE)
            Deliver(event);
    }

private:
    void Deliver(snd_seq_event_t& event) noexcept {
        event.tag = ownTag;
        snd_seq_ev_set_source(&event, connection_.Port());
        snd_seq_ev_set_subs(&event);
        snd_seq_ev_set_direct(&event);
        snd_seq_event_output_buffer(connection_.Handle(), &event);
        if (snd_seq_drain_output(connection_.Handle()) != 0) snd_seq_drop_output_buffer(connection_.Handle());
    }

    Connection connection_;
    Coder coder_ = NewCoder();
};

class In final : public InPort {
public:
    In(Connection connection, bool timing, PortLayer::Received received)
        : connection_(std::move(connection)), timing_(timing), received_(std::move(received)) {}
    ~In() override {
        eventfd_write(closing_, 1);
        reader_.join();
        close(closing_);
    }

    bool IsConnected() const override { return connection_.Stands(); }

private:
    void Read() {
        if (connection_.peer.name.starts_with(PortLayer::throughName)) passingOnFrom = connection_.peer.address;
        std::array<pollfd, 2> waits{{{closing_, POLLIN, 0}}};
        snd_seq_poll_descriptors(connection_.Handle(), &waits[1], 1, POLLIN);
        while (!waits[0].revents) {
            snd_seq_event_t* event = nullptr;
            while (snd_seq_event_input(connection_.Handle(), &event) >= 0) Take(*event);
            poll(waits.data(), waits.size(), -1);
        }
    }

    void Take(const snd_seq_event_t& event) {
        if (passingOnFrom && event.tag == ownTag) return;
        if (event.type == SND_SEQ_EVENT_SYSEX) return Collect(event.data.ext);
        const bool isTiming = event.type == SND_SEQ_EVENT_CLOCK || event.type == SND_SEQ_EVENT_QFRAME;
        if (event.type == SND_SEQ_EVENT_SENSING || (isTiming && !timing_)) return;
        std::array<uint8_t, 12> bytes;  // some events stand for up to four controller messages
        const int size = int(snd_midi_event_decode(coder_.get(), bytes.data(), bytes.size(), &event));
        for (int place = 0; place < size; place += 3) received_(&bytes[size_t(place)], std::min(3, size - place));
    }

    /// A long system exclusive message arrives in pieces.
    void Collect(const snd_seq_ev_ext_t& piece) {
        constexpr size_t longest = 1 << 20;
        const auto* const bytes = static_cast<const uint8_t*>(piece.ptr);
        if (piece.len == 0) return;
        if (bytes[0] == 0xF0 || sysex_.size() > longest) sysex_.clear();
        sysex_.insert(sysex_.end(), bytes, bytes + piece.len);
        if (sysex_.back() != 0xF7) return;
        if (sysex_.front() == 0xF0) received_(sysex_.data(), int(sysex_.size()));
        sysex_.clear();
    }

    Connection connection_;
    const bool timing_;
    const PortLayer::Received received_;
    Coder coder_ = NewCoder();
    std::vector<uint8_t> sysex_;
    const int closing_ = eventfd(0, EFD_CLOEXEC);
    std::thread reader_{[this] { Read(); }};
};

class AlsaPorts final : public MidiService {
public:
    explicit AlsaPorts(Sequencer sequencer) : sequencer_(std::move(sequencer)) {}

    std::vector<std::string> Destinations() override { return Names(writable); }
    std::vector<std::string> Sources() override { return Names(readable); }

    std::unique_ptr<OutPort> OpenOut(const std::string& name) override {
        std::optional<Connection> connection = Connect(name, writable);
        if (!connection) return nullptr;
        const bool isHardware = connection->peer.isHardware;
        std::unique_ptr<OutPort> out = std::make_unique<Out>(std::move(*connection));
        if (isHardware) return AtCableSpeed(std::move(out));
        return out;
    }

    std::unique_ptr<InPort> OpenIn(const std::string& name, bool timing, PortLayer::Received received) override {
        std::optional<Connection> connection = Connect(name, readable);
        return connection ? std::make_unique<In>(std::move(*connection), timing, std::move(received)) : nullptr;
    }

private:
    std::vector<Peer> Peers(unsigned ability) const {
        constexpr unsigned midi =
            SND_SEQ_PORT_TYPE_MIDI_GENERIC | SND_SEQ_PORT_TYPE_SYNTH | SND_SEQ_PORT_TYPE_APPLICATION;
        std::vector<Peer> peers;
        snd_seq_client_info_t* client = nullptr;
        snd_seq_port_info_t* port = nullptr;
        snd_seq_client_info_alloca(&client);
        snd_seq_port_info_alloca(&port);
        snd_seq_client_info_set_client(client, SND_SEQ_CLIENT_SYSTEM);
        while (snd_seq_query_next_client(sequencer_.get(), client) == 0) {
            const std::string owner = snd_seq_client_info_get_name(client);
            if (owner == clientName) continue;
            snd_seq_port_info_set_client(port, snd_seq_client_info_get_client(client));
            snd_seq_port_info_set_port(port, -1);
            while (snd_seq_query_next_port(sequencer_.get(), port) == 0) {
                const unsigned type = snd_seq_port_info_get_type(port), can = snd_seq_port_info_get_capability(port);
                if (!(type & midi) || (can & (ability | SND_SEQ_PORT_CAP_NO_EXPORT)) != ability) continue;
                const snd_seq_addr_t address = *snd_seq_port_info_get_addr(port);
                peers.push_back({owner + ':' + snd_seq_port_info_get_name(port) + ' ' + std::to_string(address.client) +
                                     ':' + std::to_string(address.port),
                                 address, (type & SND_SEQ_PORT_TYPE_HARDWARE) != 0});
            }
        }
        return peers;
    }

    std::vector<std::string> Names(unsigned ability) const {
        std::vector<std::string> names;
        for (Peer& peer : Peers(ability)) names.push_back(std::move(peer.name));
        return names;
    }

    std::optional<Connection> Connect(const std::string& name, unsigned ability) const {
        for (Peer& peer : Peers(ability)) {
            if (peer.name != name) continue;
            Connection connection(std::move(peer), ability);
            if (connection.Stands()) return connection;
        }
        return std::nullopt;
    }

    Sequencer sequencer_;  // for looking around
};

void Ignore(const char*, int, const char*, int, const char*, ...) {}

}  // namespace

std::unique_ptr<MidiService> FindAlsa() {
    snd_lib_error_set_handler(Ignore);  // it would tell the console of every device that is missing
    Sequencer sequencer = access("/dev/snd/seq", F_OK) == 0 ? OpenSequencer() : nullptr;
    return sequencer ? std::make_unique<AlsaPorts>(std::move(sequencer)) : nullptr;
}
