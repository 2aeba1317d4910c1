#include <QFile>
#include <QMenuBar>
#include <QTest>
#include <QTreeWidget>

#include "ProgramTest.h"
#include "sequencer/Sequencer.h"
#include "sequencer/eventlist/SeqEventList.h"
#include "sequencer/roll/SeqRoll.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/files/Unsaved.h"
#include "shared/music/Texts.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "views/ChannelEditors.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t quarter = 480, bar = 4 * quarter;
constexpr int32_t keyD = 2, keyV = 9, keyI = 34;

/// Both editors, the event list in front, on a song with a volume and a half note C5 in bar 2.
struct Editors : ProgramTest {
    Editors() {
        Add(0, MidiStatus::Controller, ControllerNumber::Volume, 90);
        AddNote(bar, 60, 2 * quarter);
        Reload();
        Open<SeqRoll>();
        Open<SeqEventList>();
    }

    static void Add(int32_t ticks, int32_t status, int32_t value1, int32_t value2 = 0) {
        AddEvent(0, ticks, status, value1, value2);
        DisplaySequencerWindow();
    }
    static void AddNote(int32_t ticks, int32_t key, int32_t length) {
        AddEvent(0, ticks, MidiStatus::NoteOn, key, 100);
        AddEvent(0, ticks + length, MidiStatus::NoteOff, key);
    }

    /// As from a file: unchanged, with nothing to undo, and each note joined with its end.
    static void Reload() {
        const QByteArray data = SavedBytes();
        Engine(SmfLoad)(0, BytesOf(data), int32_t(data.size()));
        DisplaySequencerWindow();
    }

    static EventList& List() { return *SeqEventList::Window()->findChild<EventList*>(); }
    static PianoRoll& Roll() { return *SeqRoll::Window()->findChild<PianoRoll*>(); }
    template <class Kind>
    static Kind& InList(const char* name) {
        return Control<Kind>(name, *SeqEventList::Window());
    }
    template <class Kind>
    static Kind& InRoll(const char* name) {
        return Control<Kind>(name, *SeqRoll::Window());
    }

    /// The rows of one type, as the list shows them.
    static QString Rows(const QString& type) {
        QStringList rows;
        for (int row = 1; row <= List().EventCount(); ++row) {
            QString cells;
            for (const int column : {0, 1, 3, 4, 5}) cells += List().CellText(row, column) + ' ';
            if (List().CellText(row, EventList::Type) == type) rows << cells.simplified();
        }
        return rows.join(", ");
    }
    static void EditCell(const QString& type, int column) {
        int row = 1;
        while (row < List().EventCount() && List().CellText(row, EventList::Type) != type) ++row;
        List().SetCursor(0);
        for (int click = 0; click < 2; ++click) Click(List(), List().CellPlace(row, column).center());
    }
    static void TypeIntoCell(const QString& type, int column, const QString& text) {
        EditCell(type, column);
        auto& field = InList<QLineEdit>("txtEdit");
        ASSERT_TRUE(field.hasFocus());
        field.selectAll();
        field.insert(text);
        QTest::keyClick(&field, Qt::Key_Return);
    }
    template <class Key>
    static void ListKey(Key key) {
        QTest::keyClick(SeqEventList::Window()->centralWidget(), key);
    }

    static void Drag(QPoint from, QPoint way) {
        QTest::mousePress(&Roll(), Qt::LeftButton, {}, from);
        MoveMouse(Roll(), from + way, Qt::LeftButton);
        QTest::mouseRelease(&Roll(), Qt::LeftButton, {}, from + way);
    }
    static QRect FirstNote() { return PianoRoll::NoteAt(0).value().place; }

    const QString theNote = "2:01:0000 1 C5 100 2:0000";
};

}  // namespace

// The event list

