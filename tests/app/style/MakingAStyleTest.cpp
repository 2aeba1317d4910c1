// The whole way of a style, from nothing or from a song to the live window.

#include <QContextMenuEvent>
#include <QTabWidget>
#include <QTest>

#include "ProgramTest.h"
#include "sequencer/roll/PianoRoll.h"
#include "shared/play/Transport.h"
#include "style/KeyboardStyle.h"
#include "style/editor/StyleNames.h"
#include "style/wizard/RunWizard.h"

using namespace GlobalStuff;

namespace {

constexpr int keyZ = 6, keyX = 7, keyD = 2;
constexpr int32_t bassChannel = KeyboardStyle::bassChannel;

struct MakingAStyle : ProgramTest {
    MakingAStyle() : ProgramTest(EditionCode::Tavrolo, UserFolder::Delivered) { Open<StyleEditor>(); }

    /// Records what is done a little behind the second beat.
    static void Record(const std::function<void()>& press, const std::function<void()>& release) {
        Pass(600);
        Click("btnPlay");
        Pass(525);
        press();
        Pass(450);
        release();
        Pass(100);
        Click("btnPlay");
    }

    /// "480:38 " for each note of a track, counted from the first variation's start.
    static std::string Notes(int32_t track) {
        std::string notes;
        for (const SongEvent& event : EventsOf(KeyboardStyle::Slot()))
            if (event.StartsNote() && event.Channel() == track)
                notes += std::to_string(event.ticks - KeyboardStyle::Bar()) + ':' + std::to_string(event.value1) + ' ';
        return notes;
    }

    void SaveAndOpenInLiveWindow() {
        Boxes.Files = {File("Styles/Mine.sty"), File("Styles/Mine.sty")};
        RunMenuItem("FileSaveStyleFile");
        RunMenuItem("FileNewStyleFile");
        Open(WindowId::Live);
        Boxes.Answers = {QMessageBox::No};
        RunMenuItem("FileOpenStyleFile");
        EXPECT_EQ(OpenedStyleFile, File("Styles/Mine.sty"));
    }

    /// The keys that the band begins on a channel, over a chord and a time.
    static std::vector<int> Played(int32_t channel, int32_t root, int32_t type, int32_t milliseconds) {
        Sent();
        Engine(LiveSetChord)(root, type, -1);
        Pass(milliseconds);
        std::vector<int> keys;
        for (const QString& message : QString::fromStdString(Sent()).split(", ")) {
            const QByteArray bytes = QByteArray::fromHex(message.toLatin1());
            if (bytes.size() == 3 && uint8_t(bytes[0]) == MidiStatus::NoteOn + channel && bytes[2])
                keys.push_back(bytes[1]);
        }
        StopPlayingAndWait();
        return keys;
    }
};

}  // namespace

TEST_F(MakingAStyle, ByRecording) {
    constexpr int32_t major = 0, minor = 8;
    Engine(MidiPortSetMidiInOpen)(0, 1);
    RunMenuItem("FileNewStyleFile");
    Click("chkRecord");
    Record([] { KeyDown(keyX); }, [] { KeyUp(keyX); });
    KeyboardStyle::ChooseRow(bassChannel);
    Record([] { KeyDown(keyZ), Receive({0x90, 52, 100}); }, [] { KeyUp(keyZ), Receive({0x80, 52, 0}); });
    EXPECT_NE(Notes(bassChannel), "480:36 480:52 ");
    EXPECT_TRUE(InDialogOf("TrackQuantize", "btnOK"));
    EXPECT_EQ(Notes(bassChannel), "480:36 480:52 ");

    SeqView& strips = KeyboardStyle::Strips();
    const QPoint events = KeyboardStyle::Cell(bassChannel, SeqElementType::Events);
    QContextMenuEvent click(QContextMenuEvent::Mouse, events, strips.mapToGlobal(events));
    InDialog([&] { QApplication::sendEvent(&strips, &click); }, [] { ChooseItem("Piano Roll"); });
    auto& roll = Control<PianoRoll>("Roll");
    const QRect first = PianoRoll::NoteAt(0).value().place;
    const QPoint from = first.center(), to = from - QPoint(0, 4 * RollView().NoteHeight);
    QTest::mousePress(&roll, Qt::LeftButton, {}, from);
    MoveMouse(roll, to, Qt::LeftButton);
    QTest::mouseRelease(&roll, Qt::LeftButton, {}, to);
    Open<StyleEditor>();
    EXPECT_EQ(Notes(bassChannel), "480:40 480:52 ");
    EXPECT_TRUE(InDialogOf("VariationAdd", "popCopyFrom=Main A;btnOK"));

    SaveAndOpenInLiveWindow();
    EXPECT_EQ(Played(MidiChannel::Drums, 2, minor, 1500), std::vector{38});
    EXPECT_EQ(Played(bassChannel, 0, major, 1500), (std::vector{40, 52}));
    EXPECT_EQ(Played(bassChannel, 2, minor, 1500), (std::vector{41, 53}));
}

TEST_F(MakingAStyle, OfADeliveredSong) {
    const QString before = OpenedStyleFile;
    Boxes.Files = {File("MIDI files/Jingle Bells.mid")};
    EXPECT_TRUE(RunWizard("optMidiFile", [] { Click("btnOK"); }));
    EXPECT_EQ(InFront().windowTitle(), "Style Editor - Untitled");
    EXPECT_EQ(PrevStyleFile, before);
    EXPECT_EQ(PartNames(CurrentStyleId).size(), 14);

    SaveAndOpenInLiveWindow();
    EXPECT_FALSE(Played(MidiChannel::Drums, 0, 0, 2000).empty());
    const int overC = Played(bassChannel, 0, 0, 2000).at(0);
    for (const int32_t root : {4, 10}) EXPECT_EQ(Played(bassChannel, root, 0, 2000).at(0) % 12, (overC + root) % 12);
}

TEST_F(MakingAStyle, TheKeysOfTheEventListPlayNoNotes) {
    Click("btnAdvanced");
    SentNotes();
    KeyDown(keyD);
    Control<QTabWidget>("TabPanel1").setCurrentIndex(1);
    KeyUp(keyD);
    PressKey(keyD);
    EXPECT_EQ(SentNotes(), "+39 -39 ");
}
