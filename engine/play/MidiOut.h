#pragma once

#include <cstdint>

class CMidiPort;

/// What live control adds to live messages.
struct LiveMessages {
    virtual ~LiveMessages() = default;
    virtual int32_t Transposition() noexcept = 0;  // semitones
    virtual void Record(int32_t status, int32_t data1, int32_t data2) noexcept = 0;
};

/// The way of everything that sounds live: transposed, sent, recorded. Any thread may send.
class MidiMessageOut {
public:
    explicit MidiMessageOut(CMidiPort& port) : port_(port) {}

    /// Before anything plays; null for none.
    void Use(LiveMessages* live) { live_ = live; }

    /// A channel message. Drums are not transposed. A note-off moves as its note-on did.
    void operator()(int32_t status, int32_t data1, int32_t data2, bool drums = false) noexcept;

private:
    CMidiPort& port_;
    LiveMessages* live_ = nullptr;
    int8_t moved_[16][128] = {};  // semitones by which a sounding note was moved
};
