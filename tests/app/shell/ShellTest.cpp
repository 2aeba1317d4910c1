#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QDir>
#include <QFile>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <csignal>
#include <queue>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "platform/Messages.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Instruments.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Log.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "shell/App.h"
#include "song/Crv.h"

using namespace GlobalStuff;

namespace {

struct TestWindow : MainWindow, OneWindow<TestWindow> {
    static constexpr int32_t Number = WindowId::MultiVoices;
    TestWindow() : MainWindow(Number) {}
    bool AgreesToClose() override { return agrees; }
    void Closing() override { ++closed; }
    void KeyChanged(int32_t key, bool down) override { keys += QString(down ? "+%1 " : "-%1 ").arg(key); }
    inline static bool agrees = true;
    inline static QString keys;
    inline static int closed = 0;
};

struct MainWindows : ProgramTest {
    /// Ends the program that App::Open has started.
    static void Quit() {
        QTimer::singleShot(0, qApp, [] { Command::Find("FileQuit")->Run(); });
        EXPECT_EQ(App::exec(), 0);
        App::Instance().Close();
        bClosing = false;
    }
};

QByteArray LogText(const QTemporaryDir& folder) {
    QFile log(folder.filePath("log.txt"));
    return log.open(QIODevice::ReadOnly) ? log.readAll() : QByteArray();
}

}  // namespace

