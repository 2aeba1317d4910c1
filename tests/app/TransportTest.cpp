#include <gtest/gtest.h>

#include "shared/Engine.h"
#include "shared/Log.h"
#include "shared/Transport.h"

using namespace GlobalStuff;

namespace {

struct Transport : testing::Test {
    Transport() {
        Engine(ObjectsInit)(1);
        WaitAMillisecond = [] { ++waited; };
        waited = 0;
    }
    ~Transport() override {
        StyleEditorPlay.Enabled = bStylePlaying = false;
        StyleEditorPlay.Tick = {};
        WaitAMillisecond = wait;
        Engine(ObjectsClose)();
    }
    void (*const wait)() = WaitAMillisecond;
    inline static int waited;
};

}  // namespace

TEST_F(Transport, StopLetsFollowersFinishAndEndsAPause) {
    int ticks = 0;
    bStylePlaying = StyleEditorPlay.Enabled = bPlaylistPlaying = bPaused = true;
    Engine(SetChannelMute)(9, 1);
    StyleEditorPlay.Tick = [&ticks] {
        if (++ticks == 3) StyleEditorPlay.Enabled = bStylePlaying = false;
    };
    StopPlayingAndWait();
    EXPECT_EQ(ticks, 3);
    EXPECT_FALSE(bPlaylistPlaying || bPaused);
    EXPECT_EQ(Engine(GetChannelMute)(9), 0);
    EXPECT_TRUE(JustStopped());
}

TEST_F(Transport, StopGivesUpOnAFollowerThatNeverEnds) {
    const int32_t lines = ErrorCount;
    bStylePlaying = StyleEditorPlay.Enabled = true;
    StopPlayingAndWait();
    EXPECT_EQ(waited, 5000);
    EXPECT_EQ(ErrorCount, lines + 1);
}
