#include <QAction>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QRegularExpression>
#include <QTest>

#include "ProgramTest.h"
#include "live/Live.h"
#include "live/keys/KeyAction.h"
#include "live/keys/Preset.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

/// The live window, with a MIDI keyboard and a synthesizer that records what it gets.
struct LiveWindow : ProgramTest {
    LiveWindow() {
        Engine(MidiPortSetMidiInOpen)(0, 1);
        Engine(SetVoice)(0);
        Open<Live>();
    }

    static KeySurface& Surface() { return Control<KeySurface>({}, *Live::Window()); }
    static LiveKeys& Keys() { return Control<LiveKeys>({}, *Live::Window()); }
    static std::string Label(int key) { return Surface().Labels().at(key).KeyText.toStdString(); }

    static void AssignNote(int32_t key, int32_t note) {
        StoreKeyAction({.SelectedKey = key, .type1 = KeyActionType::Note, .note = note});
    }
    static void AssignPreset(int32_t key, int32_t type, const QString& file, const char* lyrics = "") {
        CPreset preset = ReadPreset(key);
        preset.FileType = type;
        preset.FilePath = file;
        preset.LyricsText = lyrics;
        StoreKeyAction({.SelectedKey = key, .type1 = KeyActionType::Preset, .KeyLabel = "Song"});
        StorePreset(key, preset);
    }

    /// Saves a style with nothing but an empty Main A.
    void MakeStyle(const QString& name) const {
        Engine(SmfInit)(101);
        Engine(StylePartAdd)(1, "Main A", 1, 0, false, false);
        ASSERT_TRUE(SaveStyleFile(File("Styles/" + name), 1));
    }

    static QPoint Middle(int key) { return Surface().KeyShape().at(key).Key.center(); }
    static void ClickKey(int key) { QTest::mouseClick(&Surface(), Qt::LeftButton, {}, Middle(key)); }

    /// Opens the menu of a key and does something before it closes.
    template <class Work>
    static void InMenuOf(int key, Work work) {
        InDialog([&] { QTest::mousePress(&Surface(), Qt::RightButton, {}, Middle(key)); }, work);
    }
};

constexpr int A = 0, S = 1, D = 2;  // positions of the keys 43 to 45

}  // namespace

TEST_F(LiveWindow, PlaysEveryPressAndReleaseOfTheComputerKeyboard) {
    for (int key = 43; key <= 45; ++key) AssignNote(key, 17 + key);
    std::string expected;
    for (int i = 0; i < 20; ++i) {
        for (const int key : {A, S, D}) KeyDown(key);
        for (const int key : {D, A, S}) KeyUp(key);
        expected += "+60 +61 +62 -62 -60 -61 ";
    }
    EXPECT_EQ(SentNotes(), expected);
}

TEST_F(LiveWindow, IsPlayedWithTheMouse) {
    AssignNote(43, 60);
    AssignNote(42, 61);  // Caps Lock, which can't be clicked
    QTest::mousePress(&Surface(), Qt::LeftButton, {}, Middle(43));
    QTest::mousePress(&Surface(), Qt::RightButton, {}, Middle(43));  // does nothing while the other is down
    QTest::mouseMove(&Surface(), Middle(44));
    QTest::mouseRelease(&Surface(), Qt::LeftButton, {}, Middle(44));
    ClickKey(42);
    QTest::mouseClick(&Surface(), Qt::LeftButton, {}, {2, 2});
    EXPECT_EQ(SentNotes(), "+60 -60 ");
}

TEST_F(LiveWindow, LeavesNoNoteHangingWhenItCloses) {
    AssignNote(43, 60);
    AssignNote(44, 61);
    KeyDown(A);
    QTest::mousePress(&Surface(), Qt::LeftButton, {}, Middle(44));
    EXPECT_EQ(SentNotes(), "+60 +61 ");
    Live::Window()->close();
    EXPECT_EQ(SentNotes(), "-60 -61 ");
}

