#include "live/Dashboard.h"

#include <QPainter>

#include "platform/Look.h"

namespace {

constexpr QColor ink(0x00, 0x33, 0x66);

struct Caption {
    int x, y;
    const char* text;
};
constexpr Caption captions[] = {
    {30, 106, "Voice:"},          {30, 126, "Part:"},      {144, 126, "Chord:"},      {30, 146, "Tempo:"},
    {144, 146, "Transposition:"}, {30, 166, "Drums:"},     {144, 166, "Bass:"},       {30, 186, "Other:"},
    {144, 186, "Accomp:"},        {30, 206, "Left hand:"}, {144, 206, "Right hand:"},
};

struct Value {
    int x, y, width;
    Qt::AlignmentFlag side;
    QString Dashboard::*text;
};
constexpr Value values[] = {
    {30, 86, 42, Qt::AlignLeft, &Dashboard::StyleName1},       {74, 86, 206, Qt::AlignLeft, &Dashboard::StyleName},
    {74, 106, 206, Qt::AlignLeft, &Dashboard::VoiceName},      {67, 126, 64, Qt::AlignRight, &Dashboard::PartName},
    {201, 126, 72, Qt::AlignRight, &Dashboard::ChordName},     {101, 146, 30, Qt::AlignRight, &Dashboard::TempoValue},
    {251, 146, 22, Qt::AlignRight, &Dashboard::Transposition}, {101, 166, 30, Qt::AlignRight, &Dashboard::Drums},
    {233, 166, 40, Qt::AlignRight, &Dashboard::Bass},          {101, 186, 30, Qt::AlignRight, &Dashboard::Other},
    {221, 186, 52, Qt::AlignRight, &Dashboard::Accomp},        {101, 206, 30, Qt::AlignRight, &Dashboard::LeftHand},
    {233, 206, 40, Qt::AlignRight, &Dashboard::RightHand},     {30, 226, 243, Qt::AlignLeft, &Dashboard::Variety},
};

/// In one line. What is too wide is condensed, then cut.
void DrawLine(QPainter& painter, const QRect& place, Qt::Alignment side, const QString& text) {
    const QFont font = painter.font();
    QFont fitted = font;
    for (int stretch = 95; stretch >= 75 && QFontMetrics(fitted).horizontalAdvance(text) > place.width(); stretch -= 5)
        fitted.setStretch(stretch);
    painter.setFont(fitted);
    const QString shown = painter.fontMetrics().elidedText(text, Qt::ElideRight, place.width() + 1);
    painter.drawText(place, static_cast<int>(side | Qt::AlignVCenter) | Qt::TextDontClip, shown);
    painter.setFont(font);
}

}  // namespace

QRect Dashboard::Area(const LiveScale& scale) { return scale.Scaled({20, 83, 268, 175}); }

void Dashboard::Draw(QPainter& painter, const LiveScale& scale) const {
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::black);
    const QRectF frame = QRectF(Area(scale)).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(frame, 8, 8);
    painter.setBrush(QColor(0x9E, 0xEE, 0xFF));
    painter.drawRoundedRect(frame.adjusted(2, 2, -2, -2), 7, 7);

    painter.setFont(TextFont({}, scale.TextSize(), true));
    painter.setPen(ink);
    for (const Caption& caption : captions)
        painter.drawText(scale.Scaled({caption.x, caption.y, 110, 20}), Qt::AlignVCenter, caption.text);
    for (const Value& value : values) {
        painter.setPen(TempoBlocked && value.text == &Dashboard::TempoValue ? QColor(Qt::red) : ink);
        DrawLine(painter, scale.Scaled({value.x, value.y, value.width, 20}), value.side, this->*value.text);
    }
}
