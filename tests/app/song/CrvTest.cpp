#include <gtest/gtest.h>

#include <QDir>
#include <QRegularExpression>
#include <QTest>

#include "Fuzz.h"
#include "ProgramTest.h"
#include "User.h"
#include "live/keys/KeyAction.h"
#include "live/keys/Preset.h"
#include "shared/engine/Engine.h"
#include "shared/files/Files.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Settings.h"
#include "song/Crv.h"
#include "song/sheet/SheetEvents.h"
#include "song/sheet/Transposition.h"
#include "views/lyrics/Karaoke.h"

using namespace GlobalStuff;

namespace {

struct SongPlayer : ProgramTest {
    explicit SongPlayer(int32_t edition = EditionCode::Corvane) : ProgramTest(edition, UserFolder::Delivered) {}
    static QString Shows(const char* label) { return Control<QLabel>(label).text(); }

    /// A saved sheet with a style in 4/4, a quarter note to half a second.
    void OpenSheet(const QString& text, bool unstructured) {
        WriteFile("song", File("my.sng"), *SongFileBytes({"Ballad.sty", 120, text, unstructured}));
        ASSERT_TRUE(window.OpenSongFile(File("my.sng")));
        Type("txtTempo", "120");
    }

    QString Red() const {
        QString red;
        for (const auto& mark : sheet.extraSelections()) red += mark.cursor.selectedText();
        return red;
    }

    Crv& window = Open<Crv>();
    CTextField& sheet = Control<CTextField>("txtSong");
};

struct SongPlayerInTavrolo : SongPlayer {
    SongPlayerInTavrolo() : SongPlayer(EditionCode::Tavrolo) {}
};

/// "1:C 2:G7 ", by bars.
QString ChordsOf(int32_t slot) {
    QString chords;
    for (SongEvent event : EventsOf(slot))
        if (event.status == PseudoEventStatus::Chord)
            chords +=
                QString("%1:%2 ").arg(Engine(SmfTicksToBars)(slot, event.ticks)).arg(GetEventValue1(slot, event.id));
    return chords;
}

}  // namespace

TEST_F(SongPlayer, PlaysTheDeliveredSheetsAsAList) {
    QFileInfoList songs = QDir(File("Songs")).entryInfoList({"*.sng"});
    ASSERT_EQ(songs.size(), 4);
    ASSERT_TRUE(window.OpenSongFile(songs.takeFirst().filePath()));
    window.PlayList([&] { return !songs.isEmpty() && window.OpenSongFile(songs.takeFirst().filePath()); });
    Pass(12000);
    EXPECT_NE(SentNotes(), "");
    EXPECT_NE(Shows("lblChord"), "");
    EXPECT_FALSE(sheet.extraSelections().isEmpty());
    for (int seconds = 0; seconds < 1500 && Engine(IsPlaying)() == 1; ++seconds) {
        Pass(1000);
        if (Engine(IsPlaying)() != 1) Pass(100);
    }
    EXPECT_TRUE(songs.isEmpty());
    EXPECT_EQ(Control<PushButton>("btnPlay").Caption(), "Play");
    EXPECT_EQ(GlobalStuff::CurrentSeqId, SequenceSlot::Song);
}

TEST_F(SongPlayer, PlaysASelectionAndStepsThroughAFreeSheet) {
    ASSERT_TRUE(window.OpenSongFile(File("Songs/Danny boy.sng")));
    sheet.SetTextNoAction(".C |F |G |");
    sheet.Select(4, 1);
    Click("btnPlay");
    Pass(300);
    EXPECT_EQ(Shows("lblChord"), "F");
    Pass(6000);
    EXPECT_EQ(Engine(IsPlaying)(), 0);

    sheet.SetTextNoAction("Dm   G7\rla la");
    Control<PopUpMenuZeph>("PopType").setCurrentIndex(1);
    Click("btnNextChord");
    Pass(300);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    EXPECT_EQ(Shows("lblChord"), "Dm");
}

