#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "platform/Canvas.h"
#include "platform/Controls.h"

struct ArrangerBar;

/// The song's bars with their chords, style, variation and multi-voice: a cell each, flowing in rows like words.
class ArrangerGrid final : public Canvas {
    Q_OBJECT
public:
    static constexpr int RowHeight = 16;

    /// The scroll bar's value is the first bar shown; the grid keeps its range.
    ArrangerGrid(CScrollBar& scrollBar, QWidget* parent);

    /// Makes a bar the first one shown.
    void TurnTo(int32_t bar);

    /// Marks the bar that plays, and turns to it when it lies on another page. 0 for none.
    void MarkBar(int32_t bar);

signals:
    void BarClicked(int32_t bar);

protected:
    void Draw(QPainter& painter) override;
    void mousePressEvent(QMouseEvent* event) override;

private:
    struct CArrangerBar {
        int32_t bar;
        std::array<QString, 4> texts;  // number, chords, style and variation, multi-voice
        std::array<int, 4> widths;
        QRect place;
    };

    void LayOutCells();
    CArrangerBar CreateElement(int32_t bar, const ArrangerBar& content) const;
    void DrawElement(QPainter& painter, const CArrangerBar& cell) const;
    void Redraw(int32_t bar);
    bool Shows(int32_t bar) const { return bar >= firstbar && bar - firstbar < std::ssize(barElement); }

    CScrollBar& scrollBar_;
    std::vector<CArrangerBar> barElement;
    int32_t firstbar = 1;
    int32_t playingBar_ = 0;
};
