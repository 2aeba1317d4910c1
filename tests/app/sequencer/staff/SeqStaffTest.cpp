#include <QFile>
#include <QPrinter>
#include <QTest>

#include "ProgramTest.h"
#include "sequencer/staff/SeqStaff.h"
#include "sequencer/staff/StaffPrinting.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/play/Transport.h"
#include "views/ChannelEditors.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t quarter = 480, bar = 4 * quarter;
constexpr int32_t keyD = 2, keyV = 9, keyI = 34, keyL = 37;

/// The staff of a song with one quarter note, played a little late.
struct StaffWindow : ProgramTest {
    StaffWindow() {
        AddNotes(1);
        Open<SeqStaff>();
    }

    static void AddNotes(int32_t bars) {
        for (int32_t ticks = 7; ticks < bars * bar; ticks += bar) {
            AddEvent(0, ticks, MidiStatus::NoteOn, 72, 100);
            AddEvent(0, ticks + quarter, MidiStatus::NoteOff, 72);
        }
        const QByteArray data = SavedBytes();
        Engine(SmfLoad)(0, BytesOf(data), int32_t(data.size()));
        DisplaySequencerWindow();
    }

    static Staff& Page() { return *SeqStaff::Window()->findChild<Staff*>(); }

    /// The middle of the first filled head.
    static QPoint Head() {
        for (int32_t index = 0, kind, x, y, width, height;; ++index) {
            Engine(StaffGetDrawObject)(&index, &kind, &x, &y, &width, &height, nullptr, nullptr, 0, nullptr, nullptr,
                                       nullptr);
            if (index < 0 || kind == StaffKind::FilledHead) return {x + width / 2, y + height / 2};
        }
    }

    static std::string Notes() {
        std::string notes;
        for (const SongEvent& event : EventsOf(0))
            if (IsNote(event.status))
                notes +=
                    (event.StartsNote() ? std::to_string(event.value1) + '@' : "-") + std::to_string(event.ticks) + ' ';
        return notes;
    }

    static void Drag(QPoint way) {
        const QPoint from = Head();
        QTest::mousePress(&Page(), Qt::LeftButton, {}, from);
        MoveMouse(Page(), from + way, Qt::LeftButton);
        QTest::mouseRelease(&Page(), Qt::LeftButton, {}, from + way);
    }

    static void Turn(int key) {
        QWheelEvent event(Head(), Head(), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
        KeyDown(key);
        QApplication::sendEvent(&Page(), &event);
        KeyUp(key);
    }

    static void ClickWith(int key, QPoint point) {
        KeyDown(key);
        Click(Page(), point);
        KeyUp(key);
    }
};

}  // namespace

TEST_F(StaffWindow, EachEditIsOneStepOfUndo) {
    Choose("popStaffLength", "Half note");
    const QByteArray before = SavedBytes();
    const std::pair<std::function<void()>, std::string> edits[] = {
        {[] {
             Drag({0, -4});
         },
         "74@7 -487 "},
        {[] { Turn(keyL); }, "72@7 -600 "},
        {[] { Turn(keyV); }, "72@7 -487 "},
        {[] { ClickWith(keyD, Head()); }, ""},
        {[] { ClickWith(keyI, Head() + QPoint(0, 8)); }, "69@0 72@7 -487 -960 "},
    };
    for (const auto& [edit, notes] : edits) {
        edit();
        EXPECT_EQ(Notes(), notes);
        ASSERT_NE(SavedBytes(), before) << notes;
        RunMenuItem("EditUndo");
        EXPECT_EQ(SavedBytes(), before) << notes;
    }
    Drag({});
    Drag({-500, 0});
    EXPECT_EQ(SavedBytes(), before) << "a click, and a drag off the page";
    Drag({60, 0});
    EXPECT_NE(SavedBytes(), before);
}

TEST_F(StaffWindow, TheDialogInsertsALyricInTheSongsCodePage) {
    Unicode = false;
    Choose("popStaffMode", "Insert");
    const QByteArray before = SavedBytes();
    InDialog([] { Click(Page(), Head()); }, [] { Click("btnOK"); });
    EXPECT_EQ(SavedBytes(), before);
    InDialog([] { Click(Page(), Head()); },
             [] {
                 Click("optLyric");
                 Control<QLineEdit>("txtLyric").setText("café");
                 Click("btnOK");
             });
    EXPECT_TRUE(SavedBytes().contains("caf\xE9"));
}

