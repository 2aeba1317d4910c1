#include <QTest>

#include "ProgramTest.h"
#include "platform/Messages.h"
#include "sequencer/Sequencer.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Keyboard.h"
#include "shared/play/Transport.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

/// The open window with an empty song.
struct SequencerWindow : ProgramTest {
    SequencerWindow() { Open<Sequencer>().SetFormSize({830, 490}); }  // also on a smaller screen

    static Sequencer* Window() { return Sequencer::Window(); }
    static QWidget& Piano() { return Control("Piano"); }
};

constexpr QPoint A0(12, 70);  // on the piano

/// Keys of the computer keyboard as the system numbers them.
constexpr int32_t whiteKeys[] = {6, 7, 8, 9, 11, 45, 46, 43, 47, 44, 12, 13, 14, 15, 17, 16, 32, 34, 31, 35, 33, 30};
constexpr int32_t blackKeys[] = {1, 2, 3, 5, 4, 38, 40, 37, 41, 18, 19, 20, 21, 23, 22, 26, 28, 25, 29, 27, 24};
constexpr int32_t Z = 6, F1 = 122, F2 = 120;

}  // namespace

TEST_F(SequencerWindow, FillsItsWidthWithWholeBars) {
    const auto* overview = Window()->findChild<BarOverview*>();
    const struct {
        int width;
        QRect overview;
    } cases[] = {
        {848, {439, 48, 395, 328}},
        {833, {439, 48, 377, 328}},
        {99, {439, 48, 377, 328}},  // the window keeps room for its tools
    };
    for (const auto& [width, place] : cases) {
        Window()->SetFormSize({width, 490});
        QCoreApplication::processEvents();
        EXPECT_EQ(overview->geometry(), place) << width;
    }
    EXPECT_EQ(SequencerWidth, 830);
}

TEST_F(SequencerWindow, CorrectsWhatIsTypedAndUsesIt) {
    const struct {
        const char* field;
        const char* typed;
        const char* shown;
        int32_t value;
    } cases[] = {
        {"txtFrom", "0", "", 0},
        {"txtFrom", "-3", "", 0},
        {"txtFrom", "x", "", 0},
        {"txtFrom", "2.7", "2.7", 0},
        {"txtThru", "0", "", 0},
        {"txtThru", "12", "12", 0},
        {"txtTempo", "5", "10", 10},
        {"txtTempo", "800", "500", 500},
        {"txtTempo", "", "10", 10},
        {"txtTempo", "90.5", "90", 90},
        {"txtMChannel", "0", "1", 0},
        {"txtMChannel", "17", "16", 15},
        {"txtMChannel", "2.9", "2", 1},
        {"txtCChannel", "", "1", 0},
        {"txtCChannel", "7", "7", 6},
        {"txtMVelocity", "0", "1", 1},
        {"txtMVelocity", "200", "127", 127},
        {"txtCVelocity", "64.9", "64", 64},
    };
    const auto value = [](const QString& field) {
        if (field == "txtTempo") return Engine(SmfGetTempo)(0);
        if (field == "txtMChannel") return PianoChannel;
        if (field == "txtCChannel") return ChordChannel;
        if (field == "txtMVelocity") return PianoVelocity;
        return field == "txtCVelocity" ? ChordVelocity : 0;
    };
    for (const auto& [field, typed, shown, expected] : cases) {
        EXPECT_EQ(Type(field, typed).toStdString(), shown) << typed;
        EXPECT_EQ(value(field), expected) << typed;
    }
}

TEST_F(SequencerWindow, LeavesTheTempoAloneUntilAnotherIsTyped) {
    Engine(SmfSetTempo)(0, 700);
    DisplaySequencerWindow();
    Click("txtTempo");
    QTest::keyClick(&Control("txtTempo"), Qt::Key_Return);
    EXPECT_EQ(Engine(SmfGetTempo)(0), 700);

    Click("txtTempo");
    QTest::keyClicks(&Control("txtTempo"), "9");
    Window()->SongEnded();  // does not take away what is being typed
    QTest::keyClicks(&Control("txtTempo"), "0");
    Click("chkLoop");
    EXPECT_EQ(Engine(SmfGetTempo)(0), 90);
}

TEST_F(SequencerWindow, LaysThreeOctavesOnTheComputerKeyboard) {
    const auto play = [](int32_t key) {
        KeyDown(key);
        const QByteArray sent = Sent().c_str();
        KeyUp(key);
        Sent();
        return sent.startsWith("90") ? sent.mid(3, 2).toInt(nullptr, 16) : 0;
    };
    const struct {
        int clicks;  // on ">" or "<"; there are more of them than the piano has room for
        int32_t lowest, highest;
    } cases[] = {{0, 43, 79}, {3, 48, 84}, {-30, 21, 57}, {50, 72, 108}};
    Sent();
    for (const auto& [clicks, lowest, highest] : cases) {
        for (int i = 0; i < std::abs(clicks); ++i) Click(clicks > 0 ? "btnRight" : "btnLeft");
        int32_t note = lowest;
        for (size_t key = 0; key < std::size(whiteKeys); ++key) {
            EXPECT_EQ(play(whiteKeys[key]), note) << clicks;
            if (key == std::size(blackKeys)) break;
            const bool blackFollows = note % 12 != 4 && note % 12 != 11;
            EXPECT_EQ(play(blackKeys[key]), blackFollows ? note + 1 : 0) << clicks;
            note += blackFollows ? 2 : 1;
        }
        EXPECT_EQ(note, highest);
    }
}