TEST(SongFiles, ComeBackWholeOrNotAtAll) {
    const SongFile song{"Pop.sty", 97, QString(40000, u'x') + QString::fromUtf8("é🎵"), true};
    const QByteArray bytes = SongFileBytes(song).value();
    EXPECT_EQ(ReadSongFile(bytes), song);
    for (const qsizetype size : {0, 12, 15, 20, 30, 2000, int(bytes.size()) - 1})
        EXPECT_FALSE(ReadSongFile(bytes.left(size))) << size;
    EXPECT_FALSE(SongFileBytes({{}, 120, QString(70000, u'x')}));

    const QByteArray old = "crv songfile" + QByteArray::fromHex("010003000100") +
                           QByteArray("a.sty").leftJustified(80) + QByteArray::fromHex("020078000300020043e9");
    EXPECT_EQ(ReadSongFile(old), (SongFile{"a.sty", 120, QString::fromUtf8("Cé")}));
}

TEST_F(SongPlayer, PlayStartsTheBandOfAFreeSheetBeforeAnyChord) {
    ASSERT_TRUE(window.OpenSongFile(File("Songs/Danny boy.sng")));
    Control<PopUpMenuZeph>("PopType").setCurrentIndex(1);
    Click("btnPlay");
    Pass(300);
    EXPECT_EQ(Engine(IsPlaying)(), 1);
    for (int click = 0; click < 2; ++click) Click("btnPlay");
    EXPECT_EQ(Engine(IsPlaying)(), 0) << "a double click on Stop";
}

TEST(SongFiles, AreFuzzed) {
    Fuzz("sheets", [](std::span<const uint8_t> bytes) {
        const auto song =
            ReadSongFile(QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size())));
        if (!song) return;
        EXPECT_EQ(ReadSongFile(SongFileBytes(*song).value()).value().text, song->text);
        EventsOfSheet(TransposedStructured(TransposedUnstructured(song->text, 1), 1), 4, 480);
    });
}

TEST_F(SongPlayer, EachBeatTurnsRedWhenItSounds) {
    for (const char* style : {"Ballad.sty", "Waltz.sty"}) {
        OpenSheet(".C,G |F |", false);
        ASSERT_TRUE(window.ChooseStyle(File("Styles/") + style));
        Type("txtTempo", "120");
        const int32_t bar = style[0] == 'W' ? 1500 : 2000;
        window.Play();
        Pass(480);
        EXPECT_EQ(Red(), "C") << style;
        Pass(45);
        EXPECT_EQ(Red(), "C,G ") << style;
        Pass(bar - 550);
        EXPECT_EQ(Shows("lblChord"), "G") << style;
        Pass(60);
        EXPECT_EQ(Red(), "C,G |F ") << style;
        EXPECT_EQ(Shows("lblChord"), "F") << style;
        window.Stop();
        EXPECT_EQ(Red(), "");
    }
}

TEST_F(SongPlayer, EachDeliveredSheetPlaysFromASelection) {
    for (const QFileInfo& song : QDir(File("Songs")).entryInfoList({"*.sng"})) {
        window.OpenSongFile(song.filePath());
        const QString text = sheet.Text();
        const auto start = int(text.indexOf('|', text.indexOf("\r.", text.size() / 2)));
        const QString bar = text.mid(start, text.indexOf('|', start + 1) - start);
        sheet.Select(start + 1, int(bar.size()) - 1);
        ASSERT_TRUE(window.Play());
        QString red;
        for (; Engine(IsPlaying)() == 1; Pass(90)) red = Red();
        EXPECT_EQ(red, bar) << song.fileName().toStdString();
        Pass(30);
        EXPECT_EQ(sheet.textCursor().selectedText(), bar.mid(1));
    }
}

TEST_F(SongPlayer, AnyTextPlaysAndIsSavedWhole) {
    for (const QString& text : {QString(), QString("Once upon a time.\r").repeated(3000), "." + QString(60000, u'C'),
                                "." + QString(60000, u'|'), QString::fromUtf8(".🎵|C🎵|\r🎵 🎵")}) {
        OpenSheet(text, false);
        window.Play();
        Pass(100);
        RunMenuItem("FileSaveSong");
        EXPECT_TRUE(ReadSongFile(*ReadFile("song", File("my.sng")))->text == text);
        EXPECT_EQ(Boxes.Take(), "");
    }
}

