#include <gtest/gtest.h>

#include <map>
#include <random>

#include "Sent.h"
#include "TestStyle.h"
#include "interface/ZephSeq.h"

namespace {

/// Song 0 in 4/4 at 120, 480 ticks to a quarter note: a tick takes 1.0417 ms, a bar two seconds.
struct Playing : testing::Test {
    Playing() {
        ZephTestMidi(2, 1, 1);
        ObjectsInit(1);
        SmfInit(0);
        TakeSent();
    }
    ~Playing() override { ObjectsClose(); }

    CMidiSequence& Song() { return *zephSeq->Edit(0); }
    void Note(int32_t tick, int32_t end, int32_t key, int32_t channel = 0) {
        Song().AddNote({tick, key, 100, 0, 0, 0, 0, int16_t(0x90 + channel)}, end);
    }
    void Event(int32_t tick, int32_t status, int32_t value1, int32_t value2 = 0) {
        Song().Add({tick, value1, value2, 0, 0, 0, 0, int16_t(status)});
    }

    /// Tick, status and first value of all that stands in the song.
    std::string Events() {
        std::string text;
        for (int32_t id = Song().First(); id; id = Song().Next(id)) {
            const CMidiEvent& event = Song().At(id);
            text += std::to_string(event.ticks) + " " + std::to_string(event.status) + " " +
                    std::to_string(event.value1) + ", ";
        }
        return text;
    }

    /// Messages since the last call, with their times since the start of this one's play: "500.0 90 3c 64".
    std::string Heard() {
        std::string text;
        for (const SentMessage& message : TakeSent()) {
            char time[32];
            std::snprintf(time, sizeof time, "%.1f ", double(message.time - start) / 1000);
            text += (text.empty() ? "" : ", ") + (time + message.bytes);
        }
        return text;
    }
    int32_t Play(int32_t startBar = 1, int32_t endBar = 0, int32_t loop = 0, int32_t record = 0, int32_t metronome = 0,
                 int32_t half = 0) {
        start = Clock::Now() / 1000;
        return SmfPlay(0, startBar, endBar, loop, record, metronome, half);
    }
    /// On the keyboard of the first source.
    void Press(int32_t status, int32_t data1, int32_t data2) {
        const uint8_t message[] = {uint8_t(status), uint8_t(data1), uint8_t(data2)};
        ZephTestReceive(0, message, 3);
    }
    void Wait(int32_t milliseconds) { ZephTestAdvance(milliseconds * 1000); }

    int64_t start = 0;
};

}  // namespace

TEST_F(Playing, IsExactInEveryTempo) {
    Note(0, 240, 60);
    Note(480, 485, 61);
    Note(960, 960, 62);
    Event(480, MetaType::Tempo, 60);
    const struct {
        int32_t tempo, half;
        const char* heard;
    } cases[] = {
        {120, 0, "0.0 90 3c 64, 250.0 80 3c 64, 500.0 90 3d 64, 510.4 80 3d 64, 1500.0 90 3e 64, 1502.1 80 3e 64"},
        {120, 1, "0.0 90 3c 64, 500.0 80 3c 64, 1000.0 90 3d 64, 1020.8 80 3d 64, 3000.0 90 3e 64, 3004.2 80 3e 64"},
        {5, 0, "0.0 90 3c 64, 3000.0 80 3c 64, 6000.0 90 3d 64, 6010.4 80 3d 64, 7000.0 90 3e 64, 7002.1 80 3e 64"},
        {500, 0, "0.0 90 3c 64, 120.0 80 3c 64, 240.0 90 3d 64, 250.4 80 3d 64, 1240.0 90 3e 64, 1242.1 80 3e 64"},
    };
    for (const auto& [tempo, half, heard] : cases) {
        Song().tempo = tempo;
        EXPECT_EQ(Play(1, 0, 0, 0, 0, half), 0);
        EXPECT_EQ(IsPlaying(), 1);
        EXPECT_EQ(Play(), 1);
        Wait(8000);
        EXPECT_EQ(IsPlaying(), 0);
        EXPECT_EQ(Heard(), heard) << tempo;
    }
}

