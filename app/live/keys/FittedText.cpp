#include "live/keys/FittedText.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QTransform>
#include <algorithm>

namespace {

struct Line {
    QStringList words;
    qreal width = 0;
};

/// The words in lines of this width. A longer word has a line of its own.
std::vector<Line> Break(const QStringList& words, const std::vector<qreal>& widths, qreal blank, qreal width) {
    std::vector<Line> lines;
    for (int i = 0; i < words.size(); ++i) {
        const qreal word = widths.at(static_cast<size_t>(i));
        if (lines.empty() || lines.back().width + blank + word > width)
            lines.push_back({{words[i]}, word});
        else
            lines.back() = {lines.back().words + QStringList(words[i]), lines.back().width + blank + word};
    }
    return lines;
}

qreal Width(const std::vector<Line>& lines) {
    const auto wider = [](const Line& a, const Line& b) { return a.width < b.width; };
    return lines.empty() ? 0 : std::max_element(lines.begin(), lines.end(), wider)->width;
}

}  // namespace

FittedText::FittedText(const QString& text, const QFont& font, QSize room) : font_(font) {
    const QFontMetricsF metrics(font);
    const QStringList words = text.split(' ', Qt::SkipEmptyParts);
    std::vector<qreal> widths;
    for (const QString& word : words) widths.push_back(metrics.horizontalAdvance(word));
    const auto breakAt = [&, blank = metrics.horizontalAdvance(' ')](qreal width) {
        return Break(words, widths, blank, width);
    };

    // All is reckoned at the full size, where the room is larger when the text is smaller.
    const int fullSize = font.pixelSize();
    int size = fullSize;
    int stretch = 100;
    std::vector<Line> lines;
    qreal width = 0;
    const auto fits = [&] {
        const qreal scale = static_cast<qreal>(size) / fullSize;
        width = room.width() / scale * 100 / stretch;
        lines = breakAt(width);
        return Width(lines) <= width &&
               static_cast<qreal>(lines.size()) * metrics.height() * scale <= room.height() + 1;
    };
    const int smallest = std::max(5, fullSize * 2 / 3);
    bool whole = fits();
    while (!whole && size > smallest) {
        if (size == fullSize && stretch > 70) {
            stretch -= 5;
        } else {
            stretch = 80;
            --size;
        }
        whole = fits();
    }
    for (std::vector<Line> even = lines; even.size() == lines.size() && Width(even) <= width; even = breakAt(--width))
        lines = even;

    font_.setPixelSize(size);
    font_.setStretch(stretch);
    const QFontMetrics fitted(font_);
    lineHeight_ = fitted.height();
    QStringList texts;
    for (const Line& line : lines) texts += line.words.join(' ');
    if (!whole) {
        const int last = std::max(1, room.height() / lineHeight_) - 1;
        if (texts.size() > last) texts = texts.mid(0, last) << texts.mid(last).join(' ');
        for (QString& text : texts) text = fitted.elidedText(text, Qt::ElideRight, room.width());
    }
    for (const QString& text : texts) {
        QStaticText& shown = lines_.emplace_back(text);
        shown.setTextFormat(Qt::PlainText);
        shown.prepare(QTransform(), font_);
    }
}

void FittedText::Draw(QPainter& painter, const QRect& room) const {
    painter.setFont(font_);
    int y = room.y() + (room.height() - lineHeight_ * static_cast<int>(lines_.size())) / 2;
    for (const QStaticText& line : lines_) {
        painter.drawStaticText(room.x() + qRound((room.width() - line.size().width()) / 2), y, line);
        y += lineHeight_;
    }
}
