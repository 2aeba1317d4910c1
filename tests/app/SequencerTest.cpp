#include <QMenu>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include "Messages.h"
#include "StepTime.h"
#include "platform/Messages.h"
#include "sequencer/Sequencer.h"
#include "shared/files/FileDialogs.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/music/Keyboard.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

/// The open window with an empty song. Places are those of the form.
struct SequencerWindow : StepTime {
    SequencerWindow() {
        InitKeyChords();
        PianoChannel = 0;
        PianoVelocity = 100;
        ChordChannel = 4;
        ChordVelocity = 50;
        SequencerWidth = 830;
        SequencerHeight = 490;
        StopPlayingAndWaitTime = Now() - 1000;
        Engine(SmfInit)(0);
        Sequencer::Open();
        EXPECT_TRUE(QTest::qWaitForWindowActive(Window()));
        Window()->SetFormSize({830, 490});  // also on a smaller screen
    }
    ~SequencerWindow() override {
        if (Sequencer::IfOpen()) Window()->CloseForReopening();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    static Sequencer* Window() { return Sequencer::Window(); }
    template <class Control>
    static Control* At(QPoint place) {
        return qobject_cast<Control*>(Window()->centralWidget()->childAt(place));
    }
    static void Mouse(QEvent::Type type, QPoint place) {
        QWidget* control = At<QWidget>(place);
        const QPoint point = control->mapFrom(Window()->centralWidget(), place);
        if (type == QEvent::MouseButtonPress)
            QTest::mousePress(control, Qt::LeftButton, {}, point);
        else
            QTest::mouseRelease(control, Qt::LeftButton, {}, point);
    }
    static void Click(QPoint place) {
        Mouse(QEvent::MouseButtonPress, place);
        Mouse(QEvent::MouseButtonRelease, place);
    }
    static QString Type(QPoint place, const QString& text) {
        Click(place);
        QTest::keyClicks(At<QLineEdit>(place), text);
        if (text.isEmpty()) QTest::keyClick(At<QLineEdit>(place), Qt::Key_Delete);
        QTest::keyClick(At<QLineEdit>(place), Qt::Key_Return);
        return At<QLineEdit>(place)->text();
    }

    /// What has been sent since the last call: "904364 804364 ".
    static QByteArray Sent() {
        QByteArray messages;
        uint8_t data[3];
        for (int32_t size; (size = Engine(ZephTestSent)(nullptr, nullptr, data, sizeof data)) > 0;)
            messages += QByteArray(reinterpret_cast<const char*>(data), size).toHex() + ' ';
        return messages;
    }
};

constexpr QPoint btnPlay(30, 24), chkLoop(300, 25), popChannelDirection(400, 24), chkRecord(485, 25), txtFrom(178, 25),
    txtThru(260, 25), txtTempo(669, 25), btnTimesig(720, 25), btnLeft(80, 390), btnRight(120, 390),
    txtMChannel(85, 432), txtMVelocity(125, 432), txtCChannel(85, 464), txtCVelocity(125, 464), lblTimeList(90, 25),
    A0(158 + 12, 383 + 70);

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
        {830, {439, 48, 377, 328}}, {848, {439, 48, 395, 328}}, {474, {439, 48, 35, 328}},
        {473, {439, 48, 17, 328}},  {99, {439, 48, 17, 328}},  // too small to be laid out
    };
    for (const auto& [width, place] : cases) {
        Window()->SetFormSize({width, 490});
        QCoreApplication::processEvents();
        EXPECT_EQ(overview->geometry(), place) << width;
    }
    EXPECT_EQ(SequencerWidth, 473);
}

