#pragma once

#include <array>
#include <atomic>
#include <cstdint>

/// What a message of the MIDI input sets off: two numbers that are always read together.
/// Aligned, so that every compiler makes an atomic one a single instruction and no call into a library.
struct alignas(8) MidiTrigger {
    int32_t code = 0;     // 0 none; a function: 1 to 128 a note, then controllers, programs, 385 to 510 three keys
    int32_t context = 0;  // 0 any channel, 1 to 16, a function also 17: after attention
    bool operator==(const MidiTrigger&) const = default;
};

/// The settings by which live control answers the keyboards. Read on the threads of MIDI input; live functions change
/// some of them.
struct LivePreferences {
    static constexpr int32_t functions = 400, sliders = 6;

    std::atomic<int32_t> method{0};        // chord recognition: 0 full fingered, 1 Yamaha, 2 Roland, 3 on bass, 4 full
                                           // keyboard, 5 guitar, 6 free form
    std::atomic<int32_t> chordChannel{0};  // 1 to 16, 0 all
    std::atomic<int32_t> highestChordKey{54};
    std::atomic<int32_t> bassChannel{-1};  // 0 to 15, -1 none
    std::atomic<int32_t> split{-1};        // a note, -1 none
    std::atomic<int32_t> programVoice{0};  // 1: program changes of the input select multi-voices
    std::atomic<int32_t> confirmRestart{0};
    std::atomic<int32_t> touchVariations{0};
    std::atomic<int32_t> surface{0};         // 0 computer keyboard, 1 MIDI keyboard, 2 touch screen
    std::atomic<int32_t> surfaceChannel{0};  // 1 to 16, 0 all
    std::atomic<int32_t> activation{0};      // 0 always active, else coded like a function's trigger
    std::atomic<int32_t> buttons{0};         // the grid of the key surface
    std::atomic<int32_t> fixation{0};        // the controller that fixes the chord + 1, 0 none
    std::atomic<int32_t> harmonyPercent{70};

    std::array<std::atomic<MidiTrigger>, functions> triggers{};
    std::array<std::atomic<MidiTrigger>, sliders> bindings{};  // tempo, drums, bass, others, accompaniment, melody
};
static_assert(std::atomic<MidiTrigger>::is_always_lock_free);
