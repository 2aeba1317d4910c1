#include "sequencer/ChannelStrips.h"

#include <QPainter>

#include "shared/Channels.h"
#include "shared/Drawing.h"
#include "shared/Transport.h"

using namespace GlobalStuff;

SeqView::SeqView(int32_t containingWindow, QWidget* parent) : Canvas(parent), ContainingWindow(containingWindow) {
    resize(437, 313);
}

void SeqView::ShowBar(int32_t bar) {
    bar_ = bar;
    Refresh();
}

void SeqView::Follow(const SongChanges&) { Refresh(); }

void SeqView::Draw(QPainter&) { SequencerSetBar(playbar > 0 ? playbar : bar_); }

void InfoLine::ShowText(const QString& text) {
    text_ = text;
    Refresh();
}

void InfoLine::Draw(QPainter& painter) {
    DrawRect(painter, 0, 0, width(), height(), 0xDDDDDD);
    if (text_.isEmpty()) return;
    painter.fillRect(2, 2, width() - 4, height() - 4, QColor(0xCCCCCC));
    painter.drawText(3, painter.fontMetrics().height() - 2, text_);
}
