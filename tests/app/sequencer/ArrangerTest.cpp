#include <QFile>
#include <set>

#include "ProgramTest.h"
#include "sequencer/arranger/ArrangerBar.h"
#include "sequencer/arranger/SeqArranger.h"
#include "shared/files/SongsAndStyles.h"

using namespace GlobalStuff;

namespace {

struct Arranger : ProgramTest {
    Arranger() { Open<SeqArranger>().SetFormSize({694, 310}); }

    /// Clicks the first cell after scrolling to the bar.
    static bool EditBar(int bar, const QString& steps) {
        Control<QScrollBar>("YScrollBar").setValue(bar);
        return InDialog([] { Click(Control("Arranger"), {5, 5}); }, steps);
    }

    static ArrangerBar Bar(int32_t bar) {
        int32_t cursor = 0;
        return ArrangerBar::Read(bar, cursor);
    }

    static void Generate() { Click("btnGenerate"); }
};

}  // namespace

TEST_F(Arranger, MakesABandOfChordsAndAStyle) {
    Boxes.Files = {StyleFile("Country.sty")};
    ASSERT_TRUE(EditBar(1, "txtChords=C;btnStyle;Part=Intro A;btnOK"));
    ASSERT_TRUE(EditBar(2, "txtChords=Dm,,G;Part=Main A;btnOK"));
    ASSERT_TRUE(EditBar(3, "txtChords=F;Part=Fill In AA;btnOK"));
    ASSERT_TRUE(EditBar(4, "txtChords=C;Part=Ending A;btnOK"));
    EXPECT_EQ(Bar(2).chords, "Dm,,G");
    Generate();
    std::set<int32_t> channels;
    for (const SongEvent& event : EventsOf(0))
        if (event.StartsNote()) channels.insert(event.Channel());
    EXPECT_GE(channels.size(), 3U);

    const QByteArray once = SavedBytes();
    Generate();
    EXPECT_EQ(SavedBytes(), once);
    ASSERT_TRUE(SaveMidiFile(File("song.mid"), 0) && LoadMidiFile(File("song.mid"), 0));
    LoadSequenceStyles(0);
    EXPECT_EQ(SavedBytes(), once);
    Generate();
    EXPECT_EQ(SavedBytes(), once);
}

TEST_F(Arranger, ANewStyleIsOneStepAndADamagedOneNone) {
    QFile damaged(File("damaged.sty"));
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("nothing") > 0 && damaged.flush());
    const QByteArray before = SavedBytes();
    Boxes.Files = {damaged.fileName()};
    EXPECT_FALSE(EditBar(1, "txtChords=C;btnStyle;btnOK"));
    EXPECT_TRUE(Boxes.Take().contains("damaged or not a style"));
    EXPECT_EQ(SavedBytes(), before);

    Boxes.Files = {StyleFile("Waltz.sty")};
    Boxes.Answers = {QMessageBox::Yes};
    EXPECT_TRUE(EditBar(1, "btnStyle;btnStyle;btnOK")) << "the second choice is cancelled";
    EXPECT_EQ(Bar(1).style, StyleFile("Waltz.sty"));
    Engine(SmfUndo)(0);
    EXPECT_EQ(SavedBytes(), before);
}

TEST_F(Arranger, OKKeepsWhatTheDialogCannotShow) {
    Engine(SmfAddEventNoPointer)(0, 0, PseudoEventStatus::MultiVoice, 499, 0, 0, "");
    Engine(SmfAddEventNoPointer)(0, 0, PseudoEventStatus::Variation, 0, 0, 0, "Intro D");
    for (const int32_t tick : {0, 240, 700})
        Engine(SmfAddEventNoPointer)(0, tick, PseudoEventStatus::Chord, 2, 0, -1, "");
    const QByteArray before = SavedBytes();
    EXPECT_TRUE(EditBar(1, "btnOK"));
    EXPECT_EQ(SavedBytes(), before);
    EXPECT_TRUE(EditBar(1, "Part=Unchanged;MultiVoice=1;btnOK"));
    EXPECT_EQ(Bar(1).part, "");
    EXPECT_EQ(Bar(1).multiVoice, -1);
}

TEST_F(Arranger, FollowsTheSongToAnyPage) {
    const auto& grid = Control<Canvas>("Arranger");
    const auto& scrollBar = Control<QScrollBar>("YScrollBar");
    EXPECT_EQ(grid.size(), QSize(647, 256));
    EXPECT_EQ(scrollBar.pageStep(), 96);
    EXPECT_EQ(scrollBar.maximum(), 193);

    const auto marked = [&](int column) { return grid.Image().pixelColor(column * 107 + 100, 8) != Qt::white; };
    for (const int32_t bar : {700, 701, 3, 4}) {
        SeqArranger::Window()->FollowSong({.bar = bar, .newBar = true});
        const bool turns = bar == 700 || bar == 3;
        EXPECT_EQ(scrollBar.value(), turns ? bar : bar - 1);
        EXPECT_EQ(marked(0), turns);
        EXPECT_EQ(marked(1), !turns);
    }
    SeqArranger::Window()->SongEnded();
    EXPECT_FALSE(marked(1));
}
