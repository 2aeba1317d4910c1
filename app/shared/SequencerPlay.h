#pragma once

#include "shared/MainWindows.h"

/// Follows a song that plays, and brings all open windows along: App.SequencerPlay runs Tick while it is enabled.
class CSequencerPlay {
public:
    void Tick();

private:
    void Begin();
    void Follow();
    void End();

    void FollowEvents();
    void RewindEvents();
    void NextEvent();

    SongPosition position_;

    // The next event of the song that has not been reached
    int32_t eventId_ = 0;
    int32_t eventTicks_ = 0;
    int32_t status_ = 0;
    int32_t value1_ = 0;
    int32_t value2_ = 0;
};
