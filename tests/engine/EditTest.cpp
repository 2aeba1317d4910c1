#include <functional>
#include <random>
#include <vector>

#include "ExpectSound.h"
#include "Song.h"
#include "interface/ZephSeq.h"
#include "sequence/Humanize.h"

namespace {

constexpr const char* allChannels = "1111111111111111";
constexpr const char* allKinds = "1111111111111111";

/// A song of bars of 1920 ticks, and edits of bars 3 and 4: ticks 3840 to 7680.
class Edits : public Song {
protected:
    /// A note of channel 1 from tick to tick.
    static int32_t Note(int32_t key, int32_t from, int32_t to) {
        const int32_t id = SmfInsertEvent(0, 0, 1, 1, 0);
        int32_t moved = id;
        SmfSetEventDB(0, id, key, 100, 0);
        SmfSetEventTicks(0, &moved, ("1:1:" + std::to_string(from)).c_str());
        SmfSetEventLength(0, id, ("0:" + std::to_string(to - from)).c_str());
        return id;
    }
};

}  // namespace

TEST_F(Edits, NotesAcrossAnEdgeKeepWhatLiesOutside) {
    Note(60, 3600, 4800);  // into the bars
    Note(62, 7200, 8160);  // out of them
    Note(64, 3000, 9000);  // across both edges
    Note(65, 5000, 5100);
    Note(66, 6000, 7680);  // to the bar line
    Note(67, 3360, 3840);
    Note(69, 9600, 9700);
    Add(5000, 5, 0, 0, "la");
    const std::string before = Contents();
    EXPECT_EQ(Notes(),
              "64 3000-9000, 67 3360-3840, 60 3600-4800, 65 5000-5100, 66 6000-7680, 62 7200-8160, 69 9600-9700, ");

    const struct {
        const char* step;
        std::function<void()> edit;
        const char* notes;
    } cases[] = {
        {"Delete", [] { SmfEditDelete(0, 3, 4, 1); },
         "64 3000-5160, 67 3360-3840, 60 3600-3839, 62 3840-4320, 69 5760-5860, "},
        {"Clear", [] { SmfEditDelete(0, 3, 4, 3); },
         "64 3000-9000, 67 3360-3840, 60 3600-3839, 62 7680-8160, 69 9600-9700, "},
        {"Cut", [] { SmfEditCopy(0, 3, 4, allChannels, allKinds, 0, 2); },
         "64 3000-9000, 67 3360-3840, 60 3600-3839, 69 9600-9700, "},
        {"Insert", [] { SmfEditDelete(0, 3, 1, 2); },
         "64 3000-9000, 67 3360-3840, 60 3600-4800, 65 6920-7020, 66 7920-9600, 62 9120-10080, 69 11520-11620, "},
        {"Transpose", [] { SmfEditTranspose(0, 3, 4, allChannels, 7, 0); },
         "64 3000-9000, 67 3360-3840, 60 3600-4800, 72 5000-5100, 73 6000-7680, 69 7200-8160, 69 9600-9700, "},
        {"Quantize", [] { SmfEditQuantize(0, 3, 4, allChannels, 0); },
         "64 3000-9000, 67 3360-3840, 60 3600-4800, 65 4800-4900, 66 6240-7920, 62 7200-8160, 69 9600-9700, "},
        {"Slide", [] { SmfEditSlide(0, 3, 4, -1, 0, -480); },
         "64 3000-9000, 65 4520-4620, 66 5520-7200, 62 6720-7680, 69 9600-9700, "},
    };
    for (const auto& [step, edit, notes] : cases) {
        edit();
        EXPECT_EQ(Notes(), notes) << step;
        EXPECT_EQ(Undo(), step);
        SmfUndo(0);
        EXPECT_EQ(Contents(), before) << step;
    }
}

