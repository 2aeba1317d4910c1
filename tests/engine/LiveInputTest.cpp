#include "Band.h"

namespace {

/// Live control settings with names.
struct Settings {
    int32_t method = 0, chordChannel = 0, highestChordKey = 54, bassChannel = 0, split = 0, programVoice = 0;
    int32_t surface = 0, surfaceChannel = 0, activation = 0, fixation = 0;

    void Set() const {
        SetPrefLiveControl(method, chordChannel, highestChordKey, bassChannel, split, programVoice, 0, 0, surface,
                           surfaceChannel, activation, 0, fixation);
    }
};

/// The MIDI channel that a key sounds on: 0 right hand, 2 chord area, 3 bass.
std::string Way(int32_t key, int32_t channel) {
    TakeSent();
    Band::Key(key, 80, channel);
    const std::string begun = SentText();
    Band::Key(key, 0, channel);
    const std::string ended = SentText();
    EXPECT_EQ(begun.substr(4, 4), ended.substr(4, 4));
    return begun.substr(4, 1);
}

}  // namespace

TEST_F(Band, SendsKeysTheirWay) {
    SetVoice(0);
    Function(33);  // left-hand voices on
    constexpr int32_t on = 1, off = 0;
    const struct {
        Settings settings;
        int32_t recognition, key, channel;
        const char* way;
    } cases[] = {
        {{}, on, 54, 0, "2"},
        {{}, on, 55, 0, "0"},
        {{}, off, 54, 0, "0"},
        {{.bassChannel = 3}, on, 70, 2, "3"},
        {{.chordChannel = 5}, on, 90, 4, "2"},
        {{.chordChannel = 5}, on, 40, 0, "0"},
        {{.chordChannel = 5}, off, 90, 4, "0"},
        {{.split = 41}, on, 40, 0, "3"},
        {{.split = 41}, on, 41, 0, "2"},
        {{.split = 81}, on, 80, 0, "3"},
        {{.split = 81}, on, 79, 0, "0"},
        {{.split = 81}, off, 80, 0, "3"},
        {{.method = 4}, on, 40, 0, "0"},
        {{.method = 5}, on, 40, 0, "0"},
    };
    for (const auto& [settings, recognition, key, channel, way] : cases) {
        settings.Set();
        if (recognition == off) Function(65);
        EXPECT_EQ(Way(key, channel), way) << key << " on channel " << channel;
        if (recognition == off) Function(65);
    }
}

TEST_F(Band, ReleasesWhatAKeyBegan) {
    SetVoice(0);
    TakeSent();
    Key(60);
    SetVoiceChannel(1, 0, 1, 1, 5, -1, -1, -1, -1, -1, -1, -1, 7);
    SetVoice(1);
    Settings{.highestChordKey = 70, .bassChannel = 1}.Set();
    Function(31);
    Function(65);
    TakeSent();
    Key(60, 0);
    EXPECT_EQ(SentText(), "1: 80 3c 00");
    Key(60);
    Key(60, 80, 5);
    SetWindow(11);
    EXPECT_EQ(SentText(), "1: 93 3d 50, 1: 97 49 50");
    Key(60, 0);
    Key(60, 0, 5);
    EXPECT_EQ(SentText(), "1: 83 3d 00, 1: 87 49 00");
}

TEST_F(Band, AddsHarmonyNotesThatFollowTheChord) {
    SetVoice(55);  // close and wide
    Chord(cMajor);
    Wait(1);
    TakeSent();
    Key(67);
    EXPECT_EQ(Notes(0), "+67 +64 +60");
    Chord(aMinor);
    Wait(5);
    EXPECT_EQ(Notes(0), "");
    Chord(gSeven);
    Wait(5);
    EXPECT_EQ(Notes(0), "-64 +62 -60 +59");
    Key(62);
    EXPECT_EQ(Notes(0), "-62 +62 -59 +59 +55") << "two keys sound one note";
    Key(67, 0);
    EXPECT_EQ(Notes(0), "-67");
    Key(62, 0);
    EXPECT_EQ(Notes(0), "-62 -59 -55");
}

