#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "platform/FolderRows.h"

TEST(FolderRows, ShowTheWayAndTheFilesOfTheirKind) {
    const QTemporaryDir disk;
    const QString folder = disk.path() + "/Styles/";
    for (const char* name : {"beta", "Alpha", ">> odd ", ".hidden"}) QDir().mkpath(folder + name);
    for (const char* name : {"waltz.sty", "Blues.STY", "<< in.sty", ".secret.sty", "notes.txt"})
        QFile(folder + name).open(QIODevice::WriteOnly);

    const std::vector<FolderRow> rows = FolderRows(folder, {"sty"});
    size_t shown = 0;
    while (rows.at(shown).kind != FolderRow::Kind::Shown) ++shown;
    const QString indent(3 * static_cast<qsizetype>(shown), ' ');
    EXPECT_EQ(rows[0].text, "<< Devices");
    EXPECT_EQ(rows[0].path, "");
    EXPECT_EQ(rows[1].text, "   << /");
    EXPECT_EQ(rows[shown].text, indent + "<< Styles >>");
    EXPECT_EQ(rows[shown - 1].path, disk.path() + '/');

    QStringList content;
    for (size_t i = shown + 1; i < rows.size(); ++i) {
        const QString name = rows[i].path.mid(folder.size());
        const bool file = rows[i].kind == FolderRow::Kind::File;
        EXPECT_EQ(rows[i].text, indent + "   " + (file ? name : ">> " + name.chopped(1)));
        content += name;
    }
    EXPECT_EQ(content.join('|'), ">> odd /|Alpha/|beta/|<< in.sty|Blues.STY|waltz.sty");
}

TEST(FolderRows, OfNoFolderAreTheDevices) {
    const std::vector<FolderRow> rows = FolderRows("", {"sty"});
    ASSERT_FALSE(rows.empty());
    EXPECT_EQ(rows[0].text, ">> /");
    EXPECT_EQ(rows[0].path, "/");
    EXPECT_EQ(FolderRows("/", {"sty"}).at(1).text, "   << / >>");
}
