#pragma once

#include "platform/Canvas.h"
#include "platform/Controls.h"

/// The song's bars, a column each: in which of them a channel plays, and on what instrument. A right click on a cell
/// leads to the editors, or plays from there.
class BarOverview final : public Canvas {
    Q_OBJECT
public:
    explicit BarOverview(QWidget* parent);

    /// Takes as much of a width as whole bars fill.
    void FitInto(int width);

    /// Bar 1 comes first when it is refreshed next.
    void GoToStart() { BarViewFirstBar = 1; }

    /// Marks the bar that plays, and turns the page when it lies on another one. 0 for none.
    void MarkBar(int32_t bar);

signals:
    void PlayFromHere(int32_t bar);

protected:
    void Draw(QPainter& painter) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    bool event(QEvent* event) override;

private:
    void TurnTo(int32_t bar);
    void BarViewDrawBarNumber(QPainter& painter, int32_t index) const;
    void DrawChannel(QPainter& painter, int32_t channel) const;

    /// The place of a bar and channel, both counted from 0 at the top left.
    QRect Cell(int32_t column, int32_t channel) const;
    QRect Grid() const;

    CScrollBar BarViewScrollBar{Qt::Horizontal, this};
    int32_t BarViewFirstBar = 1;
    int32_t BarViewNumberOfBars = 0;
    int32_t playingBar_ = 0;
};
