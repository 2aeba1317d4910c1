#include "sequencer/staff/StaffSigns.h"

#include <QFontMetrics>
#include <QPainter>
#include <QPainterPath>
#include <optional>

#include "platform/Look.h"
#include "platform/Picture.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Texts.h"
#include "shared/program/Settings.h"
#include "zephnumbers.h"

using namespace StaffKind;

namespace {

/// A sign as the engine gives it.
struct Sign {
    int32_t kind = 0, x = 0, y = 0, width = 0, height = 0, value = 0;
    QByteArray text;
};

struct Glyph {
    Picture black, red;
};

std::optional<Glyph> GlyphOf(int32_t kind) {
    static constexpr struct {
        int32_t kind;
        Glyph glyph;
    } glyphs[] = {{TrebleClef, {"clef22x50", "clef22x50"}},
                  {QuarterRest, {"rustkwart8x21", "rustkwart8x21red"}},
                  {EighthRest, {"rust8ste10x14", "rust8ste10x14red"}},
                  {SixteenthRest, {"rust16de13x20", "rust16de13x20red"}},
                  {ThirtySecondRest, {"rust32de16x27", "rust32de16x27red"}},
                  {WholeHead, {"nootheel12x9", "nootheel12x9red"}},
                  {DisplacedHalfHead, {"noothalflinks11x9", "noothalflinks11x9red"}},
                  {HalfHead, {"noothalfrechts11x9", "noothalfrechts11x9red"}},
                  {DisplacedFilledHead, {"nootkwartlinks11x9", "nootkwartlinks11x9red"}},
                  {FilledHead, {"nootkwartrechts11x9", "nootkwartrechts11x9red"}},
                  {Sharp, {"sharp6x13", "sharp6x13red"}},
                  {Flat, {"flat5x12", "flat5x12red"}},
                  {Natural, {"natural4x15", "natural4x15red"}},
                  {FlagUp, {"flagstickup6x11", "flagstickup6x11red"}},
                  {TwoFlagsUp, {"flagsstickup6x18", "flagsstickup6x18red"}},
                  {ThreeFlagsUp, {"flagsstickup6x25", "flagsstickup6x25red"}},
                  {FlagDown, {"flagstickdown6x11", "flagstickdown6x11red"}},
                  {TwoFlagsDown, {"flagsstickdown6x18", "flagsstickdown6x18red"}},
                  {ThreeFlagsDown, {"flagsstickdown6x25", "flagsstickdown6x25red"}},
                  {BassClef, {"clefbass22x28", "clefbass22x28"}}};
    for (const auto& [known, glyph] : glyphs)
        if (known == kind) return glyph;
    return {};
}

void DrawPicture(QPainter& painter, const Picture& picture, const Sign& sign, int scale) {
    picture.Draw(painter, {QPoint(sign.x, sign.y), picture.Size() * scale / 8});
}

/// The font of a text, for measuring and for drawing.
QFont FontOf(int32_t kind, int scale) {
    if (kind == Signature) return TextFont({}, 2 * scale, true);
    // Song texts in Windows ANSI show in the font chosen in the lyrics editor.
    const bool isChosen =
        (kind == Lyric || kind == Text) && !GlobalStuff::Unicode && GlobalStuff::KaraokeFontNameEditor != "Courier New";
    return TextFont(isChosen ? GlobalStuff::KaraokeFontNameEditor : QString(), StaffTextSize(scale));
}

/// A bow that hangs between two heads or, with a negative height, arches over them. It is thickest in the middle.
void DrawTie(QPainter& painter, const Sign& tie) {
    const QPointF from(tie.x, tie.y), to(tie.x + tie.width, tie.y);
    const QPointF shoulder(std::min(tie.width / 4.0, double(std::abs(tie.height))), tie.height);
    const QPointF mirrored(-shoulder.x(), shoulder.y()), thickness(0, tie.height / 5.0);
    QPainterPath bow(from);
    bow.cubicTo(from + shoulder, to + mirrored, to);
    bow.cubicTo(to + mirrored + thickness, from + shoulder + thickness, from);
    painter.fillPath(bow, Qt::black);
}

void Draw(QPainter& painter, const Sign& sign, int scale, bool isLit) {
    if (const auto glyph = GlyphOf(sign.kind))
        return DrawPicture(painter, isLit ? glyph->red : glyph->black, sign, scale);

    const QColor colour = isLit ? Qt::red : Qt::black;
    const auto write = [&](int y, const QString& text) {
        painter.setFont(FontOf(sign.kind, scale));
        painter.setPen(sign.kind == BarNumber ? QColor(0xAA7733) : colour);
        painter.drawText(sign.x, y, text);
    };
    switch (sign.kind) {
        case Line:
        case BarLine:
        case Stem:
            return painter.fillRect(sign.x, sign.y, sign.width + 1, sign.height + 1, colour);
        case BlockRest:
            return painter.fillRect(sign.x, sign.y, sign.width, sign.height, colour);
        case Beam:
            return painter.fillRect(sign.x, sign.y, sign.width + 1, sign.height, colour);
        case FinalBarLine:
            painter.fillRect(sign.x, sign.y, 1, sign.height + 1, colour);
            return painter.fillRect(sign.x + 4, sign.y, 3, sign.height + 1, colour);
        case Dot:
            painter.setPen(Qt::NoPen);
            painter.setBrush(colour);
            return painter.drawEllipse(QRectF(QRect(sign.x, sign.y, 2 * scale / 5, 2 * scale / 5)));
        case Tie:
            return DrawTie(painter, sign);
        case Signature:
            write(sign.y, QString::number(sign.width));
            return write(sign.y + 2 * scale, QString::number(sign.height));
        case BarNumber:
            return write(sign.y + sign.height, QString::number(sign.value));
        case ChannelNumber:
            return write(sign.y, QString::number(sign.value));
        case PlainText:
        case Lyric:
        case Text:
        case ChordSymbol:
            return write(sign.y + sign.height, GlobalStuff::Encode(sign.text));
        default:
            return;
    }
}

/// The page's sign with an index; nothing past the end.
std::optional<Sign> SignAt(int32_t index) {
    Sign sign;
    sign.text = TextOf([&](char* text, int32_t size) {
        return Engine(StaffGetDrawObject)(&index, &sign.kind, &sign.x, &sign.y, &sign.width, &sign.height, &sign.value,
                                          text, size, nullptr, nullptr, nullptr);
    });
    return index < 0 ? std::nullopt : std::optional(sign);
}

}  // namespace

