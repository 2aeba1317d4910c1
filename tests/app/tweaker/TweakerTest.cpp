#include <sys/resource.h>

#include <QDir>
#include <QProgressBar>
#include <QTabWidget>
#include <QTest>
#include <csignal>
#include <map>

#include "ProgramTest.h"
#include "platform/Controls.h"
#include "platform/Progress.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Edits.h"
#include "shared/play/Transport.h"
#include "tweaker/Rule.h"

using namespace GlobalStuff;

namespace {

QByteArray Contents(const QString& file) { return ReadFile("file", file).value_or(""); }

QByteArray Scheme() {
    QByteArray data(Engine(TweakerSaveSchemePrepare)(), '\0');
    Engine(GetBuffer)(RoomIn(data), static_cast<int32_t>(data.size()));
    return data;
}

/// The channel messages of a song or style.
QString Music(int32_t slot) {
    QString music;
    for (const SongEvent& event : EventsOf(slot)) {
        if (!IsChannelMessage(event.status)) continue;
        music += QString("%1 %2 %3 %4,").arg(event.ticks).arg(event.status).arg(event.value1).arg(event.value2);
    }
    return music;
}

QString MusicOf(const QString& file) {
    return LoadMidiFile(file, SequenceSlot::Spare) ? Music(SequenceSlot::Spare) : "";
}

QString Rules() {
    QStringList rows;
    auto& list = Control<CListBox>("lstRules");
    for (int row = 0; row < list.count(); ++row) rows += list.item(row)->text() + (row == list.ListIndex() ? "*" : "");
    return rows.join(", ");
}

void Tweak(const std::function<void()>& work) {
    InDialog([] { RunMenuItem("EditTweak"); }, work);
}

void TurnTo(int page) { Control<QTabWidget>().setCurrentIndex(page); }

/// Types into a field and leaves the edit open.
void BeginToType(const QString& field, const QString& text) {
    Click(field);
    QTest::keyClicks(&Control(field), text);
}

struct Tweaker : ProgramTest {
    explicit Tweaker(int32_t window = WindowId::Sequencer) { Open(window); }

