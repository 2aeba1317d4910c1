#include <QKeyEvent>
#include <QListWidget>
#include <QMenu>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QRegularExpression>
#include <QTest>

#include "WithEngine.h"
#include "live/Live.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

/// The live window, with a MIDI keyboard and a synthesizer that records what it gets.
struct LiveWindow : WithEngine {
    LiveWindow() {
        [[maybe_unused]] static const bool started = (StartTickers(), true);
        Engine(ZephTestMidi)(0, 1, 0);
        Engine(ObjectsInit)(1);
        Engine(MidiPortSetMidiInOpen)(0, 1);
        Engine(SmfInit)(0);
        Engine(SetVoice)(0);
        Live::Open();
        (void)QTest::qWaitForWindowActive(Live::Window());
    }
    ~LiveWindow() override {
        if (Live::IfOpen()) Live::IfOpen()->CloseForReopening();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        LiveUItype = LiveUIbuttons = liveFileType = CurrentStyleId = 0;
        bClosing = false;
        for (QString* path : {&OpenedStyleFile, &OpenedMidiFile, &InitialStyleFolder, &InitialMidiFolder})
            path->clear();
    }

    template <class Child>
    static Child& Find(const QString& text = {}) {
        for (Child* child : Live::Window()->findChildren<Child*>())
            if (text.isEmpty() || child->property("text") == text) return *child;
        throw std::runtime_error("the window has no such control");
    }
    static KeySurface& Surface() { return Find<KeySurface>(); }
    static LiveKeys& Keys() { return Find<LiveKeys>(); }
    static std::string Label(int key) { return Surface().Labels().at(key).KeyText.toStdString(); }

    /// Notes since the last call: "+60 -60 " for one that was played.
    static std::string Notes() {
        std::string notes;
        int64_t time = 0;
        int32_t destination = 0;
        uint8_t data[1024];
        while (Engine(ZephTestSent)(&time, &destination, data, sizeof data)) {
            const int32_t kind = data[0] & 0xF0;
            if (kind == 0x90 || kind == 0x80)
                notes += (kind == 0x90 && data[2] ? "+" : "-") + std::to_string(data[1]) + ' ';
        }
        return notes;
    }

    static void AssignNote(int32_t key, int32_t note) {
        Engine(LiveSetKeyAction)(key, 4, 0, 0, note, -1, 0, -1, "", "", 0, 0, "", "");
    }
    static void AssignFunction(int32_t key, int32_t function) {
        Engine(LiveSetKeyAction)(key, 1, function, 0, 0, -1, 0, -1, "", "", 0, 0, "", "");
    }
    static void AssignPreset(int32_t key, int32_t type, const QString& file, const char* lyrics = "") {
        Engine(LiveSetKeyAction)(key, 6, 0, 0, 0, -1, 0, -1, "", "", 0, 0, "Song", "");
        const int32_t no = -1000;
        Engine(LiveSetPreset)(key, type, file.toUtf8(), nullptr, 0, "*", no, no, no, no, no, no, 0, no, 0, no, 0, no, 0,
                              no, no, no, 0, "Monaco", 13, 1, lyrics, no, no);
    }

    /// Lets the window follow the engine once.
    static void Follow() {
        const QString shown = Surface().Display().Variety;
        Engine(LiveDoFunction)(shown.contains("velocity=1") ? 74 : 73);
        EXPECT_TRUE(QTest::qWaitFor([&] { return Surface().Display().Variety != shown; }, 30000));
    }

    static void Type(int scanCode, bool down) {
        QKeyEvent event(down ? QEvent::KeyPress : QEvent::KeyRelease, 0, Qt::NoModifier, scanCode, 0, 0);
        QCoreApplication::sendEvent(Live::Window(), &event);
    }
    /// Saves a style with nothing but an empty Main A.
    void MakeStyle(const QString& name) const {
        Engine(SmfInit)(101);
        Engine(StylePartAdd)(1, "Main A", 1, 0, false, false);
        ASSERT_TRUE(SaveStyleFile(File("Styles/" + name), 1));
    }

    static QPoint Middle(int key) { return Surface().KeyShape().at(key).Key.center(); }
    static void Click(int key) { QTest::mouseClick(&Surface(), Qt::LeftButton, {}, Middle(key)); }

