#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <vector>

/// Messages on their way from one thread to another. When the other has stopped and it is full, messages get lost:
/// nobody waits.
class MessageQueue {
public:
    struct Message {
        uint32_t tag;  // for the receiver
        uint32_t size;
        std::array<uint8_t, 4096> bytes;
    };

    explicit MessageQueue(size_t bytes = 1 << 16) : buffer_(bytes) {}

    /// For so many messages, with so many bytes in all.
    bool HasRoom(size_t messages, size_t bytes) const noexcept {
        const size_t used = written_ - read_.load(std::memory_order_acquire);
        return used + messages * 2 * sizeof(uint32_t) + bytes <= buffer_.size();
    }

    void Put(uint32_t tag, const uint8_t* data, size_t size) noexcept {
        const uint32_t head[] = {tag, uint32_t(size)};
        if (size > sizeof(Message::bytes) || !HasRoom(1, size)) return;
        Copy(written_, head, sizeof head);
        Copy(written_ + sizeof head, data, size);
        written_.store(written_ + sizeof head + size, std::memory_order_release);
    }

    bool Take(Message& message) noexcept {
        uint32_t head[2];
        if (written_.load(std::memory_order_acquire) == read_) return false;
        Copy(head, read_, sizeof head);
        Copy(message.bytes.data(), read_ + sizeof head, head[1]);
        message.tag = head[0];
        message.size = head[1];
        read_.store(read_ + sizeof head + head[1], std::memory_order_release);
        return true;
    }

private:
    void Copy(size_t place, const void* data, size_t size) noexcept {
        for (size_t i = 0; i < size; ++i) buffer_[(place + i) % buffer_.size()] = static_cast<const uint8_t*>(data)[i];
    }
    void Copy(void* data, size_t place, size_t size) const noexcept {
        for (size_t i = 0; i < size; ++i) static_cast<uint8_t*>(data)[i] = buffer_[(place + i) % buffer_.size()];
    }

    std::vector<uint8_t> buffer_;
    std::atomic<size_t> written_{0}, read_{0};  // bytes, from the beginning
};