    /// Presses a button that asks for a file, and gives the messages that follow the choice.
    QString WithFile(const QString& button, const QString& name) {
        Boxes.Files = {File(name)};
        Click(button);
        return Boxes.Take().section('\n', 1);
    }
};

TEST_F(Tweaker, StoresEachControlInItsOwnPlaceAndShowsItThere) {
    const std::map<QString, QString> choices = {{"popSelectChannel", "16"},
                                                {"popSelectPatch", "000-Acoustic Grand Piano"},
                                                {"popSelectCtrl0", "1"},
                                                {"popSelectCtrl32", "2"},
                                                {"popNewChannel", "4"},
                                                {"popNewPatch", "127-Gunshot"},
                                                {"popNewCtrl0", "5"},
                                                {"popNewCtrl32", "6"},
                                                {"popPreferedLowKey", "C3"},
                                                {"popPreferedHighKey", "C5"},
                                                {"popOutsideRangeAction", "Transpose into range"}};
    const QByteArray untouched = Scheme();
    Tweak([&] {
        Click("optInstrument");
        EXPECT_EQ(Rules(), "instrument Any/Any/Any*");
        Click("optChannel");
        EXPECT_EQ(Scheme(), untouched);
        for (const auto& choice : choices) Choose(choice.first, choice.second);
        EXPECT_EQ(Rules(), "channel 16*");
        Click("optInstrument");
    });
    const TweakerRule rule = *TweakerRule::Read(0);
    EXPECT_EQ(
        (std::vector{rule.kind, rule.channel, rule.patch, rule.bankMsb, rule.bankLsb, rule.newChannel, rule.newPatch,
                     rule.newBankMsb, rule.newBankLsb, rule.lowKey, rule.highKey, rule.outsideAction}),
        (std::vector{2, 15, 0, 1, 2, 3, 127, 5, 6, 36, 60, 2}));
    const QByteArray stored = Scheme();
    Tweak([&] {
        EXPECT_EQ(Rules(), "instrument 000-Acoustic Grand Piano/1/2*");
        for (const auto& choice : choices) EXPECT_EQ(Shown(choice.first), choice.second);
        Click("optChannel");
        Click("optInstrument");
    });
    EXPECT_EQ(Scheme(), stored);
}

TEST_F(Tweaker, ShowsTheNearestRowForAForeignValue) {
    TweakerRule{.kind = TweakerRule::ByChannel, .channel = 40, .newPatch = -7, .highKey = 300}.Store(0);
    Engine(TweakerSetNote)(0, 0, 0, 200, 150);
    Tweak([] {
        EXPECT_EQ(Rules(), "channel 16*");
        EXPECT_EQ(Shown("lstNotes"), "C0 -> G10 (+150)");
        Choose("popNewChannel", "2");
    });
    const TweakerRule rule = *TweakerRule::Read(0);
    EXPECT_EQ((std::vector{rule.channel, rule.newPatch, rule.highKey, rule.outsideAction}),
              (std::vector{15, -1, 127, 1}));
}

TEST_F(Tweaker, KeepsRowsAndRulesInStep) {
    Tweak([] {
        for (const char* channel : {"2", "3", "4"}) {
            Click("btnAddRule");
            Choose("popSelectChannel", channel);
        }
        Click("btnDeleteRule");
        Choose("lstRules", 0);
        Click("btnDeleteRule");
        EXPECT_EQ(Rules(), "channel 2*, channel 3");
        Choose("popSelectChannel", "9");
        EXPECT_EQ(TweakerRule::Read(1)->channel, 8);
        Choose("lstRules", 1);
        Click("btnResetRule");
        Type("txtComment", "Für den Expander");
    });
    Tweak([] {
        EXPECT_EQ(Rules(), "channel 9*, channel 1");
        Click("btnDeleteRule");
        EXPECT_EQ(Shown("txtComment"), "Für den Expander");
        Click("btnDeleteRule");
        EXPECT_EQ(Rules(), "channel 1*");
        EXPECT_EQ(Shown("txtComment"), "");
    });
}

TEST_F(Tweaker, KeepsAFilterThatIsStillBeingTyped) {
    Tweak([] {
        BeginToType("SysexFilter0", "f0 43");
        Click("btnAddRule");
        EXPECT_EQ(Shown("SysexFilter0"), "F0 43 ");
        BeginToType("SysexFilter4", "f07e");
    });
    EXPECT_EQ(TextOf(Engine(TweakerGetSysexFilter), 4), "F0 7E ");
}

TEST_F(Tweaker, EditsTheTables) {
    Tweak([] {
        TurnTo(1);
        Choose("lstNotes", "C5");
        for (const auto& [typed, row] :
             {std::pair("150", "C5 (+99)"), {"-12.9", "C5 (-12)"}, {"abc", "C5"}, {"20", "C5 (+20)"}}) {
            Type("txtVelocityIncrease", typed);
            EXPECT_EQ(Shown("lstNotes"), row);
        }
        Choose("popNewPitch", "D5");
        Click("optNoteDelete");
        EXPECT_EQ(Shown("lstNotes"), "C5 delete");
        Click("optNoteDelete");
        BeginToType("txtVelocityIncrease", "30");
        Choose("lstNotes", "C3");
        EXPECT_EQ(Shown("txtVelocityIncrease"), "0");
        Choose("lstNotes", "C5 -> D5 (+30)");

        TurnTo(2);
        Choose("lstControllers", "7");
        Type("txtValueIncrease", "-50");
        EXPECT_EQ(Shown("lstControllers"), "7 (-50)");
        Click("btnResetControllersTable");
        EXPECT_EQ(Control<CListBox>("lstControllers").item(7)->text(), "7");
        EXPECT_EQ(Control<CListBox>("lstNotes").item(60)->text(), "C5 -> D5 (+30)");
    });
}

TEST_F(Tweaker, ExchangesSchemesAndTablesAsFilesAndRefusesForeignOnes) {
    Engine(TweakerSetNote)(0, 0, 0, 2, 10);
    Engine(TweakerSetCtrl)(0, 0, 1, 0);
    Tweak([&] {
        TurnTo(1);
        EXPECT_EQ(WithFile("btnExportNotesTable", "a"), "");
        TurnTo(2);
        EXPECT_EQ(WithFile("btnExportControllersTable", "a"), "");
        Click("btnAddRule");
        EXPECT_EQ(WithFile("btnImportControllersTable", "a.cct"), "");
        EXPECT_EQ(Shown("lstControllers") + Shown("lstNotes"), "0 deleteC0");
        TurnTo(1);
        EXPECT_EQ(WithFile("btnImportNotesTable", "a.nct"), "");
        EXPECT_EQ(Shown("lstNotes"), "C0 -> D0 (+10)");

        BeginToType("SysexFilter1", "f0");
        EXPECT_EQ(WithFile("btnExportScheme", "a"), "");
        const QByteArray scheme = Scheme();
        Click("btnResetScheme");
        EXPECT_EQ(WithFile("btnImportScheme", "a.tws"), "");
        EXPECT_EQ(Rules() + Shown("SysexFilter1"), "channel 1*, channel 1F0 ");

        WriteFile("file", File("short.tws"), scheme.chopped(1));
        WriteFile("file", File("zeros.tws"), QByteArray(2000, '\0'));
        for (const char* name : {"short.tws", "zeros.tws", "a.nct"})
            EXPECT_TRUE(WithFile("btnImportScheme", name).startsWith("Unable to load tweaker scheme " + File(name)));
        for (const char* name : {"a.tws", "a.cct"})
            EXPECT_TRUE(WithFile("btnImportNotesTable", name).contains(File(name)));
        EXPECT_EQ(Scheme(), scheme);

        WriteFile("file", File("no rules.tws"), QByteArray(16, '\0'));
        EXPECT_EQ(WithFile("btnImportScheme", "no rules.tws"), "");
        for (const char* button : {"btnExportNotesTable", "btnResetNotesTable", "optNoteDelete", "btnDeleteRule",
                                   "btnResetRule", "btnImportNotesTable"})
            Click(button);
        EXPECT_EQ(Boxes.Take(), "Add a rule first.");
    });
}

TEST_F(Tweaker, ConvertsTheOpenSongAsOneUndoStep) {
    AddEvent(0, 0, MidiStatus::Program, 5);
    Tweak([] {
        Choose("popNewChannel", "2");
        Click("btnStart");
    });
    EXPECT_EQ(Music(0), "0 193 5 0,");
    RunMenuItem("EditUndo");
    EXPECT_EQ(Music(0), "0 192 5 0,");
}

/// Three songs in "from", and one of the user's that is open.
struct TweakedFolder : Tweaker {
    explicit TweakedFolder(int32_t window = WindowId::Sequencer) : Tweaker(window) {
        QDir(File("")).mkpath("from/folder.mid");
        QDir(File("")).mkpath("to");
        int32_t program = 0;
        for (const char* name : {"from/a.mid", "from/B.KAR", "from/c.mid", "own.mid"}) {
            Engine(SmfInit)(0);
            AddEvent(0, 0, MidiStatus::Program, ++program);
            SaveMidiFile(File(name), 0);
        }
        OpenedMidiFile = File("own.mid");
    }

