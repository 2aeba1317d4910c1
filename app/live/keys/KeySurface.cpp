#include "live/keys/KeySurface.h"

#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QToolTip>

#include "platform/Look.h"
#include "platform/Picture.h"
#include "zephnumbers.h"

namespace {

/// Colours of an action by its type, on a white and on a black key.
constexpr QColor actionColours[][2] = {
    {{0x00, 0x00, 0x00}, {0x00, 0x00, 0x00}},  // none: no text
    {{0x00, 0x00, 0x01}, {0x88, 0x88, 0x88}},  // function
    {{0x00, 0x66, 0x00}, {0x44, 0xAA, 0x44}},  // voice
    {{0xCC, 0x00, 0x33}, {0xFF, 0x33, 0x66}},  // chord
    {{0x66, 0x99, 0x99}, {0x99, 0xCC, 0xCC}},  // note
    {{0xFF, 0x66, 0x33}, {0xFF, 0x99, 0x66}},  // MIDI messages
    {{0x99, 0x00, 0x66}, {0xCC, 0x33, 0x99}},  // preset
    {{0x66, 0x00, 0x00}, {0x99, 0x33, 0x33}},  // sub-menu
};

QColor NameColour(const CShape& shape) {
    if (!shape.IsAvailable) return {0x88, 0x88, 0x88};
    return shape.IsBlack ? QColor(0x88, 0x88, 0xFF) : QColor(0x00, 0x00, 0xFF);
}

QRect Lamp(int beat, const LiveScale& scale) { return scale.Scaled({24 + 20 * beat, 25, 8, 9}); }

QRect Plate(const LiveScale& scale) { return scale.Scaled({30, 47, 101, 25}); }

/// The face of a white key keeps its edges, however wide the key is.
void DrawKey(QPainter& painter, const CShape& shape) {
    const QRect& key = shape.Key;
    if (shape.IsBlack) return Picture("keyblack").Draw(painter, key);
    const Picture face = shape.IsAvailable ? Picture("key") : Picture("keygrey");
    if (key.height() * 2 >= key.width()) return face.Draw(painter, key);

    constexpr int edge = 5;
    const qreal ratio = painter.device()->devicePixelRatioF();
    const QPixmap picture = face.Scaled((QSizeF(face.Size().width(), key.height()) * ratio).toSize());
    const QRectF source = picture.rect();
    const auto slice = [&](qreal x, qreal width, qreal from, qreal size) {
        painter.drawPixmap(QRectF(x, key.y(), width, key.height()), picture, QRectF(from, 0, size, source.height()));
    };
    slice(key.x(), edge, 0, edge * ratio);
    slice(key.x() + edge, key.width() - 2 * edge, edge * ratio, source.width() - 2 * edge * ratio);
    slice(key.x() + key.width() - edge, edge, source.width() - edge * ratio, edge * ratio);
}

}  // namespace

KeySurface::KeySurface(QWidget* parent) : Canvas(parent) {}

void KeySurface::SetKeys(int LiveUItype, int LiveUIbuttons) {
    LiveUItype_ = LiveUItype;
    LiveUIbuttons_ = LiveUIbuttons;
    LayOut();
    RefreshLater();
}

void KeySurface::SetLabels(const std::array<KeyLabel, keyCount>& labels) {
    if (labels_ == labels) return;
    for (size_t i = 0; i < labels.size(); ++i) {
        const bool sameAction = labels_[i].KeyText == labels[i].KeyText;
        labels_[i] = labels[i];
        if (!sameAction) FitAction(i);
    }
    Refresh();
}

void KeySurface::SetDashboard(const Dashboard& dashboard) {
    if (dashboard_ == dashboard) return;
    dashboard_ = dashboard;
    DrawArea(Dashboard::Area(Scale()));
}

void KeySurface::SetBeat(int beat) {
    if (beat_ == beat) return;
    beat_ = beat;
    DrawArea(Lamp(1, Scale()) | Lamp(4, Scale()));
}

void KeySurface::LayOut() {
    shapes_ = LayOutKeys(LiveUItype_, LiveUIbuttons_, Scale());
    stage_ = QPixmap();
    for (size_t i = 0; i < shapes_.size(); ++i) FitAction(i);
}

