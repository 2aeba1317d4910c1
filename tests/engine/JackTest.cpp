#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>

#include "JackSession.h"
#include "interface/ZephSeq.h"
#include "play/Clock.h"

namespace {

/// Until it holds, for ten seconds at most.
template <class Condition>
bool Eventually(Condition condition) {
    for (int tries = 0; tries < 1000; ++tries) {
        if (condition()) return true;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return false;
}

int32_t DestinationNamed(const std::string& wanted) {
    char name[200];
    for (int32_t i = 0;; ++i) {
        int32_t destination = i;
        MidiPortGetNameDest(&destination, name, sizeof name);
        if (destination < 0 || name == wanted) return destination;
    }
}

}  // namespace

TEST(Jack, ASongReachesAnotherProgramAndTheSynthesizerSounds) {
    JackSession server;
    JackListener listener;
    ASSERT_TRUE(listener.IsOpen());
    Clock::Use(nullptr);
    PortLayer::Make = PortLayer::System;
    ObjectsInit(1);

    const int32_t destination = DestinationNamed("listener:midi");
    ASSERT_GE(destination, 2);
    MidiPortSetChannelDevice(0, destination);
    constexpr int32_t notes = 100, distance = 30;  // ticks: 31.25 ms
    SmfInit(0);
    for (int32_t i = 0; i < notes; ++i) {
        const CMidiEvent note{i * distance, 20 + i, 100, 0, 0, 0, 0, 0x90};
        zephSeq->Edit(0)->AddNote(note, (i + 1) * distance);
        zephSeq->Edit(0)->AddNote({note.ticks, note.value1, 100, 0, 0, 0, 0, 0x91}, (i + 1) * distance);
    }
    listener.Expect(2 * notes + 1);
    listener.ListenToAll();
    EXPECT_EQ(SmfPlay(0, 1, 0, 0, 0, 0, 0), 0);
    EXPECT_TRUE(Eventually([] { return IsPlaying() == 0; }));
    EXPECT_TRUE(Eventually([&] { return listener.Count() >= 2 * notes; }));
    ObjectsClose();

    ASSERT_EQ(listener.Count(), size_t(2 * notes));
    std::vector<double> lateness;
    for (int32_t i = 0; i < 2 * notes; ++i) {
        const int32_t place = (i + 1) / 2;
        EXPECT_EQ(listener[size_t(i)].bytes[0], i % 2 ? 0x80 : 0x90);
        EXPECT_EQ(listener[size_t(i)].bytes[1], 20 + i / 2);
        lateness.push_back(listener[size_t(i)].time - listener[0].time - place * distance / 0.96);
    }
    std::sort(lateness.begin(), lateness.end());
    EXPECT_LT(std::abs(lateness[notes]), 10.0);  // half of them, however busy the machine is
    EXPECT_GT(listener.Loudest(), 0.01F);
}

TEST(Jack, AServerThatDiesHoldsNobodyUp) {
    JackSession server;
    JackListener listener;
    ASSERT_TRUE(listener.IsOpen());
    Clock::Use(nullptr);
    PortLayer::Make = PortLayer::System;
    ObjectsInit(1);
    MidiPortSetChannelDevice(0, DestinationNamed("listener:midi"));
    for (const int signal : {SIGSTOP, SIGKILL}) {
        kill(server.Server(), signal);
        for (int32_t i = 0; i < 10000; ++i) {
            MidiPortSendShort(0x90, 60, 100);
            MidiPortSendShort(0x91, 60, 100);
        }
    }
    ObjectsClose();
}