void MeasureStaffTexts(int scale) {
    const int32_t slot = GlobalStuff::CurrentSeqId;
    char text[4096] = "";  // of a longer one the start is wide enough
    const QFontMetrics sung(FontOf(Lyric, scale)), named(FontOf(ChordSymbol, scale));
    int32_t event = 0, kind = 0;
    QSize size(0, 0);
    while (Engine(SmfSetEventPixels)(slot, &event, size.width(), size.height(), text, sizeof text, &kind), event > 0) {
        const int32_t status = Engine(SmfGetEventStatus)(slot, event);
        const QFontMetrics& metrics = status == MetaType::Text || status == MetaType::Lyric ? sung : named;
        size = {metrics.horizontalAdvance(GlobalStuff::Encode(text)), metrics.height()};
    }
}

StaffLayout LayOutStaff(const StaffSettings& settings, StaffMedium medium, StaffStart start, QSize size) {
    StaffLayout layout{start};
    Engine(StaffCreate)(GlobalStuff::CurrentSeqId, settings.channel, static_cast<int32_t>(medium), &layout.next.bar,
                        size.width(), size.height(), settings.grid, settings.resolution, settings.StaffLineHeight,
                        &layout.next.row, &layout.rowCount);
    return layout;
}

bool DrawStaffPage(QPainter& painter, int scale) {
    painter.setRenderHint(QPainter::Antialiasing);
    int32_t index = 0;
    for (; const auto sign = SignAt(index); ++index) Draw(painter, *sign, scale, false);
    return index > 0;
}

QRect DrawStaffSign(QPainter& painter, int32_t index, int scale, bool isLit) {
    const auto sign = SignAt(index);
    if (!sign) return {};
    painter.setRenderHint(QPainter::Antialiasing);
    Draw(painter, *sign, scale, isLit);
    return {sign->x - scale, sign->y - scale, sign->width + 2 * scale, sign->height + 2 * scale};
}

QString TextOfStaffSign(int32_t index) { return GlobalStuff::Encode(SignAt(index).value_or(Sign()).text); }

void DrawNewNote(QPainter& painter, int scale, bool isOnColumn) {
    static constexpr struct {
        Picture sharp, flat;
    } grey{"sharpgray8x15", "flatgray7x14"}, brown{"sharpbrown8x15", "flatbrown7x14"};
    const auto& accidentals = isOnColumn ? brown : grey;
    const QColor colour = isOnColumn ? 0x800000 : 0x808080;
    painter.setRenderHint(QPainter::Antialiasing);
    Sign sign;
    for (int32_t index = 0;; ++index) {
        Engine(StaffGetDrawInsertObject)(&index, &sign.kind, &sign.x, &sign.y, &sign.width, &sign.height);
        if (index < 0) return;
        if (sign.kind == Line) painter.fillRect(sign.x, sign.y, sign.width + 1, 1, colour);
        if (sign.kind == Sharp) DrawPicture(painter, accidentals.sharp, sign, scale);
        if (sign.kind == Flat) DrawPicture(painter, accidentals.flat, sign, scale);
        if (sign.kind != NewHead) continue;
        painter.setPen(Qt::NoPen);
        painter.setBrush(colour);
        painter.drawEllipse(sign.x, sign.y, sign.width, sign.height);
    }
}
