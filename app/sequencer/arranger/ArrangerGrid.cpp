#include "sequencer/arranger/ArrangerGrid.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <utility>

#include "platform/Forms.h"
#include "sequencer/arranger/ArrangerBar.h"
#include "shared/engine/Events.h"
#include "shared/files/Paths.h"
#include "shared/music/Instruments.h"

using namespace GlobalStuff;

namespace {

constexpr int leastColumnWidth = 100;
constexpr int mostCells = 1000;
constexpr int textMargin = 3;
constexpr int baseline = 12;

constexpr QRgb plain = 0xFFFFFF, marked = 0xBBBBFF, shade = 0x3F3F3F, light = 0xBFBFBF;
constexpr std::array<QRgb, 4> textColours{0x0000A0, 0x9D0000, 0x000000, 0x007100};

QString Word(const QString& text) { return text.isEmpty() ? text : text + ' '; }

void DrawElementBorder(QPainter& painter, const QRect& cell) {
    painter.fillRect(cell, QColor(light));
    painter.fillRect(cell.adjusted(0, 0, -1, -1), QColor(shade));
}

}  // namespace

ArrangerGrid::ArrangerGrid(CScrollBar& scrollBar, QWidget* parent) : Canvas(parent), scrollBar_(scrollBar) {
    QFont bold = font();
    bold.setBold(true);
    setFont(bold);
    scrollBar_.setMinimum(1);
    scrollBar_.setTracking(false);
    On(scrollBar_, "SeqArranger.YScrollBar.ValueChanged", [this](int bar) { TurnTo(bar); });
}

void ArrangerGrid::TurnTo(int32_t bar) {
    firstbar = bar;
    Refresh();
}

void ArrangerGrid::MarkBar(int32_t bar) {
    const int32_t before = std::exchange(playingBar_, bar);
    if (bar > 0 && !Shows(bar)) return TurnTo(bar);
    Redraw(before);
    Redraw(bar);
}

void ArrangerGrid::Redraw(int32_t bar) {
    if (!Shows(bar)) return;
    const CArrangerBar& cell = barElement[static_cast<size_t>(bar - firstbar)];
    QPainter painter(&DrawingImage());
    painter.setFont(font());
    DrawElement(painter, cell);
    update(cell.place);
}

void ArrangerGrid::Draw(QPainter& painter) {
    LayOutCells();
    for (const CArrangerBar& cell : barElement) {
        DrawElementBorder(painter, cell.place);
        DrawElement(painter, cell);
    }
    const int numberOfBars = static_cast<int>(barElement.size());
    const QuietChange quiet = scrollBar_.Quiet();
    scrollBar_.setPageStep(numberOfBars);
    scrollBar_.setMaximum(firstbar + 2 * numberOfBars);
    scrollBar_.setValue(firstbar);
}

void ArrangerGrid::LayOutCells() {
    barElement.clear();
    int32_t cursor = 0;
    bool eof = false;
    QPoint corner;
    for (int32_t bar = firstbar; bar < firstbar + mostCells; ++bar) {
        CArrangerBar cell = CreateElement(bar, eof ? ArrangerBar{} : ArrangerBar::Read(bar, cursor));
        eof = !IsEvent(cursor);
        if (corner.x() + cell.place.width() > width()) {
            barElement.back().place.setRight(width() - 1);
            corner = {0, corner.y() + RowHeight};
        }
        if (corner.y() + RowHeight > height()) return;
        cell.place.moveTopLeft(corner);
        corner.rx() += cell.place.width();
        barElement.push_back(std::move(cell));
    }
}

ArrangerGrid::CArrangerBar ArrangerGrid::CreateElement(int32_t bar, const ArrangerBar& content) const {
    const std::array<QString, 4> texts{QString::number(bar) + ": ", Word(content.chords),
                                       Word(CleanFileName(content.style)) + Word(content.part),
                                       content.multiVoice ? Word(MultiVoiceName(*content.multiVoice)) : QString()};
    const QFontMetrics metrics = fontMetrics();
    std::array<int, 4> widths{};
    int needed = 2 * textMargin;
    for (size_t i = 0; i < texts.size(); ++i) needed += widths[i] = metrics.horizontalAdvance(texts[i]);

    const int elementWidth = width() / std::max(width() / leastColumnWidth, 1);
    const int columns = (needed - 1) / elementWidth + 1;
    return {bar, texts, widths, {0, 0, std::min(columns * elementWidth, width()), RowHeight}};
}

void ArrangerGrid::DrawElement(QPainter& painter, const CArrangerBar& cell) const {
    const QRect inside = cell.place.adjusted(1, 1, -1, -1);
    painter.fillRect(inside, QColor(cell.bar == playingBar_ ? marked : plain));
    painter.setClipRect(inside);
    int x = cell.place.left() + textMargin;
    for (size_t i = 0; i < cell.texts.size(); ++i) {
        painter.setPen(QColor(textColours[i]));
        painter.drawText(x, cell.place.top() + baseline, cell.texts[i]);
        x += cell.widths[i];
    }
    painter.setClipping(false);
}

void ArrangerGrid::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const auto hit = std::find_if(barElement.begin(), barElement.end(),
                                  [&](const CArrangerBar& cell) { return cell.place.contains(event->pos()); });
    if (hit != barElement.end()) emit BarClicked(hit->bar);
}