TEST_F(SongPlayerInTavrolo, EachDeliveredSongImportsWithItsChordsInTheirBars) {
    const QFileInfoList songs = QDir(File("MIDI files")).entryInfoList({"*.mid"});
    ASSERT_FALSE(songs.isEmpty());
    for (const QFileInfo& song : songs) {
        OpenSheet("", false);
        Boxes.Files << song.filePath();
        RunMenuItem("FileImportMidiFile");
        EXPECT_EQ(CurrentSeqId, SequenceSlot::Song);
        const QString chords = ChordsOf(SequenceSlot::SongPlayer);
        EXPECT_NE(chords, "") << song.fileName().toStdString();
        window.Play();
        EXPECT_EQ(ChordsOf(SequenceSlot::SongPlayer), chords) << sheet.toPlainText().toStdString();
        Boxes.Files << File(song.baseName() + ".sng");
        RunMenuItem("FileSaveSong");
        ASSERT_EQ(ReadSongFile(*ReadFile("song", File("my.sng")))->text, "") << "the sheet before is written over";
    }
}

TEST_F(SongPlayerInTavrolo, EachDeliveredSheetExportsToASongForTheKaraokeWindow) {
    KaraokeMode = LyricsMode::ChordsAndLyrics;
    for (const QFileInfo& song : QDir(File("Songs")).entryInfoList({"*.sng"})) {
        Open<Crv>().OpenSongFile(song.filePath());
        QString words, chords;
        for (const SheetEvent& event : EventsOfSheet(sheet.Text(), 4, 480)) {
            if (event.kind == SheetEvent::Kind::Lyric) words += QString(event.text).remove('/');
            if (event.kind == SheetEvent::Kind::Chord) chords += event.text + ' ';
        }
        const QString before = OpenedMidiFile, file = File(song.baseName() + ".mid");
        Boxes.Files << file << file;
        RunMenuItem("FileExportMidiFile");
        EXPECT_EQ(OpenedMidiFile, before);
        Open(WindowId::Karaoke);
        RunMenuItem("FileOpenMidiFile");
        QString shownWords, shownChords;
        for (const CKaraokeText& text : Control<Karaoke>().Layout().KaraokeText) {
            shownWords += text.Text;
            shownChords += text.Chord;
        }
        EXPECT_EQ(shownWords, words);
        EXPECT_EQ(shownChords, chords);
    }
}

TEST_F(SongPlayer, AChangedSheetIsLostOnlyWhenTheUserSaysSo) {
    OpenSheet(".C |", false);
    sheet.insertPlainText("Title\n");
    WriteFile("song", File("bad.mid"), "MThd");
    WriteFile("song", File("cut.sng"), ReadFile("song", File("my.sng"))->chopped(3));
    SaveMidiFile(File("good.mid"), SequenceSlot::Song);
    const struct {
        const char *item, *file, *says;
    } attempts[] = {{"FileNewSong", nullptr, "do you want to save it?"},
                    {"FileOpenSong", "Songs/Danny boy.sng", "do you want to save it?"},
                    {"FileOpenSong", "cut.sng", "cut.sng"},
                    {"FileImportMidiFile", "good.mid", "do you want to save it?"},
                    {"FileImportMidiFile", "bad.mid", "bad.mid"},
                    {"FileSaveSongAs", nullptr, "my.sng"}};
    for (const auto& [item, file, says] : attempts) {
        if (file) Boxes.Files << File(file);
        if (QString(says).endsWith('?')) Boxes.Answers << QMessageBox::Cancel;
        RunMenuItem(item);
        EXPECT_TRUE(Boxes.Take().contains(says)) << item;
        EXPECT_EQ(sheet.Text(), "Title\r.C |") << item;
        EXPECT_EQ(OpenedSongFile, File("my.sng"));
    }

    Boxes.Answers << QMessageBox::Yes;  // and then no file is chosen
    EXPECT_FALSE(window.close());
    window.Play();
    Boxes.Answers << QMessageBox::Yes;
    Boxes.Files << File("new.sng");
    EXPECT_TRUE(window.close());
    Pass(100);
    EXPECT_EQ(Engine(IsPlaying)(), 0);
    EXPECT_FALSE(Crv::IfOpen());
    EXPECT_EQ(ReadSongFile(*ReadFile("song", File("new.sng")))->text, "Title\r.C |");
}

