#pragma once

#include <array>
#include <atomic>
#include <cstdint>

class CMidiPort;

/// What live control adds to live messages.
struct LiveMessages {
    virtual ~LiveMessages() = default;
    virtual int32_t Transposition() noexcept = 0;  // semitones
    virtual void Record(int32_t status, int32_t data1, int32_t data2) noexcept = 0;
};

/// The way of everything that sounds live: transposed while the live window is in front, sent, recorded. Any thread may
/// send.
class MidiMessageOut {
public:
    MidiMessageOut(CMidiPort& port, const std::atomic<int32_t>& window);

    /// Before anything plays; null for none.
    void Use(LiveMessages* live) { live_ = live; }

    /// A channel message. Drums are not transposed. A note-off moves as its note-on did.
    void operator()(int32_t status, int32_t data1, int32_t data2, bool drums = false) noexcept;

private:
    CMidiPort& port_;
    const std::atomic<int32_t>& window_;
    LiveMessages* live_ = nullptr;
    std::array<std::array<std::atomic<int16_t>, 128>, 16> sounding_;   // the key that a key sounds as, -1 none
    std::array<std::array<std::atomic<int16_t>, 128>, 16> holders_{};  // keys that sound as a key
};
