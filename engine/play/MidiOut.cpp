#include "play/MidiOut.h"

#include <algorithm>

#include "ports/MidiPort.h"
#include "zephnumbers.h"

namespace {

/// The key moved by semitones; by octaves back when it would leave the keyboard.
int32_t Transposed(int32_t key, int32_t semitones) {
    key += semitones;
    if (key < 0) return (key % 12 + 12) % 12;
    return key > 127 ? 116 + (key - 116) % 12 : key;
}

}  // namespace

MidiMessageOut::MidiMessageOut(CMidiPort& port, const std::atomic<int32_t>& window) : port_(port), window_(window) {
    for (auto& channel : sounding_)
        for (auto& key : channel) key = -1;
}

void MidiMessageOut::operator()(int32_t status, int32_t data1, int32_t data2, bool drums) noexcept {
    if (!IsChannelMessage(status)) return;
    const int32_t kind = KindOfStatus(status);
    data1 = std::clamp(data1, 0, 127);
    data2 = std::clamp(data2, 0, 127);
    const auto send = [&](int32_t newStatus, int32_t key, int32_t value) {
        port_.SendMidiMessage(newStatus, key, value);
        if (live_) live_->Record(newStatus, key, value);
    };
    if (kind > MidiStatus::KeyPressure) return send(status, data1, data2);

    const int32_t channel = ChannelOfStatus(status);
    auto& sounding = sounding_[size_t(channel)][size_t(data1)];
    auto& holders = holders_[size_t(channel)];
    if (kind == MidiStatus::KeyPressure) return send(status, sounding < 0 ? data1 : sounding.load(), data2);

    // After a transposition two keys can sound as one: it is struck again, and ends with the last of them.
    const int32_t before = sounding.exchange(-1);
    const bool isLast = before < 0 ? holders[size_t(data1)] == 0 : --holders[size_t(before)] == 0;
    if (kind != MidiStatus::NoteOn || data2 == 0) {
        if (isLast) send(status, before < 0 ? data1 : before, data2);
        return;
    }
    const bool moves = live_ && window_ == WindowId::Live && channel != MidiChannel::Drums && !drums;
    const int32_t key = moves ? Transposed(data1, live_->Transposition()) : data1;
    if (before >= 0 && before != key && isLast) send(MidiStatus::NoteOff + channel, before, 0);
    sounding = int16_t(key);
    if (holders[size_t(key)]++) send(MidiStatus::NoteOff + channel, key, 0);
    send(status, key, data2);
}
