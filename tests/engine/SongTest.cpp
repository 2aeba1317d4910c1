#include <cstdio>
#include <cstring>
#include <vector>

#include "Song.h"
#include "interface/ZephSeq.h"

TEST_F(Song, EventsTakeTheirValuesFromTexts) {
    const struct {
        int32_t status;
        const char *text, *value1;
    } cases[] = {
        {144, "Eb5", "Eb5"},
        {144, "H5", "C0"},
        {176, "7-volume", "7-volume"},
        {177, "127", "127"},
        {176, "128", "0-bank select msb"},
        {192, "24", "024-Acoustic Guitar (nylon)"},
        {224, "-8192", "-8192"},
        {224, "8191", "8191"},
        {224, "8192", "-8192"},
        {81, "1000", "1000"},
        {81, "9", "0"},
        {88, "7", "7"},
        {-2, " am7/G ", "Am7/G"},
        {-2, "?", "none"},
        {-4, "fill in ab", "Fill In AB"},
        {-4, "Break BB", "Break BB"},
        {-4, "Chorus", "none"},
        {-1, "43 10 4c x", "F0 43 10 4C 00 F7 "},
        {-1, "f0 7e f7", "F0 7E F7 "},
        {-1, "", "F0 F7 "},
        {5, "  ", "\r"},
        {6, "Verse", "Verse"},
        {-8, "new", ""},
        {89, "new", ""},
    };
    for (const auto& [status, text, value1] : cases) {
        const int32_t id = Add(0, status);
        SmfSetEventValue1(0, id, text);
        EXPECT_EQ(Value1(id), value1) << status << " " << text;
    }
    const struct {
        int32_t status;
        const char *text, *value2;
    } seconds[] = {{144, "0", "1"}, {128, "0", "0"},  {176, "128", "0"}, {88, "8", "8"}, {88, "7", "0"},
                   {-6, "5", "2"},  {-6, "-9", "-2"}, {192, "5", ""},    {5, "5", ""}};
    for (const auto& [status, text, value2] : seconds) {
        const int32_t id = Add(0, status);
        SmfSetEventValue2(0, id, text);
        EXPECT_EQ(Value2(id), value2) << status << " " << text;
    }
}

TEST_F(Song, LongTextsComeBackWhole) {
    const std::string lyric(5000, 'a');
    int32_t id = Add(0, 5, 0, 0, lyric.c_str());
    std::string text(1024, '\0');
    const int32_t length = SmfGetEventValue1(0, &id, text.data(), 1024);
    ASSERT_EQ(length, 5000);
    EXPECT_EQ(std::string(text.c_str()), lyric.substr(0, 1023));
    text.resize(size_t(length) + 1);
    SmfGetEventValue1(0, &id, text.data(), length + 1);
    EXPECT_EQ(text.c_str(), lyric);

    id = Add(0, 5, 0, 0, "für");
    SmfGetEventValue1(0, &id, text.data(), 3);
    EXPECT_STREQ(text.c_str(), "f") << "cut at a character's start";
}

TEST_F(Song, StepsAreTakenBackOneByOne) {
    const int32_t note = AddNote("2:1:0", 60);
    const std::string start = Contents();
    const int32_t volume = Add(0, 178, 7, 100);
    for (int32_t value = 0; value < 100; ++value) SmfSetEventDB(0, volume, 7, value, 0);
    const std::string dragged = Contents();
    int32_t gone = note;
    SmfDeleteEvent(0, &gone);
    EXPECT_EQ(gone, volume);
    const std::string deleted = Contents();
    SmfSetTimesig(0, 3, 4, 960);
    SmfSetEventValue2(0, volume, "5");

    const std::pair<const char*, std::string> steps[] = {{"Edit Controller Channel 3", ""},
                                                         {"Change time signature", deleted},
                                                         {"Delete Note Channel 1", dragged},
                                                         {"Add Controller Channel 3", start}};
    for (const auto& [name, before] : steps) {
        EXPECT_EQ(Undo(), name);
        EXPECT_EQ(SmfUndo(0), 1);
        EXPECT_TRUE(before.empty() || Contents() == before) << name << "\n" << Contents();
    }
    while (SmfUndo(0)) {
    }
    EXPECT_EQ(Contents(), "");
    EXPECT_EQ(Undo(), "");
    EXPECT_EQ(SmfIsDirty(0), 1);
}