TEST_F(Editors, TypedValuesChangeTheEventAndOneUndoTakesThemBack) {
    const QByteArray before = SavedBytes();
    const struct {
        int column;
        const char* typed;
        QString shown;
    } cases[] = {
        {EventList::Ticks, "3:2", "3:02:0000 1 C5 100 2:0000"},
        {EventList::Channel, "16", "2:01:0000 16 C5 100 2:0000"},
        {EventList::Value1, "F#4", "2:01:0000 1 F#4 100 2:0000"},
        {EventList::Value2, "0", "2:01:0000 1 C5 1 2:0000"},
        {EventList::Length, "0:120", "2:01:0000 1 C5 100 0:0120"},
        {EventList::Ticks, "0:1:0", theNote},
        {EventList::Ticks, "99999999999", theNote},
        {EventList::Channel, "17", theNote},
        {EventList::Value1, "soon", theNote},
        {EventList::Value2, "200", theNote},
        {EventList::Length, "-1", theNote},
    };
    for (const auto& [column, typed, shown] : cases) {
        SCOPED_TRACE(typed);
        TypeIntoCell("Note", column, typed);
        EXPECT_EQ(Rows("Note"), shown);
        EXPECT_EQ(SavedBytes() == before, shown == theNote);
        if (shown != theNote) RunMenuItem("EditUndo");
        EXPECT_EQ(SavedBytes(), before);
        EXPECT_EQ(Rows("Note"), theNote);
    }
}

TEST_F(Editors, AGeneratorEventIsEditedInItsDialog) {
    const auto edit = [] { EditCell("Generator", EventList::Value1); };
    int32_t id = AddText(0, 2, PseudoEventStatus::NoteGenerator, "0,9,4,60");
    DisplaySequencerWindow();
    InDialog(edit, [] {
        EXPECT_EQ(Shown("popInterval") + Shown("popChance") + Shown("popHighestNote"), "Beat80%C7");
        Choose("popType", "Bass");
        Choose("popHighestNote1", "All variations");
        Type("TextField1", "300");
        Click("btnOK");
    });
    InDialog(edit, [] {
        EXPECT_EQ(Shown("TextField1"), "127");
        Choose("popType", "UpDown");
        Click("btnCancel");
    });
    EXPECT_EQ(GetEventValue1(0, id), "2,1,4,60,84,127,3");
    EXPECT_TRUE(Rows("Generator").contains("2,1,4,60,84,127,3"));
}

TEST_F(Editors, AFieldThatIsOnlyLookedAtChangesNothing) {
    EditCell("Controller", EventList::Value1);
    EXPECT_EQ(InList<QLineEdit>("txtEdit").text(), "7");
    NumberField::EndEdit();
    EXPECT_FALSE(InList<QLineEdit>("txtEdit").isVisible());
    EXPECT_EQ(Engine(SmfIsDirty)(0), 0);
}

TEST_F(Editors, AnEditStaysWithItsEventWhenTheRowsMove) {
    EditCell("Note", EventList::Value2);
    Add(1, MidiStatus::Controller, ControllerNumber::Pan, 64);
    QTest::keyClicks(&InList<QLineEdit>("txtEdit"), "55\r");
    EXPECT_EQ(Rows("Note"), "2:01:0000 1 C5 55 2:0000");
    EXPECT_EQ(Rows("Controller"), "1:01:0000 1 7-volume 90, 1:01:0001 1 10-pan 64");
}

TEST_F(Editors, TheSpinWheelStepsThePartAtTheCaret) {
    EditCell("Note", EventList::Ticks);
    for (const int caret : {0, 3, 8}) {
        InList<QLineEdit>("txtEdit").setCursorPosition(caret);
        Click(InList<SpinWheel>("SpinWheel"), {3, 3});
    }
    EXPECT_EQ(Rows("Note"), theNote);
    NumberField::EndEdit();
    EXPECT_EQ(Rows("Note"), "3:02:0001 1 C5 100 2:0000");
}

TEST_F(Editors, KeysInsertAndDeleteAndTheRollShowsIt) {
    InList<PopUpMenuZeph>("popIncludeTypes").setCurrentIndex(1);
    ListKey('d');  // no cursor yet
    ListKey(Qt::Key_Down);
    ListKey('I');
    ListKey('i');
    EXPECT_EQ(Rows("Note"), theNote + ", " + theNote);
    EXPECT_TRUE(PianoRoll::NoteAt(1));
    for (int time = 0; time < 3; ++time) ListKey(Qt::Key_Delete);
    EXPECT_FALSE(PianoRoll::NoteAt(0));
    InList<PopUpMenuZeph>("popIncludeChannels").setCurrentIndex(5);
    ListKey(Qt::Key_Insert);
    EXPECT_TRUE(Rows("Note").startsWith("1:01:0000 5 C5 100"));
}

