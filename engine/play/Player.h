#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>

#include "play/Performance.h"

class Take;

/// Which bars to play, and how.
struct PlayOrder {
    int32_t startBar = 1;
    int32_t endBar = 0;  // played too; 0 to the end
    bool repeat = false;
    bool record = false;
    bool metronome = false;  // clicks while recording
    bool halfTempo = false;
};

/// Plays songs, and the patterns of styles as they are edited. Plays from copies, so a song can be edited meanwhile:
/// Follow hands the changes on. Belongs to the program's thread but for Stop and ReleaseNotes.
class Player {
public:
    Player(Transport& transport, CMidiPort& port, MidiMessageOut& out, Take& take, const StyleSound& sound,
           const Mutes& mutes);
    ~Player();  ///< a player that still plays must have been stopped

    /// Begins and returns at once; false when something plays or no thread is to be had. A style sounds over the chord.
    bool Play(std::shared_ptr<const CMidiSequence> song, const PlayOrder& order, const CChord& chord = {});
    void Stop() noexcept;
    bool IsPlaying() const noexcept { return playing_; }
    bool PlaysHalfTempo() const noexcept { return playing_ && order_.halfTempo; }

    /// To be called often while something plays: goes on with the song as it is now, over this chord.
    void Follow(const CChord& chord = {});

    /// Ends the sounding notes, once.
    void ReleaseNotes() noexcept;

private:
    std::unique_ptr<const Score> MakeScore(const CChord& chord);

    Transport& transport_;
    CMidiPort& port_;
    MidiMessageOut& out_;
    Take& take_;
    const StyleSound& sound_;
    const Mutes& mutes_;

    PlayOrder order_;
    std::shared_ptr<const CMidiSequence> song_;  // which may be edited
    uint32_t changeCount_ = 0;                   // of the newest score
    CChord chord_;

    std::unique_ptr<const Score> score_;  // that is played
    std::unique_ptr<const Score> next_;   // handed over, perhaps not taken yet
    std::unique_ptr<Performance> performance_;
    std::atomic<bool> playing_{false};
    std::thread thread_;
};