TEST_F(Song, KindsChangeWithAllThatBelongsToThem) {
    const int32_t note = AddNote("1:2:0", 64);
    const std::string before = Contents();
    SmfSetEventType(0, note, 192, 5);
    EXPECT_EQ(SmfGetEventStatus(0, note), 192) << "keeps its channel";
    EXPECT_EQ(SmfGetNextEventId(0, note), 0) << "the note-off went";
    SmfSetEventType(0, note, -11, 5);
    EXPECT_EQ(Value1(note), "0,1,4,60,84,90,0");
    SmfSetEventType(0, note, 144, 5);
    EXPECT_EQ(SmfGetEventStatus(0, note), 148);
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, 0, note), "1:0000 ");
    EXPECT_EQ(Undo(), "Add Note Channel 1") << "further edits join the event's step";
    const int32_t other = Add(0, 5);
    int32_t id = other;
    SmfDeleteEvent(0, &id);
    SmfSetEventType(0, note, 88, 1);
    EXPECT_EQ(Undo(), "Edit Note Channel 5");
    SmfUndo(0);
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, 0, note), "1:0000 ");
}

TEST_F(Song, BarsFollowTheTimeSignatures) {
    int32_t id = Add(480 * 12, 88, 3, 4);
    Add(480 * 18, 88, 6, 8);
    const struct {
        int32_t tick;
        const char* text;
    } cases[] = {{0, "1:01:0000"},    {479, "1:01:0479"},   {5759, "3:04:0479"}, {5760, "4:01:0000"},
                 {6720, "4:03:0000"}, {7200, "5:01:0000"},  {8640, "6:01:0000"}, {8880, "6:02:0000"},
                 {9840, "6:06:0000"}, {10080, "7:01:0000"}, {-5, "1:01:0000"}};
    for (const auto& [tick, text] : cases) EXPECT_EQ(TextOf(SmfGetTimeA, 0, tick), text);
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 6, 2, 10), 8890);
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 4, 5, 0), 5760 + 4 * 480) << "runs on";
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 0, -1, -1), 0);
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 2'000'000'000, 1, 0), INT32_MAX);
    EXPECT_EQ(SmfGetLastBar(0), 6);

    SmfSetEventTicks(0, &id, "3:2:0");
    EXPECT_EQ(Time(id), "4:01:0000") << "a signature stands on a bar line";
}

TEST_F(Song, ANewSignatureInTheMiddleKeepsLaterBarsTogether) {
    const int32_t note = AddNote("5:1:0", 60), held = AddNote("4:4:0", 62);
    const int32_t later = Add(480 * 16, 88, 2, 4);
    const std::string before = Contents();
    int32_t signature = Add(480 * 4, 88, 3, 4);
    EXPECT_EQ(Time(later), "6:01:0000") << "twelve beats of bars 2 to 4 fill four bars of three";
    EXPECT_EQ(Time(note), "6:01:0000");
    SmfSetEventValue1(0, signature, "5");
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, 0, held), "1:0000 ") << "not drawn into the gap";
    EXPECT_EQ(Time(later), Time(note));
    SmfUndo(0);
    EXPECT_EQ(Contents(), before);
}

TEST_F(Song, AnotherResolutionSoundsTheSame) {
    const int32_t note = AddNote("3:2:120", 60);
    SmfSetTimesig(0, 4, 4, 960);
    EXPECT_EQ(Time(note), "3:02:0240");
    SmfSetTimesig(0, 0, 5, 5);
    int32_t numerator = 0, denominator = 0, ticks = 0;
    SmfGetTimesig(0, &numerator, &denominator, &ticks);
    EXPECT_EQ(std::vector({numerator, denominator, ticks}), std::vector({1, 4, 24}));
    SmfUndo(0);
    SmfUndo(0);
    EXPECT_EQ(Undo(), "Add Note Channel 1");
    SmfSetTimesig(0, 4, 4, 480);
    EXPECT_EQ(Undo(), "Add Note Channel 1") << "nothing changed";
}

TEST_F(Song, ProgramsTakeTheirBankAlong) {
    Add(0, 177, 0, 5);
    const int32_t first = Add(0, 193, 10);
    const int32_t second = Add(120, 193, 20);
    SmfSetPatchMsbLsb(0, second, 21, 8, 3);
    SmfSetPatchMsbLsb(0, second, 22, 9, -1);
    const auto patch = [](int32_t id) {
        int32_t program = 0, msb = 0, lsb = 0;
        SmfGetPatchMsbLsb(0, id, &program, &msb, &lsb);
        return std::vector{program, msb, lsb};
    };
    EXPECT_EQ(patch(second), (std::vector{22, 9, -1}));
    EXPECT_EQ(patch(first), (std::vector{10, 5, -1})) << "the bank of the program before stays";
    SmfUndo(0);
    EXPECT_EQ(Undo(), "Add Patch Channel 2");
}