TEST_F(Editors, PagesEndThreeRowsBehindTheLastEvent) {
    for (int note = 0; note < 100; ++note) AddNote(note * quarter, 70, 100);
    Reload();
    const int rows = List().height() / EventList::RowHeight - 1;
    ListKey(Qt::Key_PageDown);
    EXPECT_EQ(List().FirstRowEventNr(), 1 + rows);
    for (int time = 0; time < 200; ++time) ListKey(Qt::Key_Down);
    EXPECT_EQ(List().CursorRow(), rows - 3);
    EXPECT_EQ(List().CursorTicks(), 99 * quarter);
    for (int time = 0; time < 10; ++time) ListKey(Qt::Key_PageUp);
    EXPECT_EQ(List().FirstRowEventNr(), 1);
}

TEST_F(Editors, AnEventBecomesAStyleOnlyWithAStyle) {
    const QByteArray before = SavedBytes();
    QFile damaged(File("damaged.sty"));
    ASSERT_TRUE(damaged.open(QFile::WriteOnly));
    const auto choose = [&](const QStringList& files) {
        Boxes.Files = files;
        InDialog([] { EditCell("Note", EventList::Type); }, [] { Click("optStyle"); });
    };
    choose({});
    choose({damaged.fileName()});
    EXPECT_EQ(SavedBytes(), before);

    Engine(StylePartAdd)(0, "Main A", 2, 0, false, false);
    ASSERT_TRUE(SaveStyleFile(File("good.sty"), 0));
    choose({File("good.sty")});
    EXPECT_EQ(Rows("Style"), "2:01:0000 good.sty");
    EXPECT_EQ(Rows("Note"), "");
    RunMenuItem("EditUndo");
    EXPECT_EQ(SavedBytes(), before);
    Boxes.Take();
}

TEST_F(Editors, PickersWriteIntoTheirEvent) {
    const auto clickRow = [](int row) {
        return [row] {
            auto& list = Control<CListBox>();
            Click(*list.viewport(), list.visualItemRect(list.item(row)).center());
        };
    };
    Add(1, PseudoEventStatus::MultiVoice, 3);
    InDialog([] { EditCell("Multi Voice", EventList::Value1); }, clickRow(0));
    EXPECT_EQ(Rows("Multi Voice"), "1:01:0001 none");

    AddText(0, 2, PseudoEventStatus::Variation, "Main A");
    DisplaySequencerWindow();
    EditCell("Style Variation", EventList::Value1);
    InDialog([] { Click("PopupButton"); }, clickRow(2));
    EXPECT_EQ(Rows("Style Variation"), "1:01:0002 Main B");

    Add(3, PseudoEventStatus::Chord, 2);
    EditCell("Chord", EventList::Value1);
    InDialog([] { Click("PopupButton"); },
             [] {
                 Choose("PopType", "m7");
                 Choose("PopBass", "A");
                 Click("btnOK");
             });
    EXPECT_EQ(Rows("Chord"), "1:01:0003 Dm7/A");
}

TEST_F(Editors, APatchIsPickedByItsName) {
    Add(1, MidiStatus::Program, 0);
    Reload();
    const QByteArray before = SavedBytes();
    InDialog([] { EditCell("Patch", EventList::Value1); },
             [] {
                 auto& list = Control<QTreeWidget>("lstPatches");
                 Click(*list.viewport(), list.visualItemRect(list.topLevelItem(3)).center());
             });
    EXPECT_EQ(Rows("Patch"), "1:01:0001 1 003-Honky-tonk Piano");
    RunMenuItem("EditUndo");
    EXPECT_EQ(SavedBytes(), before);
}

// The piano roll

TEST_F(Editors, DragsMoveTransposeAndLengthen) {
    Open<SeqRoll>();
    InRoll<PopUpMenuZeph>("popRollGrid").setCurrentIndex(1);
    const QByteArray before = SavedBytes();
    const QPoint head = FirstNote().topLeft() + QPoint(1, 2);
    const struct {
        QPoint from, way;
        QString shown;
    } cases[] = {
        {head, {43, 0}, "2:03:0000 1 C5 100 2:0000"},
        {head, {-500, 0}, "1:01:0000 1 C5 100 2:0000"},
        {head + QPoint(19, 0), {0, -20}, "2:01:0000 1 E5 100 2:0000"},
        {head + QPoint(39, 0), {20, 0}, "2:01:0000 1 C5 100 3:0000"},
        {head + QPoint(37, 0), {2, 1}, theNote},  // a trembling click
    };
    for (const auto& [from, way, shown] : cases) {
        Drag(from, way);
        EXPECT_EQ(Rows("Note"), shown);
        EXPECT_EQ(SavedBytes() == before, shown == theNote);
        if (shown != theNote) RunMenuItem("EditUndo");
        EXPECT_EQ(SavedBytes(), before);
    }
}

