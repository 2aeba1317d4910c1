#include "live/LiveInput.h"

#include <utility>

#include "play/Clock.h"
#include "zephnumbers.h"

namespace {

constexpr int32_t pressed = 64;  // a controller used as a button

// Codes of triggers
constexpr int32_t noteCode = 1, controllerCode = 129, programCode = 257, signalCode = 385;
constexpr int32_t functions = 200;     // that triggers reach
constexpr int32_t withAttention = 17;  // a trigger's context

}  // namespace

void LiveInput::Receive(int32_t status, int32_t data1, int32_t data2) {
    const int32_t kind = KindOfStatus(status), channel = ChannelOfStatus(status);
    if (kind == MidiStatus::NoteOn && data2 > 0) return NoteOn(channel, data1, data2);
    if (kind <= MidiStatus::NoteOn) return NoteOff(channel, data1);
    if (kind == MidiStatus::Controller) return Controller(channel, data1, data2);
    if (kind == MidiStatus::Program) return Program(channel, data1);
    if (kind != MidiStatus::KeyPressure) return melody_.Message(HandOf(channel), kind, data1, data2);
    const Way& way = ways_[size_t(channel)][size_t(data1)];
    if (way.hand) melody_.KeyPressure(*way.hand, data1, data2);
}

void LiveInput::Define(Border border) {
    if (border_ != border) {
        border_ = border;
        return;
    }
    if (border == Border::SplitKey) preferences_.split = -1;
    border_ = Border::None;
}

std::optional<LiveInput::SurfaceKey> LiveInput::TakeSurfaceKey() {
    if (!surfaceKeyCount_) return {};
    --surfaceKeyCount_;
    return surfaceKeys_[firstSurfaceKey_++ % surfaceKeys_.size()];
}

// Notes

void LiveInput::NoteOn(int32_t channel, int32_t note, int32_t velocity) {
    NoteOff(channel, note);
    if (TakeBorder(note)) return;
    Way& way = ways_[size_t(channel)][size_t(note)];
    way.function = FunctionOf(noteCode + note, channel);
    if (way.function >= 0) return Press(way.function, LiveActions::Press::Down);
    if (IsActivation(noteCode + note)) return SwitchSurface();
    if (OnSurface(channel)) {
        way.surface = true;
        return QueueSurfaceKey(note, false);
    }
    way = WayOf(channel, note);
    if (way.hand) melody_.NoteOn(*way.hand, note, velocity);
    if (!way.chord) return;
    Signal(state_.reader.KeyDown(note, velocity, Clock::Now()));
    actions_.KeysChanged();
}

void LiveInput::NoteOff(int32_t channel, int32_t note) {
    const Way way = std::exchange(ways_[size_t(channel)][size_t(note)], {});
    if (way.function >= 0) actions_.Do(way.function, LiveActions::Press::Up);
    if (way.surface) QueueSurfaceKey(note, true);
    if (way.hand) melody_.NoteOff(*way.hand, note);
    if (!way.chord) return;
    state_.reader.KeyUp(note, Clock::Now());
    actions_.KeysChanged();
}

LiveInput::Way LiveInput::WayOf(int32_t channel, int32_t note) const {
    using enum CMelody::Hand;
    const bool chordsWork = state_.ChordsWork();
    const int32_t split = preferences_.split, highest = preferences_.highestChordKey;
    const int32_t chordChannel = preferences_.chordChannel;
    const std::optional<CMelody::Hand> left = state_.leftOff ? std::optional<CMelody::Hand>() : Left;

    if (channel == preferences_.bassChannel) return {.hand = Bass};
    if (chordsWork && channel + 1 == chordChannel) return {.chord = true, .hand = left};
    const bool inSplitArea = split < highest ? note <= split : split > highest && note >= split;
    if (split >= 0 && inSplitArea) return {.hand = Bass};
    if (!chordsWork || chordChannel > 0) return {.hand = Right};
    const ChordMethod method = state_.reader.Method();
    if (method == ChordMethod::FullKeyboard || method == ChordMethod::Guitar) return {.chord = true, .hand = Right};
    if (note <= highest) return {.chord = true, .hand = left};
    return {.hand = Right};
}

