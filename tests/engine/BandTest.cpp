#include "Band.h"

TEST_F(Band, AnswersAChordAtOnce) {
    Chord(cMajor);
    EXPECT_EQ(IsPlaying(), 1);
    int32_t bar = -1, beat = -1;
    LiveGetBarBeat(&bar, &beat);
    EXPECT_EQ(std::pair(bar, beat), std::pair(0, 0));
    Wait(1);
    EXPECT_EQ(Notes(12), "+48 +52 +55");
    Chord(aMinor);
    Wait(5);
    EXPECT_EQ(Notes(12), "-55 +45") << "common tones are held";
}

TEST_F(Band, PlaysTheFirstStyleAfterAnEmptyOne) {
    Load(0, std::make_shared<CStyle>(), "");
    Load(1, TestStyle(), "/styles/Test.sty");
    Chord(cMajor);
    Wait(1);
    EXPECT_EQ(Beats(), "A");
}

TEST_F(Band, CountsFromTheLastKeyOfTheFirstChord) {
    const int64_t start = Clock::Now() / 1000;
    for (const int32_t key : {36, 43, 40}) {
        Key(key);
        EXPECT_EQ(IsPlaying(), key != 36) << "two tones may be a chord already";
        Wait(15);
    }
    Wait(2000);
    std::vector<int64_t> drums;
    for (const SentMessage& message : TakeSent())
        if (message.bytes == "99 24 50") drums.push_back((message.time - start) / 1000);
    EXPECT_EQ(drums, (std::vector<int64_t>{50, 530, 1030, 1530, 2030}));
}

TEST_F(Band, TakesTheChordOfAWholeGrip) {
    Chord(cMajor);
    Wait(1990);
    TakeSent();
    for (const int32_t key : {45, 48, 52}) Key(key);  // Am, just ahead of the bar line
    Wait(19);
    EXPECT_EQ(Notes(12), "");
    Wait(1);
    EXPECT_EQ(Notes(12), "+45 +48 +52") << "the new bar waits for the chord on its way";
    for (const int32_t key : {45, 48, 52}) Key(key, 0), Wait(70);
    EXPECT_EQ(Notes(12), "") << "letting go changes nothing";
}

TEST_F(Band, SectionsChangeWhereMusiciansExpect) {
    enum { up = 0, fill = 2, introEnding = 3, mainA = 6, endingA = 8, mainB = 10, fillMainB = 11, mainC = 14 };
    struct Press {
        int32_t time, function;  // milliseconds
    };
    const struct {
        const char* what;
        std::vector<Press> presses;
        const char* beats;
    } cases[] = {
        {"Main B on the third beat", {{1100, mainB}}, "AAAABBBBBBBB"},
        {"a quarter beat behind the bar line", {{2100, mainB}}, "AAAAABBBBBBB"},
        {"the last one counts", {{900, mainB}, {1200, mainC}}, "AAAACCCCCCCC"},
        {"twice up", {{900, up}, {1000, up}}, "AAAACCCCCCCC"},
        {"a fill on the second beat", {{600, fill}}, "AAaaAAAAAAAA"},
        {"a fill in the last beat", {{1600, fill}}, "AAAAaaaaAAAA"},
        {"a fill that leads on", {{600, fillMainB}}, "AAccBBBBBBBB"},
        {"a Main during a fill", {{600, fill}, {1100, mainB}}, "AAaaBBBBBBBB"},
        {"a fill and an ending at once", {{600, fill}, {600, endingA}}, "AAaaEEEE"},
        {"an ending ends", {{1100, endingA}}, "AAAAEEEE"},
        {"an ending that is taken back", {{1100, introEnding}, {2600, mainA}}, "AAAAEEEEAAAA"},
        {"an intro on the way", {{1100, introEnding}, {2600, introEnding}}, "AAAAEEEEIIII"},
        {"a held bar", {{600, 68}, {4600, mainB}}, "AAAAAAAAAAAABBBB"},
        {"a fill held down by its key", {{600, 69}}, "AAaaAAAAAAAA"},
    };
    for (const auto& [what, presses, beats] : cases) {
        Function(mainA);
        Chord(cMajor);
        int32_t now = 0;
        for (const Press& press : presses) {
            Wait(press.time - std::exchange(now, press.time));
            Function(press.function);
        }
        Wait(int32_t(std::string(beats).size() * 500) - now - 1);
        EXPECT_EQ(Beats(), beats) << what;
        StopPlaying();
        Wait(10);
        EXPECT_EQ(IsPlaying(), 0);
        TakeSent();
    }
}