TEST_F(LiveWindow, IsPlayedFromAMidiKeyboard) {
    Engine(SetPrefLiveControl)(0, 0, 54, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0);
    AssignNote(0, 60);
    const auto midi = [](uint8_t velocity) { Receive({0x90, 36, velocity}); };
    midi(80);
    midi(0);
    Pass(15);
    EXPECT_EQ(SentNotes(), "+60 -60 ");

    Engine(SmfAddEventNoPointer)(0, 19200, 0x90, 64, 100, 480, "");
    Engine(SmfPlay)(0, 0, 0, 0, 0, 0, 0);
    midi(80);
    midi(0);
    midi(80);
    Pass(15);
    EXPECT_EQ(SentNotes(), "+60 -60 +60 ");
    StopPlayingAndWait();
    Pass(15);
    midi(0);
    Pass(15);
    EXPECT_EQ(SentNotes(), "-60 ");
}

TEST_F(LiveWindow, FollowsTheEngine) {
    Engine(LiveDoFunction)(32);  // transposition down
    Engine(LiveDoFunction)(34);  // drums off
    Engine(LiveDoFunction)(55);  // tempo blocked
    Pass(15);
    Dashboard expected;
    expected.StyleName = "Untitled.sty";
    expected.VoiceName = "Grand Piano";
    expected.TempoValue = "120";
    expected.TempoBlocked = true;
    expected.Transposition = "-1";
    expected.Drums = expected.LeftHand = "Off";
    expected.Bass = expected.Other = expected.Accomp = expected.RightHand = "100";
    expected.Variety = "Variety: velocity=0 pitch=0 bass=0";
    EXPECT_TRUE(Surface().Display() == expected);
    EXPECT_EQ(Live::Window()->windowTitle(), "Live - Untitled.sty");
}

TEST_F(LiveWindow, KeepsTheLettersOfItsDisplayBesideCondensedLabels) {
    const auto displayBeside = [](const QString& label) {
        std::array<KeyLabel, keyCount> labels;
        labels.fill({"", label, KeyActionType::Note, ""});
        Surface().SetLabels(labels);
        Surface().Refresh();
        return Surface().Image().copy(Dashboard::Area(Surface().Scale()));
    };
    EXPECT_TRUE(displayBeside("C") == displayBeside("Glockenspiel"));
}

TEST_F(LiveWindow, DarkensItsLampsForAnotherWindow) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")));
    Engine(LiveSetChord)(0, 0, -1);
    Pass(100);
    ASSERT_TRUE(Surface().Beat() > 0);
    GlobalStuff::SetWindow(WindowId::Sequencer);
    Pass(100);
    EXPECT_TRUE(Surface().Beat() == 0);
}

TEST_F(LiveWindow, ShowsTheKeysOfTheCurrentMenu) {
    EXPECT_EQ(Label(43), "C");
    Engine(LiveSetKeyAction)(44, 7, 0, 0, 0, -1, 0, -1, "", "", 0, 1, "Voices", "Sounds & more");
    Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);
    Live::Window()->DisplayKeyLabels();
    EXPECT_EQ(Label(44), "Voices");
    EXPECT_EQ(Surface().Labels().at(44).HelpTag, "Sounds & more");

    KeyDown(S);
    EXPECT_EQ(Label(0), "Exit menu");
    EXPECT_EQ(Label(43), "");
    EXPECT_EQ(Surface().Labels().at(43).HelpTag, "Right click to assign an action to a key.");
    KeyUp(S);
    ClickKey(43);  // without an action, but the menu returns by itself
    EXPECT_EQ(Label(43), "C");
}

TEST_F(LiveWindow, StaysInTheMenuWhileAKeyIsGivenAnotherAction) {
    AssignNote(43, 60);
    Engine(LiveSetKeyAction)(44, 7, 0, 0, 0, -1, 0, -1, "", "", 0, 0, "Voices", "");
    Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);
    InMenuOf(45, [] {
        Keys().ProcessKey(0, 44, 0);
        Keys().ProcessKey(0, 43, 0);
        Keys().ProcessKey(0, 43, 1);
        EXPECT_EQ(SentNotes(), "+60 -60 ");
    });
    Live::Window()->DisplayKeyLabels();
    EXPECT_EQ(Label(44), "Voices");
    Keys().ProcessKey(0, 44, 0);
    EXPECT_EQ(Label(44), "");
}

