#include <QAbstractItemView>
#include <QTabWidget>
#include <QTest>
#include <QWheelEvent>

#include "shared/play/Transport.h"
#include "style/KeyboardStyle.h"

using namespace GlobalStuff;
using enum SeqElementType;

namespace {

struct StyleEditing : KeyboardStyle {
    static void SetSimple(bool simple) {
        if (EditedPart.bSimple != simple) Click("btnAdvanced");
    }
    static void ShowTab(int tab) { Control<QTabWidget>("TabPanel1").setCurrentIndex(tab); }
    static void Turn(int32_t row, SeqElementType knob) {
        const QPoint at = Cell(row, knob);
        QWheelEvent wheel(at, at, {}, {0, 120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&Strips(), &wheel);
    }
    static void TypeInto(int32_t row, SeqElementType cell, const char* text) {
        Click(Strips(), Cell(row, cell));
        QTest::keyClicks(Strips().findChild<NumberField*>(), text);
        QTest::keyClick(Strips().findChild<NumberField*>(), Qt::Key_Return);
        RunEventLoop();
    }
    static void TypeBars(const char* bars) {
        Open<StyleEditor>();  // offscreen, the keyboard stays away after a message box
        Type("txtBars", bars);
        RunEventLoop();
    }
    static void Record(uint8_t key) {
        Pass(600);
        Click("btnPlay");
        Pass(500);
        Receive({0x90, key, 100});
        Pass(200);
        Receive({0x80, key, 0});
        Pass(100);
        Click("btnPlay");
    }
};

}  // namespace

TEST_F(StyleEditing, LookingChangesNothing) {
    EXPECT_EQ(InFront().windowTitle(), "Style Editor - Keyboard.sty");
    EXPECT_EQ(Strips().Strip(guitarChannel).captions[1], "13") << "the guitar stands for its channel, not its noises";
    EXPECT_EQ(Strips().Strip(guitarChannel).captions.back(), "alt");
    EXPECT_EQ(Strips().Strip(12).captions[0], "");
    for (const bool simple : {true, false}) {
        SetSimple(simple);
        EXPECT_EQ(StyleEditor::Window()->FormSize(), simple ? QSize(490, 356) : QSize(877, 460));
        for (int variation = 0; variation < 3; ++variation) {
            Choose("PopPart", variation);
            for (int label = 0; label < 16; ++label) Click("lblTrackNr" + QString::number(label));
            EXPECT_EQ(EditedPart.TrackNr, 15);
        }
    }
    Type("txtTempo", Shown("txtTempo"));
    Type("txtTrackName", Shown("txtTrackName"));
    for (const char* box : {"chkRecord", "chkMetronome", "chkRecord", "chkAllTracks"}) Click(box);
    Click("btnPlay");
    Pass(600);
    EXPECT_EQ(Shown("lblTimeList"), "1:02");
    Click("btnPlay");
    EXPECT_EQ(Shown("btnPlay"), "Play");
    EXPECT_FALSE(Engine(SmfIsDirty)(Slot()));
    EXPECT_TRUE(SavedBytes(Slot()) == Original);
}

TEST_F(StyleEditing, AnEditReachesOnlyItsTrackAndIsOneUndoStep) {
    const struct {
        const char* name;
        void (*edit)(int32_t row);
        const char* changed;
        const char* sent = nullptr;
    } cases[] = {
        {"a knob", [](int32_t row) { Turn(row, Volume); }, "0:2 ", "ba 07 49"},
        {"a new knob", [](int32_t row) { Turn(row, Pan), Turn(row, Pan); }, "0:2 ", "ba 0a 41, ba 0a 42"},
        {"a program", [](int32_t row) { TypeInto(row, Patch, "33"); }, "0:2 ", "ba 00 00, ba 20 00, ca 21"},
        {"a bank", [](int32_t row) { TypeInto(row, Msb, "8"); }, "0:2 ", "ba 00 08, ba 20 00, ca 0c"},
        {"no knob", [](int32_t row) { Click(Strips(), Cell(row, Volume), Qt::RightButton); }, "0:2 "},
        {"no instrument", [](int32_t row) { Click(Strips(), Cell(row, Patch), Qt::RightButton); }, "0:2 "},
        {"initialize", [](int32_t row) { ChooseRow(row), RunMenuItem("TrackInit"); }, "0:2 2:2 "},
    };
    Choose("PopPart", "Main B");
    const Tracks before = AllTracks();
    for (const bool simple : {true, false}) {
        SetSimple(simple);
        for (const auto& [name, edit, changed, sent] : cases) {
            SCOPED_TRACE(std::string(name) + (simple ? ", simple" : ", advanced"));
            Sent();
            edit(simple ? bassChannel : bass);
            EXPECT_EQ(ChangedSince(before), changed);
            if (sent) {
                EXPECT_EQ(Sent(), sent);
            }
            ExpectOneUndoRestores();
        }
    }
}

TEST_F(StyleEditing, AnEditInTheControlAreaIsHeardOnTheTracksChannel) {
    SetSimple(false);
    ShowTab(1);
    auto& list = Control<EventList>();
    const auto edit = [&](const char* type, int column) {
        int row = 1;
        while (row < list.EventCount() && list.CellText(row, EventList::Type) != type) ++row;
        list.SetCursor(row);
        Sent();
        Click(list, list.CellPlace(row, column).center());
    };
    ChooseRow(bass);
    edit("Controller", EventList::Value2);
    Type("txtEdit", "72");
    EXPECT_EQ(Sent(), "ba 07 48");
    EXPECT_FALSE(Engine(SmfIsDirty)(Slot()));

    edit("Controller", EventList::Value2);
    Type("txtEdit", "100");
    EXPECT_EQ(Sent(), "ba 07 64");
    ExpectOneUndoRestores();

    InDialog([&] { edit("Patch", EventList::Value1); },
             [] {
                 auto& patches = Control<QAbstractItemView>("lstPatches");
                 Click(*patches.viewport(), patches.visualRect(patches.model()->index(3, 0)).center());
             });
    EXPECT_EQ(Sent(), "ba 00 00, ba 20 00, ca 03");
    ExpectOneUndoRestores();

    ChooseRow(1);  // not in use
    QTest::keyClick(StyleEditor::Window()->centralWidget(), Qt::Key_Insert);
    edit("Controller", EventList::Value2);
    Type("txtEdit", "16");
    EXPECT_EQ(Sent(), "bf 07 10");
    EXPECT_EQ(Shown("popDestChanControlArea"), "16");
}

TEST_F(StyleEditing, AlternateTracksShareTheirKnobsAndKeepTheirEvents) {
    const Tracks before = AllTracks();
    Turn(guitarChannel, Volume);
    EXPECT_EQ(ChangedSince(before), "0:3 0:4 0:5 ");
    ExpectOneUndoRestores();

    ChooseRow(guitarChannel);
    RunMenuItem("TrackInit");
    EXPECT_TRUE(Boxes.Take().contains("alternate tracks"));
    Turn(12, Volume);  // not in use here
    EXPECT_EQ(ChangedSince(before), "");

    RunMenuItem("EditSimplifyStyle");
    EXPECT_NE(AllTracks().at({mainA, guitarChannel}).find("144 48 80"), std::string::npos) << "the guitar stays";
    ExpectOneUndoRestores();
}

TEST_F(StyleEditing, ThePanelChangesItsScope) {
    const struct {
        void (*edit)();
        int scope;
        const char* changed;
    } cases[] = {
        {[] { Choose("popChordType", "m7"); }, UpdateScope::Part, "1:2 "},
        {[] { Choose("popNoteLow", 30); }, UpdateScope::Letter, "1:2 3:2 "},
        {[] { Type("txtTrackName", "Fretless"); }, UpdateScope::Kind, "1:2 2:2 "},
        {[] { Click("checkDrumTrack"); }, UpdateScope::Variations, "1:2 2:2 3:2 "},
        {[] { Choose("popDestChan", "16"); }, UpdateScope::Part, "1:2 "},
        {[] { ShowTab(2), Click("checkNoteMute7"); }, UpdateScope::Variations, "1:2 "},
        {[] { ShowTab(2), Click("btnChordNone"); }, UpdateScope::Part, "1:2 "},
        {[] { ShowTab(1), QTest::keyClick(StyleEditor::Window()->centralWidget(), 'd'); }, UpdateScope::Part, "0:2 "},
    };
    SetSimple(false);
    Click(Strips(), Cell(bass, Reverb));
    EXPECT_EQ(Shown("popHighKey"), "F");
    const Tracks before = AllTracks();
    for (const auto& [edit, scope, changed] : cases) {
        ShowTab(0);
        QTest::keyClick(StyleEditor::Window()->centralWidget(), 'd');  // the list is hidden
        Choose("PopApplyParts", scope);
        edit();
        EXPECT_EQ(ChangedSince(before), changed);
        ExpectOneUndoRestores();
    }
    ChooseRow(pad);
    ShowTab(2);
    Click("btnNoteAll");
    EXPECT_EQ(ChangedSince(before), "") << "a track that is not in use";
}

TEST_F(StyleEditing, AVariationChangesItsLengthOrGoes) {
    for (const char* refused : {"0", "1000"}) {
        TypeBars(refused);
        EXPECT_TRUE(Boxes.Take().startsWith("The variation "));
        EXPECT_EQ(Shown("txtBars"), "2");
    }
    Boxes.Answers = {QMessageBox::Cancel, QMessageBox::Yes};
    TypeBars("1");
    EXPECT_EQ(Shown("txtBars"), "2");
    TypeBars("999");
    EXPECT_EQ(Strips().Strip(9).captions.back(), "999");
    ASSERT_TRUE(SaveStyleFile(File("Styles/Long.sty"), CurrentStyleId));
    int32_t slot = StyleSlot::Import;
    EXPECT_TRUE(LoadStyle(File("Styles/Long.sty"), slot, -1, -1, {}));
    ExpectOneUndoRestores();

    InDialog([] { Click("btnTimesig"); }, [] { Type("txtNominator", "3"), Click("btnOK"); });
    EXPECT_EQ(Shown("btnTimesig"), "3/4");
    ExpectOneUndoRestores();

    Choose("PopPart", "Main B");
    RunMenuItem("VariationDelete");
    EXPECT_EQ(Shown("PopPart"), "Main A");
    ExpectOneUndoRestores();

    for (int variation = 0; variation < 3; ++variation) RunMenuItem("VariationDelete");
    Boxes.Take();
    for (const char* item : {"VariationDelete", "TrackInit", "TrackQuantize", "TrackCutEvents"}) {
        RunMenuItem(item);
        EXPECT_EQ(Boxes.Take(), "Add a variation first") << item;
    }
}

TEST_F(StyleEditing, ATakeGoesToTheTrackOfTheRow) {
    Engine(MidiPortSetMidiInOpen)(0, 1);
    Choose("PopPart", "Main B");
    Click("lblTrackNr2");
    Sent();
    Receive({0x90, 40, 100});
    Receive({0x90, 40, 0});
    EXPECT_EQ(Sent().substr(0, 8), "9a 28 64");

    const Tracks before = AllTracks();
    Click("chkRecord");
    Record(40);
    EXPECT_EQ(ChangedSince(before), "2:2 ");
    ExpectOneUndoRestores();

    Pass(600);
    Click("btnPlay");
    Pass(300);
    Receive({0x90, 40, 100});
    Open(WindowId::Sequencer);
    EXPECT_EQ(ChangedSince(before), "2:2 ") << "leaving the window keeps the take";
}

TEST_F(StyleEditing, ATrackGoesToAnEditorAndBack) {
    const Tracks before = AllTracks();
    ChooseRow(bassChannel);
    const QPoint at = Cell(bassChannel, Events);
    QContextMenuEvent click(QContextMenuEvent::Mouse, at, Strips().mapToGlobal(at));
    InDialog([&] { QApplication::sendEvent(&Strips(), &click); }, [] { ChooseItem("Piano Roll"); });
    ASSERT_EQ(CurrentWindow, WindowId::PianoRoll);
    Note(CurrentSeqId, 10, bassChannel, 50, 20);
    Open<StyleEditor>();
    EXPECT_EQ(ChangedSince(before), "1:2 ");
    EXPECT_EQ(Strips().Strip(bassChannel).captions.back(), "4");
    ExpectOneUndoRestores();
}

TEST_F(StyleEditing, ANewStyleIsRecordedSavedAndFollowsTheChord) {
    Engine(MidiPortSetMidiInOpen)(0, 1);
    RunMenuItem("FileNewStyleFile");
    EXPECT_EQ(InFront().windowTitle(), "Style Editor - Untitled");
    Click("chkRecord");
    Record(38);
    ChooseRow(bassChannel);
    Record(36);
    Click("chkRecord");
    Boxes.Files = {File("Styles/Mine.sty")};
    RunMenuItem("FileSaveStyleFile");
    const QByteArray saved = SavedBytes(Slot());
    EXPECT_LT(saved.indexOf("SFF1"), saved.indexOf("\xFF\x03")) << "the name stands behind the format's marker";

    Boxes.Files = {File("Styles/Mine.sty")};
    RunMenuItem("FileOpenStyleFile");
    EXPECT_EQ(InFront().windowTitle(), "Style Editor - Mine.sty");
    for (const auto& [root, notes] : {std::pair{"C", "+38 +36 -38 -36 "}, {"E", "+38 +40 -38 -40 "}}) {
        Choose("popPlayChordNote", root);
        Pass(600);
        SentNotes();
        Click("btnPlay");
        Pass(1000);
        EXPECT_EQ(SentNotes(), notes);
        Click("btnPlay");
    }
}

TEST_F(StyleEditing, BehindTheLiveWindowItLetsTheBandPlay) {
    Click("chkAllTracks");
    EXPECT_TRUE(Engine(GetChannelMute)(bassChannel));
    Open(WindowId::Live);
    UseStyle(Path());
    EXPECT_FALSE(Engine(GetChannelMute)(bassChannel));
}

TEST_F(StyleEditing, ANoteHeldInTheLastVariationKeepsItsLength) {
    Engine(StyleSetPartBars)(CurrentStyleId, fill, 3, 0, 0);
    Note(Slot(), 5 * Bar(), bass, 60, Bar() + Bar() / 8);
    const Tracks before = AllTracks();
    ASSERT_TRUE(SaveStyleFile(Path(), CurrentStyleId) && UseStyle(Path(), 0));
    EXPECT_EQ(AllTracks().at({fill, bass}), before.at({fill, bass}));
}