TEST_F(Edits, CopiesArePastedWhereTheyAreWanted) {
    Note(60, 3840, 4320);
    Note(62, 7000, 9000);
    Note(64, 1000, 5000);
    Add(4000, 176, 7, 90);
    Add(4100, 177, 10, 0);
    Add(4200, 5, 0, 0, "la");
    SmfEditCopy(0, 3, 4, "1000000000000000", "1100100000000000", 8, 1);
    EXPECT_EQ(Undo(), "Add Lyrics") << "a copy changes nothing";
    EXPECT_EQ(SmfEditPaste(0, 0, 6, 3, 1), 1);
    EXPECT_EQ(SmfEditPaste(0, 0, 6, 0, 1), 1);
    EXPECT_EQ(Notes(),
              "64 1000-5000, 60 3840-4320, 62 7000-9000, 64 9600-10760, 60 9600-10080, 64 9600-10760, 60 9600-10080, "
              "62 12760-13439, 62 12760-13439, ");
    std::string rest;
    for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;)
        if (SmfGetEventTicks(0, id) > 9600 && SmfGetEventStatus(0, id) != 144 && SmfGetEventStatus(0, id) != 146)
            rest += std::to_string(SmfGetEventStatus(0, id)) + " " + Time(id) + ", ";
    EXPECT_EQ(rest, "178 6:01:0160, 176 6:01:0160, 5 6:01:0360, 5 6:01:0360, ");

    SmfInit(3);
    SmfSetTimesig(3, 4, 4, 960);
    EXPECT_EQ(SmfEditPaste(3, 0, 1, 0, 1), 1);
    EXPECT_EQ(SmfGetLastTick(3), 2 * 3839) << "the same music at another resolution";
    EXPECT_EQ(SmfEditPaste(0, 3, 1, 0, 1), 0) << "nothing was copied there";
    EXPECT_EQ(SmfEditPaste(0, 0, 1, 0, 2), 0) << "nothing was imported";
    SmfEditCopy(0, 1, 9, allChannels, allKinds, 0, 2);
    SmfUndo(0);
    EXPECT_EQ(SmfEditPaste(0, 0, 20, 0, 1), 1) << "undo keeps what was cut";
}

TEST_F(Edits, BarsStayBarsWhenOthersGoOrCome) {
    Add(2 * 1920, 88, 3, 4);  // bar 3, 1440 ticks each
    Add(2 * 1920 + 4 * 1440, 88, 6, 8);
    const int32_t last = Note(60, 11'040, 11'050);
    ASSERT_EQ(Time(last), "8:01:0000");
    SmfEditDelete(0, 2, 4, 1);
    EXPECT_EQ(Time(last), "5:01:0000");
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 3, 1, 0), 1920 + 1440) << "the join has the signature of what follows";
    SmfUndo(0);
    SmfEditDelete(0, 3, 2, 2);
    EXPECT_EQ(Time(last), "10:01:0000");
    EXPECT_EQ(SmfBarBeatTickToTicks(0, 4, 1, 0), 3840 + 1440) << "new bars like the one they push";
    SmfUndo(0);
    SmfEditDelete(0, 1, 7, 3);
    EXPECT_EQ(Time(last), "8:01:0000");
    SmfEditDelete(0, 4, 3, 1);
    EXPECT_EQ(Time(last), "8:01:0000") << "no bars";
}

TEST_F(Edits, ACutOfAnotherMetreMovesNothingAndCanBePastedBack) {
    Add(1920, MetaType::TimeSignature, 3, 4);
    Add(1920 + 1440, MetaType::TimeSignature, 4, 4);
    Note(60, 2000, 2100);
    const int32_t later = Note(62, 3360, 3400);
    SmfEditCopy(0, 2, 2, allChannels, allKinds, 0, CopyMode::Cut);
    EXPECT_EQ(Notes(), "62 3360-3400, ");
    EXPECT_EQ(Time(later), "3:01:0000");
    SmfEditPaste(0, 0, 2, 0, PasteMode::Clipboard);
    EXPECT_EQ(Notes(), "60 2000-2100, 62 3360-3400, ");
    EXPECT_EQ(zephSeq->songs[0]->SignatureAt(1920), (TimeSignature{3, 4}));
}

