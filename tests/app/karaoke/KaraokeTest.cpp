#include <QApplication>
#include <QDir>
#include <QKeyEvent>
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

TEST_F(KaraokeWindow, AnyBytesAreAPlaylistOfSingleLines) {
    std::mt19937 random(1);
    for (int round = 0; round < 500; ++round) {
        QByteArray bytes;
        while (random() % 50 != 0) bytes += "/\\:\r\n a\xff"[random() % 9];
        for (const QString& file : ParsePlaylist(bytes)) EXPECT_TRUE(file.contains('/') && !file.contains('\n'));
    }
}

}  // namespace
