#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "shared/files/Install.h"
#include "shared/program/Program.h"

using namespace GlobalStuff;

namespace {

struct Install : testing::Test {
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
