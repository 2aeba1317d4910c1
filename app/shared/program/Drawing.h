#pragma once

#include <QColor>
#include <QRect>
#include <QString>

class QPainter;

namespace GlobalStuff {

/// Fills a rectangle and gives it a sunken frame of two pixels.
void DrawRect(QPainter& painter, int x, int y, int width, int height, const QColor& colour);

/// Writes one line in the middle of a box, y being its baseline. A text that is too long ends in "…".
void DrawStringCentered(const QString& text, QPainter& painter, int x, int y, int width);

/// Writes a line in white with a black shadow, for grounds of any colour. y is its baseline.
void DrawShadowedString(const QString& text, QPainter& painter, int x, int y);

/// Covers the area behind the lyrics with the wallpaper or the colour of the settings.
void DrawKaraokeBackground(QPainter& painter, const QRect& area);

}  // namespace GlobalStuff
