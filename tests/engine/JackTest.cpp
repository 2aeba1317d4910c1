#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <cstdlib>
#include <string>

#include "JackSession.h"
#include "Process.h"
#include "interface/ZephSeq.h"
#include "play/Clock.h"

namespace {

/// The engine on a JACK server, with channel 0 sent to the listener.
struct Jack : testing::Test {
    void SetUp() override {
        ASSERT_TRUE(jack.Runs() || !std::getenv("CI")) << "no JACK server can be started";
        if (!jack.Runs()) GTEST_SKIP() << "no JACK server can be started";
        Clock::Use(nullptr);
        PortLayer::Make = PortLayer::System;
        ObjectsInit(1);
        EXPECT_TRUE(Eventually([&] {  // on a busy machine the server refuses programs at times
            const std::vector<std::string> names = (zephSeq->port.ReadPorts(), zephSeq->port.Destinations());
            const auto found = std::ranges::find(names, "listener:midi");
            if (found == names.end()) return false;
            MidiPortSetChannelDevice(0, int32_t(found - names.begin()));
            MidiPortSendShort(0xB0, 7, 100);
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            return jack.Count() > 0;
        }));
    }
    ~Jack() override { ObjectsClose(); }

    JackSession jack;
};

}  // namespace

TEST_F(Jack, ASongReachesAnotherProgramAndTheSynthesizerSounds) {
    constexpr int32_t notes = 100, distance = 30;  // ticks: 31.25 ms
    SmfInit(0);
    for (int32_t i = 0; i < notes; ++i) {
        const CMidiEvent note{i * distance, 20 + i, 100, 0, 0, 0, 0, 0x90};
        zephSeq->Edit(0)->AddNote(note, (i + 1) * distance);
        zephSeq->Edit(0)->AddNote({note.ticks, note.value1, 100, 0, 0, 0, 0, 0x91}, (i + 1) * distance);
    }
    jack.Forget();
    jack.ListenToAll();
    EXPECT_EQ(SmfPlay(0, 1, 0, 0, 0, 0, 0), 0);
    EXPECT_TRUE(Eventually([&] { return jack.Count() > 0; }));  // before, the player may still be on its way
    const double start = double(zephSeq->transport.TimeOf(0)) / 1e6;
    EXPECT_TRUE(Eventually([] { return IsPlaying() == 0; }));
    EXPECT_TRUE(Eventually([&] { return jack.Count() >= 2 * size_t{notes}; }));

    ASSERT_EQ(jack.Count(), size_t(2 * notes));
    double least = 1000;  // milliseconds late; the machine may hold up the others
    for (int32_t i = 0; i < 2 * notes; ++i) {
        const int32_t place = (i + 1) / 2;
        EXPECT_EQ(jack[size_t(i)].bytes[0], i % 2 ? 0x80 : 0x90);
        EXPECT_EQ(jack[size_t(i)].bytes[1], 20 + i / 2);
        least = std::min(least, jack[size_t(i)].time - start - place * distance / 0.96);
    }
    EXPECT_GT(least, 0);
    EXPECT_LT(least, 20);
    EXPECT_GT(jack.Loudest(), 0.01F);
}

TEST_F(Jack, AServerThatStopsHoldsNobodyUp) {
    const auto play = [] {
        for (int32_t i = 0; i < 20000; ++i) MidiPortSendShort(0x90 + i % 2, 60, 100);
    };
    jack.Pause(true);
    play();
    jack.Pause(false);
    jack.End();
    play();
    EXPECT_TRUE(Eventually([] {  // somebody looks at the settings, and all ports have gone
        zephSeq->port.ReadPorts();
        return zephSeq->port.Destinations().size() == 2;
    }));
}

TEST_F(Jack, AServerThatStandsStillLetsTheEngineClose) {
    jack.Pause(true);
    ObjectsClose();
    EXPECT_EQ(ClockGetTimeX(), 0);
}

TEST_F(Jack, PortsAndSoundComeBackWithTheServer) {
    static std::string log;
    log.clear();
    StartLog([](int32_t, const char* text) { log += std::string(text) + '\n'; });
    EXPECT_TRUE(JackSession::HasClients());
    jack.End();
    EXPECT_TRUE(Eventually([] { return MidiPortWatch(), std::ranges::count(log, '\n') == 2; }));
    EXPECT_NE(log.find("The software synthesizer is silent: the JACK server has ended"), log.npos);
    EXPECT_NE(log.find("The JACK server has ended, and its MIDI ports with it"), log.npos);
    EXPECT_GT(MidiPortGetSynthProblem(std::array<char, 8>().data(), 8), 0);

    ASSERT_TRUE(Eventually([] { return !JackSession::HasClients(); }));
    jack.Begin();
    jack.Forget();
    EXPECT_TRUE(Eventually([&] {
        MidiPortWatch();
        jack.ListenToAll();
        MidiPortSendShort(0x91, 60, 100);
        return jack.Count() > 0 && jack.Loudest() > 0.01F;  // the listener gets its channel's volume again
    })) << log
        << jack.Count();
    EXPECT_TRUE(log.ends_with("The software synthesizer sounds again\n")) << log;
    StartLog(nullptr);
}