    /// Opens the menu of a key and does something before it closes.
    template <class Work>
    static void InMenuOf(int key, Work work) {
        QTimer::singleShot(0, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            work(*menu);
            menu->close();
        });
        QTest::mousePress(&Surface(), Qt::RightButton, {}, Middle(key));
    }
};

constexpr int scanA = 38, scanS = 39, scanD = 40;  // of the keys 43 to 45

}  // namespace

TEST_F(LiveWindow, PlaysEveryPressAndReleaseOfTheComputerKeyboard) {
    for (int key = 43; key <= 45; ++key) AssignNote(key, 17 + key);
    std::string expected;
    for (int i = 0; i < 20; ++i) {
        for (const int key : {scanA, scanS, scanD}) Type(key, true);
        for (const int key : {scanD, scanA, scanS}) Type(key, false);
        expected += "+60 +61 +62 -62 -60 -61 ";
    }
    EXPECT_EQ(Notes(), expected);
}

TEST_F(LiveWindow, IsPlayedWithTheMouse) {
    AssignNote(43, 60);
    AssignNote(42, 61);  // Caps Lock, which can't be clicked
    QTest::mousePress(&Surface(), Qt::LeftButton, {}, Middle(43));
    QTest::mousePress(&Surface(), Qt::RightButton, {}, Middle(43));  // does nothing while the other is down
    QTest::mouseMove(&Surface(), Middle(44));
    QTest::mouseRelease(&Surface(), Qt::LeftButton, {}, Middle(44));
    Click(42);
    QTest::mouseClick(&Surface(), Qt::LeftButton, {}, {2, 2});
    EXPECT_EQ(Notes(), "+60 -60 ");
}

TEST_F(LiveWindow, LeavesNoNoteHangingWhenItCloses) {
    AssignNote(43, 60);
    AssignNote(44, 61);
    Type(scanA, true);
    QTest::mousePress(&Surface(), Qt::LeftButton, {}, Middle(44));
    EXPECT_EQ(Notes(), "+60 +61 ");
    Live::Window()->close();
    EXPECT_EQ(Notes(), "-60 -61 ");
}

TEST_F(LiveWindow, IsPlayedFromAMidiKeyboardWhileSomethingPlays) {
    Engine(SetPrefLiveControl)(0, 0, 54, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0);
    AssignNote(0, 60);
    const auto midi = [](int32_t velocity) {
        const uint8_t message[] = {0x90, 36, static_cast<uint8_t>(velocity)};
        Engine(ZephTestReceive)(0, message, 3);
    };
    midi(80);
    midi(0);
    Follow();
    EXPECT_EQ(Notes(), "");

    Engine(SmfAddEventNoPointer)(0, 19200, 0x90, 64, 100, 480, "");
    Engine(SmfPlay)(0, 0, 0, 0, 0, 0, 0);
    midi(80);
    midi(0);
    midi(80);
    Follow();
    EXPECT_EQ(Notes(), "+60 -60 +60 ");
    StopPlayingAndWait();
    Follow();
    midi(0);
    Follow();
    EXPECT_EQ(Notes(), "-60 ");
}

TEST_F(LiveWindow, FollowsTheEngine) {
    Engine(LiveDoFunction)(32);  // transposition down
    Engine(LiveDoFunction)(34);  // drums off
    Engine(LiveDoFunction)(55);  // tempo blocked
    Follow();
    Dashboard expected;
    expected.StyleName = "Untitled.sty";
    expected.VoiceName = "Grand Piano";
    expected.TempoValue = "120";
    expected.TempoBlocked = true;
    expected.Transposition = "-1";
    expected.Drums = expected.LeftHand = "Off";
    expected.Bass = expected.Other = expected.Accomp = expected.RightHand = "100";
    expected.Variety = "Variety: velocity=1 pitch=0 bass=0";
    EXPECT_TRUE(Surface().Display() == expected);
    EXPECT_EQ(Live::Window()->windowTitle(), "Live - Untitled.sty");
}

TEST_F(LiveWindow, DarkensItsLampsForAnotherWindow) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")));
    Engine(LiveSetChord)(0, 0, -1);
    ASSERT_TRUE(QTest::qWaitFor([] { return Surface().Beat() > 0; }, 30000));
    GlobalStuff::SetWindow(1);
    EXPECT_TRUE(QTest::qWaitFor([] { return Surface().Beat() == 0; }, 30000));
    GlobalStuff::SetWindow(4);
}

