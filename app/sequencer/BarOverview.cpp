#include "sequencer/BarOverview.h"

#include <QContextMenuEvent>
#include <QHelpEvent>
#include <QMenu>
#include <QPainter>
#include <QToolTip>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "platform/NumberField.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Drawing.h"
#include "views/ChannelEditors.h"

namespace {

constexpr int BarViewSquareSize = 18;
constexpr int BarViewTopMargin = 25;   // bar numbers
constexpr int BarViewLeftMargin = 17;  // channel numbers
constexpr int channels = 16;
constexpr int scrollBarHeight = 15;

constexpr QColor gridColour(0x55, 0x78, 0x8A);
constexpr QColor silentColour(0x69, 0x8F, 0xA3);
constexpr QColor playingColour(0x40, 0x5B, 0x68);
constexpr QColor lightEdge(0x50, 0x6B, 0x78);
constexpr QColor darkEdge(0x30, 0x4B, 0x58);

void DrawCell(QPainter& painter, const QRect& cell, bool plays) {
    painter.fillRect(cell, gridColour);
    const QRect face = cell.adjusted(1, 1, 0, 0);
    if (!plays) return painter.fillRect(face, silentColour);
    painter.fillRect(face, darkEdge);
    painter.fillRect(face.adjusted(0, 0, -1, -1), lightEdge);
    painter.fillRect(face.adjusted(1, 1, -1, -1), playingColour);
}

}  // namespace

BarOverview::BarOverview(QWidget* parent) : Canvas(parent) {
    setFont(TextFont("Arial", 11));
    BarViewScrollBar.setTracking(false);
    On(BarViewScrollBar, "Sequencer.BarViewScrollBar.ValueChanged", [this](int bar) { TurnTo(bar); });
}

QRect BarOverview::Cell(int32_t column, int32_t channel) const {
    return {BarViewLeftMargin + column * BarViewSquareSize, BarViewTopMargin + channel * BarViewSquareSize,
            BarViewSquareSize, BarViewSquareSize};
}

QRect BarOverview::Grid() const {
    return {Cell(0, 0).topLeft(), QSize(BarViewNumberOfBars, channels) * BarViewSquareSize};
}

void BarOverview::FitInto(int width) {
    BarViewNumberOfBars = std::max(0, (width - BarViewLeftMargin) / BarViewSquareSize);
    const int gridWidth = BarViewNumberOfBars * BarViewSquareSize;
    const int gridBottom = Cell(0, channels).top();
    BarViewScrollBar.setPageStep(std::max(1, BarViewNumberOfBars));
    Place(BarViewScrollBar, QRect(BarViewLeftMargin, gridBottom, gridWidth, scrollBarHeight).translated(pos()));
    resize(BarViewLeftMargin + gridWidth, gridBottom + scrollBarHeight);
    Refresh();
}

void BarOverview::TurnTo(int32_t bar) {
    BarViewFirstBar = bar;
    Refresh();
}

void BarOverview::MarkBar(int32_t bar) {
    const int32_t before = std::exchange(playingBar_, bar);
    const int32_t behind = BarViewFirstBar + BarViewNumberOfBars;
    if (bar > 0 && bar < BarViewFirstBar) return TurnTo(bar);
    if (bar >= behind && BarViewNumberOfBars > 0) return TurnTo(bar - (bar - behind) % BarViewNumberOfBars);
    QPainter painter(&DrawingImage());
    painter.setFont(font());
    for (const int32_t changed : {before, bar}) BarViewDrawBarNumber(painter, changed - BarViewFirstBar);
    update(0, 0, width(), BarViewTopMargin);
}

void BarOverview::Draw(QPainter& painter) {
    using GlobalStuff::CurrentSeqId;
    Engine(BarViewCreate)(CurrentSeqId, BarViewFirstBar, BarViewNumberOfBars);
    {
        constexpr int32_t barsBehindSong = 5;
        const int32_t last = Engine(SmfGetLastBar)(CurrentSeqId) - BarViewNumberOfBars + barsBehindSong;
        const QuietChange quiet = BarViewScrollBar.Quiet();
        BarViewScrollBar.setRange(1, std::max(last, BarViewFirstBar));
        BarViewScrollBar.setValue(BarViewFirstBar);
    }
    for (int32_t column = 0; column < BarViewNumberOfBars; ++column) BarViewDrawBarNumber(painter, column);
    for (int32_t channel = 0; channel < channels; ++channel) DrawChannel(painter, channel);
}

void BarOverview::BarViewDrawBarNumber(QPainter& painter, int32_t index) const {
    if (index < 0 || index >= BarViewNumberOfBars) return;
    const int32_t bar = BarViewFirstBar + index;
    const bool playing = bar == playingBar_;
    const QColor ground = index % 2 ? QColor(0xD2, 0xDC, 0xE6) : QColor(0xB4, 0xBE, 0xC8);
    const QString number = QString::number(bar);
    const int numberWidth = painter.fontMetrics().horizontalAdvance(number);

    painter.save();
    painter.translate(Cell(index, 0).right() + 1, 0);
    painter.rotate(90);
    painter.setClipRect(0, 0, BarViewTopMargin, BarViewSquareSize);
    painter.fillRect(0, 0, BarViewTopMargin, BarViewSquareSize, playing ? QColor(Qt::blue) : ground);
    painter.setPen(playing ? Qt::white : Qt::black);
    painter.drawText(BarViewTopMargin - numberWidth - 2, BarViewSquareSize - 3, number);
    painter.restore();
}

void BarOverview::DrawChannel(QPainter& painter, int32_t channel) const {
    constexpr int belowBaseline = 4;
    const int baseline = Cell(0, channel + 1).top() - belowBaseline;
    painter.setPen(Qt::black);
    GlobalStuff::DrawStringCentered(QString::number(channel + 1), painter, 0, baseline, BarViewLeftMargin);

    // From right to left: a name runs on over the cells behind it, up to the next name.
    int32_t textLimit = BarViewNumberOfBars;
    for (int32_t column = BarViewNumberOfBars - 1; column >= 0; --column) {
        int32_t hasNotes = 0;
        const QByteArray text = TextOf(Engine(BarViewGetElement), column * channels + channel, &hasNotes);
        const QRect cell = Cell(column, channel);
        DrawCell(painter, cell, hasNotes == 1);
        if (text.isEmpty()) continue;
        const int room = (textLimit - column) * BarViewSquareSize;
        const QString name = painter.fontMetrics().elidedText(GlobalStuff::Decode(text), Qt::ElideRight, room);
        GlobalStuff::DrawShadowedString(name, painter, cell.left() + 3, baseline);
        textLimit = column;
    }
}

void BarOverview::contextMenuEvent(QContextMenuEvent* event) {
    if (!Grid().contains(event->pos())) return;
    NumberField::EndEdit();
    const QPoint place = event->pos() - Grid().topLeft();
    const int32_t bar = BarViewFirstBar + place.x() / BarViewSquareSize;
    const int32_t channel = place.y() / BarViewSquareSize;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    AddEditors(*menu, {WindowId::EventList, WindowId::Staff, WindowId::PianoRoll},
               [=](int32_t window) { OpenChannelEditor(window, channel, bar); });
    menu->addAction("Play from here", this, [this, bar] { emit PlayFromHere(bar); });
    menu->popup(event->globalPos());
}

bool BarOverview::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return Canvas::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const char* tag = "Right-click and select an action for the indicated bar/channel.";
    if (Grid().contains(help->pos())) QToolTip::showText(help->globalPos(), HelpTag(tag), this);
    return true;
}