TEST_F(Playing, PlaysTheBarsAskedFor) {
    for (int32_t bar = 0; bar < 4; ++bar) Note(bar * 1920, bar * 1920 + 480, 60 + bar);
    constexpr const char* nothing = "";
    const struct {
        int32_t startBar, endBar, loop, record;
        const char* heard;
        bool plays;  // after five seconds
        int32_t bar;
    } cases[] = {
        {0, 1, 0, 0, "0.0 90 3c 64, 500.0 80 3c 64", false, 1},
        {4, 0, 0, 0, "0.0 90 3f 64, 500.0 80 3f 64", false, 4},
        {3, 0, 1, 0, "0.0 90 3e 64, 500.0 80 3e 64, 2000.0 90 3f 64, 2500.0 80 3f 64, 4000.0 90 3e 64, 4500.0 80 3e 64",
         true, 3},
        {4, 4, 1, 1, "0.0 90 3f 64, 500.0 80 3f 64, 2000.0 90 3f 64, 2500.0 80 3f 64, 4000.0 90 3f 64, 4500.0 80 3f 64",
         true, 4},
        {3, 0, 1, 1, "0.0 90 3e 64, 500.0 80 3e 64, 2000.0 90 3f 64, 2500.0 80 3f 64", true, 5},
        {4, 6, 0, 0, "0.0 90 3f 64, 500.0 80 3f 64", true, 6},
        {3, 2, 0, 0, nothing, false, 3},
        {3, 2, 1, 1, nothing, false, 3},
        {5, 0, 0, 1, nothing, true, 7},
        {5, 6, 1, 0, nothing, false, 5},
    };
    for (const auto& [startBar, endBar, loop, record, heard, plays, bar] : cases) {
        const std::string name = std::to_string(startBar) + "-" + std::to_string(endBar);
        EXPECT_EQ(Play(startBar, endBar, loop, record), 0);
        EXPECT_EQ(GetSeqPlayTime() / 1000, (std::max(startBar, 1) - 1) * 1920) << name;
        Wait(5000);
        EXPECT_EQ(Heard(), heard) << name;
        EXPECT_EQ(IsPlaying(), plays) << name;
        EXPECT_EQ(GetSeqPlayTime() / 1000 / 1920 + 1, bar) << name;
        StopPlaying();
        Wait(5);
        EXPECT_EQ(IsPlaying(), 0) << name;
        TakeSent();
    }
}

TEST_F(Playing, EveryPassSoundsTheSame) {
    Event(0, 0xC0, 5);
    Note(1920, 5760, 60);
    Event(3840, 0xC0, 7);
    Event(3840, 0xB0, 7, 90);
    Event(3840, 0xE0, 0, 80);
    Event(3840, MetaType::Tempo, 240);
    MidiPortSendShort(0xB0, 7, 100);
    TakeSent();
    Play(2, 3, 1);
    Wait(2999);  // bars of two seconds and one
    EXPECT_EQ(Heard(), "0.0 c0 05, 0.0 90 3c 64, 2000.0 c0 07, 2000.0 b0 07 5a, 2000.0 e0 00 50");
    MidiPortSendShort(0xB0, 7, 50);  // a knob turned meanwhile stays
    TakeSent();
    Wait(2);
    EXPECT_EQ(Heard(), "3000.0 80 3c 64, 3000.0 c0 05, 3000.0 e0 00 40, 3000.0 90 3c 64");
    Wait(20 * 3000 - 3002);
    TakeSent();
    Wait(1);
    EXPECT_EQ(Heard(), "60000.0 80 3c 64, 60000.0 c0 05, 60000.0 b0 07 32, 60000.0 e0 00 40, 60000.0 90 3c 64");
}