TEST_F(SequencerWindow, EndsTheNotesThatAKeyHasBegun) {
    Sent();
    KeyDown(Z);
    Click("btnRight");
    PianoChannel = 2;
    KeyUp(Z);
    Type("txtMChannel", "3");
    EXPECT_EQ(Sent(), "90 2b 64, 80 2b 64");

    QTest::mousePress(&Piano(), Qt::LeftButton, {}, A0);
    KeyDown(F1);
    QTest::mouseRelease(&Piano(), Qt::LeftButton, {}, A0);
    Click(Piano(), {22, 30});  // A#0, above the border of two white keys
    KeyUp(F1);
    EXPECT_EQ(Sent(), "92 15 64, 82 15 64, 94 16 64, 84 16 32");

    QTest::mousePress(&Piano(), Qt::LeftButton, {}, A0);
    Tell("It gets the release");
    EXPECT_EQ(Sent(), "92 15 64, 82 15 64");
}

TEST_F(SequencerWindow, PlaysAndTeachesChords) {
    KeyChord[0].Key = {39, 43, -1, 46, -1, -1, -1, -1, -1, -1};  // C5 E5 G5
    KeyChord[1].Key = {-1, 43, 47, -1, -1, -1, -1, -1, -1, -1};  // E5 G#5
    Sent();
    KeyDown(F1);
    EXPECT_EQ(Sent(), "94 3c 32, 94 40 32, 94 43 32");
    KeyDown(F2);
    EXPECT_EQ(Sent(), "84 40 32, 94 40 32, 94 44 32") << "a shared note is struck again";
    KeyUp(F1);
    EXPECT_EQ(Sent(), "84 3c 32, 84 43 32") << "and goes on";
    KeyUp(F2);
    EXPECT_EQ(Sent(), "84 40 32, 84 44 32");

    KeyDown(F2);
    Sent();
    Click(Piano(), A0);
    EXPECT_EQ(KeyChord[1].Key[0], 0);
    Click(Piano(), A0);
    EXPECT_EQ(KeyChord[1].Key[0], -1);
    EXPECT_EQ(Sent(), "94 15 64, 84 15 64");
    Click(Piano(), A0);
    KeyUp(F2);
    EXPECT_EQ(Sent(), "94 15 64, 84 40 32, 84 44 32, 84 15 32");
}

TEST_F(SequencerWindow, RecordsWhatIsPlayed) {
    Engine(MidiPortSetMidiInOpen)(0, 1);
    Choose("popChannelDirection", "Channel 3");
    Click("chkRecord");
    Click("btnPlay");
    EXPECT_EQ(Shown("btnPlay"), "Stop");
    Pass(600);
    KeyDown(Z);
    Receive({0x90, 64, 100});
    Pass(300);
    EXPECT_EQ(Shown("lblTimeList"), "1:02");
    KeyUp(Z);
    Receive({0x80, 64, 0});
    Pass(300);
    Click("btnPlay");
    EXPECT_EQ(Shown("btnPlay"), "Play");
    EXPECT_EQ(Shown("lblTimeList"), "");

    std::string notes;
    for (const SongEvent& event : EventsOf(SequenceSlot::Song))
        if (event.StartsNote()) notes += std::to_string(event.Channel() + 1) + ':' + std::to_string(event.value1) + ' ';
    EXPECT_EQ(notes, "1:43 3:64 ");

    Click("btnPlay");
    EXPECT_EQ(Engine(IsPlaying)(), 0) << "a click right behind a stop counts for it";
}

TEST_F(SequencerWindow, FollowsTheSongInItsOverview) {
    constexpr int32_t bar = 4 * 480;
    Engine(SmfAddEventNoPointer)(0, 60 * bar, 1, 0, 0, 0, "end");
    DisplaySequencerWindow();
    const auto* overview = Window()->findChild<BarOverview*>();
    const auto markedColumn = [=] {
        for (int column = 0; column < 20; ++column)
            if (overview->Image().pixelColor(17 + 18 * column + 1, 1) == QColor(Qt::blue)) return column;
        return -1;
    };
    const auto scrollBar = overview->findChild<CScrollBar*>();
    EXPECT_EQ(scrollBar->maximum(), 61 - 20 + 5);
    const struct {
        int32_t bar, firstBar, column;
    } cases[] = {{1, 1, 0}, {20, 1, 19}, {21, 21, 0}, {55, 41, 14}, {3, 3, 0}, {0, 3, -1}};
    for (const auto& [playing, firstBar, column] : cases) {
        Window()->FollowSong({.bar = playing, .newBar = true});
        EXPECT_EQ(scrollBar->value(), firstBar) << playing;
        EXPECT_EQ(markedColumn(), column) << playing;
    }

    const QPoint thirdBar(439 + 17 + 2 * 18, 100);
    QContextMenuEvent click(QContextMenuEvent::Mouse, thirdBar - overview->pos(), {});
    InDialog([&] { QCoreApplication::sendEvent(&Control("BarView"), &click); }, [] { ChooseItem("Play from here"); });
    Pass(30);
    EXPECT_EQ(playbar, 5);
}

