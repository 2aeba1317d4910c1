#pragma once

#include <QApplication>
#include <QWheelEvent>
#include <optional>

// For widgets that handle the mouse themselves.

/// The press that a widget follows. While a button is down, others do nothing.
///
///     void mousePressEvent(QMouseEvent* event) override {
///         if (!press_.Begin(*event)) return;
///
/// Not every press gets its release: Canvas::PressLost calls End too.
class MousePress {
public:
    /// False while another button is down.
    bool Begin(const QMouseEvent& event) {
        if (button_ != Qt::NoButton) return false;
        button_ = event.button();
        start_ = event.position().toPoint();
        dragging_ = false;
        return true;
    }

    /// True when this is the release of the press.
    bool End(const QMouseEvent& event) { return event.button() == button_ && End(); }

    /// True when there was a press.
    bool End() { return std::exchange(button_, Qt::NoButton) != Qt::NoButton; }

    Qt::MouseButton Button() const { return button_; }
    QPoint Start() const { return start_; }

    /// Whether the left button drags. That begins some pixels away, or a trembling hand would move what it only clicks.
    bool Drags(const QMouseEvent& event, int distance = QApplication::startDragDistance()) {
        if (button_ != Qt::LeftButton) return false;
        const QPoint way = event.position().toPoint() - start_;
        return dragging_ = dragging_ || way.manhattanLength() >= distance;
    }

private:
    Qt::MouseButton button_ = Qt::NoButton;
    QPoint start_;
    bool dragging_ = false;
};

/// Makes steps of the mouse wheel's turns. Touchpads send many small ones.
class WheelSteps {
public:
    /// +1 for a step up, which raises values, -1 for one down, else 0. The event goes no further.
    int Take(QWheelEvent& event) {
        event.accept();
        turned_ += event.angleDelta().y();
        if (std::abs(turned_) < 120) return 0;
        const int step = turned_ > 0 ? 1 : -1;
        turned_ = 0;
        return step;
    }

private:
    int turned_ = 0;
};