TEST_F(Playing, StopsCleanly) {
    Event(0, 0xB0, 64, 127);
    Event(0, 0xE0, 0, 80);
    for (const int32_t key : {60, 64, 67}) Note(0, 1920, key);
    Play();
    Wait(100);
    TakeSent();
    EXPECT_EQ(StopPlaying(), 0);
    EXPECT_EQ(IsPlaying(), 1);
    EXPECT_EQ(Play(), 1);
    Wait(5);
    EXPECT_EQ(SentText(), "1: 80 3c 64, 1: 80 40 64, 1: 80 43 64, 1: b0 40 00, 1: e0 00 40");
    EXPECT_EQ(IsPlaying(), 0);
    EXPECT_EQ(GetSeqPlayTime() / 1000, 100);
}

TEST_F(Playing, MutedChannelsComeBackInTune) {
    Note(0, 960, 60);
    Event(480, 0xC0, 7);
    Event(490, 0xC0, 8);
    Event(490, 0xB0, 64, 0);
    Note(500, 600, 62);
    Note(1920, 2400, 64);
    Play();
    Wait(100);
    SetChannelMute(0, 1);
    EXPECT_EQ(GetChannelMute(0), 1);
    Wait(1400);
    EXPECT_EQ(Heard(), "0.0 90 3c 64, 510.4 b0 40 00, 1000.0 80 3c 64");
    SetChannelMute(0, 0);
    Wait(1500);
    EXPECT_EQ(Heard(), "1505.0 c0 08, 2000.0 90 40 64, 2500.0 80 40 64");
}

TEST_F(Playing, AChannelThatWasMutedKeepsItsPedalAndItsKnobs) {
    Event(0, 0xC0, 5);
    Event(2400, 0xB0, 64, 127);
    Event(2880, 0xB0, 64, 0);
    Note(1920, 2400, 60);
    SetChannelMute(0, 1);
    Play(2, 2, 1);
    Wait(1500);
    TakeSent();
    SetChannelMute(0, 0);
    Wait(10);
    EXPECT_EQ(SentText(), "1: c0 05");
    MidiPortSendShort(0xC0, 9, 0);
    Wait(4000);
    for (const SentMessage& message : TakeSent()) EXPECT_NE(message.bytes, "c0 05") << message.time;
    EXPECT_EQ(zephSeq->port.State(0).program, 9);
}

TEST_F(Playing, BeginsInTheStateOfTheSongAtThatBar) {
    for (const auto& [controller, value] : {std::pair{101, 0}, {100, 0}, {6, 12}, {101, 127}, {100, 127}, {11, 80}})
        Event(0, 0xB0, controller, value);
    Event(0, 0xB0, 0, 1);
    Event(0, 0xC0, 5);
    Event(960, 0xB0, 0, 2);  // for a later instrument
    Event(0, 0xC1, 9);       // no notes there
    Event(1920, MetaType::Tempo, 60);
    Note(3840, 4320, 60);
    for (const auto& [controller, value] : {std::pair{64, 127}, {7, 30}, {0, 2}})
        MidiPortSendShort(0xB0, controller, value);
    TakeSent();
    const std::string bendRange = "0.0 b0 65 00, 0.0 b0 64 00, 0.0 b0 06 0c, 0.0 b0 65 7f, 0.0 b0 64 7f, ";
    const char* note = "0.0 90 3c 64, 1000.0 80 3c 64";
    for (const char* state : {"0.0 b0 00 01, 0.0 c0 05, 0.0 b0 00 02, 0.0 b0 0b 50, 0.0 b0 40 00, ", ""}) {
        Play(3);
        Wait(1500);
        EXPECT_EQ(Heard(), (bendRange + state).append(note));
        EXPECT_EQ(IsPlaying(), 0);
    }
}