TEST_F(LiveWindow, ShowsTheKeysOfTheCurrentMenu) {
    EXPECT_EQ(Label(43), "C");
    Engine(LiveSetKeyAction)(44, 7, 0, 0, 0, -1, 0, -1, "", "", 0, 1, "Voices", "Sounds & more");
    Engine(LiveDoFunction)(57);
    Live::Window()->DisplayKeyLabels();
    EXPECT_EQ(Label(44), "Voices");
    EXPECT_EQ(Surface().Labels().at(44).HelpTag, "Sounds & more");

    Type(scanS, true);
    EXPECT_EQ(Label(0), "Exit menu");
    EXPECT_EQ(Label(43), "");
    EXPECT_EQ(Surface().Labels().at(43).HelpTag, "Right click to assign an action to a key.");
    Type(scanS, false);
    Click(43);  // without an action, but the menu returns by itself
    EXPECT_EQ(Label(43), "C");
}

TEST_F(LiveWindow, StaysInTheMenuWhileAKeyIsGivenAnotherAction) {
    AssignNote(43, 60);
    Engine(LiveSetKeyAction)(44, 7, 0, 0, 0, -1, 0, -1, "", "", 0, 0, "Voices", "");
    Engine(LiveDoFunction)(57);
    InMenuOf(45, [](QMenu&) {
        Keys().ProcessKey(0, 44, 0);
        Keys().ProcessKey(0, 43, 0);
        Keys().ProcessKey(0, 43, 1);
        EXPECT_EQ(Notes(), "+60 -60 ");
    });
    Live::Window()->DisplayKeyLabels();
    EXPECT_EQ(Label(44), "Voices");
    Keys().ProcessKey(0, 44, 0);
    EXPECT_EQ(Label(44), "");
}

TEST_F(LiveWindow, MovesActionsFromKeyToKey) {
    const auto choose = [](int row) {
        return [row](QMenu& menu) {
            QTest::mouseClick(&menu, Qt::LeftButton, {}, menu.actionGeometry(menu.actions().at(row)).center());
        };
    };
    InMenuOf(44, [](const QMenu& menu) {
        QStringList items;
        for (const QAction* item : menu.actions()) items += item->text() + (item->isChecked() ? "*" : "");
        EXPECT_EQ(items.join('|').toStdString(),
                  "Assign to Function...|Assign to Voice...|Assign to Preset...|Assign to Menu...|Assign to Chord...*|"
                  "Assign to Note...|Assign to MIDI-messages...|Cut Action|Paste Action");
        EXPECT_TRUE(menu.actions().at(7)->isEnabled());
        EXPECT_FALSE(menu.actions().at(8)->isEnabled());
    });
    InMenuOf(44, choose(7));
    EXPECT_EQ(Label(44), "");
    InMenuOf(45, choose(8));
    InMenuOf(46, choose(8));
    EXPECT_EQ(Label(45) + Label(46), "DD");
    EXPECT_EQ(Notes(), "");
}

TEST_F(LiveWindow, OpensTheSongOfAPreset) {
    Engine(SmfAddEventNoPointer)(0, 19200, 0x90, 64, 100, 480, "");
    ASSERT_TRUE(SaveMidiFile(File("song.mid"), 0));
    AssignPreset(43, 1, File("song.mid"));
    AssignPreset(44, 1, File("gone.mid"));
    const auto press = [](int key) {
        Keys().ProcessKey(0, key, 0);
        Keys().ProcessKey(0, key, 1);
        QCoreApplication::processEvents();
    };

    press(44);
    EXPECT_EQ(Boxes.Take().section('\n', 0, 0).toStdString(),
              "Unable to load MIDI file " + File("gone.mid").toStdString());
    EXPECT_EQ(liveFileType, 0);

    Engine(SmfSetDirty)(0);
    Boxes.Answers = {QMessageBox::Cancel};
    Keys().ProcessKey(0, 43, 0);
    press(43);  // does nothing while the first one asks
    EXPECT_EQ(Boxes.Take().toStdString(), "Sequence has been changed, do you want to save it?");
    EXPECT_EQ(liveFileType, 0);
    EXPECT_EQ(Engine(IsPlaying)(), 0);

    Boxes.Answers = {QMessageBox::No};
    press(43);
    EXPECT_EQ(liveFileType, 1);
    EXPECT_EQ(OpenedMidiFile, File("song.mid"));
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    EXPECT_EQ(Surface().Display().StyleName, "song.mid");
    EXPECT_EQ(Surface().Display().StyleName1, "Mid:");

    Command::Find("FileOpenStyleFile")->Run();  // cancelled: the keys still belong to the song
    EXPECT_EQ(liveFileType, 1);
}