TEST_F(LiveWindow, MovesActionsFromKeyToKey) {
    InMenuOf(44, [] {
        const QWidget& menu = InFront();
        QStringList items;
        for (const QAction* item : menu.actions()) items += item->text() + (item->isChecked() ? "*" : "");
        EXPECT_EQ(items.join('|').toStdString(),
                  "Assign to Function...|Assign to Voice...|Assign to Preset...|Assign to Menu...|Assign to Chord...*|"
                  "Assign to Note...|Assign to MIDI-messages...|Cut Action|Paste Action");
        EXPECT_TRUE(menu.actions().at(7)->isEnabled());
        EXPECT_FALSE(menu.actions().at(8)->isEnabled());
    });
    InMenuOf(44, [] { ChooseItem("Cut Action"); });
    EXPECT_EQ(Label(44), "");
    InMenuOf(45, [] { ChooseItem("Paste Action"); });
    InMenuOf(46, [] { ChooseItem("Paste Action"); });
    EXPECT_EQ(Label(45) + Label(46), "DD");
    EXPECT_EQ(SentNotes(), "");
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

    RunMenuItem("FileOpenStyleFile");  // cancelled: the keys still belong to the song
    EXPECT_EQ(liveFileType, 1);
}

TEST_F(LiveWindow, ShowsLyricsInTheWholeWindow) {
    auto& lyrics = Control<QPlainTextEdit>();
    EXPECT_FALSE(lyrics.isVisible());
    AssignPreset(43, 0, "", "Alas my love");
    Keys().ProcessKey(0, 43, 0);
    Click("optLyricsViewer");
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
    Click("optStyleBrowser");
    EXPECT_FALSE(lyrics.isVisible());
    Live::Window()->DisplayLiveWindow();
    EXPECT_FALSE(lyrics.isVisible());
}

TEST_F(LiveWindow, PlaysTheStyleThatIsClicked) {
    MakeStyle("<< Waltz .sty");
    MakeStyle("Polka.sty");
    QFile(File("Styles/Odd.sty")).open(QIODevice::WriteOnly);
    InitialStyleFolder = File("Styles/");
    Control<StyleBrowser>().DisplayStyleList();

    auto& list = Control<CListBox>();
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
    Control<StyleBrowser>().DisplayStyleList();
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
    Pass(100);
    EXPECT_TRUE(OpenedStyleFile == File("Styles/Waltz46.sty"));
}

TEST_F(LiveWindow, GoesFromFolderToFolder) {
    QDir(File("")).mkpath("Styles/Dance/House");
    InitialStyleFolder = File("Styles/");
    auto& browser = Control<StyleBrowser>();
    auto& list = Control<CListBox>();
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
    Click("optLyricsViewer");
    auto& lyrics = Control<CTextField>();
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
    StopPlayingAndWait();
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_FALSE(JustStopped());
}

TEST_F(LiveWindow, RecordsAndSaves) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")));
    Engine(SetVoiceName)(0, "Piano 1/2");
    Engine(SetVoice)(0);
    Click("chkRecord");
    Live::Window()->CloseForReopening();
    Open<Live>();
    EXPECT_TRUE(Control<CCheckBox>("chkRecord").isChecked());
    Engine(LiveSetChord)(0, 0, -1);
    Pass(100);
    ASSERT_TRUE(Surface().Beat() > 0);
    StopPlayingAndWait();
    Click("chkRecord");
    Engine(LiveSetChord)(0, 0, -1);
    StopPlayingAndWait();

    InDialog(
        [] { RunMenuItem("FileSaveRecording"); },
        [this] {
            const QWidget& dialog = InFront();
            EXPECT_EQ(Control<CListBox>("RecordingList").count(), 1);
            Boxes.Files = {"/gone/take.mid", File("take")};
            Click("btnSave");
            const QRegularExpression told(R"(/[\d-]+ [\d-]+ Polka Piano 1-2-1 bars.mid\nUnable to save MIDI file)");
            EXPECT_TRUE(Boxes.Take().contains(told));
            Click("btnSave");
            EXPECT_FALSE(dialog.isVisible());
        });
    EXPECT_TRUE(QFile::exists(File("take.mid")));
    EXPECT_EQ(InitialMidiFolder, File(""));
}

TEST_F(LiveWindow, BeginsAPresetsSongUnmutedAndWithItsChannelsEachTime) {
    constexpr int space = 49;
    const auto volume = [] { return Engine(MidiPortGetController)(4, ControllerNumber::Volume); };
    AddEvent(0, 3 * 1920, MidiStatus::Controller + 4, ControllerNumber::Volume, 0);
    ASSERT_TRUE(SaveMidiFile(File("fade.mid"), 0));
    AssignPreset(43, LiveFileType::Song, File("fade.mid"));
    Engine(SetChannelMute)(7, 1);
    PressKey(A);
    Pass(7000);
    EXPECT_EQ(Engine(GetChannelMute)(7), 0);
    ASSERT_EQ(volume(), 0);
    PressKey(space);
    Pass(100);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    EXPECT_EQ(volume(), 100);
}