TEST_F(Playing, EditsAreHeardWhileItRepeats) {
    Note(0, 480, 60);
    Note(960, 3840, 62);
    Play(1, 1, 1);
    Wait(1500);
    TakeSent();
    Song().Remove(Song().First());  // the first note
    Note(480, 960, 64);
    Note(1700, 1800, 65);
    IsPlaying();
    Wait(1000);
    EXPECT_EQ(Heard(), "1770.8 90 41 64, 1875.0 80 41 64, 2000.0 80 3e 64, 2500.0 90 40 64");
}

TEST_F(Playing, RepeatsTheLastBarWhateverIsLeftInIt) {
    Note(0, 480, 60);
    const int32_t last = Song().AddNote({1920, 62, 100, 0, 0, 0, 0, 0x90}, 3840);
    Play(2, 0, 1);
    Wait(2100);  // a note that fills its bar doesn't reach into the next one
    EXPECT_EQ(Heard(), "0.0 90 3e 64, 2000.0 80 3e 64, 2000.0 90 3e 64");
    Song().Remove(last);
    IsPlaying();
    Wait(2000);
    EXPECT_EQ(IsPlaying(), 1);
    Note(1920, 2400, 64);
    IsPlaying();
    Wait(2000);
    EXPECT_EQ(Heard(), "4000.0 80 3e 64, 6000.0 90 40 64");
}

TEST_F(Playing, KeepsItsSpeedWhenTheSongGetsOtherTicks) {
    for (int32_t beat = 0; beat < 4; ++beat) Note(beat * 480, beat * 480 + 240, 60 + beat);
    Play(1, 1, 1);
    Wait(600);
    TakeSent();
    SmfSetTimesig(0, 4, 4, 960);
    IsPlaying();
    Wait(400);
    EXPECT_EQ(GetSeqPlayTime() / 1000, 1920);
    Wait(1200);
    EXPECT_EQ(Heard(),
              "750.0 80 3d 64, 1000.0 90 3e 64, 1250.0 80 3e 64, 1500.0 90 3f 64, 1750.0 80 3f 64, "
              "2000.0 90 3c 64");
}

TEST_F(Playing, ForgetsTheEditsOfTheLastPlayback) {
    for (const int32_t key : {60, 62}) {  // the address sanitizer sees whether it plays from freed memory
        Note(960, 1440, key);
        Play();
        Wait(100);
        Event(1440, 0xC0, key);
        IsPlaying();
        Wait(1500);
        StopPlaying();
        Wait(5);
    }
    EXPECT_TRUE(Heard().ends_with("c0 3c, 1500.0 c0 3e"));
}

TEST_F(Playing, KeepsTheLastPassWithNotes) {
    SetWindow(1);
    MidiPortSetMidiInOpen(0, 1);
    MidiPortSetSequencerChannel(3);
    Play(1, 1, 1, 1);
    Wait(500);
    Press(0x90, 50, 70);
    Press(0x80, 50, 0);
    Wait(2000);  // second pass, second beat
    Press(0x94, 60, 70);
    Wait(250);
    Press(0x94, 60, 0);
    Press(0xB0, 1, 33);
    Wait(1000);
    MidiPortSendShort(0x91, 72, 80);
    Wait(500);  // third pass
    MidiPortSendShort(0x81, 72, 0);
    for (int32_t channel = 0; channel < 16; ++channel) {  // only silences
        MidiPortSendShort(0xB0 + channel, 123, 0);
        MidiPortSendShort(0xE0 + channel, 0, 64);
    }
    EXPECT_EQ(StopPlaying(), 1);
    Wait(5);
    EXPECT_EQ(IsPlaying(), 0);
    SmfKeepRecording(0);
    EXPECT_EQ(Events(), "480 146 60, 720 130 60, 720 178 1, 1680 145 72, 1920 129 72, ");
    EXPECT_EQ(Song().UndoName(), "Recording");
    EXPECT_EQ(StopPlaying(), 0);
    SmfKeepRecording(0);
    EXPECT_TRUE(Song().Undo());
    EXPECT_FALSE(Song().Undo());
}

