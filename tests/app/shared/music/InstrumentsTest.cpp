#include <gtest/gtest.h>

#include <QFile>

#include "ProgramTest.h"
#include "shared/files/FileDialogs.h"
#include "shared/music/Instruments.h"

using namespace GlobalStuff;

namespace {

struct Instruments : ProgramTest {
    bool Load(const QByteArray& text) {
        QFile file(path);
        file.open(QIODevice::WriteOnly);
        file.write(text);
        file.close();
        return LoadIns(path);
    }

    QByteArray Saved() {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        return file.readAll();
    }

    QString path = File("test.ins");
};

}  // namespace

TEST_F(Instruments, AreReadFromDefinitionFiles) {
    ASSERT_TRUE(
        Load("; a comment\r\n1=before any section\r\n.patch names\r\n5=before any bank\r\n\r\n"
             "[ Piano] \r\n000=Grand=Piano\r\nx=No number\r\n=nothing\r\n[2BasedOn]\r\n7=Harpsichord\r\n"
             "[Lost]\r\n1=Lost\r\n[]\r\n1=Nameless\r\n.Note Names\r\n[Drums]\r\n36=Kick\r\n"
             ".Instrument Definitions\r\n[My synth]\r\nControl=Standard\r\nPatch[16383]=PIANO \r\nPatch[*]=\r\n"));
    ASSERT_EQ(InsBank.size(), 3u);
    EXPECT_EQ(InsBank[0].BankName, "Piano");
    EXPECT_EQ(InsBank[0].Msb, 127);
    EXPECT_EQ(InsBank[0].Lsb, 127);
    EXPECT_TRUE(InsBank[1].Deleted);
    EXPECT_TRUE(InsBank[2].Deleted);
    ASSERT_EQ(InsPatches.size(), 5u);
    EXPECT_EQ(InsPatches[0].PatchName, "Grand=Piano");
    EXPECT_EQ(InsPatches[1].PatchNr, 0);
    EXPECT_EQ(InsPatches[2].BankIndex, 0);
    EXPECT_EQ(InsPatches[2].BankNr, 16383);
    EXPECT_TRUE(InsPatches[3].Deleted);
}

TEST_F(Instruments, AreWrittenWithoutDeletedOnes) {
    InsBank = {{" Gm ", 0, 0, false, 0}, {"Gone", 1, 0, true, 128}, {"Née", 1, 1, false, 129}};
    InsPatches = {{"P0", 0, 0, false, 0},
                  {"Q0", 129, 0, false, 2},
                  {"P1", 0, 1, false, 0},
                  {"P2", 0, 2, true, 0},
                  {"G", 128, 0, false, 1}};
    ASSERT_TRUE(SaveIns(path));
    EXPECT_EQ(Saved(),
              ".Patch Names\n \n\n[Gm]\n0=P0\n1=P1\n\n[Née]\n0=Q0\n\n.Instrument Definitions\n\nPatch[0]=Gm\n"
              "Patch[129]=Née\n");
    ASSERT_TRUE(LoadIns(path));
    ASSERT_EQ(InsBank.size(), 2u);
    EXPECT_EQ(InsBank[1].BankName, "Née");
    EXPECT_EQ(InsBank[1].BankNr, 129);
    EXPECT_EQ(InsPatches.size(), 3u);
}

TEST_F(Instruments, StayWhenAFileIsNoGood) {
    const QByteArray good = ".Patch Names\n[A]\n1=One\n.Instrument Definitions\nPatch[0]=A\n";
    EXPECT_FALSE(Load(".Patch Names\n" + QByteArray("[A]\n").repeated(1002)));
    EXPECT_TRUE(Boxes.Take().startsWith("Unable to load instrument definitions " + path));

    EXPECT_TRUE(Load(good));
    EXPECT_FALSE(LoadIns(File("missing.ins")));
    EXPECT_TRUE(Boxes.Take().contains("missing.ins"));
    EXPECT_EQ(InsPatches.size(), 1u);
}

TEST_F(Instruments, AreWrittenAlsoWhenThereAreNone) {
    ASSERT_TRUE(SaveIns(path));
    EXPECT_TRUE(LoadIns(path));  // as at the next start
    EXPECT_EQ(Boxes.Take(), "");

    InsBank = {{"Gm", 0, 0, false, 0}};
    EXPECT_FALSE(LoadIns(path));
    EXPECT_EQ(Boxes.Take(), "No patch names found in " + path);
}

TEST_F(Instruments, AreNamed) {
    InsPatches = {{"P0", 0, 0, false, 0}, {"Q0", 129, 0, false, 1}, {"Deleted", 129, 0, true, 1},
                  {"", 129, 1, false, 1}, {"P1", 0, 1, false, 0},   {"Lost", -1, 0, true, 2}};
    EXPECT_EQ(InstrumentName(1, 1, 0), "Q0");
    EXPECT_EQ(InstrumentName(2, 0, 0), "P0");
    EXPECT_EQ(InstrumentName(-1, 5, 0), "P0");
    EXPECT_EQ(InstrumentName(1, 1, 1), "P1");
    EXPECT_EQ(InstrumentName(0, 0, 5), "");
    EXPECT_EQ(PercussionName(36), "36 Bass Drum 1");
    EXPECT_EQ(PercussionName(87), "87 Open Surdo");
    EXPECT_EQ(PercussionName(88), "88 ");
    EXPECT_EQ(MultiVoiceName(-1), "none");
}

TEST_F(Instruments, StayWhenAFileHasNone) {
    ASSERT_TRUE(Load(".Patch Names\n[Gm]\n0=Piano\n.Instrument Definitions\nPatch[0]=Gm\n"));
    QFile file(File("other.ins"));
    file.open(QIODevice::WriteOnly);
    file.write("Shopping list");
    file.close();
    Boxes.Files = {file.fileName(), path};
    EXPECT_FALSE(OpenIns());
    EXPECT_TRUE(Boxes.Take().endsWith("No patch names found in " + file.fileName()));
    EXPECT_EQ(InstrumentName(0, 0, 0), "Piano");
    EXPECT_TRUE(OpenIns());
}