TEST_F(SequencerWindow, ChangesTheBarThatItShowsAlsoInAnotherSong) {
    constexpr int32_t bar = 4 * 480;
    for (const int32_t at : {0, 2 * bar}) Engine(SmfAddEventNoPointer)(0, at, 176, 7, 30 + at / bar, 0, "");
    Engine(SmfAddEventNoPointer)(0, 9 * bar, 1, 0, 0, 0, "end");
    ASSERT_TRUE(SaveMidiFile(File("a.mid"), 0));
    Type("txtFrom", "3");
    Boxes.Files = {File("a.mid")};
    ASSERT_TRUE(OpenMidiFile());
    int32_t volume = 0;
    Engine(SmfGetEventDB)(0, &SeqChannel[0].VolEventId, nullptr, &volume, nullptr);
    EXPECT_EQ(volume, 32);
}

TEST_F(SequencerWindow, ChangesTheTimeSignature) {
    const struct {
        std::array<const char*, 3> typed;
        const char* button;
        const char* shown;  // when it is asked for again
    } cases[] = {
        {{"7", "8", "960"}, "btnOK", "7 8 960"},
        {{"3", "4", "480"}, "btnCancel", "7 8 960"},
        {{"6.9", "3", "10"}, "btnOK", "6 4 24"},
        {{"", "64", "99999"}, "btnOK", "1 4 7680"},
    };
    const auto open = [] { Click("btnTimesig"); };
    const std::array fields{"txtNominator", "txtDenominator", "txtDivision"};
    for (const auto& test : cases) {
        InDialog(open, [&] {
            for (size_t i = 0; i < fields.size(); ++i) Type(fields.at(i), test.typed.at(i));
            Click(test.button);
        });
        InDialog(open,
                 [&] { EXPECT_EQ(Shown(fields[0]) + ' ' + Shown(fields[1]) + ' ' + Shown(fields[2]), test.shown); });
    }
    EXPECT_EQ(Shown("btnTimesig"), "1/4");
}

TEST_F(SequencerWindow, SendsItsChannelsAtPlayAndAfterUndoAndNew) {
    constexpr int32_t bar = 4 * 480;
    const auto volume = [] { return Engine(MidiPortGetController)(0, ControllerNumber::Volume); };
    const auto silence = [] { Engine(MidiPortSendShort)(MidiStatus::Controller, ControllerNumber::Volume, 0); };
    AddEvent(0, 2 * bar, MidiStatus::Controller, ControllerNumber::Volume, 30);
    AddEvent(0, 4 * bar, MidiStatus::Controller, ControllerNumber::Volume, 0);
    silence();
    Click("btnPlay");
    EXPECT_EQ(volume(), 100);
    StopPlayingAndWait();

    Type("txtFrom", "5");
    ASSERT_EQ(volume(), 0);
    RunMenuItem("EditUndo");
    EXPECT_EQ(volume(), 30);

    Boxes.Answers = {QMessageBox::No};
    RunMenuItem("FileNewMidiFile");
    EXPECT_EQ(volume(), 100);
}

TEST_F(SequencerWindow, PlaysTheTempoThatIsTypedAfterSteps) {
    Click("txtTempo");
    Control<NumberField>("txtTempo").Step(5);
    EXPECT_EQ(Engine(SmfGetTempo)(0), 125);
    Type("txtTempo", "120");
    EXPECT_EQ(Engine(SmfGetTempo)(0), 120);
}

TEST_F(SequencerWindow, SavesWhatIsLeftOfADamagedSongUnderANameThatItAsksFor) {
    for (int32_t ticks = 0; ticks < 20; ++ticks) AddText(0, ticks, MetaType::Lyric, "la");
    const QByteArray damaged = SavedBytes().chopped(30);
    ASSERT_TRUE(WriteFile("", File("a.mid"), damaged));
    Engine(SmfInit)(0);
    Boxes.Files = {File("a.mid")};
    RunMenuItem("FileOpenMidiFile");
    EXPECT_TRUE(Boxes.Take().endsWith("A part of its music could not be read."));
    Boxes.Files = {File("b.mid")};
    RunMenuItem("FileSaveMidiFile");
    EXPECT_EQ(ReadFile("", File("a.mid")), damaged);
    EXPECT_EQ(OpenedMidiFile, File("b.mid"));

    Boxes.Take();
    bPlaylistPlaying = true;
    EXPECT_TRUE(LoadMidiFile(File("a.mid"), 0));
    EXPECT_EQ(Boxes.Take(), "") << "a list plays on";
    EXPECT_TRUE(ReadFile("", File("log.txt"))->contains("a.mid is damaged"));
}
