#include <jack/jack.h>
#include <jack/midiport.h>
#include <jack/thread.h>

#include <algorithm>
#include <atomic>
#include <mutex>
#include <semaphore>
#include <thread>

#include "ports/MessageQueue.h"
#include "ports/MidiService.h"
#include "ports/ShortLock.h"

namespace {

class Out;
class In;

/// The engine as a program on the server, with a port for each device that it uses. After the server's end it has no
/// ports any more: calls of JACK's library that need the server, or join another one, can then end the program.
class Client {
public:
    /// The one client of this program. Null when no server runs, and until that of an ended server is gone.
    static std::shared_ptr<Client> Open();
    ~Client();

    bool HasEnded() const { return ended_; }
    jack_client_t* Handle() const { return client_; }
    bool IsConnected(const jack_port_t* port) const { return !ended_ && jack_port_connected(port) > 0; }
    void Unregister(jack_port_t* port) {
        if (!ended_) jack_port_unregister(client_, port);
    }
    std::vector<std::string> Names(unsigned long flags) const;

    void Add(Out* out) {
        Change([&] { outs_.push_back(out); });
    }
    void Add(In* in) {
        Change([&] { ins_.push_back(in); });
    }
    void Remove(Out* out) {
        Change([&] { std::erase(outs_, out); });
    }
    void Remove(In* in) {
        Change([&] { std::erase(ins_, in); });
    }

private:
    bool Start();
    void Process(jack_nframes_t frames) noexcept;
    void Read();

    /// Between two cycles, and while no message is handed out.
    template <class Body>
    void Change(Body body) {
        const std::lock_guard reading(readLock_);
        const std::lock_guard lock(lock_);
        body();
    }

    static inline std::atomic<bool> exists_{false};  // until the end of its destructor

    jack_client_t* client_ = nullptr;
    std::atomic<bool> ended_{false}, closing_{false};

    ShortLock lock_;  // held for each cycle
    std::vector<Out*> outs_;
    std::vector<In*> ins_;
    jack_nframes_t lastStart_ = 0;  // of the cycle before

    // What arrives is handed on by a thread of its own, since the server waits for the end of each cycle.
    MessageQueue arrived_;
    std::counting_semaphore<> arrivals_{0};
    std::mutex readLock_;
    std::thread reader_;
};

class Out final : public OutPort {
public:
    Out(std::shared_ptr<Client> client, jack_port_t* port) : client_(std::move(client)), port_(port) {
        client_->Add(this);
    }
    ~Out() override {
        client_->Remove(this);
        client_->Unregister(port_);
    }

    bool IsConnected() const override { return client_->IsConnected(port_); }

    void Send(const uint8_t* data, int size) noexcept override {
        queue_.Put(jack_frame_time(client_->Handle()), data, size_t(size));
    }

    /// Each message stands where it stood in the cycle before: a little later, but in time with the others.
    void Process(jack_nframes_t frames, jack_nframes_t lastStart) noexcept {
        void* const buffer = jack_port_get_buffer(port_, frames);
        jack_midi_clear_buffer(buffer);
        if (jack_port_connected(port_) == 0)
            return;  // a new connection takes a cycle or two; nothing is lost meanwhile
        int32_t place = 0;
        MessageQueue::Message message;
        while (jack_midi_max_event_size(buffer) >= message.bytes.size() && queue_.Take(message)) {
            place = std::clamp(int32_t(message.tag - lastStart), place, int32_t(frames) - 1);
            jack_midi_event_write(buffer, jack_nframes_t(place), message.bytes.data(), message.size);
        }
    }

private:
    const std::shared_ptr<Client> client_;
    jack_port_t* const port_;
    MessageQueue queue_;
};

class In final : public InPort {
public:
    In(std::shared_ptr<Client> client, jack_port_t* port, bool timing, PortLayer::Received received)
        : received(std::move(received)), client_(std::move(client)), port_(port), timing_(timing) {
        client_->Add(this);
    }
    ~In() override {
        client_->Remove(this);
        client_->Unregister(port_);
    }

    bool IsConnected() const override { return client_->IsConnected(port_); }

    /// Queues what arrives under this tag, and returns how much it was.
    int Process(jack_nframes_t frames, uint32_t tag, MessageQueue& arrived) noexcept {
        void* const buffer = jack_port_get_buffer(port_, frames);
        jack_midi_event_t event;
        int count = 0;
        for (uint32_t i = 0; jack_midi_event_get(&event, buffer, i) == 0; ++i) {
            const uint8_t status = event.size ? event.buffer[0] : 0;
            const bool isTiming = status == 0xF1 || status == 0xF8;
            if (status < 0x80 || status == 0xFE || (isTiming && !timing_)) continue;
            arrived.Put(tag, event.buffer, event.size);
            ++count;
        }
        return count;
    }