TEST_F(Edits, AnImportBringsItsFirstSignature) {
    CMidiSequence song, waltz;
    waltz.signature = {3, 4};
    waltz.Add({.ticks = 1440, .value1 = 2, .value2 = 4, .status = MetaType::TimeSignature});
    waltz.Add({.ticks = 1440, .status = MetaType::Lyric});
    ImportBars(song, waltz, 2, -1);
    EXPECT_EQ(song.LastTick(), 1920 + 1440);
    EXPECT_EQ(song.TimeText(song.LastTick()), "3:01:0000");
}

TEST_F(Edits, BarsKeepTheirPlaceBehindADeletedShortOne) {
    CMidiSequence song;
    for (const int32_t tick : {2400, 3000})
        song.Add({.ticks = tick, .value1 = 4, .value2 = 4, .status = MetaType::TimeSignature});
    const int32_t id = song.Add({.ticks = 3000 + 2 * 1920, .status = MetaType::Lyric});
    ASSERT_EQ(song.TimeText(song.At(id).ticks), "6:01:0000");
    DeleteBars(song, {3, 4});
    EXPECT_EQ(song.TimeText(song.At(id).ticks), "4:01:0000");
}

TEST_F(Edits, ValuesAreBroughtIntoARange) {
    const int32_t ids[] = {Add(0, 176, 7, 127), Add(0, 176, 7, 64), Add(0, 176, 7, 1), Add(0, 176, 10, 64)};
    const auto values = [&] {
        std::string text;
        for (const int32_t id : ids) text += Value2(id) + " ";
        return text;
    };
    SmfEditAdjust(0, 0, 0, allChannels, 0, 1, 8, 40, 100);
    EXPECT_EQ(values(), "100 70 40 64 ");
    SmfEditAdjust(0, 0, 0, "0111", 0, 1, 0, 0, 1);
    SmfEditAdjust(0, 0, 0, allChannels, 0, 1, 0, 127, 0);
    EXPECT_EQ(values(), "27 57 87 63 ");
    const int32_t note = Note(60, 0, 10);
    SmfEditAdjust(0, 0, 0, allChannels, 1, 0, 0, -500, 0);
    EXPECT_EQ(Value2(note), "1");
}

TEST_F(Edits, ChordsAndChannelsMoveAsAWhole) {
    int32_t chord = Add(0, -2);
    SmfSetEventValue1(0, chord, "C/E");
    const int32_t none = Add(0, -2, -1);
    const int32_t high = Note(120, 0, 480);
    SmfEditTranspose(0, 0, 0, "0100000000000000", 2, 1);
    EXPECT_EQ(Value1(chord), "D/F#");
    EXPECT_EQ(Value1(none), "none");
    EXPECT_EQ(Value1(high), "C10");
    SmfEditTranspose(0, 0, 0, allChannels, 12, 0);
    EXPECT_EQ(Value1(high), "G10");

    const int32_t second = Add(480, 177, 7, 3);
    uint8_t map[16] = {1, 0, 99};
    SmfEditChannels(0, 0, 0, map);
    EXPECT_EQ(SmfGetEventStatus(0, second), 176);
    EXPECT_EQ(SmfGetEventStatus(0, high), 145);
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, 0, high), "1:0000 ");
}

TEST_F(Edits, SlidesTakeOnlyTheirOwnKindAway) {
    Note(60, 3400, 3500);
    const int32_t old = Add(3500, 5, 0, 0, "old"), moved = Add(3900, 5, 0, 0, "la");
    SmfEditSlide(0, 3, 0, 0, 1, -480);
    EXPECT_EQ(SmfGetEventTicks(0, moved), 3420);
    EXPECT_EQ(Notes(), "60 3400-3500, ");
    EXPECT_EQ(SmfGetNextEventId(0, moved), 0) << "it took the place of " << old;
    SmfEditSlide(0, 0, 0, -1, 0, -3450);
    EXPECT_EQ(Notes(), "60 0-50, ") << "what would stand ahead of the song goes";
}