TEST_F(Playing, ARecordingThatReachesItsEndCanBeKept) {
    Play(1, 1, 0, 1);
    Wait(500);
    MidiPortSendShort(0x90, 60, 100);
    MidiPortSendShort(0xB0, 64, 127);
    MidiPortSendShort(0xE0, 0, 90);
    Wait(3000);
    EXPECT_EQ(IsPlaying(), 0);
    EXPECT_EQ(StopPlaying(), 1);
    SmfKeepRecording(0);
    EXPECT_EQ(Events(), "480 144 60, 480 176 64, 480 224 0, 1920 128 60, 1920 176 64, 1920 224 0, ");
    Play(1, 1, 0, 1);
    Wait(3000);
    EXPECT_EQ(StopPlaying(), 0);
}

TEST_F(Playing, ClicksWhileRecording) {
    Song().SetSignature({3, 4}, 480);
    Event(1440, 88, 4, 4);
    SetChannelMute(9, 1);
    Play(1, 2, 0, 1, 1);
    Wait(4000);
    std::string clicks;
    for (const SentMessage& message : TakeSent())
        clicks += std::to_string((message.time - start) / 1000) + (message.bytes == "99 4d 7f"   ? "! "
                                                                   : message.bytes == "99 3c 7f" ? " "
                                                                                                 : "- ");
    EXPECT_EQ(clicks, "0! 50- 500 550- 1000 1050- 1500! 1550- 2000 2050- 2500 2550- 3000 3050- ");
    Play(1, 2, 0, 0, 1);
    Wait(4000);
    EXPECT_EQ(Heard(), "");
}

TEST_F(Playing, KeyboardsGoWhereTheWindowSays) {
    MidiPortSetMidiInOpen(0, 1);
    MidiPortSetSequencerChannel(3);
    SetStyleEditorTrack(12, 6);
    const struct {
        int32_t window;
        const char* heard;
    } cases[] = {{1, "1: 92 3c 46, 1: b2 01 05, 1: 82 3c 00"},
                 {2, "1: 96 3c 46, 1: b6 01 05, 1: 86 3c 00"},
                 {7, "1: 92 3c 46, 1: b2 01 05, 1: 82 3c 00"},
                 {10, "1: 94 3c 46, 1: b4 01 05, 1: 84 3c 00"}};
    for (const auto& [window, heard] : cases) {
        SetWindow(window);
        Press(0x94, 60, 70);
        Press(0xB4, 1, 5);
        Press(0x84, 60, 0);
        EXPECT_EQ(SentText(), heard) << window;
    }

    Press(0x94, 60, 70);  // held while window and channel change
    SetWindow(1);
    MidiPortSetSequencerChannel(16);
    Press(0x94, 62, 70);
    Press(0x94, 60, 0);
    EXPECT_EQ(SentText(), "1: 94 3c 46, 1: 9f 3e 46, 1: 94 3c 00");
    SetBlockMidiIn(1);
    Press(0x94, 64, 70);
    Press(0x94, 62, 0);
    SetBlockMidiIn(0);
    EXPECT_EQ(SentText(), "1: 8f 3e 00");
    Press(0x94, 65, 70);
    MidiPortSetMidiInOpen(0, 0);
    EXPECT_EQ(SentText(), "1: 9f 41 46, 1: 8f 41 00");

    MidiPortSetMidiInOpen(0, 1);
    Press(0x94, 66, 70);
    ZephTestMidi(2, 0, 1);  // the keyboard's cable is pulled, and somebody looks for it
    int32_t source = 0;
    MidiPortGetNameSource(&source, nullptr, 0);
    EXPECT_EQ(SentText(), "1: 8f 42 00");
    ZephTestMidi(2, 1, 1);
    MidiPortGetNameSource(&(source = 0), nullptr, 0);
    Press(0xB4, 64, 127);
    SetWindow(10);
    Press(0xB4, 64, 0);
    EXPECT_EQ(SentText(), "1: bf 40 7f, 1: bf 40 00");
}

