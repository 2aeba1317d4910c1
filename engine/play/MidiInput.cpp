#include "play/MidiInput.h"

#include <mutex>
#include <utility>

#include "play/Take.h"
#include "play/Transport.h"
#include "ports/MidiPort.h"
#include "zephnumbers.h"

namespace {

constexpr int32_t systemExclusive = 0xF0, midiClock = 0xF8;  // as they arrive on a cable

bool EditsSong(int32_t window) {
    return window == WindowId::Sequencer || (window >= WindowId::EventList && window <= WindowId::Karaoke);
}

}  // namespace

void MidiInput::operator()(std::span<const uint8_t> message) {
    if (message.empty()) return;
    const int32_t status = message[0];
    if (status == midiClock) return transport_.ClockArrived();

    const std::lock_guard lock(lock_);
    if (blocked_ || status < MidiStatus::NoteOff) return;
    if (status == systemExclusive && EditsSong(window_)) {
        take_.RecordSysex(message);
        return port_.SendSystem(message);
    }
    if (!IsChannelMessage(status)) return;
    const int32_t data1 = message.size() > 1 ? message[1] & 127 : 0, data2 = message.size() > 2 ? message[2] & 127 : 0;
    const int32_t kind = KindOfStatus(status);
    const bool isPedal = kind == MidiStatus::Controller && data1 == ControllerNumber::Pedal;
    const size_t key = isPedal ? pedal : size_t(data1);
    const Way way = WayOf(ChannelOfStatus(status));
    Way& held = keys_[size_t(ChannelOfStatus(status))][key];
    const bool isHeld = (kind <= MidiStatus::KeyPressure || isPedal) && held != Way();
    if ((kind == MidiStatus::NoteOn && data2 > 0) || (isPedal && data2 >= 64)) {
        if (isHeld && held != way) End(held, ChannelOfStatus(status), key);
        held = way;
    } else if (isHeld) {
        return Pass(kind == MidiStatus::KeyPressure ? held : std::exchange(held, {}), status, data1, data2);
    }
    Pass(way, status, data1, data2);
}

MidiInput::Way MidiInput::WayOf(int32_t channel) const {
    const int32_t window = window_;
    const int32_t sequencerChannel = sequencerChannel_;
    if (EditsSong(window)) {
        if (sequencerChannel >= 1 && sequencerChannel <= 16) channel = sequencerChannel - 1;
        return {int8_t(channel), int8_t(channel)};
    }
    if (window == WindowId::StyleEditor) return {int8_t(styleDestination_), int8_t(styleTrack_)};
    if (window == WindowId::MultiVoices || window == WindowId::Live || window == WindowId::SongPlayer)
        return {int8_t(channel), -1, true};
    return {int8_t(channel)};
}

void MidiInput::Pass(const Way& way, int32_t status, int32_t data1, int32_t data2) {
    if (way.live) {
        if (live_) live_(status, data1, data2);
        return;
    }
    if (way.recorded >= 0) take_.Record(OnChannel(status, way.recorded), data1, data2);
    if (way.sent >= 0) port_.SendMidiMessage(OnChannel(status, way.sent), data1, data2);
}

void MidiInput::End(const Way& way, int32_t channel, size_t key) {
    if (key == pedal)
        Pass(way, MidiStatus::Controller + channel, ControllerNumber::Pedal, 0);
    else
        Pass(way, MidiStatus::NoteOff + channel, int32_t(key), 0);
}

void MidiInput::SetStyleTrack(int32_t track, int32_t destination) {
    if (track < 0 || track > 15) return;
    styleTrack_ = track;
    styleDestination_ = destination > 15 ? -1 : destination;
}

void MidiInput::Block(bool block) {
    {
        const std::lock_guard lock(lock_);
        blocked_ = block;
    }
    if (block) EndKeys();
}

void MidiInput::EndKeys() {
    const std::lock_guard lock(lock_);
    for (int32_t channel = 0; channel < 16; ++channel)
        for (size_t key = 0; key <= pedal; ++key) {
            const Way way = std::exchange(keys_[size_t(channel)][key], {});
            if (way != Way()) End(way, channel, key);
        }
}
