#include <QApplication>
#include <QDir>
#include <QKeyEvent>
#include <QTest>
#include <QThreadPool>
#include <random>

#include "ProgramTest.h"
#include "karaoke/SeqKaraoke.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

struct KaraokeWindow : ProgramTest {
    KaraokeWindow() : ProgramTest(EditionCode::Lumirel) {
        QDir().mkpath(File("MIDI files"));
        Engine(SmfSetTimesig)(0, 4, 4, 480);
        AddEvent(0, 0, MidiStatus::NoteOn, 60, 100);
        AddEvent(0, 1900, MidiStatus::NoteOff, 60);
        SaveMidiFile(File("MIDI files/a.mid"), 0);
    }

    static void Play(const QByteArray& playlist) {
        WriteFile("playlist", File("MIDI files/p.lst"), playlist);
        InitialPlaylist = "p.lst";
        Open<SeqKaraoke>();
        Click("btnPlayList");
    }

    /// "Hel-lo" on the beats 2 and 3, then a line a bar.
    static void AddLyrics() {
        AddText(0, 480, MetaType::Lyric, "Hel");
        AddText(0, 960, MetaType::Lyric, "lo\r");
        for (int bar = 1; bar < 30; ++bar) AddText(0, bar * 1920, MetaType::Lyric, "line\r");
        SaveMidiFile(File("MIDI files/a.mid"), 0);
    }

    static Karaoke& Display() { return Control<Karaoke>(); }
    static QRect BoxOf(int index) { return Display().BoxOf(Display().Layout().KaraokeText.at(index)); }

    static bool IsSung(int index) {
        const QImage ink = Display().grab(BoxOf(index).adjusted(3, 0, -3, 0)).toImage();
        for (int x = 0; x < ink.width(); ++x)
            for (int y = 0; y < ink.height(); ++y)
                if (ink.pixelColor(x, y) == KaraokeColorSung) return true;
        return false;
    }

    static QColor Ground() {
        Display().findChild<QThreadPool*>()->waitForDone();
        RunEventLoop();
        return Display().grab().toImage().pixelColor(1, 1);
    }

    static void MakePicture(const QString& name, const QColor& colour) {
        QImage picture(8, 8, QImage::Format_RGB32);
        picture.fill(colour);
        picture.save(File("MIDI files/" + name));
    }

    static void ChooseFile(const QString& name) {
        Pass(600);
        auto& files = Control<FolderBrowser>("ListFiles");
        Choose("ListFiles", files.row(files.findItems(name, Qt::MatchContains).last()));
    }

    static void DoubleClickFile(const QString& name) {
        ChooseFile(name);
        auto& files = Control<FolderBrowser>("ListFiles");
        QTest::mouseDClick(files.viewport(), Qt::LeftButton, {}, files.visualItemRect(files.currentItem()).center());
        RunEventLoop();
    }

    static QString Entries() { return Control<Playlist>().Files().join(' ').remove(File("MIDI files/")); }
};

