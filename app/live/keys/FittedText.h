#pragma once

#include <QFont>
#include <QStaticText>
#include <vector>

class QPainter;

/// A short text brought into a narrow room: in lines of about the same length, condensed and then made smaller until it
/// fits; one that would be too small to read is cut. Laid out once, so that drawing it takes microseconds.
class FittedText {
public:
    FittedText() = default;
    FittedText(const QString& text, const QFont& font, QSize room);

    /// In the middle of the room.
    void Draw(QPainter& painter, const QRect& room) const;

private:
    QFont font_;
    std::vector<QStaticText> lines_;
    int lineHeight_ = 0;
};
