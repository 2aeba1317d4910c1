#include <map>
#include <set>

#include "Sent.h"
#include "Song.h"
#include "interface/ZephSeq.h"

namespace {

/// The loop generator at 120 beats a minute: a bar of two seconds, a tick about a millisecond.
struct Mirandol : testing::Test {
    Mirandol() {
        ZephTestMidi(0, 0, 1);
        ObjectsInit(2);
        SmfInit(96);
        Arrange("|C|");
        TakeSent();
    }
    ~Mirandol() override { ObjectsClose(); }

    static void Arrange(const char* chords, int32_t tempo = 120, int32_t beats = 4, int32_t steps = 4) {
        MirandolSetArrangement(0, 0, 0, tempo, beats, steps, chords);
    }
    static void Wait(int32_t milliseconds) { ZephTestAdvance(milliseconds * 1000); }

    // The library

    static void Marker(int32_t tick, const char* name) { SmfAddEventNoPointer(96, tick, 6, 0, 0, 0, name); }
    static void Add(int32_t tick, int32_t status, int32_t value1, int32_t value2) {
        SmfAddEventNoPointer(96, tick, status, value1, value2, 0, "");
    }
    static void Note(int32_t tick, int32_t channel, int32_t key, int32_t length = 100) {
        zephSeq->songs[96]->AddNote({.ticks = tick, .value1 = key, .value2 = 90, .status = int16_t(144 + channel)},
                                    tick + length);
    }

    /// Two groups: "A" with drums and a piano of two bars, "B" with a bass alone.
    static void MakeLibrary() {
        Marker(0, "A");
        Add(0, 192 + 3, 5, 0);
        Add(0, 176 + 3, 0, 8);
        Add(0, 176 + 3, 10, 30);
        Add(0, 192 + 4, 7, 0);  // plays nothing
        for (int32_t beat = 0; beat < 8; ++beat) Note(beat * 480, 9, 36 + beat);
        Note(0, 3, 60, 900);
        Note(1920, 3, 64, 900);
        Marker(3840, "B");
        Add(3840, 192 + 10, 33, 0);
        Add(3840, 176 + 10, 7, 80);
        Note(3840, 10, 36, 900);
        Marker(5760, "end");
        Add(5760, 192 + 3, 9, 0);
        Note(5760, 3, 60);
        MirandolMidiLoopsInit();
    }
    static std::string Loops() {
        std::string text;
        for (int32_t index = 0, found = 0;; ++index) {
            int32_t channel, program, msb, lsb, volume;
            char name[512];
            MirandolGetLoop(index, &found, &channel, &program, &msb, &lsb, &volume, name, sizeof name);
            if (found != 1) return text;
            text += name;
            for (const int32_t value : {channel, program, msb, lsb, volume}) text += " " + std::to_string(value);
            text += ", ";
        }
    }

    /// Messages with their milliseconds since the last call: "0: 90 3c 64, 500: …". A beat is 500 ms.
    static std::string Sent(int64_t& since) {
        std::string text;
        for (const SentMessage& message : TakeSent())
            text += std::to_string((message.time - since + 500) / 1000) + ": " + message.bytes + ", ";
        since = Clock::Now() / 1000;
        return text;
    }
    static std::string Sent() {
        std::string text;
        for (const SentMessage& message : TakeSent()) text += message.bytes + ", ";
        return text;
    }
    static std::pair<int32_t, int32_t> Status() {
        int32_t playing = -1, position = -1;
        MirandolGetPlayingStatus(&playing, &position);
        return {playing, position};
    }
    static void AddGenerator(int32_t type, int32_t subtype, int32_t beatFrequency, int32_t low = 48,
                             int32_t high = 72) {
        MirandolAddInstrument(5, 1, 2, type, subtype, low, high, 0, beatFrequency, 0, 90, 70);
    }
};

}  // namespace