CMelody::Hand LiveInput::HandOf(int32_t channel) const {
    return channel == preferences_.bassChannel ? CMelody::Hand::Bass : CMelody::Hand::Right;
}

bool LiveInput::TakeBorder(int32_t note) {
    const Border border = std::exchange(border_, Border::None);
    if (border == Border::None) return false;
    (border == Border::HighestChordKey ? preferences_.highestChordKey : preferences_.split) = note;
    return true;
}

/// Three adjacent chord keys perform every function that waits for them.
void LiveInput::Signal(int32_t key) {
    if (key < 0) return;
    for (int32_t function = 0; function < functions; ++function)
        if (preferences_.triggers[size_t(function)].load().code == signalCode + key)
            actions_.Do(function, LiveActions::Press::Once);
}

// Controllers and programs

void LiveInput::Controller(int32_t channel, int32_t number, int32_t value) {
    Button& button = buttons_[size_t(channel)][size_t(number)];
    const bool down = value >= pressed, moved = std::exchange(button.down, down) != down;
    if (!down && button.function >= 0) {
        actions_.Do(std::exchange(button.function, -1), LiveActions::Press::Up);
        return;
    }
    const int32_t function = button.function >= 0 ? button.function : FunctionOf(controllerCode + number, channel);
    if (function >= 0) {
        if (moved && down) Press(button.function = function, LiveActions::Press::Down);
        return;
    }
    if (TakeSlider(channel, number, value)) return;
    if (number + 1 == preferences_.fixation) {
        state_.chordFixed = down;
        return;
    }
    if (IsActivation(controllerCode + number)) {
        if (moved && down) SwitchSurface();
        return;
    }
    if (!IsBankSelect(number)) melody_.Message(HandOf(channel), MidiStatus::Controller, number, value);
}

void LiveInput::Program(int32_t channel, int32_t number) {
    const int32_t function = FunctionOf(programCode + number, channel);
    if (function >= 0) return Press(function, LiveActions::Press::Once);
    if (IsActivation(programCode + number)) return SwitchSurface();
    if (preferences_.programVoice == 1) actions_.SelectVoice(number);
}

/// The lowest function with that trigger, -1 none.
int32_t LiveInput::FunctionOf(int32_t code, int32_t channel) const {
    const bool attention = attention_ || (preferences_.activation != 0 && surfaceActive_);
    for (int32_t function = 0; function < functions; ++function) {
        const MidiTrigger trigger = preferences_.triggers[size_t(function)];
        if (trigger.code != code) continue;
        const bool isMeant = trigger.context == 0 || trigger.context == channel + 1;
        if (trigger.context == withAttention ? attention : isMeant) return function;
    }
    return -1;
}

void LiveInput::Press(int32_t function, LiveActions::Press press) {
    if (preferences_.triggers[size_t(function)].load().context == withAttention) attention_ = false;
    actions_.Do(function, press);
}

bool LiveInput::TakeSlider(int32_t channel, int32_t number, int32_t value) {
    for (size_t slider = 0; slider < preferences_.bindings.size(); ++slider) {
        const MidiTrigger binding = preferences_.bindings[slider];
        if (binding.code != number + 1 || (binding.context != 0 && binding.context != channel + 1)) continue;
        actions_.MoveSlider(int32_t(slider), value);
        return true;
    }
    return false;
}

// The MIDI key surface

bool LiveInput::IsActivation(int32_t code) const {
    return preferences_.surface == 1 && preferences_.activation == code;
}

bool LiveInput::OnSurface(int32_t channel) const {
    const int32_t only = preferences_.surfaceChannel;
    return preferences_.surface == 1 && surfaceActive_ && (only == 0 || only == channel + 1) &&
           parts_.window == WindowId::Live;
}

void LiveInput::QueueSurfaceKey(int32_t note, bool released) {
    if (surfaceKeyCount_ == surfaceKeys_.size()) return;
    surfaceKeys_[(firstSurfaceKey_ + surfaceKeyCount_++) % surfaceKeys_.size()] = {note, released};
}