TEST_F(Edits, HumanizingStaysWithinItsLimits) {
    std::mt19937 random(5);
    CMidiSequence song;
    song.Add({.ticks = 0, .value1 = 33, .status = 193});
    for (int32_t tick = 0; tick < 20 * 1920; tick += 120) {
        song.AddNote({.ticks = tick, .value1 = 40, .value2 = 90, .status = 145}, tick + 100);
        song.AddNote({.ticks = tick, .value1 = 62, .value2 = 15, .status = 144}, tick + 100);
    }
    Humanize(song, {3, 18}, 0b11, {10, 10, 10, 10, 10}, random);
    int32_t program = 33, programs = 0, moved = 0, octaves = 0;
    for (int32_t id = song.First(); id; id = song.Next(id)) {
        const CMidiEvent& event = song.At(id);
        const bool inside = event.ticks >= 3840 && event.ticks < 18 * 1920;
        if (event.status == 193) {
            program = event.value1;
            programs += inside;
            EXPECT_TRUE(inside || event.ticks == 0 || event.ticks == 18 * 1920);
        }
        if (!IsNoteOn(event.status)) continue;
        const int32_t offset = event.ticks % 120;
        moved += offset != 0;
        octaves += event.value1 == 50;
        EXPECT_TRUE(inside || (offset == 0 && (event.value2 == 90 || event.value2 == 15)));
        EXPECT_TRUE(event.status == 145 ? event.value1 == 40 : event.value1 == 62 || event.value1 == 50);
        EXPECT_GE(event.value2, 1);
        EXPECT_LE(event.value2, 127);
        EXPECT_LT(event.ticks, song.At(event.partner).ticks);
    }
    EXPECT_EQ(program, 33) << "the song's own comes back";
    EXPECT_GT(programs, 3);
    EXPECT_GT(moved, 100);
    EXPECT_GT(octaves, 10);
}

TEST_F(Edits, TriggersMakeBars) {
    for (const int32_t tick : {100, 2020, 4420}) Note(36, tick, tick + 50);
    Note(60, 1060, 3220);
    const int32_t end = Note(62, 4900, 5000);
    SmfEditProcessBarTriggers(0, 0, 36, 1, 0, 0, 1);
    std::string tempos;
    for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;)
        if (SmfGetEventStatus(0, id) == 81) tempos += Value1(id) + " " + Time(id) + ", ";
    EXPECT_EQ(tempos, "120 2:01:0000, 96 3:01:0000, 120 4:01:0000, ");
    EXPECT_EQ(SmfGetEventTicks(0, end), 5760 + 480);
    EXPECT_EQ(Notes(), "60 2880-4800, 62 6240-6340, ");
    SmfUndo(0);

    Add(2000, 145, 50, 9);
    Add(2100, 129, 50, 9);
    Add(5000, 145, 50, 9);
    SmfEditProcessBarTriggers(0, 0, 36, 1, 1, 1, 0);
    EXPECT_EQ(Notes().substr(0, 25), "36 100-150, 60 1060-3220,");
    EXPECT_NE(Notes().find("36 2000-2050"), std::string::npos);
    EXPECT_NE(Notes().find("36 4420-4470"), std::string::npos) << "too far";
}

TEST_F(Edits, ABatchIsOneStep) {
    EXPECT_EQ(SmfBatchMut(0, "Karaoke recording"), 1);
    for (int32_t tick = 0; tick < 10; ++tick) Add(tick, 5);
    SmfSetArrangerBar(0, 1, 0, nullptr, "Main A", -2, "C");
    EXPECT_EQ(Undo(), "Karaoke recording");
    EXPECT_EQ(SmfBatchMut(0, "Karaoke recording"), 0);
    Add(0, 5);
    EXPECT_EQ(Undo(), "Add Lyrics");
    SmfUndo(0);
    SmfUndo(0);
    EXPECT_EQ(Contents(), "");
    EXPECT_EQ(SmfBatchMut(0, "One"), 1);
    EXPECT_EQ(SmfBatchMut(0, "Other"), 1) << "one that was forgotten is closed";
    EXPECT_EQ(SmfBatchMut(0, "Other"), 0);
    EXPECT_EQ(SmfBatchMut(7, "Empty"), 0);
}