TEST_F(Band, TriggersPerformFunctions) {
    enum { drums = 34, transposeUp = 31, fillA = 69, attention = 49, mainB = 10 };
    const auto transposition = [] { return zephSeq->live.TakeDashboard().transposition; };
    const auto drumsOff = [] { return zephSeq->live.TakeDashboard().drumsOff; };

    SetPrefFunctionControl(drums, 129 + 64, 0);
    for (const int32_t value : {20, 90, 127, 70, 30, 0}) Midi(0xB0, 64, value);
    EXPECT_TRUE(drumsOff()) << "a foot switch pressed and let go switches once";

    SetPrefFunctionControl(transposeUp, 1 + 60, 17);
    Key(60), Key(60, 0);
    Function(attention);
    Key(60), Key(60, 0);
    Key(60), Key(60, 0);
    EXPECT_EQ(transposition(), 1) << "only the first key after attention";
    SetPrefFunctionControl(transposeUp, 257 + 5, 3);
    Midi(0xC0, 5, 0);
    Midi(0xC2, 5, 0);
    EXPECT_EQ(transposition(), 2);
    SetPrefFunctionControl(transposeUp, 385 + 40, 16);
    for (const int32_t key : {42, 40, 41}) Key(key);
    EXPECT_EQ(transposition(), 3);
    EXPECT_EQ(IsPlaying(), 0) << "a signal is no chord";

    SetPrefFunctionControl(drums, 0, 0);
    SetPrefFunctionControl(fillA, 1 + 30, 0);
    Function(drums);
    Chord(cMajor);
    Wait(600);
    Key(30);
    Wait(2000);
    Key(30, 0);
    Wait(2390);
    EXPECT_EQ(Beats(), "AAaaaaaaAA") << "a fill repeats as long as its key is held";

    SetPrefSliderControl(1, 1 + 20, 0);
    Midi(0xB3, 20, 127);
    EXPECT_EQ(zephSeq->live.TakeDashboard().volumes.drums, 200);
}

TEST_F(Band, HandsOutEveryKeyOfTheSurface) {
    Settings{.surface = 1, .surfaceChannel = 2}.Set();
    std::string keys;
    for (int32_t key = 40; key < 50; ++key) Key(key, 80, 1), Key(key, 0, 1);
    Key(60);
    for (int32_t key = 1, value = 0; key;) {
        LiveGetActions(nullptr, nullptr, nullptr, &key, &value);
        if (key) keys += std::to_string(key) + (value ? "- " : "+ ");
    }
    EXPECT_EQ(keys, "40+ 40- 41+ 41- 42+ 42- 43+ 43- 44+ 44- 45+ 45- 46+ 46- 47+ 47- 48+ 48- 49+ 49- ");
}

TEST_F(Band, ChordsObeyTouchPedalAndFixation) {
    const auto grip = [](int32_t velocity, std::initializer_list<int32_t> keys) {
        for (const int32_t key : keys) Key(key, velocity);
        Wait(30);
        for (const int32_t key : keys) Key(key, 0);
        const auto [part, chord] = std::pair(zephSeq->live.TakeDashboard().part, zephSeq->live.Chord().Name());
        return part + " " + chord;
    };
    SetPrefLiveControl(0, 0, 54, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 + 80);  // touch, and controller 80 holds the chord
    EXPECT_EQ(grip(60, {36, 40, 43}), "Main B C") << "the first chord chooses at once";
    Wait(2000);
    EXPECT_EQ(grip(127, {41, 45, 48}), "Main C F") << "there is no Main D";
    Wait(1000);
    Function(8);
    EXPECT_EQ(grip(60, {36, 40, 43}), "Main C C");
    Wait(1500);
    EXPECT_EQ(grip(60, {41, 45, 48}), "Ending A F") << "touch calls no ending off";
    Wait(2000);
    EXPECT_EQ(IsPlaying(), 0);
    EXPECT_EQ(grip(127, {41, 45, 48}), "Main C F");
    Function(56);
    EXPECT_EQ(grip(127, {36, 40, 43}), "Main C Cm");
    EXPECT_EQ(grip(127, {36, 40, 43}), "Main C C") << "the pedal is for one chord";
    Midi(0xB0, 80, 127);
    EXPECT_EQ(grip(127, {41, 45, 48}), "Main C C");
    Midi(0xB0, 80, 0);
    EXPECT_EQ(grip(127, {41, 45, 48}), "Main C F");
}