TEST(Menus, ShowWhatBelongsToWindowAndEdition) {
    const struct {
        const char* item;
        int32_t edition;
        std::vector<int32_t> windows;
    } cases[] = {
        {"FileOpenMidiFile", 1, {1, 5, 6, 7, 8, 9}},
        {"FileOpenMidiFile", 3, {1, 5, 6, 7, 8, 9}},
        {"FileOpenMidiFile", 4, {1, 5, 6, 7, 8}},
        {"FileOpenStyleFile", 1, {2, 4}},
        {"FileNewStyleFile", 1, {2}},
        {"FileNewPlaylist", 1, {}},
        {"FileNewPlaylist", 3, {9}},
        {"FileSaveRecording", 1, {4}},
        {"FilePrint", 1, {7}},
        {"FileExportMidiFile", 4, {11}},
        {"EditUndo", 1, {1, 2, 5, 6, 7, 8, 9}},
        {"EditTweak", 1, {1, 2, 5, 6, 7, 8, 9}},
        {"EditTweak", 3, {}},
        {"EditQuantize", 3, {1, 5, 6, 7, 8, 9}},
        {"EditExtractLyrics", 2, {}},
        {"VariationAdd", 1, {2}},
        {"WindowMirandol", 1, {}},
        {"WindowCrv", 4, {-1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
        {"TrackQuantize", 1, {-1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}},
    };
    MenuBar1 menus;
    for (const auto& test : cases) {
        std::vector<int32_t> shown;
        for (int32_t window = -1; window <= 12; ++window) {
            menus.ShowItems(window, test.edition);
            if (menus.Item(test.item)->isVisible()) shown.push_back(window);
        }
        EXPECT_EQ(shown, test.windows) << test.item << " in edition " << test.edition;
    }
}

TEST(Menus, ComeAliveWithTheirCommandAndSurviveItsFailure) {
    MenuBar1 menus;
    QAction* item = menus.Item("FilePrint");
    menus.EnableItems();
    EXPECT_FALSE(item->isEnabled());

    static int runs;
    runs = 0;
    const Command print("FilePrint", [] {
        if (++runs == 1) throw std::out_of_range("page");
    });
    menus.EnableItems();
    EXPECT_TRUE(item->isEnabled());
    EXPECT_EQ(FailuresIn([item] { item->trigger(); }), "App.FilePrint");
    item->trigger();
    EXPECT_EQ(runs, 2);
}

TEST_F(MainWindows, HaveTheMenusWithTheirShortcuts) {
    TestWindow::Open();
    TestWindow* window = TestWindow::Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    const auto preferences = [window] { QTest::keyClick(window, Qt::Key_Comma, Qt::ControlModifier); };
    window->ShowMenus(false);
    EXPECT_FALSE(OpensDialog(preferences));
    window->ShowMenus(true);
    EXPECT_TRUE(OpensDialog(preferences));
    window->CloseForReopening();
}

TEST_F(MainWindows, AreOpenFromTheirCreationToTheirClose) {
    TestWindow::Open();
    TestWindow* window = TestWindow::Window();
    EXPECT_EQ(CurrentWindow, TestWindow::Number);
    EXPECT_EQ(foreGroundWindow, TestWindow::Number);
    EXPECT_EQ(windowsOpenCount, 1);

    TestWindow::agrees = false;
    EXPECT_FALSE(window->close());
    EXPECT_EQ(TestWindow::IfOpen(), window);
    window->CloseForReopening();
    EXPECT_EQ(TestWindow::IfOpen(), nullptr);
    EXPECT_EQ(foreGroundWindow, -1);
    TestWindow::Open();
    EXPECT_NE(TestWindow::Window(), window);
    EXPECT_EQ(windowsOpenCount, 1);

    TestWindow::agrees = true;
    EXPECT_TRUE(TestWindow::Window()->close());
    EXPECT_EQ(windowsOpenCount, 0);
    EXPECT_TRUE(std::exchange(bClosing, false)) << "closing the last window ends the program";
}

TEST_F(MainWindows, ReleaseTheirKeysWhenSomebodyTypesOrAnotherWindowComes) {
    constexpr int A = 0, S = 1;
    TestWindow::Open();
    TestWindow* window = TestWindow::Window();
    auto* text = new QLineEdit(window);
    text->show();
    window->setCentralWidget(new QWidget);
    ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    window->centralWidget()->setFocus();
    TestWindow::keys.clear();
    KeyDown(A);
    KeyDown(S);
    KeyUp(A);
    EXPECT_EQ(TestWindow::keys, "+0 +1 -0 ");
    text->setFocus();
    PollKeyboard();
    KeyDown(A);
    EXPECT_EQ(TestWindow::keys, "+0 +1 -0 -1 ");
    window->centralWidget()->setFocus();
    PollKeyboard();
    EXPECT_EQ(TestWindow::keys, "+0 +1 -0 -1 +0 +1 ");
    window->Deactivate(nullptr);
    EXPECT_EQ(TestWindow::keys, "+0 +1 -0 -1 +0 +1 -0 -1 ");
    KeyUp(A);
    KeyUp(S);
    EXPECT_EQ(TestWindow::keys, "+0 +1 -0 -1 +0 +1 -0 -1 ");
    window->CloseForReopening();
}

TEST_F(MainWindows, OwnAFileDialogAlsoBehindAQuestion) {
    TestWindow::Open();
    TestWindow* window = TestWindow::Window();
    ASSERT_TRUE(QTest::qWaitForWindowActive(window));
    Tell("A question");
    const QWidget* owner = nullptr;
    QTimer::singleShot(0, [&] { owner = QApplication::activeModalWidget()->parentWidget(); });
    AskFileToSave("Save", FileTypes::MidifilesAndStyles, {}, "a.mid");
    EXPECT_EQ(owner, window);
    window->CloseForReopening();
}

TEST_F(MainWindows, OneOpensInEveryEditionAndEndsWithTheProgram) {
    for (const int32_t edition : {1, 2, 3, 4}) {
        ASSERT_TRUE(App::Instance().Open(edition));
        EXPECT_EQ(windowsOpenCount, 1);
        Quit();
        EXPECT_EQ(windowsOpenCount, 0);
    }
}

TEST_F(MainWindows, OpenWithTheDeliveredSettingsWhenTheUsersAreDamaged) {
    ASSERT_TRUE(App::Instance().Open(1));
    Quit();
    const QString settings = fDocuments + CfgFileName;
    ASSERT_TRUE(WriteFile("", settings, "damaged"));
    OpenedStyleFile.clear();
    ctrlDefault7 = 0;

    ASSERT_TRUE(App::Instance().Open(1));
    EXPECT_EQ(Boxes.Take().section('\n', 0, 0), "Unable to load configuration " + settings);
    EXPECT_EQ(OpenedStyleFile, fDocuments + "Styles/Country.sty");
    EXPECT_EQ(ctrlDefault7, 100);
    Quit();
    EXPECT_EQ(ReadFile("", settings + ".damaged"), QByteArray("damaged"));
    EXPECT_NE(ReadFile("", settings), QByteArray("damaged"));
}

TEST_F(MainWindows, NameAnOutputThatIsHeldAtTheStart) {
    ASSERT_TRUE(App::Instance().Open(1));
    ASSERT_TRUE(Engine(MidiPortSetChannelDevice)(MidiChannel::Drums, 2));
    Quit();
    Engine(ZephTestRefuse)(2);

    ASSERT_TRUE(App::Instance().Open(1));
    RunEventLoop();
    EXPECT_EQ(Boxes.Take().count("\"Test out 1\" can't be opened"), 1);
    EXPECT_TRUE(ReadFile("", fDocuments + "log.txt").value_or("").contains("Test out 1"));
    Quit();
}

TEST_F(MainWindows, StayWhenAChangedSongIsNotToBeLost) {
    App& app = App::Instance();
    ASSERT_TRUE(app.Open(1));
    Engine(SmfSetDirty)(0);
    Boxes.Answers = {QMessageBox::Cancel, QMessageBox::Cancel, QMessageBox::No};
    QTimer::singleShot(0, &app, [] {
        EXPECT_FALSE(WindowOrder::Front()->close());
        Command::Find("FileQuit")->Run();
        EXPECT_EQ(windowsOpenCount, 1);
        EXPECT_FALSE(bClosing);
        EXPECT_TRUE(WindowOrder::Front()->close());
    });
    EXPECT_EQ(App::exec(), 0);
    EXPECT_EQ(Boxes.Take().count("Sequence has been changed"), 3);
    app.Close();
    bClosing = false;
}

TEST_F(MainWindows, AskAgainAfterAQuitThatADialogHasRefused) {
    struct Stubborn : QDialog {
        void reject() override {}
    };
    ASSERT_TRUE(App::Instance().Open(EditionCode::Tavrolo));
    Stubborn dialog;
    dialog.open();
    QEvent quit(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &quit);
    EXPECT_FALSE(quit.isAccepted());
    EXPECT_FALSE(bClosing) << "later work would be dropped without a question";
    dialog.accept();
    Quit();
}

TEST_F(MainWindows, StayWhenARecordingIsNotToBeLost) {
    ASSERT_TRUE(App::Instance().Open(1));
    PlayButtonAction(PushButton("Play"), 0, 0, false, false, 1);
    Engine(MidiPortSendShort)(144, 60, 100);
    Boxes.Answers = {QMessageBox::Cancel};
    EXPECT_FALSE(App::Instance().CancelClose());
    EXPECT_TRUE(Boxes.Take().startsWith("Sequence has been changed"));
    Engine(SmfInit)(0);
    Quit();
}

TEST_F(MainWindows, ShowTheSongAgainAfterAQuitThatWasGivenUpWhileASheetPlayed) {
    ASSERT_TRUE(App::Instance().Open(EditionCode::Tavrolo));
    Engine(SmfSetDirty)(SequenceSlot::Song);
    ASSERT_TRUE(Open<Crv>().OpenSongFile(fDocuments + "Songs/Home on the range.sng"));
    Click("btnPlay");
    ASSERT_EQ(CurrentSeqId, SequenceSlot::SongPlayer);
    Boxes.Answers = {QMessageBox::Yes};  // but no name is given
    EXPECT_FALSE(App::Instance().CancelClose());
    EXPECT_TRUE(Boxes.Take().startsWith("Sequence has been changed"));
    EXPECT_EQ(CurrentSeqId, SequenceSlot::Song) << "the next Save would write the sheet over the song";
    InitSequence();
    Quit();
}

TEST_F(MainWindows, KeepTheSettingsWhenTheSystemEndsTheProgram) {
    App& app = App::Instance();
    ASSERT_TRUE(app.Open(1));
    QFile::remove(fDocuments + CfgFileName);
    Engine(SmfSetDirty)(0);
    Boxes.Answers = {QMessageBox::Cancel, QMessageBox::Cancel, QMessageBox::Cancel};
    for (const int number : {SIGHUP, SIGINT}) std::signal(number, SIG_DFL);  // however the tests were started
    App::CatchSignals();
    const auto isCaught = [](int number) {  // not while the one before waits for its answer
        struct sigaction action {};
        sigaction(number, nullptr, &action);
        return action.sa_handler != SIG_DFL && action.sa_handler != SIG_IGN;
    };
    std::queue<int> waiting({SIGINT, SIGINT, SIGHUP, SIGTERM});
    QTimer sender;
    sender.callOnTimeout([&] {
        if (waiting.empty() || !isCaught(SIGINT) || !isCaught(SIGHUP)) return;
        std::raise(waiting.front());
        waiting.pop();
    });
    sender.start(10);
    EXPECT_EQ(App::exec(), 0);
    EXPECT_EQ(windowsOpenCount, 0);
    app.Close();
    bClosing = false;
    EXPECT_EQ(Boxes.Take().count("Sequence has been changed"), 3)
        << "asked at each Ctrl+C and hang-up, and not by the system";
    EXPECT_TRUE(QFile::exists(fDocuments + CfgFileName));
}

TEST_F(MainWindows, LeaveASignalIgnoredThatWas) {
    const auto before = std::signal(SIGHUP, SIG_IGN);
    App::CatchSignals();
    EXPECT_EQ(std::signal(SIGHUP, before), SIG_IGN);
}

TEST_F(MainWindows, WaitForNobodyWhenTheSystemEndsTheProgram) {
    App& app = App::Instance();
    ASSERT_TRUE(app.Open(1));
    QTimer::singleShot(0, [] {
        QDialog question;
        std::raise(SIGTERM);
        question.exec();
        Tell("Something has failed");
    });
    EXPECT_EQ(App::exec(), 0);
    CfgFileName = "nowhere/a.cfg";
    app.Close();
    EXPECT_EQ(Boxes.Take(), "");
}

TEST_F(MainWindows, KeepTheSettingsWhenTheDisplayGoesAway) {
    ASSERT_TRUE(App::Instance().Open(1));
    PianoVelocity = 33;
    qWarning("The X11 connection broke (error 1). Did the X11 server die?");
    ASSERT_TRUE(LoadConfiguration(File("tavrolo.cfg")));
    EXPECT_EQ(PianoVelocity, 33);
}

TEST_F(MainWindows, OverwriteNoFileThatCouldNotBeRead) {
    App& app = App::Instance();
    ASSERT_TRUE(app.Open(1));
    Quit();
    const QString settings = File(CfgFileName), names = File(InsFileName);
    const QByteArray cut = ReadFile("", names)->left(500);
    ASSERT_TRUE(WriteFile("", names, cut) && WriteFile("", settings + ".damaged", "first") &&
                WriteFile("", settings, "second"));
    InsBank.clear();
    ASSERT_TRUE(app.Open(1));
    Quit();
    EXPECT_TRUE(Boxes.Take().contains("The default settings are in use. The damaged file is kept as " + settings +
                                      ".damaged2"));
    EXPECT_EQ(ReadFile("", settings + ".damaged"), QByteArray("first"));
    EXPECT_EQ(ReadFile("", settings + ".damaged2"), QByteArray("second"));
    EXPECT_EQ(ReadFile("", names), cut);

    ASSERT_TRUE(QFile::remove(settings) && QDir().mkdir(settings));  // can't be read, whoever runs the tests
    ASSERT_TRUE(app.Open(1));
    Quit();
    EXPECT_TRUE(QFileInfo(settings).isDir());
    EXPECT_FALSE(Boxes.Take().contains("Unable to save"));
}

TEST(Log, KeepsEveryLineInOrder) {
    const QTemporaryDir folder;
    OpenLog(folder.path());
    LogLine(1, "first");
    LogLine(3, "dropped");
    LogLine(-1, "second");
    OpenLog(folder.path());
    LogLine(2, "third");
    QStringList texts;
    for (const QByteArray& line : LogText(folder).split('\n')) texts += line.mid(20);
    EXPECT_EQ(texts, (QStringList{"first", "second", "third", ""}));

    OpenLog(folder.filePath("missing"));
    LogLine(1, "to standard error");
}
