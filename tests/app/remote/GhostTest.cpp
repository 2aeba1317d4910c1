#include <netinet/in.h>
#include <sys/socket.h>

#include <QApplication>
#include <QDir>
#include <QFile>
#include <QTest>
#include <random>

#include "Phone.h"
#include "ProgramTest.h"
#include "live/Live.h"
#include "live/keys/KeyAction.h"
#include "live/keys/Preset.h"
#include "platform/Progress.h"
#include "remote/Ghost.h"
#include "shared/files/SongsAndStyles.h"

using namespace GlobalStuff;

namespace {

/// The buttons 29 and 30 play the notes 60 and 61.
struct RemoteLive : ProgramTest {
    RemoteLive() {
        bDirectTouch = true;
        bStyleList = false;
        InitialStyleFolder = File("Styles/");
        Engine(SetVoice)(0);
        for (const int key : {43, 44})
            StoreKeyAction({.SelectedKey = key, .type1 = KeyActionType::Note, .note = 17 + key});
        Open<Live>();
    }

    static void MakeStyle(const QString& name) {
        Engine(SmfInit)(SequenceSlot::OfStyle(1));
        Engine(StylePartAdd)(1, "Main A", 1, 0, false, false);
        ASSERT_TRUE(SaveStyleFile(File("Styles/" + name), 1));
    }
};

using RemoteLink = RemoteLive;

}  // namespace