TEST_F(Mirandol, FindsTheLoopsOfTheLibrary) {
    MakeLibrary();
    EXPECT_EQ(Loops(), "A 9 0 0 0 127, A 3 5 8 0 127, B 10 33 0 0 80, ");
    int32_t channel = 0, tick = 0;
    MirandolActivateMidiLoop(5, 2);
    MirandolGetChannelLoop(5, &channel, &tick);
    EXPECT_EQ(std::pair(channel, tick), std::pair(10, 1920));
    EXPECT_EQ(Sent(), "b5 00 00, b5 20 00, c5 21, b5 07 50, ");
}

TEST_F(Mirandol, PlaysLoopsBarByBar) {
    MakeLibrary();
    MirandolActivateMidiLoop(0, 1);
    EXPECT_EQ(Sent(), "b0 00 08, b0 20 00, c0 05, b0 0a 1e, ");
    Arrange("|C|F|");
    MirandolPlayStart();
    int64_t start = Clock::Now() / 1000;
    EXPECT_EQ(Status().first, 1);
    Wait(100);
    MirandolActivateMidiLoop(0, 2);
    MirandolActivateMidiLoop(9, 0);
    EXPECT_EQ(MirandolGetChannelIdent(0), 2) << "it counts already";
    Wait(2400);
    EXPECT_EQ(Sent(start),
              "0: b0 00 08, 0: b0 20 00, 0: c0 05, 0: b0 0a 1e, 0: 90 3c 5a, 938: 80 3c 00, "
              "2000: b0 00 00, 2000: b0 20 00, 2000: c0 21, 2000: b0 07 50, 2000: 90 29 5a, 2000: 99 28 5a, "
              "2105: 89 28 00, 2500: 99 29 5a, ");
    MirandolPlayStop();
    Wait(5);
    EXPECT_EQ(Sent(), "80 29 00, 89 29 00, ");
    EXPECT_EQ(Status().first, 0);
}

TEST_F(Mirandol, ReadsChordsAsTheyStand) {
    MakeLibrary();
    MirandolActivateMidiLoop(0, 1);
    Arrange("|C,F|G7||");
    MirandolPlayStart();
    std::string positions;
    for (int32_t half = 0; half < 8; ++half) {
        Wait(half ? 1000 : 10);
        positions += std::to_string(Status().second) + " ";
    }
    EXPECT_EQ(positions, "3 5 8 8 9 9 3 5 ");
    Arrange("|C,F|G7||", 60);
    EXPECT_EQ(Status().first, 1) << "the same chords";
    Arrange("C");
    Wait(5);
    EXPECT_EQ(Status().first, 0);
    TakeSent();

    // a note that sounds on goes to the new chord
    Arrange("|C,F|");
    MirandolActivateMidiLoop(0, -1);
    zephSeq->songs[96] = zephSeq->NewSong();
    Marker(0, "A");
    Add(0, 192 + 3, 5, 0);
    Note(0, 3, 64, 1900);
    MirandolMidiLoopsInit();
    MirandolActivateMidiLoop(0, 0);
    MirandolPlayStart();
    Wait(10);
    TakeSent();
    Wait(1900);
    EXPECT_EQ(Sent(), "80 40 00, 90 45 5a, ");
}

TEST_F(Mirandol, ChangesTempoWithoutJumps) {
    MirandolActivatePercussion(0, 1);  // the bass drum on each beat
    MirandolPlayStart();
    int64_t start = Clock::Now() / 1000;
    Wait(1250);
    Arrange("|C|", 60);
    Wait(1500);
    Arrange("|C|", 0);
    Wait(5000);
    std::string beats;
    for (const SentMessage& message : TakeSent())
        if (message.bytes == "99 24 64") beats += std::to_string((message.time - start + 500) / 1000) + " ";
    EXPECT_EQ(beats, "0 500 1000 1750 2750 ");
    MirandolPlayStop();
    Wait(5);
    EXPECT_EQ(Status().first, 0);
}

