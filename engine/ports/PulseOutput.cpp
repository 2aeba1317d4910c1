#include "ports/PulseOutput.h"

#include <pulse/pulseaudio.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "ports/Owner.h"

namespace {

constexpr pa_usec_t inAdvance = 24'000;  // the most with which PipeWire still sounds a key within 35 ms
constexpr pa_usec_t piece = 5'334;       // 256 frames; asked for less, PipeWire shortens the cycles of all programs
constexpr int priority = 60;             // ahead of the players

void Disconnect(pa_context* context) {
    pa_context_disconnect(context);
    pa_context_unref(context);
}

class Connection final : public PulseOutput {
public:
    explicit Connection(Render render) : render_(std::move(render)) {}
    ~Connection() override;

    bool Connect();
    bool Play(int sampleRate);

private:
    bool Await(const std::function<bool()>& isSettled);
    static void Write(pa_stream* stream, size_t bytes, void* self);

    const Render render_;
    const std::chrono::steady_clock::time_point givesUp_ = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    Owner<pa_mainloop, pa_mainloop_free> loop_{pa_mainloop_new()};
    Owner<pa_context, Disconnect> context_{pa_context_new(pa_mainloop_get_api(loop_.get()), "zephseq")};
    Owner<pa_stream, pa_stream_unref> stream_;
    std::atomic<bool> ends_{false};
    std::thread thread_;  // while it runs, nobody else touches the loop
};

Connection::~Connection() {
    if (!thread_.joinable()) return;
    ends_ = true;
    pa_mainloop_wakeup(loop_.get());
    thread_.join();
}

bool Connection::Connect() {
    if (!context_ || pa_context_connect(context_.get(), nullptr, PA_CONTEXT_NOFLAGS, nullptr) < 0) return false;
    const auto state = [this] { return pa_context_get_state(context_.get()); };
    return Await([&] { return state() >= PA_CONTEXT_READY; }) && state() == PA_CONTEXT_READY;
}

bool Connection::Play(int sampleRate) {
    const pa_sample_spec format{PA_SAMPLE_FLOAT32NE, uint32_t(sampleRate), 2};
    stream_.reset(pa_stream_new(context_.get(), "Synthesizer", &format, nullptr));
    if (!stream_) return false;
    pa_stream_set_write_callback(stream_.get(), Write, this);
    constexpr uint32_t any = UINT32_MAX;
    const pa_buffer_attr buffer{.maxlength = any,
                                .tlength = uint32_t(pa_usec_to_bytes(inAdvance, &format)),
                                .prebuf = any,
                                .minreq = uint32_t(pa_usec_to_bytes(piece, &format)),
                                .fragsize = any};
    if (pa_stream_connect_playback(stream_.get(), nullptr, &buffer, PA_STREAM_ADJUST_LATENCY, nullptr, nullptr) < 0)
        return false;
    const auto state = [this] { return pa_stream_get_state(stream_.get()); };
    if (!Await([&] { return state() >= PA_STREAM_READY; }) || state() != PA_STREAM_READY) return false;
    thread_ = std::thread([this] {
        pa_thread_make_realtime(priority);
        while (!ends_ && pa_mainloop_iterate(loop_.get(), 1, nullptr) >= 0) {
        }
    });
    return true;
}

bool Connection::Await(const std::function<bool()>& isSettled) {
    constexpr int microseconds = 50'000;
    while (!isSettled()) {
        if (std::chrono::steady_clock::now() > givesUp_) return false;
        if (pa_mainloop_prepare(loop_.get(), microseconds) < 0 || pa_mainloop_poll(loop_.get()) < 0 ||
            pa_mainloop_dispatch(loop_.get()) < 0)
            return false;
    }
    return true;
}

void Connection::Write(pa_stream* stream, size_t bytes, void* self) {
    while (bytes > 0) {
        void* room = nullptr;
        size_t size = bytes;
        if (pa_stream_begin_write(stream, &room, &size) < 0) return;
        static_cast<Connection*>(self)->render_({static_cast<float*>(room), size / sizeof(float)});
        pa_stream_write(stream, room, size, nullptr, 0, PA_SEEK_RELATIVE);
        bytes -= size;
    }
}

}  // namespace

std::unique_ptr<PulseOutput> PulseOutput::Open(int sampleRate, Render render) {
    auto connection = std::make_unique<Connection>(std::move(render));
    if (!connection->Connect() || !connection->Play(sampleRate)) return nullptr;
    return connection;
}