TEST_F(Edits, ArrangerBarsComeBackAsWritten) {
    const auto read = [](int32_t bar, int32_t size = 512) {
        std::string chords(512, '\0');
        int32_t cursor = 0;
        SmfGetArrangerBar(0, bar, &cursor, nullptr, nullptr, nullptr, chords.data(), size);
        return std::string(chords.c_str());
    };
    const std::pair<const char*, const char*> cases[] = {{"Dm,,G", "Dm,,G"},      {",G", ",G"},  {"Dm,", "Dm"},
                                                         {", ,G7b9", ",,G7(b9)"}, {"?", "none"}, {"", ""}};
    for (const auto& [written, chords] : cases) {
        SmfSetArrangerBar(0, 2, 0, nullptr, "", -2, written);
        EXPECT_EQ(read(2), chords);
    }
    SmfSetArrangerBar(0, 2, 0, nullptr, "", -2, "Dm,,G,Am");
    EXPECT_EQ(read(2, 9), "Dm,,G,Am");
    EXPECT_EQ(read(2, 8), "Dm,,G");
    EXPECT_EQ(read(2, 5), "Dm");
    EXPECT_EQ(read(2, 2), "");

    int32_t style = 0, cursor = 0, variation = 0, voice = 0;
    SmfSetArrangerBar(0, 2, 1, &style, "Main B", 12, nullptr);
    SmfSetEventValue1(0, style, "waltz.sty");
    const int32_t first = style;
    SmfSetArrangerBar(0, 2, 0, &style, "Ending A", -1, nullptr);
    Add(1 * 1920 + 480, -3, 0, 0, "polka.sty");
    const int32_t later = Add(5000, 5);
    EXPECT_EQ(SmfGetArrangerBar(0, 2, &cursor, &style, &variation, &voice, nullptr, 0), 8);
    EXPECT_NE(style, first) << "the last one of the bar";
    EXPECT_EQ(cursor, later);
    EXPECT_EQ(Value1(variation), "Ending A");
    SmfGetEventDB(0, &voice, &cursor, nullptr, nullptr);
    EXPECT_EQ(cursor, -1);
    EXPECT_EQ(SmfGetNextEventId(0, 0), first) << "the style leads its variation";
    SmfSetArrangerBar(0, 2, -1, &style, "", -2, "");
    EXPECT_EQ(SmfGetNextEventId(0, 0), later);
    cursor = first;
    SmfGetArrangerBar(0, 2, &cursor, nullptr, nullptr, nullptr, nullptr, 0);
    EXPECT_EQ(cursor, -1);
}

TEST_F(Edits, NotesThatCameWithoutAnEndGetOne) {
    Add(0, 144, 60, 90);
    Note(60, 100, 200);
    Add(300, 128, 60);
    Add(400, 144, 60, 0);  // an end too
    SmfEditQuantize(0, 0, 0, "", 0);
    EXPECT_EQ(Notes(), "60 0-100, 60 100-200, ");
    ExpectSound(*zephSeq->Edit(0));
}