TEST_F(RemoteLink, JoinsAndSplitsMessagesAndDropsEndlessOnes) {
    Phone phone;
    phone.Say("bt29\r\nbt30\n\nup2");
    EXPECT_EQ(SentNotes(), "+60 +61 ");
    phone.Say("9\rup30\nbt99\nbt-5\nbt56\n");
    EXPECT_EQ(SentNotes(), "-60 -61 ");
    phone.Say("bt29" + QByteArray(100'000, ' ') + "bt29\nbt30\nup30\n");
    EXPECT_EQ(SentNotes(), "+61 -61 ");
}

TEST_F(RemoteLink, KeepsThePhoneAgainstStrangersAndAThousandConnections) {
    Phone phone;
    Caller page;
    page.Say("POST / HTTP/1.1\r\n\r\nbt29\n");
    page.AwaitEnd();
    for (int scan = 0; scan < 1000; ++scan) Caller().Say(scan % 2 ? "" : "bt");
    Await([] { return qApp->findChildren<QTcpSocket*>().size() == 1; });
    phone.Say("bt30\n");
    EXPECT_EQ(SentNotes(), "+61 ");
    EXPECT_TRUE(Ghost::IsConnected());
}

TEST_F(RemoteLink, ReleasesTheKeysOfAPhoneThatIsReplacedVanishesOrIsSwitchedOff) {
    Phone first;
    first.Say("bt29\n");
    Phone second;
    first.AwaitEnd();
    second.Say("bt30\n");
    second.abort();
    Await([] { return !Ghost::IsConnected(); });
    Phone third;
    third.Say("bt29\n");
    bRemoteEnabled = false;
    EXPECT_TRUE(Ghost::ApplySetting());
    EXPECT_FALSE(Ghost::IsConnected());
    EXPECT_EQ(SentNotes(), "+60 -60 +61 -61 +60 -60 ");
}

TEST_F(RemoteLink, ReleasesTheKeysOfAPhoneOutOfReachAndKeepsItsConnection) {
    Phone phone;
    phone.Say("bt29\n");
    QTest::qWait(3500);  // a finger that rests says nothing either
    EXPECT_EQ(SentNotes(), "+60 ");

    const auto dropPacketsBelow = [&](int hopsLeft) {
        return setsockopt(int(phone.socketDescriptor()), IPPROTO_IP, IP_MINTTL, &hopsLeft, sizeof hopsLeft) == 0;
    };
    ASSERT_TRUE(dropPacketsBelow(255));  // that is all of them
    Await([] { return SentNotes() == "-60 "; });
    ASSERT_TRUE(dropPacketsBelow(0));
    phone.Say("up29\nbt30\nup30\n");
    EXPECT_EQ(SentNotes(), "+61 -61 ");
}

TEST_F(RemoteLink, EndsAPhoneThatNeverReads) {
    Phone phone;
    phone.Back->setReadBufferSize(1);
    phone.Say("bt29\n");
    Await([] {
        Ghost::Send(QByteArray(100'000, 'x'));
        return !Ghost::IsConnected();
    });
    phone.AwaitEnd();
    EXPECT_EQ(SentNotes(), "+60 -60 ");
}

TEST_F(RemoteLink, SurvivesRandomMessagesAndLogsFewOfThem) {
    bStyleList = true;
    const QByteArrayList pieces{"bt",  "up", "li", "\n", "\n", "\r", "29", "30", "0", "-", "9", QByteArray(1, 0),
                                "\xFF"};
    std::mt19937 random(23);
    QByteArray bytes;
    while (bytes.size() < 30'000) bytes += pieces[qsizetype(random() % pieces.size())];
    Phone phone;
    phone.Say(bytes);
    phone.disconnectFromHost();
    Await([] { return !Ghost::IsConnected(); });
    const QByteArray notes = QByteArray::fromStdString(SentNotes());
    EXPECT_TRUE(notes.contains("+60"));
    for (const QByteArray& note : notes.split(' '))
        if (note.startsWith('+')) {
            EXPECT_GT(notes.lastIndexOf('-' + note.mid(1) + ' '), notes.lastIndexOf(note + ' '));
        }
    QFile log(File("log.txt"));
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    EXPECT_LT(log.readAll().count('\n'), 30);  // the clock stands still
}

TEST_F(RemoteLink, OpensTheWindowOnlyForACommandAndHandsNothingOnDuringABatch) {
    Phone phone;
    {
        const Progress batch;
        phone.Say("bt29\n");
    }
    EXPECT_EQ(SentNotes(), "");
    Open(WindowId::Sequencer);
    Live::Window()->close();
    phone.Say("hello\n");
    EXPECT_FALSE(Live::IfOpen());
    phone.Say("bt29\n");
    EXPECT_EQ(SentNotes(), "+60 ");
}

TEST_F(RemoteLink, OpensNoWindowBeneathADialog) {
    Phone phone;
    Open(WindowId::Sequencer);
    Live::Window()->close();
    InDialog([] { RunMenuItem("EditQuantize"); }, [&] { phone.Tap(29); });
    EXPECT_FALSE(Live::IfOpen());
}

TEST_F(RemoteLink, TheSwitchGoesBackWhenThePortIsTaken) {
    QTcpServer other;
    other.setProxy(QNetworkProxy::NoProxy);
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    Ghost::ReceivePort = other.serverPort();
    InDialog([] { RunMenuItem("FilePreference"); },
             [&] {
                 auto& box = Control<CCheckBox>("chkRemote");
                 box.click();
                 EXPECT_TRUE(Boxes.Take().contains("is in use"));
                 EXPECT_FALSE(box.isChecked() || bRemoteEnabled);
                 other.close();
                 box.click();
                 EXPECT_FALSE(other.listen(QHostAddress::LocalHost, Ghost::ReceivePort));
             });
}

TEST_F(RemoteLink, FollowsABackup) {
    Ghost::ReceivePort = 0;
    for (const bool enabled : {true, false}) {
        bRemoteEnabled = enabled;
        ASSERT_TRUE(SaveConfiguration(File("backup.cfg")));
        bRemoteEnabled = !enabled;
        Boxes.Answers = {QMessageBox::Yes};
        Boxes.Files = {File("backup.cfg")};
        InDialog([] { RunMenuItem("FilePreference"); }, [] { Click("btnLoad"); });
        QTcpServer other;
        other.setProxy(QNetworkProxy::NoProxy);
        EXPECT_EQ(other.listen(QHostAddress::LocalHost, Ghost::ReceivePort), !enabled);
    }
}

TEST_F(RemoteLive, SendsItsKeysOnEverySurface) {
    StoreKeyAction({.SelectedKey = 20, .type1 = KeyActionType::Preset, .KeyLabel = "R&B\nx"});
    for (const int surface : {KeySurfaceType::ComputerKeyboard, KeySurfaceType::Buttons}) {
        LiveUItype = surface;
        LiveUIbuttons = 4;
        Live::Window()->CloseForReopening();
        Open<Live>();
        const QStringList form = Phone().Heard();
        ASSERT_EQ(form.size(), 117);
        EXPECT_EQ(form.first(2), QStringList({"ss-3-1", "fc0000"}));
        EXPECT_EQ(form.sliced(16, 2), QStringList({"st0700R&B x", "ss0701"}));
        EXPECT_EQ(form.last(3), QStringList({"st-100", "ss-1-1", "ss-2-1"}));
    }
}

TEST_F(RemoteLive, WithoutDirectTouchAKeyGoesDownAtTheReleaseAndComesUpByItself) {
    bDirectTouch = false;
    Phone phone;
    phone.Say("bt29\n");
    EXPECT_EQ(SentNotes(), "");
    phone.Say("up29\nup29\n");
    Pass(180);
    EXPECT_EQ(SentNotes(), "+60 -60 +60 ");
    Pass(30);
    EXPECT_EQ(SentNotes(), "-60 ");
}

TEST_F(RemoteLive, SendsItsKeysAgainAfterItsOwnMenuKeysAndPresets) {
    MakeStyle("a.sty");
    CPreset preset = ReadPreset(14);
    preset.FileType = LiveFileType::Style;
    preset.FilePath = File("Styles/a.sty");
    StoreKeyAction({.SelectedKey = 14, .type1 = KeyActionType::Preset, .KeyLabel = "Song"});
    StorePreset(14, preset);
    StoreKeyAction({.SelectedKey = 15, .type1 = KeyActionType::SubMenu, .KeyLabel = "More"});
    Engine(LiveDoFunction)(LiveFunctionNumber::ExitMenu);
    Live::Window()->DisplayKeyLabels();
    Phone phone;
    EXPECT_TRUE(phone.Heard().contains("ss0202"));
    EXPECT_EQ(phone.Tap(1).size(), 112);
    EXPECT_EQ(OpenedStyleFile, preset.FilePath);
    Live::Window()->DisplayKeyLabels();
    EXPECT_EQ(phone.Heard(), QStringList());
    const QStringList menu = phone.Tap(2);
    EXPECT_EQ(menu.size(), 112);
    EXPECT_FALSE(menu.contains("st0200More"));
}

TEST_F(RemoteLive, APresetKeepsWhatAnotherWindowIsRecording) {
    ASSERT_TRUE(SaveMidiFile(File("a.mid"), SequenceSlot::Song));
    CPreset preset = ReadPreset(14);
    preset.FileType = LiveFileType::Song;
    preset.FilePath = File("a.mid");
    StoreKeyAction({.SelectedKey = 14, .type1 = KeyActionType::Preset});
    StorePreset(14, preset);
    Phone phone;
    Open(WindowId::Sequencer);
    InDialog([] { RunMenuItem("EditQuantize"); }, [&] { phone.Tap(1); });
    EXPECT_EQ(OpenedMidiFile, "");

    Engine(MidiPortSetMidiInOpen)(0, 1);
    Click("chkRecord");
    Click("btnPlay");
    for (const uint8_t velocity : {90, 0}) {
        Pass(300);
        Receive({MidiStatus::NoteOn, 72, velocity});
    }
    Boxes.Answers = {QMessageBox::Cancel};
    phone.Tap(1);
    EXPECT_TRUE(Boxes.Take().contains("Sequence has been changed"));
    EXPECT_EQ(Engine(SmfIsDirty)(SequenceSlot::Song), 1);
}

TEST_F(RemoteLive, BrowsesStylesOnlyWithTheStyleList) {
    QDir(File("Styles")).mkdir("Pop");
    MakeStyle("Pop/b.sty");
    Control<StyleBrowser>().DisplayStyleList();
    bStyleList = true;
    Phone phone;
    const QStringList form = phone.Heard();
    EXPECT_EQ(form.first(3), QStringList({"ss-3-1", "st-100Searching files...", "al0000<< Devices"}));
    EXPECT_EQ(form[form.indexOf("fc0000") - 1], "st-100Selected folder: " + File("Styles/"));
    EXPECT_EQ(form.last(), "ss-301");
    const QStringList list = phone.Touch(RowIn(form, ">> Pop"));
    EXPECT_EQ(list.first(3), QStringList({"ss-301", "cl0000", "st-100Searching files..."}));
    EXPECT_EQ(list.last(3), QStringList({"st-100Selected folder: " + File("Styles/Pop/"), "ss-3-1", "ss-301"}));
    bStyleList = false;
    phone.Touch(RowIn(list, "b.sty"));
    EXPECT_EQ(OpenedStyleFile, "");
    bStyleList = true;
    phone.Touch(RowIn(list, "b.sty"));
    EXPECT_EQ(OpenedStyleFile, File("Styles/Pop/b.sty"));
}