TEST_F(SequencerWindow, CorrectsWhatIsTypedAndUsesIt) {
    const struct {
        QPoint field;
        const char* typed;
        const char* shown;
        int32_t value;
    } cases[] = {
        {txtFrom, "0", "", 0},
        {txtFrom, "-3", "", 0},
        {txtFrom, "x", "", 0},
        {txtFrom, "2.7", "2.7", 0},
        {txtThru, "0", "", 0},
        {txtThru, "12", "12", 0},
        {txtTempo, "5", "10", 10},
        {txtTempo, "800", "500", 500},
        {txtTempo, "", "10", 10},
        {txtTempo, "90.5", "90.5", 90},
        {txtMChannel, "0", "1", 0},
        {txtMChannel, "17", "16", 15},
        {txtMChannel, "2.9", "2.9", 1},
        {txtCChannel, "", "1", 0},
        {txtCChannel, "7", "7", 6},
        {txtMVelocity, "0", "1", 1},
        {txtMVelocity, "200", "127", 127},
        {txtCVelocity, "64.9", "64.9", 64},
    };
    const auto value = [](QPoint field) {
        if (field == txtTempo) return Engine(SmfGetTempo)(0);
        if (field == txtMChannel) return PianoChannel;
        if (field == txtCChannel) return ChordChannel;
        if (field == txtMVelocity) return PianoVelocity;
        return field == txtCVelocity ? ChordVelocity : 0;
    };
    for (const auto& [field, typed, shown, expected] : cases) {
        EXPECT_EQ(Type(field, typed).toStdString(), shown) << typed;
        EXPECT_EQ(value(field), expected) << typed;
    }
}

TEST_F(SequencerWindow, LeavesTheTempoAloneUntilAnotherIsTyped) {
    Engine(SmfSetTempo)(0, 700);
    DisplaySequencerWindow();
    Click(txtTempo);
    QTest::keyClick(At<QLineEdit>(txtTempo), Qt::Key_Return);
    EXPECT_EQ(Engine(SmfGetTempo)(0), 700);

    Click(txtTempo);
    QTest::keyClicks(At<QLineEdit>(txtTempo), "9");
    Window()->SongEnded();  // does not take away what is being typed
    QTest::keyClicks(At<QLineEdit>(txtTempo), "0");
    Click(chkLoop);
    EXPECT_EQ(Engine(SmfGetTempo)(0), 90);
}