TEST_F(KaraokeWindow, APlaylistPassesOverBadEntriesWithoutAMessage) {
    WriteFile("song", File("MIDI files/bad.mid"), "MThd");
    WriteFile("song", File("MIDI files/empty.kar"), "");
    WriteFile("picture", File("MIDI files/bad.png"), "x");
    Play(QByteArray("gone.mid\r\nbad.mid\rempty.kar\n\nbad.png\na.mid\n").repeated(10));
    Pass(60'000);
    EXPECT_EQ(QString::fromStdString(SentNotes()).count("+60"), 10);
    EXPECT_EQ(Shown("btnPlayList"), "Play");
}

TEST_F(KaraokeWindow, StopWorksBetweenTwoSongs) {
    KaraokeSongDelay = 20;
    Play("a.mid\na.mid\n");
    Pass(10'000);
    EXPECT_EQ(Shown("btnPlayList"), "Stop");
    Click("btnPlayList");
    Pass(30'000);
    EXPECT_EQ(QString::fromStdString(SentNotes()).count("+60"), 1);
    EXPECT_EQ(Shown("btnPlayList"), "Play");
}

TEST_F(KaraokeWindow, TapsAreOneUndoStepAndComeBackFromTheFile) {
    KaraokeMode = LyricsMode::ChordsAndLyrics;
    Open<SeqKaraoke>().ShowView(false);
    auto& editor = Control<TapEditor>();
    editor.SetText("C   G\rHel-lo-\rF\rween\r");
    editor.Select(6, 0);
    Click("btnPlay");
    for (int tap = 0; tap < 3; ++tap) {
        Pass(500);
        QKeyEvent space(QEvent::KeyPress, Qt::Key_Space, Qt::NoModifier, " ");
        QApplication::sendEvent(&editor, &space);
    }
    Click("btnPlay");
    const auto sheet = [](int32_t slot) {
        return Extract(LayOutLyrics({.slot = slot, .mode = KaraokeMode, .width = 2000}), Extracted::ChordsAndLyrics);
    };
    ASSERT_TRUE(SaveMidiFile(File("tapped.mid"), 0));
    RunMenuItem("EditUndo");
    EXPECT_EQ(sheet(0), "");
    ASSERT_TRUE(LoadMidiFile(File("tapped.mid"), 0));
    EXPECT_EQ(sheet(0).toStdString(), "C   G  F   \rHel-lo-ween\r");
}

TEST_F(KaraokeWindow, TapsAreKeptWhenTheUserLeavesTheWindow) {
    const std::function<void()> leavings[] = {[] { Open(WindowId::Sequencer); }, [] { RunMenuItem("WindowPlaylist"); },
                                              [] { SeqKaraoke::Window()->close(); }};
    for (const auto& leave : leavings) {
        Open<SeqKaraoke>().ShowView(false);
        Control<TapEditor>().SetText("one two");
        Control<TapEditor>().Select(0, 0);
        Pass(600);
        Click("btnPlay");
        Pass(500);
        QTest::keyClick(&Control<TapEditor>(), Qt::Key_Space);
        leave();
        EXPECT_EQ(Extract(LayOutLyrics({.width = 2000}), Extracted::Lyrics), "one \r") << &leave - leavings;
        ASSERT_TRUE(LoadMidiFile(File("MIDI files/a.mid"), 0));
    }
}

TEST_F(KaraokeWindow, AQuitAsksAboutTapsWhileTheSongStillPlays) {
    Open<SeqKaraoke>().ShowView(false);
    Control<TapEditor>().SetText("one two");
    Control<TapEditor>().Select(0, 0);
    Click("btnPlay");
    Pass(500);
    QTest::keyClick(&Control<TapEditor>(), Qt::Key_Space);
    Boxes.Answers = {QMessageBox::Cancel};
    EXPECT_FALSE(MayQuit());
    EXPECT_TRUE(Boxes.Take().startsWith("Sequence has been changed"));
}

TEST_F(KaraokeWindow, OpenedAgainWithAnEmptyListItDoesNotSaveOverTheLastOne) {
    Play("a.mid\n");
    Open(WindowId::Sequencer);
    SeqKaraoke::Window()->close();
    InitialPlaylist = "gone.lst";  // as a backup may say
    Open<SeqKaraoke>();
    RunMenuItem("FileSavePlaylist");
    EXPECT_EQ(ReadFile("", File("MIDI files/p.lst")), "a.mid\n");
}

TEST_F(KaraokeWindow, SyllablesTurnWithTheirNotesAndPagesAheadOfThem) {
    for (int together = 0; together < 4; ++together) AddText(0, 480, MetaType::Lyric, " ");
    AddLyrics();
    Play("a.mid");
    Pass(480);
    EXPECT_FALSE(IsSung(4));
    Pass(45);
    EXPECT_TRUE(IsSung(4));
    EXPECT_FALSE(IsSung(5));
    Pass(1275);
    for (int line = 6; line < 20; ++line) {
        EXPECT_TRUE(Display().OnScreen(line) && !IsSung(line)) << line;
        Pass(300);
        EXPECT_TRUE(IsSung(line)) << line;
        Pass(1695);
    }
    EXPECT_GT(Control<CScrollBar>("YScrollBar").value(), 0);
}

TEST_F(KaraokeWindow, APauseIsSilentAndTheSongGoesOnAtItsBar) {
    AddEvent(0, 2400, MidiStatus::NoteOn, 62, 100);
    AddEvent(0, 2500, MidiStatus::NoteOff, 62);
    AddLyrics();
    Play("a.mid");
    Pass(2100);
    Click("btnPause");
    SentNotes();
    Pass(10'000);
    EXPECT_EQ(SentNotes(), "");
    EXPECT_EQ(Shown("btnPause"), "Resume");
    Click("btnPause");
    Pass(1000);
    EXPECT_EQ(SentNotes(), "+62 -62 ");
    Click("btnPause");
    Click("btnPlayList");
    EXPECT_EQ(Shown("btnPause"), "Pause");
    EXPECT_EQ(Engine(IsPlaying)(), 0);
}

TEST_F(KaraokeWindow, APlaylistsPictureGivesWayToASongsOwnAndComesBack) {
    MakePicture("list.png", Qt::green);
    MakePicture("own.png", Qt::blue);
    AddText(0, 960, MetaType::Marker, "picture:own.png");
    SaveMidiFile(File("MIDI files/b.mid"), 0);
    Play("list.png\nb.mid\na.mid");
    Pass(500);
    EXPECT_EQ(Ground(), Qt::green);
    Pass(1000);
    EXPECT_EQ(Ground(), Qt::blue);
    Pass(1500);
    EXPECT_EQ(Ground(), Qt::green);
    Pass(3000);
    EXPECT_NE(Ground(), Qt::green);
}

TEST_F(KaraokeWindow, TheUserScrollsToALyricAndEditsIt) {
    AddLyrics();
    KaraokeMode = LyricsMode::ChordsAndLyrics;
    SaveRightToLeft = true;
    Open<SeqKaraoke>().ShowView(false);
    Control<CScrollBar>("YScrollBar").setValue(10);
    ASSERT_TRUE(Display().OnScreen(11));
    const auto choose = [](const char* item) {
        InDialog([] { Click(Display(), BoxOf(11).center() + QPoint(0, 9), Qt::RightButton); },
                 [&] { ChooseItem(item); });
    };
    const auto type = [&](const char* item, const char* text) {
        QTimer answer;
        answer.callOnTimeout([text] {
            if (!qobject_cast<QDialog*>(&InFront())) return;
            Control<QLineEdit>("TextField1").setText(text);
            Click("btnOK");
        });
        answer.start(1);
        choose(item);
    };
    type("Edit", "word/");
    type("Attach Chord", "Am7");
    const CKaraokeText edited = Display().Layout().KaraokeText.at(11);
    EXPECT_EQ(edited.Chord + edited.Text, "Am7 word");
    choose("Delete");
    EXPECT_EQ(Display().Layout().KaraokeText.at(11).Text, "");
}

TEST_F(KaraokeWindow, APlaylistIsMadeOfTheFileListSavedAndOpened) {
    MakePicture("sea.png", Qt::blue);
    SaveMidiFile(File("MIDI files/b.mid"), 0);
    InitialMidiFolder = File("");
    Open<SeqKaraoke>();
    ChooseFile(">> MIDI files");
    DoubleClickFile("MIDI files >>");
    ChooseFile("sea.png");
    Click("btnAdd");
    Choose("PlayList", "sea.png");
    Click("btnUp");
    EXPECT_EQ(Entries(), "a.mid sea.png b.mid");
    Boxes.Files << File("evening") << File("evening.lst");
    RunMenuItem("FileSavePlaylist");
    RunMenuItem("FileNewPlaylist");
    EXPECT_EQ(Entries(), "");
    RunMenuItem("FileOpenPlaylist");
    Choose("PlayList", "a.mid");
    Click("btnDown");
    Click("btnRemove");
    RunMenuItem("FileSavePlaylist");
    EXPECT_EQ(ParsePlaylist(*ReadFile("playlist", InitialPlaylist)).size(), 2);
    EXPECT_EQ(Entries(), "sea.png b.mid");

    DoubleClickFile("sea.png");
    EXPECT_EQ(Ground(), Qt::blue);
    AddEvent(0, 0, MidiStatus::NoteOn, 72, 100);
    Boxes.Answers << QMessageBox::Cancel << QMessageBox::No;
    DoubleClickFile("a.mid");
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    DoubleClickFile("a.mid");
    Pass(10'000);
    EXPECT_EQ(SentNotes(), "+60 -60 ");
}

TEST_F(KaraokeWindow, AVeryLargeFolderIsListedOnlyWhenTheUserWantsIt) {
    for (int file = 0; file < 3000; ++file) QFile(File("MIDI files/%1.mid").arg(file)).open(QFile::WriteOnly);
    InitialMidiFolder = File("");
    Open<SeqKaraoke>();
    Boxes.Answers << QMessageBox::No;
    ChooseFile(">> MIDI files");
    EXPECT_EQ(Boxes.Take(), "This folder contains 3001 files, do you want to continue? This will take a long time.");
    EXPECT_EQ(Control<FolderBrowser>().Rows().back().kind, FolderRow::Kind::Shown);
}

TEST_F(KaraokeWindow, AnyBytesAreAPlaylistOfSingleLines) {
    std::mt19937 random(1);
    for (int round = 0; round < 500; ++round) {
        QByteArray bytes;
        while (random() % 50 != 0) bytes += "/\\:\r\n a\xff"[random() % 9];
        for (const QString& file : ParsePlaylist(bytes)) EXPECT_TRUE(file.contains('/') && !file.contains('\n'));
    }
}

}  // namespace