TEST_F(Mirandol, KeepsGeneratorsApart) {
    for (int32_t i = 0; i < 3; ++i) AddGenerator(1, 1, 8);
    MirandolActivateMidiLoop(0, 100001);
    MirandolDeleteInstrument(0);
    EXPECT_EQ(MirandolGetChannelIdent(0), 99999);
    AddGenerator(2, 2, 8);
    std::string ids;
    for (int32_t index = 0, found = 1, id = 0; found == 1; ++index) {
        MirandolGetInstr(index, &found, &id, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                         nullptr, nullptr, nullptr, nullptr);
        if (found == 1) ids += std::to_string(id) + " ";
    }
    EXPECT_EQ(ids, "0 2 3 ");
    TakeSent();

    MirandolActivateMidiLoop(0, 100000);
    EXPECT_EQ(Sent(), "b0 00 01, b0 20 02, c0 05, b0 07 5a, ");
    MirandolSetChannelInstr(0, 5, 1, 2, 1, 1, 48, 72, 0, 4, 0, 90, 70);
    EXPECT_EQ(Sent(), "") << "only a frequency";
    MirandolSetChannelInstr(0, 5, 1, 2, 1, 1, 48, 72, 0, 4, 0, 60, 70);
    EXPECT_EQ(Sent(), "b0 00 01, b0 20 02, c0 05, b0 07 3c, ");
    MirandolSaveInstrument(0);
    MirandolSetChannelInstr(0, 9, 1, 2, 1, 1, 48, 72, 0, 4, 0, 60, 70);
    MirandolPlayStart();
    Wait(10);
    MirandolActivateMidiLoop(0, 100002);
    MirandolRestoreInstrument(0);
    int32_t program = 0;
    MirandolGetChannelInstr(0, &program, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                            nullptr, nullptr, nullptr);
    EXPECT_EQ(program, 5);
    MirandolSetChannelInstr(0, 44, 1, 2, 1, 1, 48, 72, 0, 4, 0, 60, 70);
    MirandolActivateMidiLoop(0, 100000);
    MirandolGetChannelInstr(0, &program, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                            nullptr, nullptr, nullptr);
    EXPECT_EQ(program, 5) << "what was saved went back to where it came from";
}

TEST_F(Mirandol, KeepsVolumesWhereTheyWereSet) {
    MakeLibrary();
    MirandolActivateMidiLoop(0, 2);
    MirandolSetArrangementChannel(0, 0, 0, 33, 0);
    TakeSent();
    MirandolPlayStart();
    Wait(0);
    EXPECT_EQ(Sent(), "b0 00 00, b0 20 00, c0 21, b0 07 50, b0 07 21, 90 24 5a, ") << "starting doesn't undo it";
    MirandolSetArrangementChannel(0, 0, 0, 44, 1);
    EXPECT_EQ(Loops(), "A 9 0 0 0 127, A 3 5 8 0 127, B 10 33 0 0 44, ");
    EXPECT_EQ(TextOf(SmfGetUndoDescription, 96), "Edit Controller Channel 11");
    SmfUndo(96);
    MirandolMidiLoopsInit();
    EXPECT_EQ(Loops(), "A 9 0 0 0 127, A 3 5 8 0 127, B 10 33 0 0 80, ");
    MirandolActivateMidiLoop(1, 1);
    MirandolSetArrangementChannel(1, 0, 0, 55, 1);
    EXPECT_EQ(Loops(), "A 9 0 0 0 127, A 3 5 8 0 55, B 10 33 0 0 80, ");

    Wait(2010);
    TakeSent();
    MirandolSetArrangementChannel(0, 0, 1, -1, 0);
    EXPECT_EQ(Sent(), "80 24 00, ");
    Wait(4000);
    EXPECT_EQ(Sent().find("90 24"), std::string::npos) << "muted";
}