TEST_F(SequencerWindow, LaysThreeOctavesOnTheComputerKeyboard) {
    const auto play = [](int32_t key) {
        Window()->KeyChanged(key, true);
        const QByteArray sent = Sent();
        Window()->KeyChanged(key, false);
        Sent();
        return sent.startsWith("90") ? sent.mid(2, 2).toInt(nullptr, 16) : 0;
    };
    const struct {
        int clicks;  // on ">" or "<"; there are more of them than the piano has room for
        int32_t lowest, highest;
    } cases[] = {{0, 43, 79}, {3, 48, 84}, {-30, 21, 57}, {50, 72, 108}};
    Sent();
    for (const auto& [clicks, lowest, highest] : cases) {
        for (int i = 0; i < std::abs(clicks); ++i) Click(clicks > 0 ? btnRight : btnLeft);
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
    Window()->KeyChanged(Z, true);
    Click(btnRight);
    Type(txtMChannel, "3");
    Window()->KeyChanged(Z, false);
    EXPECT_EQ(Sent(), "902b64 802b64 ");

    Mouse(QEvent::MouseButtonPress, A0);
    Window()->KeyChanged(F1, true);
    Mouse(QEvent::MouseButtonRelease, A0);
    Click(QPoint(158 + 22, 383 + 30));  // A#0, above the border of two white keys
    Window()->KeyChanged(F1, false);
    EXPECT_EQ(Sent(), "921564 821564 941664 841632 ");

    Mouse(QEvent::MouseButtonPress, A0);
    QTimer::singleShot(0, [] { QApplication::activeModalWidget()->close(); });
    Tell("It gets the release");
    EXPECT_EQ(Sent(), "921564 821564 ");
}

TEST_F(SequencerWindow, PlaysAndTeachesChords) {
    KeyChord[0].Key = {39, 43, -1, 46, -1, -1, -1, -1, -1, -1};  // C5 E5 G5
    KeyChord[1].Key = {-1, 43, 47, -1, -1, -1, -1, -1, -1, -1};  // E5 G#5
    Sent();
    Window()->KeyChanged(F1, true);
    EXPECT_EQ(Sent(), "943c32 944032 944332 ");
    Window()->KeyChanged(F2, true);
    EXPECT_EQ(Sent(), "844032 944032 944432 ") << "a shared note is struck again";
    Window()->KeyChanged(F1, false);
    EXPECT_EQ(Sent(), "843c32 844332 ") << "and goes on";
    Window()->KeyChanged(F2, false);
    EXPECT_EQ(Sent(), "844032 844432 ");

    Window()->KeyChanged(F2, true);
    Sent();
    Click(A0);
    EXPECT_EQ(KeyChord[1].Key[0], 0);
    Click(A0);
    EXPECT_EQ(KeyChord[1].Key[0], -1);
    EXPECT_EQ(Sent(), "941564 841564 ");
    Click(A0);
    Window()->KeyChanged(F2, false);
    EXPECT_EQ(Sent(), "941564 844032 844432 841532 ");
}

TEST_F(SequencerWindow, RecordsWhatIsPlayed) {
    Engine(MidiPortSetMidiInOpen)(0, 1);
    At<PopUpMenuZeph>(popChannelDirection)->setCurrentIndex(3);
    Click(chkRecord);
    Click(btnPlay);
    EXPECT_EQ(At<PushButton>(btnPlay)->Caption(), "Stop");
    Play(600);
    Window()->KeyChanged(Z, true);
    Engine(ZephTestReceive)(0, std::array<uint8_t, 3>{0x90, 64, 100}.data(), 3);
    Play(300);
    EXPECT_EQ(At<QLabel>(lblTimeList)->text(), "1:02");
    Window()->KeyChanged(Z, false);
    Engine(ZephTestReceive)(0, std::array<uint8_t, 3>{0x80, 64, 0}.data(), 3);
    Play(300);
    Click(btnPlay);
    EXPECT_EQ(At<PushButton>(btnPlay)->Caption(), "Play");
    EXPECT_EQ(At<QLabel>(lblTimeList)->text(), "");

    std::string notes;
    for (int32_t id = 0, status = 0, note = 0;;) {
        Engine(SmfGetNextEvent)(0, &id, nullptr, &status, &note, nullptr, nullptr);
        if (id < 100) break;
        if (status >= 144 && status < 160) notes += std::to_string(status - 143) + ':' + std::to_string(note) + ' ';
    }
    EXPECT_EQ(notes, "1:43 3:64 ");

    StopPlayingAndWaitTime = Now();
    Click(btnPlay);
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
    QCoreApplication::sendEvent(const_cast<BarOverview*>(overview), &click);
    const auto* menu = overview->findChild<QMenu*>();
    ASSERT_TRUE(menu);
    menu->actions().last()->trigger();
    Play(30);
    EXPECT_EQ(playbar, 5);
}

TEST_F(SequencerWindow, ChangesTheBarThatItShowsAlsoInAnotherSong) {
    constexpr int32_t bar = 4 * 480;
    const QTemporaryDir folder;
    Messages boxes;
    for (const int32_t at : {0, 2 * bar}) Engine(SmfAddEventNoPointer)(0, at, 176, 7, 30 + at / bar, 0, "");
    Engine(SmfAddEventNoPointer)(0, 9 * bar, 1, 0, 0, 0, "end");
    ASSERT_TRUE(SaveMidiFile(folder.filePath("a.mid"), 0));
    Type(txtFrom, "3");
    boxes.Files = {folder.filePath("a.mid")};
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
        {{"7", "8", "960"}, "OK", "7 8 960"},
        {{"3", "4", "480"}, "Cancel", "7 8 960"},
        {{"6.9", "3", "10"}, "OK", "6 4 24"},
        {{"", "64", "99999"}, "OK", "1 4 7680"},
    };
    for (const auto& [typed, button, shown] : cases) {
        QTimer::singleShot(0, [&] {
            const auto* dialog = QApplication::activeModalWidget();
            const auto fields = dialog->findChildren<QLineEdit*>();
            for (size_t i = 0; i < typed.size(); ++i) fields[i]->setText(typed.at(i));
            for (auto* one : dialog->findChildren<PushButton*>())
                if (one->Caption() == button) one->click();
        });
        Click(btnTimesig);
        QString values;
        QTimer::singleShot(0, [&] {
            auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
            for (const auto* field : dialog->findChildren<QLineEdit*>()) values += field->text() + ' ';
            dialog->reject();
        });
        Click(btnTimesig);
        EXPECT_EQ(values.trimmed().toStdString(), shown);
    }
    EXPECT_EQ(At<PushButton>(btnTimesig)->Caption(), "1/4");
}
