#include "ports/Cable.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <mutex>
#include <semaphore>
#include <thread>
#include <utility>

#include "ports/MessageQueue.h"
#include "ports/ShortLock.h"

namespace {

using namespace std::chrono_literals;
using Time = std::chrono::steady_clock;

constexpr auto byteTime = 325us;  // ten bits at 31,250 a second, and a little for a device that is slow
constexpr int room = 3500;        // bytes that may be on their way
constexpr int pieceSize = 256;

class Cable final : public OutPort {
public:
    explicit Cable(std::unique_ptr<OutPort> device) : device_(std::move(device)) {}
    ~Cable() override {
        end_ = Time::now() + (IsConnected() ? 3s : 0s);
        wake_.release();
        sender_.join();
    }

    bool IsConnected() const override { return device_->IsConnected(); }

    void Send(const uint8_t* data, int size) noexcept override {
        const std::lock_guard lock(lock_);
        if (!isBehind_ && Fits(size)) return Pass(data, size);
        const int pieces = (size + pieceSize - 1) / pieceSize;
        if (!queue_.HasRoom(size_t(pieces), size_t(size))) return;  // minutes behind: rather none of it than half
        for (int place = 0; place < size; place += pieceSize)
            queue_.Put(0, data + place, size_t(std::min(pieceSize, size - place)));
        if (!std::exchange(isBehind_, true)) wake_.release();
    }

private:
    bool Fits(int size) const { return std::max(free_ - Time::now(), Time::duration()) <= (room - size) * byteTime; }

    void Pass(const uint8_t* data, int size) {
        free_ = std::max(free_, Time::now()) + size * byteTime;
        device_->Send(data, size);
    }

    /// Passes on the next piece when there is room. False when none is left.
    bool CatchUp() {
        std::unique_lock lock(lock_);
        MessageQueue::Message piece;
        if (!Fits(pieceSize)) {
            lock.unlock();
            std::this_thread::sleep_for(10ms);
            return true;
        }
        isBehind_ = queue_.Take(piece);
        if (isBehind_) Pass(piece.bytes.data(), int(piece.size));
        return isBehind_;
    }

    void Run() {
        for (bool closing = false; !closing;) {
            wake_.acquire();
            closing = end_.load() != Time::time_point::max();
            while (Time::now() < end_.load() && CatchUp()) {
            }
        }
    }

    const std::unique_ptr<OutPort> device_;

    ShortLock lock_;
    MessageQueue queue_{1 << 20};
    bool isBehind_ = false;
    Time::time_point free_;  // when the cable has carried all that was passed on

    std::atomic<Time::time_point> end_{Time::time_point::max()};
    std::counting_semaphore<> wake_{0};
    std::thread sender_{[this] { Run(); }};
};

}  // namespace

std::unique_ptr<OutPort> AtCableSpeed(std::unique_ptr<OutPort> device) {
    return std::make_unique<Cable>(std::move(device));
}