    /// Gives whether the window has stayed open.
    bool Run(const QString& to = "to") {
        bool stayed = false;
        Tweak([&] {
            const QWidget& window = InFront();
            Choose("popSingleMultiFile", "Multi file conversion");
            WithFile("btnFromFolder", "from");
            WithFile("btnToFolder", to);
            Click("btnStart");
            stayed = window.isVisible();
        });
        EXPECT_FALSE(Progress::IsOpen() || QApplication::overrideCursor());
        return stayed;
    }

    static QString Copies() {
        return QDir(File("to")).entryList(QDir::Files | QDir::Hidden, QDir::IgnoreCase).join(' ');
    }
    static bool SongIsClosed() { return Music(0).isEmpty() && OpenedMidiFile.isEmpty(); }
};

TEST_F(TweakedFolder, GetsCopiesOfItsSongsAndOneMessageForTheDamagedOnes) {
    const QByteArray source = Contents(File("from/a.mid"));
    WriteFile("file", File("from/.hidden.mid"), source);
    WriteFile("file", File("from/style.sty"), source);
    WriteFile("file", File("from/bad.mid"), "no music");
    WriteFile("file", File("from/cut.mid"), Contents(TEST_DATA "midi/everything.mid").chopped(40));
    TweakerRule{.kind = TweakerRule::ByChannel, .newChannel = 1}.Store(0);
    EXPECT_FALSE(Run());
    EXPECT_EQ(Boxes.Take(), "These files are damaged or could not be read, and were left out:\n\nbad.mid\ncut.mid");
    EXPECT_EQ(Copies(), "a.mid B.KAR c.mid");
    EXPECT_TRUE(SongIsClosed());
    EXPECT_EQ(MusicOf(File("to/c.mid")), "0 193 3 0,");
    EXPECT_EQ(Contents(File("from/a.mid")), source);
}

TEST_F(TweakedFolder, PlaysAsBeforeWithAnEmptyScheme) {
    const QStringList songs = QDir(TEST_DATA "midi").entryList({"*.mid"});
    for (const QString& song : songs) QFile::copy(TEST_DATA "midi/" + song, File("from/" + song));
    Run();
    for (const QString& song : songs)
        EXPECT_EQ(MusicOf(File("to/" + song)), MusicOf(File("from/" + song))) << song.toStdString();
}

TEST_F(TweakedFolder, NeedsBothFoldersBeforeItAsksAboutTheSong) {
    AddEvent(0, 0, MidiStatus::Program + 1, 9);
    Tweak([&] {
        Choose("popSingleMultiFile", 1);
        Click("btnStart");
        EXPECT_EQ(Boxes.Take(), "Specify from folder first.");
        WithFile("btnFromFolder", "from");
        Click("btnFromFolder");  // cancelled
        Boxes.Take();
        Click("btnStart");
        EXPECT_EQ(Boxes.Take(), "Specify to folder first.");
    });
    Boxes.Answers = {QMessageBox::Cancel};
    EXPECT_TRUE(Run());
    EXPECT_EQ(Boxes.Take(), "Sequence has been changed, do you want to save it?");
    EXPECT_EQ(Copies(), "");
    EXPECT_FALSE(SongIsClosed());
}

TEST_F(TweakedFolder, ReplacesNoFile) {
    EXPECT_TRUE(Run("from"));
    EXPECT_EQ(Boxes.Take(), File("from/a.mid") + " already exists. Processing canceled.");
    EXPECT_FALSE(SongIsClosed());

    WriteFile("file", File("to/B.KAR"), "mine");
    EXPECT_TRUE(Run());
    EXPECT_EQ(Boxes.Take(), File("to/B.KAR") + " already exists. Processing canceled.");
    EXPECT_EQ(Copies() + Contents(File("to/B.KAR")), "a.mid B.KARmine");
    EXPECT_TRUE(SongIsClosed());
}

TEST_F(TweakedFolder, EndsAtAFullDisk) {
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit full{20, before.rlim_max};
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool stayed = Run();
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(stayed);
    EXPECT_EQ(Boxes.Take().count("Unable to save"), 1);
    EXPECT_EQ(Copies(), "");
    EXPECT_TRUE(SongIsClosed());
}

TEST_F(TweakedFolder, CanBeCancelledAndLetsNoTickerBetweenTheFiles) {
    Ticker ticker("Test", [] { EXPECT_FALSE(Progress::IsOpen()); });
    ticker.Enabled = true;
    QTimer user;
    user.callOnTimeout([] {
        RunTickers();
        if (Progress::IsOpen() && Control<QProgressBar>().value() == 50) Click("btnCancel");
    });
    user.start(0);
    EXPECT_TRUE(Run());
    EXPECT_EQ(Copies(), "a.mid B.KAR");
    EXPECT_TRUE(SongIsClosed());
}

TEST_F(TweakedFolder, LeavesTheLoopLibraryAlone) {
    LoadMidiFile(File("own.mid"), SequenceSlot::Loops);
    Tweak([&] {
        LoopEditInit();
        Choose("popSingleMultiFile", 1);
        WithFile("btnFromFolder", "from");
        WithFile("btnToFolder", "to");
        Click("btnStart");
    });
    EXPECT_EQ(Copies(), "a.mid B.KAR c.mid");
    EXPECT_EQ(Music(SequenceSlot::Loops), "0 192 4 0,");
}

struct TweakedStyles : TweakedFolder {
    TweakedStyles() : TweakedFolder(WindowId::StyleEditor) {}
    const QString style = TEST_DATA "styles/segments.sty";
};

TEST_F(TweakedStyles, KeepAllThatASaveKeeps) {
    const QByteArray foreignSection("XTRA\0\0\0\3abc", 11);
    WriteFile("file", File("from/a.sty"), "no style");
    WriteFile("file", File("from/b.prs"), Contents(style) + foreignSection);
    ASSERT_TRUE(UseStyle(File("from/b.prs"), 0));
    SaveStyleFile(File("b.prs"), 0);
    EXPECT_FALSE(Run());
    EXPECT_TRUE(Boxes.Take().endsWith("\n\na.sty"));
    EXPECT_EQ(Copies(), "b.prs");
    EXPECT_EQ(Contents(File("to/b.prs")), Contents(File("b.prs")));
    EXPECT_TRUE(Contents(File("to/b.prs")).endsWith(foreignSection));
    EXPECT_EQ(CurrentStyleId, 0);
    EXPECT_EQ(OpenedStyleFile, "");
    EXPECT_FALSE(SongIsClosed());
}

TEST_F(TweakedStyles, TheOpenOneIsConvertedAsOneUndoStep) {
    ASSERT_TRUE(UseStyle(style, 0));
    const QString before = Music(SequenceSlot::OfStyle(0));
    for (int32_t channel = 0; channel < 16; ++channel) {
        const TweakerRule oneKey{.kind = TweakerRule::ByChannel, .channel = channel, .outsideAction = 2};
        oneKey.Store(Engine(TweakerAddRule)());
    }
    Tweak([] { Click("btnStart"); });
    EXPECT_NE(Music(SequenceSlot::OfStyle(0)), before);
    EXPECT_EQ(Engine(SmfIsDirty)(SequenceSlot::OfStyle(0)), 1);
    RunMenuItem("EditUndo");
    EXPECT_EQ(Music(SequenceSlot::OfStyle(0)), before);
}

}  // namespace
