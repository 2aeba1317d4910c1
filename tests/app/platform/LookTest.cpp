#include <gtest/gtest.h>

#include <QDir>
#include <QGroupBox>
#include <QPainter>
#include <QTabWidget>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/Picture.h"
#include "shared/program/Drawing.h"
#include "shared/program/Settings.h"

TEST(Pictures, AreAllBuiltIn) {
    const QDir pictures(":/pictures");
    EXPECT_EQ(pictures.entryList().size(), 85);
    for (const QString& name : pictures.entryList())
        EXPECT_FALSE(QImage(pictures.filePath(name)).isNull()) << name.toStdString();
}

TEST(Pictures, AreDrawnAtTheScreensResolution) {
    EXPECT_EQ(Picture("clef22x50").Size(), QSize(22, 50));
    EXPECT_EQ(Picture("pearl").Size(), QSize(256, 256));
    QImage screen(200, 200, QImage::Format_RGB32);
    screen.setDevicePixelRatio(2);
    screen.fill(Qt::blue);
    QPainter painter(&screen);
    Picture("key").Draw(painter, {10, 10, 60, 50});
    EXPECT_EQ(screen.pixelColor(100, 60), QColor(Qt::white));
    EXPECT_EQ(screen.pixelColor(20, 20), QColor(Qt::blue)) << "the corner is round and transparent";
    EXPECT_EQ(screen.pixelColor(100, 118), QColor(0x98A5AE));
    Picture("darkgrey").Tile(painter, {0, 0, 100, 100});
    EXPECT_NE(screen.pixelColor(199, 199), QColor(Qt::blue));
}

TEST(Forms, TakeAllPlacesFromTheirOwnCorner) {
    QWidget form;
    auto* box = new QGroupBox(&form);
    Place(*box, {100, 50, 200, 100});
    auto* inBox = new QWidget(box);
    Place(*inBox, {110, 70, 20, 20});
    auto* tabs = new QTabWidget(&form);
    Place(*tabs, {400, 30, 200, 100});
    auto* page = new QWidget;
    tabs->addTab(page, "Mute");
    auto* onPage = new QWidget(page);
    Place(*onPage, {420, 80, 20, 20});
    form.show();
    EXPECT_EQ(inBox->mapTo(&form, QPoint()), QPoint(110, 70));
    EXPECT_EQ(onPage->mapTo(&form, QPoint()), QPoint(420, 80));
}

TEST(Drawing, FramesARectangle) {
    QImage image(10, 10, QImage::Format_RGB32);
    QPainter painter(&image);
    GlobalStuff::DrawRect(painter, 0, 0, 10, 10, Qt::red);
    const struct {
        int x, y;
        QRgb colour;
    } cases[] = {{0, 0, 0xFFDDDDDD}, {9, 9, 0xFFFFFFFF}, {1, 1, 0xFF999999}, {8, 8, 0xFFBBBBBB}, {0, 9, 0xFFFFFFFF},
                 {9, 0, 0xFFFFFFFF}, {1, 8, 0xFFBBBBBB}, {8, 1, 0xFFBBBBBB}, {5, 5, 0xFFFF0000}};
    for (const auto& [x, y, colour] : cases) EXPECT_EQ(image.pixel(x, y), colour) << x << ", " << y;
}

TEST(Drawing, KeepsATextInItsBox) {
    for (const QString text : {"Bar", "A text that is much too long for its box"}) {
        QImage image(100, 20, QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        GlobalStuff::DrawStringCentered(text, painter, 20, 15, 60);
        int left = 100;
        int right = 0;
        for (int x = 0; x < 100; ++x)
            for (int y = 0; y < 20; ++y)
                if (image.pixelColor(x, y).lightness() < 128) left = std::min(left, x), right = std::max(right, x);
        EXPECT_GE(left, 20);
        EXPECT_LT(right, 80);
        EXPECT_NEAR(left + right, 100, 12);
    }
}

TEST(Drawing, PutsTheChosenWallpaperBehindTheLyrics) {
    QImage image(300, 300, QImage::Format_RGB32);
    QPainter painter(&image);
    GlobalStuff::KaraokeColorBackground = Qt::red;
    for (const int wallpaper : {-1, 0, 1, 8, 9}) {
        GlobalStuff::KaraokeWallpaper = wallpaper;
        image.fill(Qt::blue);
        GlobalStuff::DrawKaraokeBackground(painter, image.rect());
        const bool plain = wallpaper < 1 || wallpaper > 8;
        EXPECT_EQ(image.pixelColor(299, 299) == QColor(Qt::red), plain) << wallpaper;
        EXPECT_NE(image.pixelColor(299, 299), QColor(Qt::blue)) << wallpaper;
    }
}
