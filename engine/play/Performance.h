#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <memory>

#include "chords/Chord.h"
#include "ports/ChannelState.h"
#include "style/Style.h"
#include "style/StyleSound.h"

class CMidiPort;
class MidiMessageOut;
class Transport;

/// Channels that are left out of playing songs.
using Mutes = std::array<std::atomic<bool>, 16>;

/// What is played. Nobody changes it; after an edit a new one takes its place.
struct Score {
    std::shared_ptr<const CMidiSequence> song;
    const CStyle* style = nullptr;  // the same, when it is one
    CChord chord;                   // over which a style sounds
    int32_t start = 0, end = 0;     // the range in ticks, its end not included
};

/// One playback of a song or of a style's patterns, on a thread of its own. Between start and end it allocates nothing
/// and waits for nobody but the clock.
class Performance {
public:
    struct Options {
        bool repeat = false;
        bool metronome = false;
        bool halfTempo = false;
    };

    Performance(const Options& options, const Score& score, Transport& transport, CMidiPort& port, MidiMessageOut& out,
                const StyleSound& sound, const Mutes& mutes);

    /// The body of the thread. When it returns, the performance needs no score any more.
    void Run() noexcept;

    /// Goes on with this score within 5 ms. Returns the one handed over before, if it wasn't taken yet.
    const Score* HandOver(const Score* score) noexcept { return next_.exchange(score); }

    /// The end of what was played last, after Run.
    int32_t End() const noexcept { return score_->end; }

    /// Ends the sounding notes, once.
    void ReleaseNotes() noexcept { release_ = true; }

private:
    struct Note {
        int32_t end;
        uint8_t channel, key, release;
        bool drums;
    };

    /// What a channel was not sent while it was muted.
    struct Withheld {
        ChannelState state;
        int32_t muteChannel = 0;  // whose mute flag counts
    };

    // Starting, going over to another score, and the next pass
    void Prepare() noexcept;
    void Chase() noexcept;
    void SendParameters(uint16_t channels) noexcept;
    int32_t TempoAtStart() const noexcept;
    void FollowResolution() noexcept;
    void Enter(int32_t tick) noexcept;
    void BeginPass() noexcept;
    void Repeat() noexcept;
    ChannelState State(int32_t channel) const noexcept;
    void Restore(int32_t channel) noexcept;
    void Finish() noexcept;

    // At each step
    void Listen() noexcept;
    int32_t NextTick() const noexcept;
    int32_t BeatAfter(int32_t tick) const noexcept;
    void PlayTick(int32_t tick) noexcept;
    void Click() noexcept;
    void SetTempo(int32_t tempo, int32_t tick) noexcept;
    bool IsMuted(int32_t channel) const noexcept { return muted_ >> channel & 1; }

    // Messages
    bool Sound(int32_t id, StyleMessage& message) const noexcept;
    void PlayNote(int32_t id) noexcept;
    void BeginNote(const StyleMessage& message, int32_t end, int32_t release) noexcept;
    void EndNotes(int32_t tick) noexcept;
    void EndNote(const Note& note) noexcept;
    void Change(const StyleMessage& message) noexcept;

    const Options options_;
    const Score* score_;
    Transport& transport_;
    CMidiPort& port_;
    MidiMessageOut& out_;
    const StyleSound& sound_;
    const Mutes& mutes_;

    std::atomic<const Score*> next_{nullptr};
    std::atomic<bool> release_{false};

    int32_t ticksPerQuarter_;
    int32_t event_ = 0;    // the next one, 0 none
    int32_t click_ = 0;    // tick of the next beat
    int32_t reached_ = 0;  // all up to this tick has been played
    uint16_t muted_ = 0;   // channels, in this step

    std::array<Note, size_t{16} * 128> notes_;  // that sound, in the order in which they began
    size_t noteCount_ = 0;

    std::array<ChannelState, 16> atStart_, changes_;  // of this pass
    std::array<Withheld, 16> withheld_;
    int32_t tempoAtStart_ = 0, tempo_ = 0;  // tempo_: that this pass has set, 0 none
    uint16_t parameters_ = 0;               // channels on which this pass has set parameters
    uint16_t pedals_ = 0, wheels_ = 0;      // channels whose pedal is down or whose wheel is bent
};