TEST_F(Playing, SoundsChordsByName) {
    MidiPortPlayChord(" C/G ", "");
    EXPECT_EQ(SentText(),
              "1: c0 00, 1: b0 07 7f, 1: c1 30, 1: b1 07 50, 1: c2 21, 1: b2 07 7f, 1: 90 3c 50, 1: 90 40 50, "
              "1: 90 43 50, 1: 91 3c 50, 1: 91 40 50, 1: 91 43 50, 1: 92 2b 50");
    MidiPortPlayChord("B1+5", "C/G");
    EXPECT_EQ(SentText(),
              "1: 90 3c 00, 1: 90 40 00, 1: 90 43 00, 1: 91 3c 00, 1: 91 40 00, 1: 91 43 00, 1: 92 2b 00, "
              "1: 90 42 50, 1: 90 47 50, 1: 91 42 50, 1: 91 47 50, 1: 92 2f 50");
    MidiPortPlayChord("", "B1+5");
    EXPECT_EQ(TakeSent().size(), 5U + 48U);
}

TEST_F(Playing, FollowsTheClockOfAnotherDevice) {
    for (int32_t beat = 0; beat < 8; ++beat) Note(beat * 480, beat * 480 + 10, 60 + beat);
    SetPrefMidiDevices(1, 0, 0, 0, 1, 1);
    EXPECT_EQ(MidiPortGetMidiInOpen(0), 1);
    Play();
    const uint8_t clock = 0xF8;
    for (int32_t i = 0; i < 48; ++i) {  // two beats at 100 quarter notes a minute
        Wait(25);
        ZephTestReceive(0, &clock, 1);
    }
    EXPECT_EQ(zephSeq->transport.Tempo(), 100);
    EXPECT_EQ(GetSeqPlayTime() / 1000, 960);
    SmfSetTempo(0, 200);
    EXPECT_EQ(zephSeq->transport.Tempo(), 100);
    Wait(1800);  // the clocks stop: it goes on by itself
    std::string beats;
    for (const SentMessage& message : TakeSent())
        if (message.bytes.starts_with("90")) beats += std::to_string((message.time - start + 2500) / 5000 * 5) + " ";
    EXPECT_EQ(beats, "0 600 1200 1800 2400 3000 ");
    SmfSetTempo(0, 200);
    EXPECT_EQ(zephSeq->transport.Tempo(), 200);
}

TEST_F(Playing, AStyleSoundsOverTheChordOfItsEditor) {
    zephSeq->PutStyle(10, TestStyle());
    SetWindow(2);
    const auto keys = [&] {
        std::string text;
        for (const SentMessage& message : TakeSent())
            if (message.bytes[0] == '9' && message.bytes[1] != '9') text += message.bytes.substr(0, 5) + " ";
        return text;
    };
    StyleEditorSetChord(0, 0, 0);
    EXPECT_EQ(SmfPlay(110, 2, 2, 1, 0, 0, 0), 0);
    Wait(1000);
    EXPECT_EQ(keys(), "9a 24 9c 30 9c 34 9c 37 ");
    StyleEditorSetChord(5, 0, 0);
    Wait(5);
    EXPECT_EQ(SentText(), "1: 8c 30 50, 1: 8c 34 50, 1: 8c 37 50, 1: 89 24 50");
    SetChannelMute(10, 1);
    Wait(1000);
    EXPECT_EQ(keys(), "9c 35 9c 39 9c 3c ");
}

