#include "platform/SpinWheel.h"

#include <QMouseEvent>
#include <QPainter>

#include "platform/Guarded.h"
#include "platform/NumberField.h"
#include "platform/Picture.h"

namespace {
constexpr int firstPause = 500;  // milliseconds
constexpr int nextPause = 15;
}  // namespace

SpinWheel::SpinWheel(QWidget* parent) : QWidget(parent) {
    hide();
    setFixedSize(Picture("updownarrow").Size());
    setMouseTracking(true);
}

void SpinWheel::Serve(NumberField* field) {
    connect(field, &NumberField::Entered, this, [this, field] {
        field_ = field;
        ShowBeside(field);
    });
    connect(field, &NumberField::Left, this, &QWidget::hide);
}

void SpinWheel::ShowBeside(const QWidget* control, int gap) {
    const QPoint corner = control->mapTo(parentWidget(), QPoint(control->width(), 0));
    move(corner + QPoint(gap, (control->height() - height()) / 2));
    raise();
    show();
}

void SpinWheel::mousePressEvent(QMouseEvent* event) {
    if (pressed_ || event->button() != Qt::LeftButton) return;
    pressed_ = ArrowAt(event->position());
    Point(pressed_);
    repeat_.start(firstPause, this);
    Step();
}

void SpinWheel::mouseMoveEvent(QMouseEvent* event) { Point(ArrowAt(event->position())); }

void SpinWheel::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) EndPress();
}

void SpinWheel::leaveEvent(QEvent*) { Point(0); }

void SpinWheel::hideEvent(QHideEvent*) {
    EndPress();  // a hidden widget gets no release
    Point(0);
}

void SpinWheel::timerEvent(QTimerEvent*) {
    repeat_.start(nextPause, this);
    Step();
}

void SpinWheel::paintEvent(QPaintEvent*) {
    Picture picture("updownarrow");
    if (pressed_ && pointed_ == pressed_)
        picture = pressed_ > 0 ? Picture("updownarrowUpPressed") : Picture("updownarrowDownPressed");
    else if (pointed_ && !pressed_)
        picture = pointed_ > 0 ? Picture("updownarrowUp") : Picture("updownarrowDown");
    QPainter painter(this);
    picture.Draw(painter, rect());
}

void SpinWheel::Step() {
    Guarded("SpinWheel.Step", [this] {
        if (field_ && field_->hasFocus()) field_->Step(pressed_);
        emit Stepped(pressed_);
    });
}

int SpinWheel::ArrowAt(QPointF point) const {
    if (!rect().contains(point.toPoint())) return 0;
    return point.y() > height() / 2.0 ? -1 : 1;
}

void SpinWheel::Point(int arrow) {
    pointed_ = arrow;
    update();
}

void SpinWheel::EndPress() {
    pressed_ = 0;
    repeat_.stop();
    update();
}