TEST_F(Song, EventsAreInserted) {
    const struct {
        int32_t kind, status;
        const char* value1;
    } cases[] = {{0, 146, "C5"}, {2, 178, "7-volume"}, {3, 194, "000-Acoustic Grand Piano"},
                 {4, 226, "0"},  {5, 81, "120"},       {6, -1, "F0 F7 "},
                 {7, 5, ""},     {8, -2, "C"},         {9, -4, "Main A"},
                 {10, -5, ""}};
    for (const auto& [kind, status, value1] : cases) {
        const int32_t id = SmfInsertEvent(0, 0, kind, 3, 1);
        EXPECT_EQ(SmfGetEventStatus(0, id), status);
        EXPECT_EQ(SmfGetEventTicks(0, id), 1920);
        EXPECT_EQ(Value1(id), value1);
    }
    EXPECT_EQ(SmfInsertEvent(0, 0, 11, 3, 1), -1);

    SmfInit(0);
    const int32_t note = AddNote("1:1:0", 60), copy = SmfInsertEvent(0, note, 0, 0, 0);
    EXPECT_EQ(SmfGetNextEventId(0, note), copy);
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, 0, copy), "1:0000 ");
    int32_t id = copy;
    SmfDeleteEvent(0, &id);
    EXPECT_EQ(id, note);
    EXPECT_EQ(SmfGetNextEventId(0, note), 0);
}

TEST_F(Song, FieldsAreScrolled) {
    const int32_t note = AddNote("1:1:0", 60), signature = Add(0, 88, 6, 8), voice = Add(0, -6),
                  tempo = Add(0, 81, 120);
    const struct {
        int32_t id, field, part, delta;
        const char *text, *result;
    } cases[] = {
        {note, 1, 1, 1, "1:02:0010", "2:02:0010"},
        {note, 1, 2, -5, "1:02:0010", "1:01:0000"},
        {note, 1, 0, -20, "2:01:0010", "1:06:0230"},
        {note, 2, 0, 3, "15", "16"},
        {note, 3, 0, 2, "B5", "C#6"},
        {note, 4, 0, -200, "100", "1"},
        {note, 5, 1, 2, "1:0010 ", "3:0010 "},
        {note, 5, 0, -11, "0:0010 ", "0:0000 "},
        {tempo, 3, 0, -200, "120", "10"},
        {signature, 4, 0, 1, "8", "16"},
        {signature, 4, 0, -1, "8", "4"},
        {voice, 4, 0, 9, "0", "2"},
        {voice, 3, 0, 1, "Single melody", "Single melody"},
        {note, 9, 0, 1, "5", "5"},
        {note, 2, 0, 1, "x", "x"},
    };
    for (const auto& [id, field, part, delta, text, result] : cases) {
        char buffer[40];
        std::snprintf(buffer, sizeof buffer, "%s", text);
        EXPECT_EQ(SmfEventValueScroll(0, id, field, part, delta, buffer, sizeof buffer), int32_t(std::strlen(result)));
        EXPECT_STREQ(buffer, result) << "field " << field << " of " << text;
    }
}

