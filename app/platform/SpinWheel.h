#pragma once

#include <QBasicTimer>
#include <QWidget>

class NumberField;

/// An arrow up above an arrow down. A press makes one step, and while it lasts a step every 15 ms after half a second.
/// Hidden until it is needed; takes no focus.
class SpinWheel : public QWidget {
    Q_OBJECT
public:
    explicit SpinWheel(QWidget* parent);

    /// From now on the wheel stands beside the field while that is edited, and steps its number.
    void Serve(NumberField* field);

    /// Shows the wheel at the right of a control, with a gap between.
    void ShowBeside(const QWidget* control, int gap = 0);

signals:
    /// +1 up, -1 down.
    void Stepped(int delta);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    /// The arrow at a point: +1 up, -1 down, 0 outside.
    int ArrowAt(QPointF point) const;
    void Point(int arrow);
    void Step();
    void EndPress();

    int pointed_ = 0;
    int pressed_ = 0;
    QBasicTimer repeat_;
    NumberField* field_ = nullptr;
};