TEST_F(LiveWindow, ShowsLyricsInTheWholeWindow) {
    auto& lyrics = Find<QPlainTextEdit>();
    EXPECT_FALSE(lyrics.isVisible());
    AssignPreset(43, 0, "", "Alas my love");
    Keys().ProcessKey(0, 43, 0);
    Find<QRadioButton>("Lyrics").click();
    EXPECT_EQ(lyrics.toPlainText(), "Alas my love");
    const QRect place = lyrics.geometry();

    const auto maximise = [&] {
        Engine(LiveDoFunction)(58);
        Live::Window()->DisplayLiveWindow();
        EXPECT_EQ(lyrics.geometry(), Surface().rect());
    };
    maximise();
    QTest::mouseClick(lyrics.viewport(), Qt::LeftButton);
    EXPECT_EQ(lyrics.geometry(), place);
    maximise();
    EXPECT_FALSE(Live::Window()->close());
    EXPECT_EQ(lyrics.geometry(), place);
    maximise();
    Find<QRadioButton>("Style browser").click();
    EXPECT_FALSE(lyrics.isVisible());
    Live::Window()->DisplayLiveWindow();
    EXPECT_FALSE(lyrics.isVisible());
}

TEST_F(LiveWindow, PlaysTheStyleThatIsClicked) {
    MakeStyle("<< Waltz .sty");
    MakeStyle("Polka.sty");
    QFile(File("Styles/Odd.sty")).open(QIODevice::WriteOnly);
    InitialStyleFolder = File("Styles/");
    Find<StyleBrowser>().DisplayStyleList();

    auto& list = Find<CListBox>();
    const int first = list.count() - 3;
    const auto click = [&](int row) {
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, list.visualItemRect(list.item(row)).center());
        QCoreApplication::processEvents();
    };
    click(first);
    EXPECT_EQ(OpenedStyleFile, File("Styles/<< Waltz .sty"));
    EXPECT_EQ(Live::Window()->windowTitle(), "Live - << Waltz .sty");
    EXPECT_EQ(list.ListIndex(), first);
    click(first + 1);
    EXPECT_TRUE(Boxes.Take().startsWith("Unable to load style " + File("Styles/Odd.sty")));
    EXPECT_EQ(list.ListIndex(), first);

    Engine(SmfSetDirty)(100 + CurrentStyleId);
    Boxes.Answers = {QMessageBox::No};
    click(first + 2);
    EXPECT_EQ(Boxes.Take(), "Style has been changed, do you want to save it?");
    EXPECT_EQ(OpenedStyleFile, File("Styles/Polka.sty"));

    AssignPreset(43, 0, File("Styles/<< Waltz .sty"));  // then a click on Polka.sty must bring that back
    Keys().ProcessKey(0, 43, 0);
    QCoreApplication::processEvents();
    EXPECT_EQ(list.ListIndex(), first);
    Find<StyleBrowser>().DisplayStyleList();
    EXPECT_EQ(list.ListIndex(), first);
}

TEST_F(LiveWindow, PlaysTheStyleThatWasChosenLastInABar) {
    for (int key = 43; key <= 46; ++key) {
        const QString style = QString("Waltz%1.sty").arg(key);
        MakeStyle(style);
        AssignPreset(key, 0, File("Styles/" + style));
    }
    const auto press = [](int key) {
        Keys().ProcessKey(0, key, 0);
        QCoreApplication::processEvents();
    };
    press(43);
    Engine(LiveSetChord)(0, 0, -1);
    for (int key = 44; key <= 46; ++key) press(key);
    EXPECT_EQ(OpenedStyleFile, File("Styles/Waltz44.sty"));  // begins with the next bar
    StopPlayingAndWait();
    EXPECT_TRUE(QTest::qWaitFor([this] { return OpenedStyleFile == File("Styles/Waltz46.sty"); }, 30000));
}