    const PortLayer::Received received;
    const uint32_t id = ++lastId;

private:
    static inline uint32_t lastId = 0;

    const std::shared_ptr<Client> client_;
    jack_port_t* const port_;
    const bool timing_;
};

std::shared_ptr<Client> Client::Open() {
    static std::mutex opening;
    static std::weak_ptr<Client> last;
    const std::lock_guard lock(opening);
    if (exists_.exchange(true)) {
        const std::shared_ptr<Client> client = last.lock();
        return client && !client->ended_ ? client : nullptr;
    }
    jack_set_error_function([](const char*) {});  // it would report a missing server on the console
    jack_set_info_function([](const char*) {});
    auto client = std::make_shared<Client>();
    last = client;
    return client->Start() ? client : nullptr;
}

bool Client::Start() {
    client_ = jack_client_open(MidiService::clientName, JackNoStartServer, nullptr);
    if (!client_) return false;
    const auto process = [](jack_nframes_t frames, void* self) {
        static_cast<Client*>(self)->Process(frames);
        return 0;
    };
    jack_on_shutdown(
        client_, [](void* self) { static_cast<Client*>(self)->ended_ = true; }, this);
    jack_set_process_callback(client_, process, this);
    reader_ = std::thread([this] { Read(); });
    if (jack_is_realtime(client_)) jack_acquire_real_time_scheduling(reader_.native_handle(), 50);
    return jack_activate(client_) == 0;
}

Client::~Client() {
    if (client_) jack_client_close(client_);
    closing_ = true;
    arrivals_.release();
    if (reader_.joinable()) reader_.join();
    exists_ = false;
}

std::vector<std::string> Client::Names(unsigned long flags) const {
    std::vector<std::string> names;
    if (ended_) return names;
    const char** const ports = jack_get_ports(client_, nullptr, JACK_DEFAULT_MIDI_TYPE, flags);
    for (size_t i = 0; ports && ports[i]; ++i)
        if (!std::string_view(ports[i]).starts_with(MidiService::clientName)) names.emplace_back(ports[i]);
    jack_free(ports);
    return names;
}

void Client::Process(jack_nframes_t frames) noexcept {
    const std::lock_guard lock(lock_);
    for (Out* const out : outs_) out->Process(frames, lastStart_);
    lastStart_ = jack_last_frame_time(client_);
    int count = 0;
    for (In* const in : ins_) count += in->Process(frames, in->id, arrived_);
    if (count) arrivals_.release();
}

void Client::Read() {
    MessageQueue::Message message;
    while (!closing_) {
        arrivals_.acquire();
        const std::lock_guard reading(readLock_);
        while (arrived_.Take(message)) {
            const auto in = std::ranges::find(ins_, message.tag, &In::id);
            if (in != ins_.end()) (*in)->received(message.bytes.data(), int(message.size));
        }
    }
}

class JackPorts final : public MidiService {
public:
    explicit JackPorts(std::shared_ptr<Client> client) : client_(std::move(client)) {}

    bool HasEnded() const override { return client_->HasEnded(); }
    std::vector<std::string> Destinations() override { return client_->Names(JackPortIsInput); }
    std::vector<std::string> Sources() override { return client_->Names(JackPortIsOutput); }

    std::unique_ptr<OutPort> OpenOut(const std::string& name) override {
        jack_port_t* const port = Register("to " + name, JackPortIsOutput);
        if (!port) return nullptr;
        auto out = std::make_unique<Out>(client_, port);
        return jack_connect(client_->Handle(), jack_port_name(port), name.c_str()) == 0 ? std::move(out) : nullptr;
    }

    std::unique_ptr<InPort> OpenIn(const std::string& name, bool timing, PortLayer::Received received) override {
        jack_port_t* const port = Register("from " + name, JackPortIsInput);
        if (!port) return nullptr;
        auto in = std::make_unique<In>(client_, port, timing, std::move(received));
        return jack_connect(client_->Handle(), name.c_str(), jack_port_name(port)) == 0 ? std::move(in) : nullptr;
    }

private:
    jack_port_t* Register(std::string name, unsigned long flags) {
        std::replace(name.begin(), name.end(), ':', ' ');
        return jack_port_register(client_->Handle(), name.c_str(), JACK_DEFAULT_MIDI_TYPE, flags, 0);
    }

    const std::shared_ptr<Client> client_;
};

}  // namespace

std::unique_ptr<MidiService> FindJack() {
    std::shared_ptr<Client> client = Client::Open();
    return client ? std::make_unique<JackPorts>(std::move(client)) : nullptr;
}
