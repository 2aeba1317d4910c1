#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <span>
#include <string>

#include "play/Transport.h"
#include "ports/ShortLock.h"

class CMidiSequence;

/// What a musician played while a song was recorded. Lives outside of the songs until it is kept or the next playback
/// begins. Messages may come on any thread but the player's, which only says when it ends.
class Take {
public:
    explicit Take(const Transport& transport) : transport_(transport) {}

    /// Before a playback begins; record false: it collects nothing.
    void Begin(bool record);

    /// The player's last step but one: the playback has ended. rangeEnd: where its passes end.
    void End(int32_t rangeEnd) noexcept;

    /// Messages that only silence a channel are left out.
    void Record(int32_t status, int32_t data1, int32_t data2);
    void RecordSysex(std::span<const uint8_t> bytes);

    /// Whether there is something to keep.
    bool HasEvents() const;

    /// Adds the last pass that has notes to the song, behind what is there, and forgets the take.
    void Keep(CMidiSequence& song);

private:
    struct Event {
        int32_t pass, tick;
        int32_t status, data1, data2;  // status -1: system exclusive
        std::string text;
    };

    const Transport& transport_;
    std::atomic<bool> recording_{false};
    Transport::Moment end_{};
    int32_t rangeEnd_ = 0;

    mutable ShortLock lock_;
    std::deque<Event> events_;
    uint16_t bent_ = 0;  // channels whose wheel is off its centre
};
