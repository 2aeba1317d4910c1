#include <functional>

#include "Band.h"
#include "ExpectSound.h"
#include "Song.h"

namespace {

/// A style of one bar with a drum on the first beat.
std::shared_ptr<CStyle> OneBar(TimeSignature signature, int32_t tempo) {
    auto style = std::make_shared<CStyle>();
    style->SetSignature(signature, 1920);
    style->SetTempo(tempo);
    const int32_t start = style->BarStart(2);
    style->Add({.ticks = start, .status = MetaType::Marker}, "Main A");
    style->AddNote({.ticks = start, .value1 = 36, .value2 = 100, .status = 153}, start + 100);
    style->Finish();
    style->SetTrack(1, 9, CStyleTrack::Default(9));
    return style;
}

/// A song with styles, parts and chords of its own.
class Accompaniment : public Song {
protected:
    void Style(int32_t tick, std::shared_ptr<CStyle> style) {
        zephSeq->styles[size_t(slot_)] = std::move(style);
        StyleAttach(slot_++, 0, Add(tick, PseudoEventStatus::Style, 0, 0, "test.sty"));
    }
    static void Chord(int32_t tick, const CChord& chord) {
        SmfAddEventNoPointer(0, tick, PseudoEventStatus::Chord, chord.root, chord.type, chord.bass, "");
    }
    static void Part(int32_t tick, const char* name) { Add(tick, PseudoEventStatus::Variation, 0, 0, name); }

    /// Events of a kind: "bar:beat:tick value", the values of channel messages as they are.
    static std::string Events(int32_t status) {
        std::string events;
        for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;)
            if (SmfGetEventStatus(0, id) == status) events += Time(id) + " " + Value1(id) + ", ";
        return events;
    }

    static void Generate() {
        SmfSaveBatchMut(0, "Generate");
        AccompDeleteSequence(0);
        AccompCreateSequence(0);
        ExpectSound(*zephSeq->songs[0]);
    }

private:
    int32_t slot_ = 10;
};

}  // namespace

TEST_F(Accompaniment, GivesTheSongTheBarsOfItsStyles) {
    for (int32_t bar = 0; bar < 6; ++bar) Chord(bar * 1920, cMajor), Chord(bar * 1920 + 1440, gSeven);
    AddNote("2:3:0000", 60);
    AddNote("6:1:0000", 62);
    Style(0, OneBar({4, 4}, 100));
    Style(1920, OneBar({3, 4}, 110));
    Style(3 * 1920, OneBar({6, 8}, 120));
    Style(4 * 1920 + 480, OneBar({4, 4}, 130));
    Generate();
    EXPECT_EQ(Events(PseudoEventStatus::Chord),
              "1:01:0000 C, 1:04:0000 G7, 2:01:0000 C, 3:01:0000 G7, 3:01:0000 C, 4:01:0000 G7, 4:01:0000 C, "
              "5:01:0000 G7, 5:01:0000 C, 5:04:0000 G7, 6:01:0000 C, 6:04:0000 G7, ");
    EXPECT_EQ(Events(144), "2:03:0000 C5, 6:01:0000 D5, ");
    EXPECT_EQ(Events(153), "1:01:0000 C3, 2:01:0000 C3, 3:01:0000 C3, 4:01:0000 C3, 5:01:0000 C3, 6:01:0000 C3, ");
    EXPECT_EQ(Events(MetaType::TimeSignature), "2:01:0000 3, 4:01:0000 6, 5:01:0000 4, ");
    EXPECT_EQ(Events(MetaType::Tempo), "2:01:0000 110, 4:01:0000 120, 5:02:0000 130, ");
    EXPECT_EQ(SmfGetTempo(0), 100);
}

TEST_F(Accompaniment, AnIntroKeepsItsMetreAheadOfAnotherStyle) {
    Style(0, TestStyle());
    Part(0, "Intro A");  // of two bars
    Style(1920, OneBar({3, 4}, 110));
    Part(1920, "Main A");
    for (int32_t run = 0; run < 3; ++run) {
        Generate();
        EXPECT_EQ(Events(MetaType::TimeSignature), "3:01:0000 3, ") << run;
        EXPECT_EQ(Events(PseudoEventStatus::Variation), "1:01:0000 Intro A, 3:01:0000 Main A, ") << run;
    }
}

