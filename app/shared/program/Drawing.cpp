#include "shared/program/Drawing.h"

#include <QPainter>

#include "platform/Picture.h"
#include "shared/program/Settings.h"

void GlobalStuff::DrawRect(QPainter& painter, int x, int y, int width, int height, const QColor& colour) {
    // From the ground up: each edge is covered by the next ones at its corners.
    painter.fillRect(x, y, width, height, colour);
    painter.fillRect(x + 1, y, 1, height, 0x999999);
    painter.fillRect(x, y + 1, width, 1, 0x999999);
    painter.fillRect(x, y + height - 2, width, 1, 0xBBBBBB);
    painter.fillRect(x + width - 2, y, 1, height, 0xBBBBBB);
    painter.fillRect(x, y, 1, height, 0xDDDDDD);
    painter.fillRect(x, y, width, 1, 0xDDDDDD);
    painter.fillRect(x, y + height - 1, width, 1, 0xFFFFFF);
    painter.fillRect(x + width - 1, y, 1, height, 0xFFFFFF);
}

void GlobalStuff::DrawStringCentered(const QString& text, QPainter& painter, int x, int y, int width) {
    const QFontMetrics metrics = painter.fontMetrics();
    const int offset = (width - metrics.horizontalAdvance(text)) / 2;
    painter.drawText(x + std::max(offset, 0), y, metrics.elidedText(text, Qt::ElideRight, width));
}

void GlobalStuff::DrawShadowedString(const QString& text, QPainter& painter, int x, int y) {
    painter.setPen(Qt::black);
    painter.drawText(x + 1, y, text);
    painter.drawText(x, y + 1, text);
    painter.setPen(Qt::white);
    painter.drawText(x, y, text);
}

void GlobalStuff::DrawKaraokeBackground(QPainter& painter, const QRect& area) {
    static constexpr Picture wallpapers[] = {"lrock003", "lblue0077553563", "paper002", "beige051",
                                             "music002", "pearl",           "marb035",  "LichtMetaal"};
    const int chosen = KaraokeWallpaper;
    if (chosen >= 1 && chosen <= 8) return wallpapers[chosen - 1].Tile(painter, area);
    painter.fillRect(area, KaraokeColorBackground);
}