TEST_F(Editors, HeldKeysInsertDeleteAndTurnTheVelocity) {
    Open<SeqRoll>();
    const QPoint note = FirstNote().center(), free = note + QPoint(61, -10);
    const auto insert = [&] {
        KeyDown(keyI);
        Drag(free, {});
        KeyUp(keyI);
    };
    InDialog(insert, [] {});
    EXPECT_EQ(Rows("Note"), theNote);
    Open<SeqRoll>();
    InDialog(insert, [] { Click("btn16Dot"); });
    EXPECT_EQ(Rows("Note"), theNote + ", 3:01:0000 1 D5 100 0:0180");

    Open<SeqRoll>();
    KeyDown(keyI);
    KeyDown(keyD);
    KeyUp(keyI);
    Drag(free + QPoint(2, 0), {});
    Open<SeqEventList>();  // with the key still down
    EXPECT_EQ(InRoll<PopUpMenuZeph>("popRollMode").currentText(), "Modify");
    KeyUp(keyD);

    Open<SeqRoll>();
    KeyDown(keyV);
    QWheelEvent up(note, note, {}, {0, 120}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
    for (int step = 0; step < 40; ++step) QApplication::sendEvent(&Roll(), &up);
    KeyUp(keyV);
    EXPECT_EQ(Rows("Note"), "2:01:0000 1 C5 127 2:0000");
}

TEST_F(Editors, ANoteThatIsListenedToEndsWhateverHappens) {
    InList<PopUpMenuZeph>("popIncludeTypes").setCurrentIndex(1);
    const std::pair<QWidget*, QPoint> places[] = {{&Roll(), FirstNote().center()},
                                                  {&List(), List().CellPlace(1, EventList::Value1).center()}};
    for (const auto& [canvas, point] : places) {
        TypeIntoCell("Note", EventList::Value2, "99");
        SentNotes();
        QTest::mousePress(canvas, Qt::RightButton, {}, point);
        EXPECT_EQ(SentNotes(), "+60 ");
        Engine(SmfUndo)(0);
        DisplaySequencerWindow();
        canvas->hide();
        EXPECT_EQ(SentNotes(), "-60 ");
        QTest::mouseRelease(canvas, Qt::RightButton, {}, point);
    }
}

TEST_F(Editors, TheRollComesBackWhenTheSongGetsShorter) {
    AddNote(100 * bar, 60, quarter);
    Reload();
    OpenChannelEditor(WindowId::PianoRoll, 0, 100);
    EXPECT_EQ(InRoll<CScrollBar>("XScrollBar").value(), 99 * 4 * 12);
    Engine(SmfEditDelete)(0, 3, 200, 1);
    DisplaySequencerWindow();
    EXPECT_LE(SeqRoll::Window()->View().TicksOffset, 3 * bar);
}

// Playing

TEST_F(Editors, BothFollowFromALateBarAndThroughALoop) {
    for (int note = 0; note < 400; ++note) AddNote(note * quarter, 50, 400);
    Reload();
    Engine(SmfPlay)(0, 60, 75, 1, 0, 0, 0);
    SequencerPlay.Enabled = true;
    for (int round = 0; round < 60; ++round) {  // 16 bars take 32 seconds
        Pass(690);
        const auto ticks = int32_t(Engine(GetSeqPlayTime)() / 1000);
        const int x = (ticks / quarter * quarter - SeqRoll::Window()->View().TicksOffset) / 24 + 5;
        const int y = Roll().height() - (50 - 24) * 5 - 3;
        EXPECT_TRUE(x <= 0 || x >= Roll().width() || Roll().Image().pixelColor(x, y) == Qt::red) << ticks;
        EXPECT_TRUE(x > -20 && x < Roll().width() + 5) << ticks;
        EXPECT_EQ(List().CursorTicks() / quarter, ticks / quarter + (List().CursorRow() == 0)) << ticks;
    }

    const int32_t highlighted = List().CursorEventId(), count = List().EventCount();
    ListKey('d');
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_EQ(List().EventCount(), count - 1);
    for (const SongEvent& event : EventsOf(0)) EXPECT_NE(event.id, highlighted);
}

TEST_F(Editors, PlayBeginsAtTheCursorOrTheLeftEdge) {
    AddNote(30 * bar, 60, quarter);
    Reload();
    const auto barPlayedBy = [](PushButton& button) {
        Pass(600);  // a click right after a stop does not count
        button.click();
        Pass(60);
        EXPECT_EQ(InList<PushButton>("btnPlay").Caption(), "Stop");
        const int32_t played = playbar;
        StopPlayingAndWait();
        EXPECT_EQ(button.Caption(), "Play");
        return played;
    };
    List().SetCursor(List().EventCount());
    EXPECT_EQ(barPlayedBy(InList<PushButton>("btnPlay")), 31);
    OpenChannelEditor(WindowId::PianoRoll, 0, 5);
    EXPECT_EQ(barPlayedBy(InRoll<PushButton>("btnPlay")), 5);
}

// A track of a style

TEST_F(Editors, AStyleTrackGoesBackWhicheverWayItsEditorEnds) {
    Open<Sequencer>();
    Engine(StylePartAdd)(0, "Main A", 2, 0, false, false);
    OpenedMidiFile = File("song.mid");
    const QByteArray song = SavedBytes();
    const std::function<void()> ends[] = {
        [] { SeqEventList::Window()->close(); },
        [] { Sequencer::Open(); },
        [] { EXPECT_TRUE(SaveStyleFile(File("style.sty"), 0)); },
        [this] {
            Boxes.Answers = {QMessageBox::Cancel};
            EXPECT_FALSE(MayReplaceStyle());
        },
        [] { Command::Find("FileSaveMidiFile")->Run(); },
    };
    int32_t notes = 0;
    for (const auto& end : ends) {
        OpenTrackEditor(WindowId::EventList, 1, 10);
        EXPECT_FALSE(SeqEventList::Window()->menuBar()->isVisible());
        EXPECT_FALSE(InList<QWidget>("popIncludeChannels").isVisible());
        ListKey('i');
        end();
        EXPECT_FALSE(SeqEventList::IfOpen());
        EXPECT_EQ(CurrentSeqId, SequenceSlot::Song);
        int32_t inStyle = 0;
        for (const SongEvent& event : EventsOf(SequenceSlot::OfStyle(0))) inStyle += event.StartsNote();
        EXPECT_EQ(inStyle, ++notes);
    }
    ASSERT_TRUE(LoadMidiFile(OpenedMidiFile, 0));
    EXPECT_EQ(SavedBytes(), song);
    Boxes.Take();
}

TEST_F(Editors, TheLoopLibraryIsNeverSavedUnderTheSongsName) {
    OpenedMidiFile = File("song.mid");
    OpenedMidiLoops = File("loops.mid");
    CurrentSeqId = SequenceSlot::Loops;
    Engine(SmfInit)(CurrentSeqId);
    RunMenuItem("FileSaveMidiFile");
    Boxes.Files = {File("copy.mid")};
    RunMenuItem("FileSaveMidiFileAs");
    EXPECT_TRUE(QFile::exists(OpenedMidiLoops));
    EXPECT_EQ(OpenedMidiFile, File("song.mid"));
    EXPECT_FALSE(QFile::exists(OpenedMidiFile));
    Boxes.Take();
}

TEST_F(Editors, TheRollEditsAStyleTrackOnItsChannelThroughItsDialog) {
    Engine(StylePartAdd)(0, "Main A", 2, 0, false, false);
    const QByteArray style = SavedBytes(SequenceSlot::OfStyle(0)), song = SavedBytes();
    OpenTrackEditor(WindowId::PianoRoll, 1, 10);
    EXPECT_EQ(SeqRoll::Window()->View().Channel, 10);
    Choose("popRollMode", "Insert");
    InDialog([] { Drag({20, 100}, {}); }, [] { Click("btnQuarter"); });
    ASSERT_TRUE(SeqRoll::IfOpen());
    EXPECT_TRUE(PianoRoll::NoteAt(0));

    Open<SeqEventList>();
    EXPECT_FALSE(SeqRoll::IfOpen());
    EXPECT_EQ(Rows("Note"), theNote);
    EXPECT_EQ(SavedBytes(), song);
    EXPECT_NE(SavedBytes(SequenceSlot::OfStyle(0)), style);
    EXPECT_TRUE(TextOf(Engine(SmfGetUndoDescription), SequenceSlot::OfStyle(0)).contains("Piano Roll Edit"));
}
