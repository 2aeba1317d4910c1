#include <gtest/gtest.h>

#include <QDir>

#include "ProgramTest.h"
#include "User.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "song/Crv.h"

namespace {

struct SongPlayer : ProgramTest {
    SongPlayer() : ProgramTest(EditionCode::Corvane, UserFolder::Delivered) {}
    static QString Shows(const char* label) { return Control<QLabel>(label).text(); }

    Crv& window = Open<Crv>();
    CTextField& sheet = Control<CTextField>("txtSong");
};

}  // namespace

TEST_F(SongPlayer, PlaysTheDeliveredSheetsAsAList) {
    QFileInfoList songs = QDir(File("Songs")).entryInfoList({"*.sng"});
    ASSERT_EQ(songs.size(), 4);
    ASSERT_TRUE(window.OpenSongFile(songs.takeFirst().filePath()));
    window.PlayList([&] { return songs.isEmpty() ? QString() : songs.takeFirst().filePath(); });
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
}
