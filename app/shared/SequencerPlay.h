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

    SongPosition position_;
};
