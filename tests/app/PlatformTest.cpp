#include <gtest/gtest.h>

#include <QDir>
#include <QImage>

TEST(Pictures, AreAllBuiltIn) {
    const QDir pictures(":/pictures");
    EXPECT_EQ(pictures.entryList().size(), 85);
    for (const QString& name : pictures.entryList())
        EXPECT_FALSE(QImage(pictures.filePath(name)).isNull()) << name.toStdString();
}