TEST_F(Edits, AnyRowOfEditsLeavesASoundSongAndIsTakenBack) {
    std::mt19937 random(3);
    const auto below = [&](int32_t limit) { return int32_t(random() % uint32_t(limit)); };
    for (int32_t i = 0; i < 400; ++i) {
        const int32_t from = below(20'000);
        Note(55 + below(12), from, from + below(2000));
        if (i % 20 == 0) Add(from, 88, 1 + below(7), 4);
        if (i % 7 == 0) Add(from, 176 + below(16), below(128), below(128));
    }
    zephSeq->Edit(0)->PairNotes();
    SmfSaveBatchMut(0, "Start");
    const std::string before = Contents();
    for (int32_t i = 0; i < 300; ++i) {
        const int32_t from = 1 + below(15), thru = from + below(4) - 1, what = below(12);
        switch (what) {
            case 0:
                SmfEditDelete(0, from, from, 1);
                break;
            case 1:
                SmfEditDelete(0, from, 1, 2);
                break;
            case 2:
                SmfEditDelete(0, from, from, 3);
                break;
            case 3:
                SmfEditQuantize(0, from, thru, allChannels, below(8));
                break;
            case 4:
                SmfEditTranspose(0, from, thru, allChannels, below(25) - 12, 1);
                break;
            case 5:
                SmfEditSlide(0, from, thru, -1, 0, below(2000) - 1000);
                break;
            case 6:
                SmfEditCopy(0, from, from + 1, allChannels, allKinds, 0, 1 + below(2));
                break;
            case 7:
                SmfEditPaste(0, 0, from, below(17), 1);
                break;
            case 8:
                SmfEditHumanize(0, from, thru, allChannels, 5, 5, 5, 10, 10);
                break;
            case 9:
                SmfEditAdjust(0, from, thru, allChannels, 1, 1, 0, below(200) - 50, below(200));
                break;
            case 10:
                SmfSetTimesig(0, 2 + below(3), 4 << below(2), 480);
                break;
            case 11:
                SmfEditProcessBarTriggers(0, 0, 60, 0, below(3), 1, i % 50 == 0);
                break;
        }
        ExpectSound(*zephSeq->Edit(0));
        ASSERT_FALSE(HasFailure()) << "edit " << what << " of bars " << from << " to " << thru;
        if (i % 30 != 29) continue;
        while (Undo() != "Start") SmfUndo(0);
        ASSERT_EQ(Contents(), before);
    }
}

TEST_F(Edits, EventsOfAStyleStayInTheirVariation) {
    constexpr int32_t style = 110;
    SmfInit(style);
    for (const char* name : {"Main A", "Main B"}) StylePartAdd(10, name, 2, 0, false, false);
    const auto time = [&](int32_t id) { return TextOf(SmfGetEventTimeA, style, id); };
    const int32_t firstBar = SmfTicksToBars(style, SmfGetLastTick(style)) - 2;  // of Main A
    const int32_t start = SmfBarBeatTickToTicks(style, firstBar, 1, 0);

    int32_t note = SmfInsertEvent(style, 0, 1, 1, firstBar - 1);
    EXPECT_EQ(time(note), "1:01:0000");
    SmfSetEventTicks(style, &note, "2:4:470");
    SmfSetEventLength(style, note, "1");
    EXPECT_EQ(time(note), "2:04:0470");
    EXPECT_EQ(TextOf(SmfGetEventNoteLengthA, style, note), "0:0009 ") << "ends with its variation";
    SmfEditQuantize(style, 0, 0, allChannels, 0);
    EXPECT_EQ(time(note), "2:04:0000") << "the next beat belongs to Main B";
    SmfSetEventTicks(style, &note, "9");
    EXPECT_EQ(time(note), "2:04:0479");

    Note(60, 0, 480);
    Note(62, 3800, 4000);
    Note(64, 4000, 4100);
    Add(0, 6, 0, 0, "Main C");
    Add(0, -2);
    SmfEditCopy(0, 0, 0, allChannels, allKinds, 0, 1);
    SmfDeleteEvent(style, &note);
    EXPECT_EQ(SmfEditPaste(style, 0, firstBar, 5, 1), 1);
    std::string pasted;
    for (int32_t id = 0; (id = SmfGetNextEventId(style, id)) >= 100;)
        if (SmfGetEventStatus(style, id) != 6)
            pasted += std::to_string(SmfGetEventStatus(style, id)) + " " + time(id) + " " +
                      TextOf(SmfGetEventNoteLengthA, style, id) + ", ";
    EXPECT_EQ(pasted, "148 1:01:0000 1:0000 , 148 2:04:0440 0:0039 , ");
    EXPECT_EQ(SmfGetEventTicks(style, SmfGetNextEventId(style, 0)), start);
}