TEST_F(Accompaniment, FitsIntrosAndEndingsWithoutHarm) {
    Style(0, TestStyle());
    Part(0, "Intro A");
    Chord(0, cMajor);
    Part(1920, "Main A");  // the style's intro has two bars
    Chord(1920, aMinor);
    Part(4 * 1920, "Ending A");  // and its ending one
    Chord(5 * 1920, gSeven);
    Part(8 * 1920, "Main A");
    AddNote("10:1:0000", 60);
    const std::string before = Contents();
    Generate();
    EXPECT_EQ(Events(PseudoEventStatus::Variation),
              "1:01:0000 Intro A, 3:01:0000 Main A, 6:01:0000 Ending A, 8:01:0000 Main A, ");
    EXPECT_EQ(Events(PseudoEventStatus::Chord), "1:01:0000 C, 3:01:0000 Am, 7:01:0000 G7, ")
        << "a bar with a chord stays";
    EXPECT_EQ(SmfGetLastBar(0), 9);
    const auto drums = [] {
        std::string beats(36, '.');
        for (int32_t id = 0; (id = SmfGetNextEventId(0, id)) >= 100;)
            if (SmfGetEventStatus(0, id) == 153) {
                int32_t drum = 0;
                SmfGetEventDB(0, &id, &drum, nullptr, nullptr);
                beats[size_t(SmfGetEventTicks(0, id)) / 480] = "ABCabcIE"[drum - 36];
            }
        return beats;
    };
    EXPECT_EQ(drums(), "IIIIIIIIAAAAAAAAAAAAEEEE....AAAAAAAA");

    const std::string once = Events(144 + 12) + Events(PseudoEventStatus::Variation);
    const int32_t lastTick = SmfGetLastTick(0);
    Generate();
    EXPECT_EQ(Events(144 + 12) + Events(PseudoEventStatus::Variation), once);
    EXPECT_EQ(SmfGetLastTick(0), lastTick);
    Chord(1920, gSeven);  // in the intro's second bar
    Generate();
    EXPECT_EQ(Events(PseudoEventStatus::Chord), "1:01:0000 C, 2:01:0000 G7, 3:01:0000 Am, 7:01:0000 G7, ");

    for (const char* step : {"Generate", "Add Chord", "Generate", "Generate"}) {
        EXPECT_EQ(Undo(), step);
        SmfUndo(0);
    }
    EXPECT_EQ(Contents(), before);
}

TEST_F(Accompaniment, FitsAtOnceWhatANoteIsHeldInto) {
    Style(0, TestStyle());
    Part(0, "Intro A");  // a bar short
    Part(1920, "Ending A");
    Part(3 * 1920, "Main A");
    const int32_t held = AddNote("1:2:0", 60);
    SmfSetEventLength(0, held, "8");  // into the ending's second bar, and with the new bar only into its first
    Generate();
    const std::string once = Events(PseudoEventStatus::Variation);
    EXPECT_EQ(once, "1:01:0000 Intro A, 3:01:0000 Ending A, 4:01:0000 Main A, ");
    Generate();
    EXPECT_EQ(Events(PseudoEventStatus::Variation), once);
}

TEST_F(Accompaniment, LeavesSongsWithoutStylesAlone) {
    Add(0, PseudoEventStatus::Style, 0, 0, "missing.sty");
    Chord(0, cMajor);
    Part(0, "Intro A");
    Part(3840, "Main A");
    Add(0, 192 + 12, 5);
    Add(3840, MetaType::Tempo, 90);
    const std::string before = Contents();
    Generate();
    EXPECT_EQ(Contents(), before);
}

/// What the song player makes of a sheet.
TEST_F(Accompaniment, FollowsTheDirectivesOfTheSongPlayer) {
    SmfSetTempo(0, 100);
    Add(0, PseudoEventStatus::Directive, 0, 0, "crv");
    Style(0, TestStyle(140));
    Part(0, "Main A");
    Chord(0, cMajor);
    Add(0, PseudoEventStatus::Directive, 0, 0, "s5");
    Add(1920, PseudoEventStatus::Directive, 0, 0, "T2");
    Add(1920, PseudoEventStatus::Directive, 0, 0, "d");
    Add(1920, PseudoEventStatus::TextPosition);
    Add(3840, PseudoEventStatus::Directive, 0, 0, "t");
    Add(3840, PseudoEventStatus::Directive, 0, 0, "D");
    Add(3840, PseudoEventStatus::Directive, 0, 0, "b");
    Add(3840, PseudoEventStatus::Directive, 0, 0, "s");
    Chord(3840, aMinor);
    Add(5760, PseudoEventStatus::TextPosition);
    AccompCreateSequence(0);
    ExpectSound(*zephSeq->songs[0]);
    EXPECT_EQ(SmfGetTempo(0), 100);
    EXPECT_EQ(Events(MetaType::Tempo), "2:01:0000 120, 3:01:0000 110, ");
    EXPECT_EQ(Events(144 + 4), "1:01:0000 C5, 1:01:0000 E5, 1:01:0000 G5, 2:01:0000 C5, 2:01:0000 E5, 2:01:0000 G5, ");
    EXPECT_EQ(Events(192 + 4), "1:01:0000 048-String Ensemble 1, ");
    EXPECT_EQ(Events(144 + 10), "1:01:0000 C3, 2:01:0000 C3, ");
    EXPECT_EQ(Events(144 + 9).find(" 2:"), std::string::npos);
    EXPECT_EQ(Events(144 + 9).find(" 4:"), std::string::npos) << "the sheet ends with a bar line";
}