TEST_F(Song, WrongIdsAreReportedAndChangeNothing) {
    static std::vector<std::string> log;
    log.clear();
    StartLog([](int32_t level, const char* text) { log.push_back(std::to_string(level) + " " + text); });
    int32_t gone = Add(0, 5);
    const int32_t deleted = gone;
    SmfDeleteEvent(0, &gone);
    EXPECT_EQ(gone, 0);
    const std::string before = Contents();
    for (const int32_t wrong : {-1, 50, deleted, 100'000}) {
        int32_t id = wrong, value = 77;
        SmfGetEventDB(0, &id, &value, nullptr, nullptr);
        EXPECT_EQ(id, -1);
        EXPECT_EQ(value, 77);
        id = wrong;
        SmfGetNextEvent(0, &id, &value, nullptr, nullptr, nullptr, nullptr);
        EXPECT_EQ(id, -1);
        SmfSetEventDB(0, wrong, 1, 2, 3);
        id = wrong;
        SmfSetEventTicks(0, &id, "2");
        SmfDeleteEvent(0, &id);
        EXPECT_EQ(SmfGetNextEventId(0, wrong), -1);
    }
    EXPECT_EQ(Contents(), before);
    ASSERT_EQ(log.size(), 24U);
    EXPECT_EQ(log[12], "2 Invalid eventId in SmfGetEventDB, seqId:0, size:101, chain:1, eventId:100");
    EXPECT_EQ(SmfGetEventStatus(5, 100), 0);
    EXPECT_EQ(log.back(), "2 Invalid eventId in SmfGetEventStatus, seqId:5, size:100, chain:-1, eventId:100");
}

TEST(WithoutEngine, AllSlotsAreEmpty) {
    EXPECT_EQ(SmfGetTempo(0), 120);
    EXPECT_EQ(SmfGetLastBar(150), 1);
    EXPECT_EQ(SmfAddEventNoPointer(0, 0, 5, 0, 0, 0, "la"), -1);
    EXPECT_EQ(SmfUndo(-3), 0);
    SmfSetTempo(0, 99);
    EXPECT_EQ(SmfGetTempo(0), 120);
}

TEST_F(Song, IsChangedUntilItIsSaved) {
    EXPECT_EQ(SmfIsDirty(0), 0);
    AddNote("1:1:0", 60);
    EXPECT_EQ(SmfIsDirty(0), 1);
    std::vector<uint8_t> file(size_t(SmfSavePrepare(0, "Song")));
    ASSERT_GT(file.size(), 40U);
    EXPECT_EQ(SmfSaveGetBuffer(0, file.data(), int32_t(file.size()) - 1), 0);
    EXPECT_EQ(SmfIsDirty(0), 1);
    EXPECT_EQ(SmfSaveGetBuffer(0, file.data(), int32_t(file.size())), 1);
    EXPECT_EQ(SmfIsDirty(0), 0);
    EXPECT_EQ(SmfSaveGetBuffer(0, file.data(), int32_t(file.size())), 0) << "taken already";
    SmfSetTempo(0, 90);
    EXPECT_EQ(SmfIsDirty(0), 1);

    const std::string before = Contents();
    EXPECT_EQ(SmfLoad(0, file.data(), 13), 0);
    EXPECT_EQ(Contents(), before);
    EXPECT_EQ(SmfLoad(51, file.data(), int32_t(file.size())), 0) << "the place of an undo copy";
    EXPECT_EQ(SmfLoad(0, file.data(), int32_t(file.size())), 1);
    EXPECT_EQ(SmfGetTempo(0), 120);
    EXPECT_EQ(SmfIsDirty(0), 0);
    EXPECT_EQ(Undo(), "");
}

TEST_F(Song, FortyCopiesOfAllSongsAreKept) {
    SmfInit(11);
    for (int32_t i = 0; i < 5; ++i) SmfSaveBatchMut(0, "First");
    for (int32_t i = 0; i < 37; ++i) SmfSaveBatchMut(11, "Second");
    int32_t steps = 0;
    while (SmfUndo(0)) ++steps;
    EXPECT_EQ(steps, 3);
    SmfInit(11);
    EXPECT_EQ(TextOf(SmfGetUndoDescription, 11), "") << "a new song begins without steps";
}

TEST_F(Song, TheLastEventThatUsesAStyleFreesIt) {
    SmfInit(110);
    const auto style = [] { return zephSeq->styles[10]; };
    int32_t first = Add(0, -3), second = Add(0, -3);
    for (const int32_t id : {first, second}) zephSeq->Edit(0)->SetStyle(id, style());
    SmfDeleteEvent(0, &first);
    EXPECT_TRUE(style());
    SmfSetEventType(0, second, 5, 1);
    EXPECT_FALSE(style());

    SmfInit(110);
    zephSeq->Edit(0)->SetStyle(Add(0, -3), style());
    SmfUndo(0);
    EXPECT_FALSE(style());
}

TEST(UndoCopies, MakeRoomWhenTheyTakeTooMuch) {
    CMidiSequence song;
    song.copies = std::make_shared<UndoCopies>(40, CMidiSequence::Memory() + 100'000);
    for (int32_t copy = 0; copy < 10; ++copy) {
        song.SaveCopy("Fill");
        for (int32_t id = song.First(); id; id = song.Next(id)) song.Change(id, {.value1 = copy, .status = 176});
        for (int32_t i = 0; i < 512; ++i) song.Add({.ticks = i, .status = 176});
    }
    int32_t steps = 0;
    while (song.Undo()) ++steps;
    EXPECT_GE(steps, 1);
    EXPECT_LE(steps, 3);
}