TEST_F(LiveWindow, PlaysOnWhenAPresetsFileIsDamaged) {
    MakeStyle("Polka.sty");
    ASSERT_TRUE(UseStyle(File("Styles/Polka.sty")) && WriteFile("", File("bad.mid"), "no music"));
    Engine(LiveSetChord)(0, 0, -1);
    for (const int32_t type : {LiveFileType::Song, LiveFileType::Style}) {
        AssignPreset(43, type, File("bad.mid"), "Other words");
        ClickKey(43);
        Pass(100);
        EXPECT_TRUE(Boxes.Take().startsWith("Unable to load"));
        EXPECT_EQ(Engine(IsPlaying)(), 1);
        EXPECT_EQ(liveFileType, LiveFileType::Style);
        EXPECT_EQ(Shown("Lyrics"), "");
    }
}

TEST_F(LiveWindow, FindsItsFilesInADataFolderThatHasMoved) {
    QDir(File("")).mkpath("Styles/Folk");
    QDir(File("")).mkpath("MIDI files");
    MakeStyle("Folk/Polka.sty");
    ASSERT_TRUE(SaveMidiFile(File("MIDI files/song.mid"), 0));
    AssignPreset(43, LiveFileType::Style, "/old/home/Styles/Folk/Polka.sty");
    AssignPreset(44, LiveFileType::Song, "/old/home/Song.mid");
    for (const int key : {A, S}) {
        PressKey(key);
        Pass(30);
    }
    EXPECT_EQ(OpenedStyleFile, File("Styles/Folk/Polka.sty"));
    EXPECT_EQ(OpenedMidiFile, File("MIDI files/song.mid"));

    OpenedStyleFile = "/old/home/Styles/Folk/Polka.sty";
    ASSERT_TRUE(SaveConfiguration(File("old.cfg")) && LoadConfiguration(File("old.cfg")));
    EXPECT_EQ(OpenedStyleFile, File("Styles/Folk/Polka.sty"));
    EXPECT_EQ(Boxes.Take(), "");
}

TEST_F(LiveWindow, HasADeliveredKeyForTheLyricsInFullSize) {
    constexpr int F4 = 118;
    Click("optLyricsViewer");
    PressKey(F4);
    Pass(15);
    EXPECT_EQ(Control("Lyrics").size(), Surface().size());
}

TEST_F(LiveWindow, ShowsAndFollowsTheLyricsOfAKaraokePreset) {
    for (int bar = 1; bar < 30; ++bar) AddText(0, bar * 1920, MetaType::Lyric, "line\r");
    ASSERT_TRUE(SaveMidiFile(File("words.kar"), 0));
    AssignPreset(43, LiveFileType::Karaoke, File("words.kar"));
    PressKey(A);
    Pass(40'500);
    auto& display = Control<Karaoke>();
    EXPECT_TRUE(display.isVisible());
    EXPECT_TRUE(display.OnScreen(19) && !display.OnScreen(0));
    StopPlayingAndWait();
    EXPECT_TRUE(display.OnScreen(0));

    MakeStyle("Polka.sty");
    Boxes.Files = {File("Styles/Polka.sty")};
    RunMenuItem("FileOpenStyleFile");
    EXPECT_FALSE(display.isVisible());
}

TEST_F(LiveWindow, BringsTheViewsBehindItToTheSongOfAPreset) {
    AddText(SequenceSlot::Song, 1920, MetaType::Lyric, "word");
    ASSERT_TRUE(SaveMidiFile(File("words.kar"), SequenceSlot::Song));
    InitSequence();
    const MainWindow& behind = Open(WindowId::Karaoke);
    Open<Live>();
    AssignPreset(43, LiveFileType::Karaoke, File("words.kar"));
    PressKey(A);
    Pass(100);
    EXPECT_EQ(behind.windowTitle(), "Sequencer Karaoke View - words.kar");
    EXPECT_EQ(Control<Karaoke>({}, behind).Layout().KaraokeText.size(), 1);
}