TEST_F(Mirandol, GeneratesChordNotesInTheirRange) {
    const struct {
        int32_t type, subtype, low, high;
        CChord chord;
        std::set<int32_t> keys;
    } cases[] = {
        {1, 0, 48, 72, {0, 0}, {48, 52, 55, 60, 64, 67, 72}},
        {2, 1, 48, 60, {9, 8}, {48, 52, 57, 60}},
        {2, 2, 72, 48, {0, 19}, {48, 52, 55, 58, 60, 64, 67, 70, 72}},
        {2, 3, 48, 72, {5, 0}, {53, 65}},
        {3, 0, 30, 50, {0, 0, 4}, {40}},
        {2, 2, 61, 61, {0, 0}, {60}},
        {4, 0, 0, 127, {0, 0}, {}},
    };
    zeph::Random random(1);
    for (const auto& [type, subtype, low, high, chord, expected] : cases) {
        NoteGenerator generator;
        std::set<int32_t> keys;
        for (int32_t i = 0; i < 1000; ++i)
            for (const int32_t key : generator.Next(
                     {.type = type, .subtype = subtype, .lowestNote = low, .highestNote = high}, chord, random))
                keys.insert(key);
        EXPECT_EQ(keys, expected) << type << " " << subtype;
    }
    NoteGenerator line;
    std::string keys;
    for (int32_t i = 0; i < 8; ++i)
        for (const int32_t key :
             line.Next({.type = 2, .subtype = 2, .lowestNote = 59, .highestNote = 68}, {0, 0}, random))
            keys += std::to_string(key) + " ";
    EXPECT_EQ(keys, "60 64 67 64 60 64 67 64 ");
}

TEST_F(Mirandol, LetsGeneratorsFollowTheChord) {
    MirandolAddInstrument(5, 0, 0, 3, 0, 36, 47, 8, 0, 0, 90, 70);  // a bass on each bar
    MirandolActivateMidiLoop(2, 100000);
    Arrange("|C,D,C7|");
    MirandolPlayStart();
    Wait(0);
    TakeSent();
    int64_t start = Clock::Now() / 1000;
    Wait(1990);
    EXPECT_EQ(Sent(start), "1000: 82 24 00, 1000: 92 26 46, 1500: 82 26 00, 1500: 92 24 46, ");
}

TEST_F(Mirandol, ComposesSongs) {
    MirandolSetArrangement(0, 1, 0, 120, 4, 4, "|C|");
    std::set<std::string> songs;
    for (int32_t i = 0; i < 20; ++i) {
        MirandolPlayStart();
        char text[2048];
        int32_t tempo = 0;
        MirandolGetArrangement(text, sizeof text, &tempo, nullptr, nullptr);
        songs.insert(text);
        EXPECT_GE(tempo, 50);
        EXPECT_LT(tempo, 150);
        const std::string chords = text;
        EXPECT_EQ(std::count(chords.begin(), chords.end(), '|'), 33);
        EXPECT_EQ(chords.front(), '|');
        EXPECT_TRUE(chords.ends_with("!|"));
        std::string name;
        for (const char c : chords) {
            if (c != '|' && c != '!') {
                name += c;
            } else if (!name.empty()) {
                EXPECT_EQ(CChord::Read(name).Name(), name);
                name.clear();
            }
        }
        Wait(7);
    }
    EXPECT_GT(songs.size(), 15u);
}