/// For the thread sanitizer: everybody at once, in real time. Every note that has begun must end.
TEST(Player, StandsEditsMutesAndKeysWhileItRepeats) {
    ZephTestMidi(2, 1, 0);
    ObjectsInit(1);
    SmfInit(0);
    CMidiSequence& song = *zephSeq->Edit(0);
    std::mt19937 random(5);
    const auto addNote = [&] {
        const auto tick = int32_t(random() % 1920);
        song.AddNote(
            {.ticks = tick, .value1 = int32_t(40 + random() % 8), .value2 = 90, .status = int16_t(0x90 + random() % 2)},
            tick + 1 + int32_t(random() % 400));
    };
    for (int i = 0; i < 200; ++i) addNote();
    MidiPortSetMidiInOpen(0, 1);
    SetWindow(1);
    SmfSetTempo(0, 250);
    ASSERT_EQ(SmfPlay(0, 1, 1, 1, 1, 1, 0), 0);

    std::atomic<bool> plays{true};
    std::thread keyboard([&] {
        for (uint8_t key = 60; plays; key = uint8_t(60 + (key + 1) % 12)) {
            for (const uint8_t status : {0x95, 0x85}) {
                const uint8_t message[] = {status, key, 64};
                ZephTestReceive(0, message, 3);
                std::this_thread::sleep_for(std::chrono::microseconds(300));
            }
        }
    });
    for (int i = 0; i < 1000; ++i) {
        switch (random() % 8) {
            case 0:
                SetChannelMute(int32_t(random() % 2), int32_t(random() % 2));
                break;
            case 1:
                SmfSetTempo(0, int32_t(100 + random() % 150));
                break;
            case 2:
                MidiPortSetChannelDevice(int32_t(random() % 2), int32_t(random() % 4));
                break;
            case 3:
                song.Remove(song.First());
                break;
            case 4:
                MidiPortSendShort(0xB0, 7, int32_t(random() % 128));
                break;
            default:
                addNote();
        }
        EXPECT_EQ(IsPlaying(), 1);
        std::this_thread::sleep_for(std::chrono::microseconds(500));
    }
    StopPlaying();
    while (IsPlaying()) std::this_thread::yield();
    plays = false;
    keyboard.join();
    SmfKeepRecording(0);
    std::map<std::string, int> sounding;
    for (const SentMessage& message : TakeSent()) {
        const std::string note = std::to_string(message.destination) + message.bytes.substr(1, 4);
        if (message.bytes[0] == '9' || message.bytes[0] == '8') sounding[note] = message.bytes[0] == '9';
    }
    for (const auto& [note, on] : sounding) EXPECT_EQ(on, 0) << note;
    ObjectsClose();
}

namespace {
struct NoPorts final : PortLayer {
    std::vector<std::string> Destinations() override { return {}; }
    std::vector<std::string> Sources() override { return {}; }
    std::unique_ptr<OutPort> OpenOut(int) override { return nullptr; }
    std::unique_ptr<InPort> OpenIn(int, bool, Received) override { return nullptr; }
    std::unique_ptr<OutPort> OpenSynth() override { return nullptr; }
};
}  // namespace

TEST_F(Playing, NeedsNoDevices) {
    PortLayer::Make = [] { return std::unique_ptr<PortLayer>(std::make_unique<NoPorts>()); };
    ObjectsInit(1);
    SmfInit(0);
    int32_t destination = 1;
    char name[40];
    EXPECT_EQ(MidiPortGetNameDest(&destination, name, sizeof name), 20);
    EXPECT_STREQ(name, "Software synthesizer");
    EXPECT_EQ(MidiPortGetNameDest(&(destination = 2), name, sizeof name), 0);
    EXPECT_EQ(destination, -1);
    EXPECT_EQ(Play(1, 1, 0, 1), 0);
    MidiPortSendShort(0x90, 60, 100);
    Wait(2000);
    EXPECT_EQ(StopPlaying(), 1);
    SmfKeepRecording(0);
    EXPECT_EQ(Song().LastTick(), 1920);
    EXPECT_GT(ConfigSavePrepare(1, "", nullptr, 0, "", nullptr, 0, "", nullptr, 0, 0), 0);
}