TEST_F(SongPlayerInTavrolo, TheBandStartsHoweverTheLiveWindowWasLeft) {
    const std::function<void()> states[] = {
        [] { Engine(LiveDoFunction)(LiveFunctionNumber::PauseRestart); },
        [] { Engine(LiveDoFunction)(LiveFunctionNumber::ChordsSwitch); },
        [] { Engine(SetPrefLiveControl)(0, 0, 54, 0, 0, 0, /* confirmRestart */ 1, 0, 0, 0, 0, 0, 0); },
        [] {
            CPreset preset = ReadPreset(43);
            preset.FileType = LiveFileType::Song;
            preset.FilePath = File("MIDI files/Greensleeves.mid");
            StoreKeyAction({.SelectedKey = 43, .type1 = KeyActionType::Preset});
            StorePreset(43, preset);
            PressKey(0);
        }};
    for (const auto& leave : states) {
        Open<Crv>();
        OpenSheet("C F#", true);
        Open(WindowId::Live);
        Engine(LiveSetChord)(0, 0, -1);
        Pass(100);
        leave();
        Pass(3000);
        Open<Crv>();
        for (const bool sharp : {false, true}) {
            Click("btnNextChord");
            Pass(500);
            Sent();
            Pass(4000);
            const QString sent = QString::fromStdString(Sent());
            EXPECT_TRUE(sent.contains(
                QRegularExpression(sharp ? "9a (1e|2a|36)" : "9a (18|24|30)")))  // the bass plays the root
                << &leave - states << sent.toStdString();
        }
    }
}

TEST_F(SongPlayer, CursorKeysStepThroughAFreeSheetAndTimeIt) {
    OpenSheet("Csus2   G13    C5  E+\rA boy", true);
    Click("chkCursorKeys");
    Click("chkInsertTiming");
    for (const int32_t milliseconds : {1000, 1000, 2500, 100}) {
        QTest::keyClick(&sheet, Qt::Key_Up);
        Pass(milliseconds);
    }
    QTest::keyClick(&sheet, Qt::Key_Right);
    Pass(4000);
    EXPECT_EQ(Shows("lblPart"), "Main B");
    Choose("PopType", "Structured");
    ASSERT_TRUE(window.Play());
    EXPECT_EQ(sheet.Text(), ".Csus2 ,,G13  |C5 |,E+\rA boy");
    EXPECT_EQ(ChordsOf(SequenceSlot::SongPlayer), "1:C1+2+5 1:G7(13) 2:C1+5 3:Eaug ");
}

TEST_F(SongPlayer, AChordWithoutTheBandSoundsUntilItIsSilenced) {
    const std::function<void()> endings[] = {[] { Click("btnSilence"); }, [] { RunMenuItem("FileNewSong"); },
                                             [this] { window.close(); }};
    Choose("PopType", "Unstructured");
    Click("chkAutoStart");
    for (const auto& end : endings) {
        OpenSheet("Am", true);
        SentNotes();
        Click("btnNextChord");
        EXPECT_EQ(Engine(IsPlaying)(), 0);
        const auto struck = QString::fromStdString(SentNotes()).count('+');
        EXPECT_GE(struck, 3);
        end();
        EXPECT_EQ(QString::fromStdString(SentNotes()).count('-'), struck);
    }
}

TEST_F(SongPlayer, AStyleChosenWhileAnotherWaitsFollowsIt) {
    OpenSheet("C", true);
    Click("btnNextChord");
    Pass(100);
    for (const char* style : {"Styles/Rumba.sty", "Styles/Waltz.sty"}) {
        Boxes.Files << File(style);
        Click("btnStyle");
    }
    EXPECT_EQ(Shows("lblStyle"), "Rumba.sty");
    Pass(5000);
    EXPECT_EQ(Shows("lblStyle"), "Waltz.sty");
}