TEST_F(Mirandol, GoesOnAfterTheConfigurationWasRead) {
    for (int32_t i = 0; i < 2; ++i) AddGenerator(3, 0, 8);
    MirandolActivateMidiLoop(0, 100000);
    MirandolActivateMidiLoop(1, 100001);
    MirandolActivatePercussion(0, 1);
    MirandolPlayStart();
    Wait(10);
    GeneratorSettings settings = zephSeq->mirandol.Settings();
    settings.instruments.erase(settings.instruments.begin());
    settings.percussion.clear();
    TakeSent();
    zephSeq->mirandol.Use(settings);
    EXPECT_EQ(MirandolGetChannelIdent(0), -1);
    EXPECT_EQ(MirandolGetChannelIdent(1), 100001);
    int32_t id = 0;
    MirandolGetSlotPerc(0, &id, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(id, -1);
    const std::string sent = Sent();
    EXPECT_EQ(sent.substr(0, 3), "80 ");
    EXPECT_NE(sent.find("89 24 00"), sent.npos);
}

TEST_F(Mirandol, ATakePlaysAsItWasHeard) {
    const auto notes = [] {
        std::multimap<std::string, int64_t> times;  // in milliseconds from the first
        int64_t first = -1;
        for (const SentMessage& message : TakeSent()) {
            if (message.bytes[0] != '8' && message.bytes[0] != '9' && !message.bytes.starts_with("c0 05")) continue;
            if (first < 0) first = message.time;
            times.emplace(message.bytes.substr(0, 5), (message.time - first) / 1000);
        }
        return times;
    };
    MakeLibrary();
    AddGenerator(2, 1, 8);
    MirandolActivateMidiLoop(0, 100000);
    MirandolActivateMidiLoop(1, 1);
    MirandolActivateMidiLoop(9, 0);
    TakeSent();
    MirandolSetArrangement(1, 0, 0, 100, 3, 4, "|C,F|G7|");
    MirandolPlayStart();
    Wait(2500);
    MirandolSetArrangement(1, 0, 0, 150, 5, 4, "|C,F|G7|");
    Wait(5000);
    MirandolPlayStop();
    Wait(2);
    const auto heard = notes();

    ASSERT_EQ(MirandolKeepTake(0), 1);
    EXPECT_EQ(MirandolKeepTake(0), 0);
    const CMidiSequence& song = *zephSeq->songs[0];
    EXPECT_EQ(song.tempo, 100);
    EXPECT_EQ(song.BarTicks(0), 3 * 480);
    EXPECT_EQ(song.BarTicks(3 * 480), 5 * 480);
    SmfPlay(0, 1, 0, 0, 0, 0, 0);
    Wait(9000);
    const auto played = notes();
    ASSERT_EQ(played.size(), heard.size());
    for (auto a = heard.begin(), b = played.begin(); a != heard.end(); ++a, ++b) {
        EXPECT_EQ(a->first, b->first);
        EXPECT_NEAR(double(a->second), double(b->second), 4) << a->first;
    }
}

TEST_F(Mirandol, TheAutoConductorChoosesLoopsAsOftenAsAskedFor) {
    MakeLibrary();
    AddGenerator(1, 1, 8);
    AddGenerator(4, 1, 8);  // offered nowhere
    for (const int32_t channel : {0, 9, 10}) MirandolSetArrangementChannel(channel, 1, 0, -1, 0);
    for (const int32_t balance : {0, 30, 100}) {
        MirandolSetArrangement(0, 1, balance, 120, 4, 4, "");
        std::map<int32_t, int32_t> chosen;
        for (int32_t start = 0; start < 200; ++start) {
            MirandolPlayStart();
            ++chosen[MirandolGetChannelIdent(0)];
        }
        EXPECT_NEAR(chosen[1], 2 * balance, balance % 100 ? 35 : 0);
        EXPECT_EQ(chosen[1] + chosen[100000], 200);
        EXPECT_EQ(MirandolGetChannelIdent(9), 0);
        EXPECT_EQ(MirandolGetChannelIdent(10), 2);
        EXPECT_EQ(MirandolGetChannelIdent(1), -1);
    }
    MirandolSetArrangementChannel(10, 1, 0, 33, 0);
    MirandolPlayStart();
    EXPECT_EQ(zephSeq->port.State(10).values[7], 33) << "the same loop again keeps the volume that it was given";
}
