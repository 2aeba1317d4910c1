#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "ProgramTest.h"
#include "shared/files/Install.h"
#include "shared/program/Program.h"
#include "zephnumbers.h"

using namespace GlobalStuff;

namespace {

struct Install : ProgramTest {
    void SetUp() override {
        ProductCode = 1;
        CfgFileName = "tavrolo.cfg";
        InsFileName = "tavrolo.ins";
        fStartFolder = folder.filePath("program/");
        fDocuments = folder.filePath("user/Tavrolo/");
        for (const char* file : {"Files/tavrolo.cfg", "Files/crv.cfg", "Files/tavrolo.ins", "Styles/Pop.sty",
                                 "Styles/Waltz.sty", "Songs/Danny boy.sng"})
            Write(fStartFolder + file, "new");
    }

    static void Write(const QString& path, const QByteArray& text) {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        file.open(QIODevice::WriteOnly);
        file.write(text);
        file.setPermissions(QFile::ReadOwner);
    }

    static QByteArray Read(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "none";
    }

    QTemporaryDir folder;
};

}  // namespace

TEST_F(Install, FillsTheUserFolderOnce) {
    Write(fDocuments + "Styles/Pop.sty", "mine");
    FirstSessionInstall();
    EXPECT_EQ(Read(fDocuments + "Styles/Pop.sty"), "mine");
    EXPECT_EQ(Read(fDocuments + "Styles/Waltz.sty"), "new");
    EXPECT_EQ(Read(fDocuments + "Songs/Danny boy.sng"), "new");
    EXPECT_EQ(QDir(fDocuments).entryList(QDir::Files), (QStringList{"tavrolo.cfg", "tavrolo.ins"}));
    EXPECT_TRUE(QFile::permissions(fDocuments + "tavrolo.cfg") & QFile::WriteOwner);
    EXPECT_EQ(Read(fStartFolder + "Files/tavrolo.cfg"), "new");

    QFile::remove(fDocuments + "Styles/Waltz.sty");
    FirstSessionInstall();
    EXPECT_EQ(Read(fDocuments + "Styles/Waltz.sty"), "none");
}

TEST_F(Install, BringsEachEditionItsOwnFiles) {
    const struct {
        int32_t edition;
        const char *configuration, *instruments;
        qsizetype files, styles, midiFiles, songs;
        const char* example;
    } editions[] = {
        {EditionCode::Tavrolo, "tavrolo.cfg", "tavrolo.ins", 4, 63, 23, 4, "MIDI files/Medley.mid"},
        {EditionCode::Mirandol, "mirandol.cfg", "mirandol.ins", 3, 0, 0, 0, "midiloops.mid"},
        {EditionCode::Lumirel, "lumirel.cfg", "", 1, 0, 22, 0, "MIDI files/playlist.lst"},
        {EditionCode::Corvane, "crv.cfg", "", 1, 63, 0, 5, "Songs/Greensleeves.mid"},
    };
    const auto count = [](const char* name) { return QDir(fDocuments + name).entryList(QDir::Files).size(); };
    fStartFolder = QCoreApplication::applicationDirPath() + "/resources/";
    for (const auto& test : editions) {
        SCOPED_TRACE(test.configuration);
        ProductCode = test.edition;
        CfgFileName = test.configuration;
        InsFileName = test.instruments;
        fDocuments = folder.filePath(CfgFileName + '/');
        FirstSessionInstall();
        EXPECT_EQ(count(""), test.files);
        EXPECT_EQ(count("Styles"), test.styles);
        EXPECT_EQ(count("MIDI files"), test.midiFiles);
        EXPECT_EQ(count("Songs"), test.songs);
        EXPECT_TRUE(QFile::exists(fDocuments + test.example));
    }
}

TEST_F(Install, BringsLaterWhatItCouldNotWrite) {
    Write(fDocuments + "Styles", "in the way");
    FirstSessionInstall();
    Write(fDocuments + CfgFileName, "mine");
    QFile::remove(fDocuments + "Styles");
    FirstSessionInstall();
    EXPECT_EQ(Read(fDocuments + "Styles/Waltz.sty"), "new");
}
