#pragma once

#include <QLabel>

/// A centred text that acts on a press of the mouse.
class ClickLabel final : public QLabel {
    Q_OBJECT
public:
    explicit ClickLabel(QWidget* parent);

signals:
    void Pressed();

protected:
    void mousePressEvent(QMouseEvent* event) override;
};