TEST_F(StaffWindow, TheDialogInsertsAChordThatIsTypedOrPicked) {
    Choose("popStaffMode", "Insert");
    const QByteArray before = SavedBytes();
    const auto inserted = [&](const std::function<void()>& choose) {
        InDialog([] { Click(Page(), Head()); },
                 [&] {
                     choose();
                     Click("btnOK");
                 });
        QString chord;
        for (SongEvent event : EventsOf(0))
            if (event.status == PseudoEventStatus::Chord) chord += GetEventValue1(0, event.id);
        if (!chord.isEmpty()) RunMenuItem("EditUndo");
        EXPECT_EQ(SavedBytes(), before);
        return chord;
    };
    EXPECT_EQ(inserted([] { Type("txtChord", "am7/g"); }), "Am7/G");
    EXPECT_EQ(inserted([] { Type("txtChord", "what"); }), "");
    const std::pair<const char*, const char*> picks[] = {
        {"", "C"}, {"PopRoot=F#;PopType=m7b5;PopBass=E", "F#m7b5/E"}, {"PopRoot=(none);PopType=dim", ""}};
    for (const auto& pick : picks) {
        const QString steps = QString(pick.first) + ";btnOK";
        EXPECT_EQ(inserted([&] { InDialog([] { Click("btnChordSelect"); }, steps); }), pick.second);
    }
}

TEST_F(StaffWindow, ATrackOfAStyleTakesNotesButNoWords) {
    Engine(StylePartAdd)(CurrentStyleId, "Main A", 2, 0, false, false);
    const QPoint place = Head();
    OpenTrackEditor(WindowId::Staff, 1, MidiChannel::Bass);
    Choose("popStaffMode", "Insert");
    InDialog([&] { Click(Page(), place); },
             [] {
                 for (const char* name : {"optChord", "txtLyric", "optText"})
                     EXPECT_FALSE(Control(name).isEnabled()) << name;
                 Click("btnQuarter");
             });
    Open(WindowId::StyleEditor);
    int32_t notes = 0;
    for (const SongEvent& event : EventsOf(SequenceSlot::OfStyle(CurrentStyleId))) notes += event.StartsNote();
    EXPECT_EQ(notes, 1);
}

TEST_F(StaffWindow, ANoteThatIsListenedToEndsAlsoWhenItHasGone) {
    MoveMouse(Page(), Head());
    EXPECT_EQ(Shown("StaffNotePitch"), "C6");
    SentNotes();
    QTest::mousePress(&Page(), Qt::RightButton, {}, Head());
    Engine(SmfInit)(0);
    QTest::mouseRelease(&Page(), Qt::RightButton);
    EXPECT_EQ(SentNotes(), "+72 -72 ");
}

TEST_F(StaffWindow, FollowsFromALateBarAndThroughALoop) {
    AddNotes(200);
    auto& first = Control<CScrollBar>("StaffXScrollBar");
    Engine(SmfPlay)(0, 60, 120, 1, 0, 0, 0);
    SequencerPlay.Enabled = true;
    Pass(200);
    EXPECT_EQ(Page().Image().pixelColor(Head()), Qt::red);
    for (int round = 0; round < 70; ++round) {
        Pass(2000);
        EXPECT_TRUE(playbar >= first.value() && playbar < first.value() + first.pageStep()) << playbar;
    }
}

TEST_F(StaffWindow, PrintsThePagesThatAreAskedFor) {
    AddNotes(100);
    const auto sheets = [](int from, int to, int copies = 1) {
        QPrinter printer(QPrinter::HighResolution);
        printer.setOutputFileName(File("staff.pdf"));
        printer.setPageSize(QPageSize(QPageSize::Letter));
        printer.setPrintRange(QPrinter::PageRange);
        printer.setFromTo(from, to);
        printer.setCopyCount(copies);
        QFile::remove(File("staff.pdf"));
        PrintStaff(printer, {});
        QFile file(File("staff.pdf"));
        return file.open(QFile::ReadOnly) ? file.readAll().count("/Type /Page\n") : 0;
    };
    const auto all = sheets(1, 99);
    EXPECT_GT(all, 1);
    EXPECT_EQ(sheets(2, 99), all - 1);
    EXPECT_EQ(sheets(1, 1), 1);
    EXPECT_EQ(sheets(2, 2, 3), 3);
    EXPECT_EQ(sheets(98, 99), 0);
    EXPECT_EQ(Boxes.Take(), "The song has none of these pages.");

    for (int32_t channel = 1; channel < 8; ++channel) AddEvent(0, 0, MidiStatus::NoteOn + channel, 60, 100);
    EXPECT_EQ(sheets(2, 2), 2) << "the rows that find no room follow under the same number";
    Engine(SmfInit)(0);
    EXPECT_EQ(sheets(1, 99), 1);
}