TEST_F(LiveWindow, GoesFromFolderToFolder) {
    QDir(Folder.path()).mkpath("Styles/Dance/House");
    InitialStyleFolder = File("Styles/");
    auto& browser = Find<StyleBrowser>();
    auto& list = Find<CListBox>();
    browser.DisplayStyleList();
    const auto press = [&](int row) {
        const QPoint place = list.visualItemRect(list.item(row)).center();
        QTest::mousePress(list.viewport(), Qt::LeftButton, {}, place);
        QMouseEvent drag(QEvent::MouseMove, place + QPoint(0, 18), place, Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(list.viewport(), &drag);
        QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, place + QPoint(0, 18));
    };
    press(list.count() - 1);
    EXPECT_EQ(InitialStyleFolder, File("Styles/Dance/"));
    EXPECT_EQ(ListStylesFolder, InitialStyleFolder);
    press(list.count() - 3);
    EXPECT_EQ(InitialStyleFolder, File("Styles/"));
    press(0);
    EXPECT_EQ(InitialStyleFolder, "");
    EXPECT_EQ(list.item(0)->text(), ">> /");
    EXPECT_EQ(list.ListIndex(), -1);
}

TEST_F(LiveWindow, TurnsThePagesOfTheLyrics) {
    AssignPreset(43, 0, "", QByteArray("Alas my love\n").repeated(100));
    Keys().ProcessKey(0, 43, 0);
    Find<QRadioButton>("Lyrics").click();
    auto& lyrics = Find<CTextField>();
    const auto lastLine = [&] {
        return lyrics.LineOf(lyrics.cursorForPosition({0, lyrics.viewport()->height() - 1}).position());
    };
    const auto turn = [&](int32_t function) {
        Engine(LiveDoFunction)(function);
        Live::Window()->DisplayLiveWindow();
        return lyrics.ScrollPosition();
    };
    for (int page = 0; page < 3; ++page) {
        const int last = lastLine();
        EXPECT_EQ(turn(59), last - 1);  // stays in sight
    }
    for (int page = 0; page < 3; ++page) turn(60);
    EXPECT_EQ(lyrics.ScrollPosition(), 0);
}

TEST_F(LiveWindow, LeavesTheNextClickOnPlayToTheSong) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")));
    Engine(LiveSetChord)(0, 0, -1);
    ASSERT_EQ(Engine(IsPlaying)(), 1);
    StopPlayingAndWaitTime = Now() - 1000;
    StopPlayingAndWait();
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_FALSE(JustStopped());
}

TEST_F(LiveWindow, RecordsAndSaves) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")));
    Engine(SetVoiceName)(0, "Piano 1/2");
    Engine(SetVoice)(0);
    Find<CCheckBox>().click();
    Live::Window()->CloseForReopening();
    Live::Open();
    EXPECT_TRUE(Find<CCheckBox>().isChecked());
    Engine(LiveSetChord)(0, 0, -1);
    ASSERT_TRUE(QTest::qWaitFor([] { return Surface().Beat() > 0; }, 30000));
    StopPlayingAndWait();
    Find<CCheckBox>().click();
    Engine(LiveSetChord)(0, 0, -1);
    StopPlayingAndWait();

    QTimer::singleShot(0, [this] {
        QWidget* dialog = QApplication::activeModalWidget();
        auto* list = dialog->findChild<CListBox*>();
        auto* save = dialog->findChildren<PushButton*>().at(0);
        EXPECT_EQ(list->count(), 1);
        Boxes.Files = {"/gone/take.mid", File("take")};
        save->click();
        const QRegularExpression told(R"(/[\d-]+ [\d-]+ Polka Piano 1-2-1 bars.mid\nUnable to save MIDI file)");
        EXPECT_TRUE(Boxes.Take().contains(told));
        EXPECT_TRUE(dialog->isVisible());
        save->click();
        EXPECT_FALSE(dialog->isVisible());
        if (dialog->isVisible()) dialog->close();
    });
    Command::Find("FileSaveRecording")->Run();
    EXPECT_TRUE(QFile::exists(File("take.mid")));
    EXPECT_EQ(InitialMidiFolder, Folder.path() + '/');
}