void KeySurface::FitAction(size_t shape) {
    QFont font = this->font();
    font.setBold(true);
    font.setPixelSize(shapes_[shape].TextSize);
    actions_[shape] = FittedText(labels_[shape].KeyText, font, shapes_[shape].ActionRoom().size());
}

void KeySurface::DrawStage() {
    const qreal ratio = devicePixelRatioF();
    stage_ = QPixmap((QSizeF(size()) * ratio).toSize());
    stage_.setDevicePixelRatio(ratio);
    QPainter painter(&stage_);
    Picture("darkgrey").Tile(painter, rect());
    for (const CShape& shape : shapes_)
        if (shape.IsAvailable || LiveUItype_ == KeySurfaceType::ComputerKeyboard) DrawKey(painter, shape);
}

void KeySurface::Draw(QPainter& painter) {
    if (stage_.isNull() || stage_.devicePixelRatio() != devicePixelRatioF()) DrawStage();
    painter.drawPixmap(0, 0, stage_);
    const QRectF area = painter.hasClipping() ? painter.clipBoundingRect() : QRectF(rect());
    const LiveScale scale = Scale();

    QFont font = painter.font();
    font.setBold(true);
    for (size_t i = 0; i < shapes_.size(); ++i) {
        const CShape& shape = shapes_[i];
        if (!area.intersects(shape.Key)) continue;
        font.setPixelSize(shape.TextSize);
        painter.setFont(font);
        painter.setPen(NameColour(shape));
        if (shape.Char.isValid()) painter.drawText(shape.Char, Qt::AlignHCenter | Qt::TextDontClip, labels_[i].KeyChar);
        if (!shape.IsAvailable) continue;
        painter.setPen(actionColours[labels_[i].type1][shape.IsBlack]);
        actions_[i].Draw(painter, shape.ActionRoom());
    }

    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::black);
    painter.setBrush(QColor(0xCC, 0xCC, 0xCC));
    painter.drawRoundedRect(QRectF(Plate(scale)).adjusted(0.5, 0.5, -0.5, -0.5), 8, 8);
    for (int beat = 1; beat <= 4; ++beat) {
        painter.setBrush(beat != beat_ ? Qt::black : beat == 1 ? Qt::red : Qt::green);
        painter.drawEllipse(QRectF(Lamp(beat, scale)).adjusted(0.5, 0.5, -0.5, -0.5));
    }
    if (area.intersects(Dashboard::Area(scale))) dashboard_.Draw(painter, scale);
}

void KeySurface::DrawArea(const QRect& area) {
    if (Image().isNull()) return;
    QPainter painter(&DrawingImage());
    painter.setFont(font());
    painter.setClipRect(area);
    Draw(painter);
    update(area);
}

void KeySurface::resizeEvent(QResizeEvent* event) {
    LayOut();
    Canvas::resizeEvent(event);
    emit LaidOut();
}

int KeySurface::ShapeAt(QPoint point, bool available) const {
    for (int i = keyCount - 1; i >= 0; --i) {
        const CShape& shape = shapes_[static_cast<size_t>(i)];
        if (shape.IsAvailable >= available && shape.Key.adjusted(0, 0, 1, 1).contains(point)) return i;
    }
    return -1;
}

void KeySurface::mousePressEvent(QMouseEvent* event) {
    const int shape = ShapeAt(event->position().toPoint(), true);
    if (MouseDownKey_ >= 0 || shape < 0) return;
    const int key = ShapeToKey(shape, LiveUItype_, LiveUIbuttons_);
    if (event->button() == Qt::RightButton) return emit MenuWanted(key);
    if (event->button() != Qt::LeftButton) return;
    MouseDownKey_ = key;
    emit KeyPressed(key);
}

void KeySurface::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) ReleaseKey();
}

void KeySurface::ReleaseKey() {
    const int key = std::exchange(MouseDownKey_, -1);
    if (key >= 0) emit KeyReleased(key);
}

bool KeySurface::event(QEvent* event) {
    if (event->type() != QEvent::ToolTip) return Canvas::event(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    const int shape = ShapeAt(help->pos(), false);
    if (shape < 0) return false;
    QToolTip::showText(help->globalPos(), HelpTag(labels_[static_cast<size_t>(shape)].HelpTag), this,
                       shapes_[static_cast<size_t>(shape)].Key);
    return true;
}
