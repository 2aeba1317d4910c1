#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "live/LiveParts.h"
#include "live/LiveState.h"
#include "live/Melody.h"

/// What messages of the MIDI keyboards can set off.
struct LiveActions {
    enum class Press { Down, Up, Once };  // Once: without a release to come

    virtual ~LiveActions() = default;
    virtual bool Do(int32_t function, Press press) = 0;
    virtual void MoveSlider(int32_t slider, int32_t value) = 0;  // 0 to 127
    virtual void SelectVoice(int32_t voice) = 0;
    virtual void KeysChanged() = 0;  // of the chord
};

/// Finds out what a channel message of the MIDI keyboards is for: a function, a setting, a live key, a chord or the
/// melody. A note-off ends what its note-on began. Everything needs the lock of the live state.
class LiveInput {
public:
    LiveInput(const LiveParts& parts, LiveState& state, CMelody& melody, LiveActions& actions)
        : parts_(parts), preferences_(parts.preferences), state_(state), melody_(melody), actions_(actions) {}

    void Receive(int32_t status, int32_t data1, int32_t data2);

    /// The next key that goes down sets a border of the keyboard. Asked again, nothing is set; without a split key
    /// then.
    enum class Border { None, HighestChordKey, SplitKey };
    void Define(Border border);

    /// The next message can be a function's that needs attention.
    void PayAttention() { attention_ = true; }

    /// The activation trigger was chosen anew.
    void ActivationChanged() { surfaceActive_ = parts_.preferences.activation == 0; }

    struct SurfaceKey {
        int32_t note;
        bool released;
    };
    std::optional<SurfaceKey> TakeSurfaceKey();

private:
    /// What a held note does.
    struct Way {
        int32_t function = -1;
        bool surface = false, chord = false;
        std::optional<CMelody::Hand> hand;
    };

    /// A controller as a button: down from the middle of its range on.
    struct Button {
        bool down = false;
        int32_t function = -1;  // that it holds
    };

    void NoteOn(int32_t channel, int32_t note, int32_t velocity);
    void NoteOff(int32_t channel, int32_t note);
    void Controller(int32_t channel, int32_t number, int32_t value);
    void Program(int32_t channel, int32_t number);

    Way WayOf(int32_t channel, int32_t note) const;
    CMelody::Hand HandOf(int32_t channel) const;
    bool TakeBorder(int32_t note);
    bool IsActivation(int32_t code) const;
    void SwitchSurface() { surfaceActive_ = !surfaceActive_; }
    bool OnSurface(int32_t channel) const;
    void QueueSurfaceKey(int32_t note, bool released);
    int32_t FunctionOf(int32_t code, int32_t channel) const;
    void Press(int32_t function, LiveActions::Press press);
    bool TakeSlider(int32_t channel, int32_t number, int32_t value);
    void Signal(int32_t key);

    const LiveParts& parts_;
    LivePreferences& preferences_;
    LiveState& state_;
    CMelody& melody_;
    LiveActions& actions_;

    Border border_ = Border::None;
    bool attention_ = false;
    bool surfaceActive_ = true;
    std::array<std::array<Way, 128>, 16> ways_;
    std::array<std::array<Button, 128>, 16> buttons_;

    std::array<SurfaceKey, 256> surfaceKeys_;  // a ring
    size_t firstSurfaceKey_ = 0, surfaceKeyCount_ = 0;
};