TEST_F(Band, EndsWithTheBarWithoutAnEnding) {
    auto style = TestStyle();
    style->DeletePart(style->PartNamed("Ending A"));
    Load(1, style, "/styles/Endless.sty");
    Chord(cMajor);
    Wait(700);
    Function(8);
    Wait(3000);
    EXPECT_EQ(Beats(), "AAAA");
    EXPECT_EQ(IsPlaying(), 0);
}

TEST_F(Band, StopsPausesAndGoesOn) {
    enum { startStop = 4, pause = 48, endingA = 8 };
    const auto paused = [] {
        int32_t value = 0;
        LiveGetDashboardInfo(nullptr, 0, nullptr, 0, nullptr, nullptr, nullptr, 0, nullptr, nullptr, nullptr, nullptr,
                             nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                             &value, nullptr, nullptr, nullptr);
        return value;
    };
    Function(startStop);
    Wait(100);
    EXPECT_EQ(Beats(), "A") << "without a chord the drums play alone";
    EXPECT_EQ(Notes(12), "");
    Chord(cMajor);
    Wait(1000);

    Function(pause);
    Wait(5);
    EXPECT_EQ(std::pair(IsPlaying(), paused()), std::pair(0, 1));
    TakeSent();
    Chord(aMinor);
    EXPECT_EQ(IsPlaying(), 0) << "a chord waits for the restart";
    Function(pause);
    Wait(10);
    EXPECT_EQ(std::pair(IsPlaying(), paused()), std::pair(1, 0));
    EXPECT_EQ(Notes(12), "+45 +48 +52");

    int32_t prefs[13] = {0, 0, 54, 0, 0, 0, 1};  // confirm restart
    SetPrefLiveControl(prefs[0], prefs[1], prefs[2], prefs[3], prefs[4], prefs[5], prefs[6], 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(paused(), 0);
    Function(endingA);
    Wait(4000);
    EXPECT_EQ(std::pair(IsPlaying(), paused()), std::pair(0, 1)) << "an ended style waits too";
    Function(pause);
    EXPECT_EQ(std::pair(IsPlaying(), paused()), std::pair(0, 0)) << "and then for a chord";
    Chord(cMajor);
    EXPECT_EQ(IsPlaying(), 1);
}

TEST_F(Band, StaysStoppedWhileAChordIsLetGo) {
    for (const int32_t key : {45, 48, 52, 43}) Key(key);
    Wait(500);
    Key(45, 0), Key(45);
    Function(4);  // stopped before the chord counts
    Wait(100);
    Key(45, 0);
    Wait(100);
    LiveGetActions(nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(IsPlaying(), 0);
    EXPECT_EQ(zephSeq->live.Chord().Name(), "C") << "which is still held";
    Key(45);
    EXPECT_EQ(IsPlaying(), 1);
}

TEST_F(Band, LeavesNoPedalDownAndNoWheelBent) {
    auto style = TestStyle();
    const int32_t start = style->FirstTick(style->PartNamed("Main A"));
    style->Add({.ticks = start + 100, .value1 = 64, .value2 = 127, .status = 0xBC});
    style->Add({.ticks = start + 100, .value1 = 0, .value2 = 90, .status = 0xEC});
    Load(1, style, "/styles/Pedal.sty");
    Chord(cMajor);
    Wait(200);
    EXPECT_EQ(zephSeq->port.State(12).values[64], 127);
    StopPlaying();
    Wait(5);
    EXPECT_EQ(zephSeq->port.State(12).values[64], 0);
    EXPECT_EQ(zephSeq->port.State(12).values[ChannelState::wheel], ChannelState::centre);
}

TEST_F(Band, PresetsWaitForTheirStyle) {
    const auto setPreset = [](int32_t key, const char* path, int32_t voice) {
        constexpr int32_t unset = -1000;
        LiveSetKeyAction(key, 6, 0, 0, 0, 0, 0, 0, "", "", 0, 0, "", "");
        LiveSetPreset(key, 0, path, nullptr, 0, "Main B", 100, voice, unset, unset, unset, 2, 0, unset, 0, unset, 0,
                      unset, 0, unset, unset, unset, 0, "", 0, 0, "", unset, unset);
    };
    const auto press = [](int32_t key) { LiveDoKeyAction(0, key, 0, nullptr, nullptr, 0, nullptr, 0, nullptr); };
    setPreset(100, "/styles/Missing.sty", 5);
    setPreset(101, "/styles/Other.sty", 6);
    Chord(cMajor);
    Wait(1000);
    press(101);
    press(100);
    Load(1, TestStyle(90), "/moved/Other.sty");
    Wait(900);
    EXPECT_EQ(std::pair(LiveGetTempo(), LiveGetCurrentVoiceNr()), std::pair(120, 17)) << "the old style plays on";
    Beats();
    Wait(2500);
    EXPECT_EQ(std::pair(LiveGetTempo(), LiveGetCurrentVoiceNr()), std::pair(100, 6));
    EXPECT_EQ(Beats(), "BBBBB");

    press(100);
    Load(0, TestStyle(90), "/styles/Test.sty");
    Wait(3000);
    EXPECT_EQ(std::pair(LiveGetTempo(), LiveGetCurrentVoiceNr()), std::pair(90, 6)) << "of a file that never came";
}

TEST_F(Band, KeepsTime) {
    LiveSetTempo(117);
    const int64_t start = Clock::Now() / 1000;
    Function(4);
    constexpr int32_t minutes = 5;
    for (int32_t minute = 0; minute < minutes; ++minute) Wait(60'000);
    int64_t last = 0;
    for (const SentMessage& message : TakeSent())
        if (message.bytes == "99 24 50") last = message.time;
    EXPECT_NEAR(double(last - start), minutes * 60e6, 1);
}

TEST_F(Band, PlaysOnWhileAnotherStyleIsLoaded) {
    const auto play = [](bool load) {
        Function(4);
        Chord(cMajor);
        const int64_t start = Clock::Now() / 1000;
        Wait(1000);
        if (load) Load(1, TestStyle(90, 40), "/styles/Other.sty");
        Wait(999);
        std::string heard;
        for (const SentMessage& message : TakeSent())
            heard += std::to_string(message.time - start) + " " + message.bytes + "\n";
        StopPlaying();
        Wait(10);
        TakeSent();
        return heard;
    };
    play(false);
    const std::string alone = play(false);
    EXPECT_EQ(play(true), alone);
}

TEST_F(Band, RecordsWhatPlaysAlone) {
    /// Notes with their times in hundredths of a second, and the instruments that they sound on.
    const auto heard = [](int64_t start) {
        std::string notes;
        std::map<int32_t, std::string> instruments;
        for (const SentMessage& message : TakeSent()) {
            const int32_t status = std::stoi(message.bytes.substr(0, 2), nullptr, 16);
            if (status >= 0xC0 && status < 0xD0) instruments[status & 15] = message.bytes.substr(3);
            if (status < 0xA0)
                notes += std::to_string((message.time - start + 2000) / 10'000) + " " + message.bytes.substr(0, 5) +
                         " " + (status < 0x90 ? "" : instruments[status & 15]) + "\n";
        }
        return notes;
    };
    SendControlData();
    LiveSetRecording(1);
    const int64_t start = Clock::Now() / 1000;
    Chord(cMajor);
    Wait(700);
    Key(72);
    Function(31);  // a semitone up
    Wait(500);
    Chord(gSeven);
    SetVoice(31);
    Wait(750);
    Key(72, 0);
    Wait(350);
    StopPlaying();
    Wait(10);
    const std::string performance = heard(start);
    EXPECT_EQ(IsPlaying(), 0);
    ASSERT_FALSE(zephSeq->songs[11]);
    ASSERT_TRUE(zephSeq->songs[12]);

    const CMidiSequence& song = *zephSeq->songs[12];
    EXPECT_EQ(song.name.substr(19), " Test Piano & Strings");
    EXPECT_FALSE(song.IsChanged());
    std::string text;
    for (int32_t id = song.First(); id; id = song.Next(id))
        if (song.At(id).status < 0)  // a multi-voice has a number only
            text += std::to_string(song.At(id).ticks) + " " + song.Value1Text(id) + ", ";
    EXPECT_EQ(text, "0 /styles/Test.sty, 0 Main A, 0 C, 0 , 1152 , 1156 Ab7, ");

    Function(32);
    MidiPortAllNotesOff();
    TakeSent();
    const int64_t again = Clock::Now() / 1000;
    SmfPlay(12, 0, 0, 0, 0, 0, 0);
    Wait(3000);
    EXPECT_EQ(heard(again), performance);
}

TEST_F(Band, RecordsTheFirstChordAsItIsPlayed) {
    SetPrefLiveControl(0, 0, 54, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0);  // touch chooses the Main
    Function(33);                                                // left-hand voices on
    LiveSetRecording(1);
    for (const int32_t key : {36, 40, 43}) Key(key, 60), Wait(10);
    Wait(500);
    StopPlaying();
    Wait(10);
    IsPlaying();
    ASSERT_TRUE(zephSeq->songs[12]);
    const CMidiSequence& song = *zephSeq->songs[12];
    std::string start;
    for (int32_t id = song.First(); id && song.At(id).ticks == 0; id = song.Next(id)) {
        if (song.At(id).status == PseudoEventStatus::Variation) start += song.Value1Text(id);
        if (song.At(id).status == 0x92) start += " " + std::to_string(song.At(id).value1);
    }
    EXPECT_EQ(start, "Main B 36 40 43");

    for (const int32_t key : {36, 40, 43}) Key(key, 0), Key(key, 60);
    StopPlaying();
    Wait(10);
    IsPlaying();
    EXPECT_TRUE(zephSeq->songs[13]) << "stopped before the first beat";
}

TEST_F(Band, FindsItsTempoAgainAfterSongs) {
    LiveSetTempo(96);
    SmfInit(0);
    SetWindow(1);
    SmfSetTempo(0, 140);
    EXPECT_EQ(LiveGetTempo(), 140);
    SetWindow(4);
    SendControlData();
    EXPECT_EQ(LiveGetTempo(), 96);
    SmfSetTempo(100, 80);
    SendControlData();
    EXPECT_EQ(LiveGetTempo(), 80) << "the style itself has changed";
}

TEST_F(Band, TakesThePartsTempoForAsLongAsItPlays) {
    enum { mainB = 10, endingA = 8 };
    auto style = TestStyle();
    const auto addTempo = [&](const char* part, int32_t tick, int32_t tempo) {
        style->Add({.ticks = style->FirstTick(style->PartNamed(part)) + tick, .value1 = tempo, .status = 81});
    };
    addTempo("Main B", 0, 90);
    addTempo("Ending A", 960, 60);
    Load(1, style, "/styles/Tempo.sty");
    Chord(cMajor);
    Wait(100);
    Function(mainB);
    Wait(5);
    EXPECT_EQ(LiveGetTempo(), 90) << "also when it is entered behind the bar line";
    Function(endingA);
    Wait(1400);
    EXPECT_EQ(LiveGetTempo(), 60);
    Wait(5000);
    EXPECT_EQ(std::pair(IsPlaying(), LiveGetTempo()), std::pair(0, 120)) << "the next song begins in time";
}

TEST_F(Band, TakesTheTempoOfTaps) {
    const auto tap = [](int32_t interval) {
        ZephTestAdvance(interval);
        Function(37);
        return LiveGetTempo();
    };
    for (const int32_t interval : {3'000'000, 500'003, 500'001}) tap(interval);
    EXPECT_EQ(LiveGetTempo(), 120);
    EXPECT_EQ(tap(300'000), 200) << "another tempo begins";
}

TEST_F(Band, SoundsAsBeforeAfterASongThatFadedOut) {
    SmfInit(0);
    for (const int32_t channel : {0, 10}) {
        zephSeq->Edit(0)->Add({.value1 = 70, .status = int16_t(0xC0 + channel)});
        zephSeq->Edit(0)->Add({.value1 = 11, .value2 = 5, .status = int16_t(0xB0 + channel)});
        zephSeq->Edit(0)->AddNote({.value1 = 60, .value2 = 90, .status = int16_t(0x90 + channel)}, 480);
    }
    for (const int32_t key : {100, 101}) {  // the song, and only settings
        constexpr int32_t unset = -1000;
        LiveSetKeyAction(key, 6, 0, 0, 0, 0, 0, 0, "", "", 0, 0, "", "");
        LiveSetPreset(key, key == 100, key == 100 ? "Song.mid" : "", nullptr, 0, "", unset, unset, unset, unset, unset,
                      unset, 0, unset, 0, unset, 0, unset, 0, unset, unset, unset, 0, "", 0, 0, "", unset, unset);
    }
    const auto sound = [](int32_t channel) {
        const ChannelState state = zephSeq->port.State(channel);
        return std::pair(state.program, int32_t{state.values[11]});
    };
    const auto press = [](int32_t key) { LiveDoKeyAction(0, key, 0, nullptr, nullptr, 0, nullptr, 0, nullptr); };
    for (const bool byKeys : {false, true}) {
        SendControlData();
        const std::array before{sound(0).first, sound(10).first};
        if (byKeys) press(100);
        SmfPlay(0, 0, 0, 0, 0, 0, 0);
        Wait(3000);
        EXPECT_EQ(sound(10), std::pair(70, 5));
        byKeys ? press(101) : SendControlData();
        EXPECT_EQ(sound(0), std::pair(before[0], 127));
        EXPECT_EQ(sound(10), std::pair(before[1], 127));
    }
}

TEST_F(Band, StartsAndGoesOnWithSongs) {
    enum { startStop = 4, pause = 48 };
    const auto started = [] {
        int32_t start = 0;
        LiveGetActions(nullptr, nullptr, &start, nullptr, nullptr);
        return start;
    };
    SmfInit(0);
    for (int32_t beat = 0; beat < 16; ++beat)
        zephSeq->Edit(0)->AddNote({.ticks = beat * 480, .value1 = 60 + beat, .value2 = 90, .status = 0x90},
                                  beat * 480 + 99);
    LiveSetKeyAction(100, 6, 0, 0, 0, 0, 0, 0, "", "", 0, 0, "", "");
    LiveSetPreset(100, 1, "Song.mid", nullptr, 0, "", 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, "", 0, 0, "",
                  0, 0);
    const auto press = [] { LiveDoKeyAction(0, 100, 0, nullptr, nullptr, 0, nullptr, 0, nullptr); };
    press();
    Chord(cMajor);
    EXPECT_EQ(IsPlaying(), 0) << "chords are for styles";

    TakeSent();
    Function(startStop);
    EXPECT_EQ(started(), 1);
    EXPECT_EQ(started(), 0);
    Wait(2700);
    EXPECT_EQ(Notes(0), "+60 -60 +61 -61 +62 -62 +63 -63 +64 -64 +65 -65");
    Function(pause);
    Wait(10);
    EXPECT_EQ(started(), 0);
    Function(pause);
    EXPECT_EQ(started(), 1);
    Wait(100);
    EXPECT_EQ(Notes(0), "+64") << "from the bar in which it was broken off";
    Function(pause);
    Wait(10);
    press();
    TakeSent();
    Function(pause);
    EXPECT_EQ(started(), 1);
    Wait(100);
    EXPECT_EQ(Notes(0), "+60") << "another song from its beginning";
    press();
    EXPECT_EQ(IsPlaying(), 0) << "the preset's song takes its place";
    SmfInit(100);
    StylePartAdd(0, "Main A", 2, 0, false, false);
    Chord(aMinor);
    EXPECT_EQ(IsPlaying(), 1) << "and a new style that of the song";
}

TEST_F(Band, AnswersEverybodyAtOnce) {
    ZephTestMidi(1, 1, 0);
    ObjectsInit(1);
    MidiPortSetMidiInOpen(0, 1);
    SetWindow(4);
    Load(0, TestStyle(250), "/styles/Test.sty");
    std::atomic<bool> ends{false};
    std::thread keyboard([&] {
        for (int32_t i = 0; !ends; ++i) {
            for (const int32_t key : {36, 40, 43, 72}) Key(key + i % 5);
            std::this_thread::sleep_for(std::chrono::milliseconds(3));
            for (const int32_t key : {36, 40, 43, 72}) Key(key + i % 5, 0);
        }
    });
    for (int32_t i = 0; i < 200; ++i) {
        Function(i % 79 == 66 || i % 79 == 67 ? 4 : i % 79);
        if (i % 20 == 0) Load(i / 20 % 2, TestStyle(250), "/styles/Test.sty");
        IsPlaying();
        zephSeq->live.TakeDashboard();
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    ends = true;
    keyboard.join();
    ObjectsClose();
}
