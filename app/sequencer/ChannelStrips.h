#pragma once

#include "platform/Canvas.h"

struct SongChanges;

/// The channel strips: a row of cells for each channel of the song or, in the style editor, for each track. They show
/// what is in force at a bar and change it by mouse.
class SeqView : public Canvas {
    Q_OBJECT
public:
    /// containingWindow: the number of its main window, 1 or 2.
    SeqView(int32_t containingWindow, QWidget* parent);

    /// The bar that is shown while nothing plays, and at once; SeqChannel then names its events.
    void ShowBar(int32_t bar);

    /// Draws the cells that the song which plays has changed.
    void Follow(const SongChanges& changes);

signals:
    /// What the cell under the pointer is and does; empty when the pointer leaves the strips.
    void InfoChanged(const QString& text);

protected:
    void Draw(QPainter& painter) override;

private:
    int32_t ContainingWindow;
    int32_t bar_ = 0;
};

/// The line below the strips that tells of the cell under the pointer.
class InfoLine : public Canvas {
    Q_OBJECT
public:
    using Canvas::Canvas;

    void ShowText(const QString& text);

protected:
    void Draw(QPainter& painter) override;

private:
    QString text_;
};
