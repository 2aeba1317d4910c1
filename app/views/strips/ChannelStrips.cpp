#include "views/strips/ChannelStrips.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "platform/Guarded.h"
#include "platform/Look.h"
#include "platform/NumberField.h"
#include "platform/Picture.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/music/Instruments.h"
#include "shared/play/Transport.h"
#include "shared/program/Drawing.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "views/ChannelEditors.h"
#include "views/strips/StripEdits.h"

using namespace GlobalStuff;

namespace {

constexpr int ChannelElementHeight = 18;
constexpr QPoint firstStrip(5, 25);

constexpr struct {
    const char* caption;
    int width;  // in heights of a row
} columns[] = {{"", 1},  {"instrument", 9}, {"pat", 2}, {"msb", 2}, {"lsb", 2}, {"events", 3},
               {"m", 1}, {"v", 1},          {"p", 1},   {"r", 1},   {"c", 1}};

constexpr auto firstKnob = static_cast<size_t>(SeqElementType::Modulation);
constexpr auto firstCaption = static_cast<size_t>(SeqElementType::Instrument);

constexpr bool IsKnob(SeqElementType type) { return type >= SeqElementType::Modulation; }
constexpr size_t KnobOf(SeqElementType type) { return static_cast<size_t>(type) - firstKnob; }

/// Empty for a number below 0.
QString Number(int32_t number) { return number < 0 ? QString() : QString::number(number); }

/// The dot of a knob goes from the lower left over the top to the lower right.
void DrawPointer(QPainter& painter, const QRect& cell, int32_t value, const QColor& colour) {
    const double angle = (value * 300 / 127.0 + 120) * 3.14 / 180;
    const auto x = static_cast<int>(cell.x() + cell.width() / 2.0 + 5 * std::cos(angle));
    const auto y = static_cast<int>(cell.y() + cell.height() / 2.0 + 5 * std::sin(angle));
    painter.fillRect(x, y, 2, 2, colour);
}

/// General MIDI has no names for sets of drums: their programs would bear those of pianos.
bool DrumsHaveNoNames() {
    int32_t compatibility = 0;
    Engine(GetPrefMidiDevices)(nullptr, &compatibility, nullptr, nullptr, nullptr, nullptr);
    return compatibility == 0;
}

}  // namespace

SeqView::SeqView(StripsHost& host, QWidget* parent) : Canvas(parent), host_(host) {
    setFont(TextFont("Arial", 11));
    setMouseTracking(true);
    FitRows();
}

void SeqView::ShowChannels() {
    if (!host_.OwnsChannels()) return;
    SequencerSetBar(playbar > 0 ? playbar : bar_);
    for (int32_t channel = 0; channel < 16; ++channel) Read(channel);
    FitRows();
    Refresh();
    if (told_) DisplayInfo(*told_);
}

void SeqView::ShowBar(int32_t bar) {
    bar_ = bar;
    ShowChannels();
}

void SeqView::Follow(const SongChanges& changes) {
    if (!host_.OwnsChannels()) return;
    std::vector<CSeqElement> changed;
    for (int32_t channel = 0; channel < 16; ++channel) {
        if (changes.instruments.at(channel)) {
            ReadInstrument(channel);
            for (auto type = firstCaption; type < static_cast<size_t>(SeqElementType::Events); ++type)
                changed.push_back({channel, SeqElementType(type)});
        }
        for (size_t knob = 0; knob < knobs.size(); ++knob) {
            if (!changes.controllers.at(channel).at(knob)) continue;
            ReadKnob(channel, knob);
            changed.push_back({channel, SeqElementType(firstKnob + knob)});
        }
    }
    Redraw(changed);
}

// Cells

void SeqView::FitRows() {
    const QRect last = PlaceOf({15, SeqElementType::Chorus});
    resize(last.right() + 1, last.bottom() + 1);
}

QRect SeqView::PlaceOf(const CSeqElement& element) const {
    const auto column = static_cast<size_t>(element.type);
    int left = firstStrip.x();
    for (size_t i = 0; i < column; ++i) left += columns[i].width * ChannelElementHeight;
    const int32_t row = element.channel - (element.channel >= 0 ? host_.FirstRow() : 0);
    return {left, firstStrip.y() + row * ChannelElementHeight, columns[column].width * ChannelElementHeight,
            ChannelElementHeight};
}

std::optional<CSeqElement> SeqView::GetElement(QPoint point) const {
    for (int32_t channel = host_.FirstRow() - 1; channel < 16; ++channel)
        for (size_t column = 0; column < std::size(columns); ++column)
            if (const CSeqElement element{channel, SeqElementType(column)}; PlaceOf(element).contains(point))
                return CSeqElement{channel < host_.FirstRow() ? -1 : channel, element.type};
    return std::nullopt;
}

bool SeqView::IsEditable(const std::optional<CSeqElement>& element) const {
    return element && element->channel >= 0 && host_.OwnsChannels() && Strip(element->channel).row.channel >= 0;
}

// What they show

void SeqView::Read(int32_t channel) {
    ChannelStrip& strip = strips_.at(channel);
    strip.row = host_.Row(channel);
    ReadInstrument(channel);
    strip.captions.back() = strip.row.alternate ? "alt" : QString::number(SeqChannel.at(channel).Events);
    for (size_t knob = 0; knob < knobs.size(); ++knob) ReadKnob(channel, knob);
}

void SeqView::ReadInstrument(int32_t channel) {
    const StripRow& row = Strip(channel).row;
    const PatchNumbers patch = row.channel < 0 ? PatchNumbers() : PatchOf(channel);
    auto& [instrument, program, msb, lsb, events] = strips_.at(channel).captions;
    program = Number(patch.program);
    msb = Number(patch.msb);
    lsb = Number(patch.lsb);
    const bool hasNames = ProductCode == EditionCode::Tavrolo || ProductCode == EditionCode::Mirandol;
    if (row.drums && DrumsHaveNoNames())
        instrument = "Drums";
    else if (patch.program < 0)
        instrument = row.noInstrument;
    else
        instrument = hasNames ? InstrumentName(patch.msb, patch.lsb, patch.program) : GmPatchName(patch.program);
}

void SeqView::ReadKnob(int32_t channel, size_t knob) {
    const Knob& shown = knobs.at(knob);
    const int32_t recorded = SeqChannel.at(channel).*shown.recordingValue;
    const std::optional<int32_t> value = !SequencerRecording ? EventValue(channel, shown, "SeqView.DrawElement")
                                         : recorded >= 0     ? std::optional(recorded)
                                                             : std::nullopt;
    strips_.at(channel).knobs.at(knob) = {value.value_or(*shown.defaultValue), value.has_value()};
}

void SeqView::Draw(QPainter& painter) {
    for (int32_t channel = -1; channel < 16; ++channel)
        for (size_t column = 0; column < std::size(columns); ++column)
            DrawElement(painter, {channel, SeqElementType(column)});
}

void SeqView::DrawElement(QPainter& painter, const CSeqElement& element) const {
    const auto& [channel, type] = element;
    if (channel >= 0 && channel < host_.FirstRow()) return;
    const QRect cell = PlaceOf(element);
    QFont font = painter.font();
    const auto write = [&](const QString& text, bool bold) {
        font.setBold(bold);
        painter.setFont(font);
        painter.setPen(Qt::black);
        DrawStringCentered(text, painter, cell.x(), cell.y() + ChannelElementHeight - 5, cell.width());
    };
    if (channel < 0)
        return write(type == SeqElementType::Mute ? host_.MuteCaption() : columns[static_cast<size_t>(type)].caption,
                     false);

    const ChannelStrip& strip = strips_.at(channel);
    if (type == SeqElementType::Mute || IsKnob(type)) painter.fillRect(cell, palette().color(backgroundRole()));
    if (type == SeqElementType::Mute) {
        (strip.row.muted ? Picture("muteYes") : Picture("muteNo")).Draw(painter, cell);
    } else if (IsKnob(type)) {
        const ChannelStrip::Knob& knob = strip.knobs.at(KnobOf(type));
        (knob.isSet ? Picture("knobActive") : Picture("knob")).Draw(painter, cell);
        DrawPointer(painter, cell, knob.value, knob.isSet ? QColor(0xFFFFFF) : QColor(0xAABBCC));
    } else {
        DrawRect(painter, cell.x(), cell.y(), cell.width(), cell.height(), 0xFFFFFF);
        write(strip.captions.at(static_cast<size_t>(type) - firstCaption), true);
    }
}

void SeqView::Redraw(const std::vector<CSeqElement>& elements) {
    if (elements.empty() || Image().isNull()) return;
    QPainter painter(&DrawingImage());
    painter.setFont(font());
    for (const CSeqElement& element : elements) {
        DrawElement(painter, element);
        update(PlaceOf(element));
        if (element == told_) DisplayInfo(element);
    }
}

void SeqView::DisplayInfo(const CSeqElement& element) {
    told_ = element;
    emit InfoChanged(GetInfo(element));
}

QString SeqView::GetInfo(const CSeqElement& element) const {
    const int32_t channel = element.channel;
    if (channel < 0) return {};
    const QString name = host_.RowName();
    if (Strip(channel).row.channel < 0)
        return "Initialize this " + name + " in the Edit menu before starting to use it";

    const QString edit = ", leftclick to edit, rightclick to clear";
    const auto about = [&]() -> QString {
        switch (element.type) {
            case SeqElementType::Mute:
                return host_.MuteInfo(channel);
            case SeqElementType::Instrument:
                return " instrument" + edit;
            case SeqElementType::Patch:
                return " patchnumber" + edit;
            case SeqElementType::Msb:
                return " msb part of banknumber" + edit;
            case SeqElementType::Lsb:
                return " lsb part of banknumber" + edit;
            case SeqElementType::Events:
                return " events, rightclick to edit in list, roll or staff window";
            default:
                return KnobInfo(element);
        }
    };
    return name.left(1).toUpper() + name.mid(1) + ' ' + QString::number(channel + 1) + about();
}

QString SeqView::KnobInfo(const CSeqElement& element) const {
    const Knob& knob = knobs.at(KnobOf(element.type));
    std::optional<int32_t> value;
    if (SequencerRecording && ElementMouseDown == element)
        value = SeqChannel.at(element.channel).*knob.recordingValue;
    else
        value = EventValue(element.channel, knob, std::string("SeqView.GetInfo ") + knob.logName);
    const QString text = value && *value >= 0 ? '=' + QString::number(*value) : " (no value)";
    return ' ' + QString(knob.name) + text + ", drag up and down to change value";
}

// Mouse

void SeqView::mousePressEvent(QMouseEvent* event) {
    if (!press_.Begin(*event)) return;
    Guarded("SeqView.MouseDown", [&] {
        NumberField::EndEdit();
        ElementMouseDown.reset();
        const std::optional<CSeqElement> element = GetElement(press_.Start());
        const Qt::MouseButton button = event->button();
        if (!element || element->channel < 0 || !host_.OwnsChannels()) return;
        host_.RowPressed(element->channel);
        if (!IsEditable(element) || (button != Qt::LeftButton && button != Qt::RightButton)) return;
        ElementMouseDown = element;
        if (element->type == SeqElementType::Mute) {
            host_.MutePressed(element->channel, button);
            ShowChannels();
            DisplayInfo(*element);
        } else if (button == Qt::LeftButton) {
            Press(*element);
        } else {
            Clear(*element);
        }
    });
}

void SeqView::Press(const CSeqElement& element) {
    const auto& [channel, type] = element;
    if (IsKnob(type)) {
        ValueMouseDown = KnobValue(channel, knobs.at(KnobOf(type)));
    } else if (type == SeqElementType::Patch || type == SeqElementType::Msb || type == SeqElementType::Lsb) {
        EditNumber(element);
    }
}

void SeqView::Clear(const CSeqElement& element) {
    const auto& [channel, type] = element;
    if (type == SeqElementType::Events) return;
    const auto eventId = IsKnob(type)                  ? knobs.at(KnobOf(type)).eventId
                         : type == SeqElementType::Msb ? &CSeqChannel::MsbEventId
                         : type == SeqElementType::Lsb ? &CSeqChannel::LsbEventId
                                                       : &CSeqChannel::PatchEventId;
    if (!RemoveEvent(channel, eventId)) return;
    host_.RowChanged(channel);
    if (eventId == &CSeqChannel::PatchEventId) emit InstrumentChanged();
    ShowChannels();
    DisplayInfo(element);
    host_.SendAfterRemoval(channel);
}

void SeqView::mouseMoveEvent(QMouseEvent* event) {
    Guarded("SeqView.MouseMove", [&] {
        const QPoint point = event->position().toPoint();
        if (press_.Button() == Qt::NoButton) {
            const std::optional<CSeqElement> element = GetElement(point);
            if (element && host_.OwnsChannels()) DisplayInfo(*element);
        } else if (press_.Button() == Qt::LeftButton && ElementMouseDown && IsKnob(ElementMouseDown->type)) {
            const int32_t value = std::clamp(ValueMouseDown + press_.Start().y() - point.y(), 0, 127);
            const bool moved = value != KnobValue(ElementMouseDown->channel, knobs.at(KnobOf(ElementMouseDown->type)));
            if (moved) ElementSetValue(*ElementMouseDown, value);
        }
    });
}

void SeqView::mouseReleaseEvent(QMouseEvent* event) {
    if (!press_.End(*event)) return;
    Guarded("SeqView.MouseUp", [&] {
        const std::optional<CSeqElement> element = std::exchange(ElementMouseDown, std::nullopt);
        const bool clicked = element && element == GetElement(event->position().toPoint());
        if (!clicked || element->channel < 0) return;
        if (event->button() == Qt::LeftButton && element->type == SeqElementType::Instrument)
            ChooseInstrument(element->channel);
    });
}

void SeqView::wheelEvent(QWheelEvent* event) {
    Guarded("SeqView.MouseWheel", [&] {
        const int step = wheel_.Take(*event);
        const std::optional<CSeqElement> element = GetElement(event->position().toPoint());
        if (!step || !IsEditable(element) || !IsKnob(element->type)) return;
        ElementSetValue(*element, KnobValue(element->channel, knobs.at(KnobOf(element->type))) + step);
    });
}

void SeqView::contextMenuEvent(QContextMenuEvent* event) {
    Guarded("SeqView.ContextualMenu", [&] {
        const std::optional<CSeqElement> element = GetElement(event->pos());
        if (!IsEditable(element) || element->type != SeqElementType::Events) return;
        if (!host_.OffersEditors(element->channel)) return;
        QMenu menu;
        AddEditors(menu, {WindowId::EventList, WindowId::PianoRoll, WindowId::Staff},
                   [&](int32_t window) { host_.OpenEditor(window, element->channel); });
        menu.exec(event->globalPos());
        press_.End();  // the menu has taken the release
    });
}

void SeqView::leaveEvent(QEvent* /*event*/) {
    told_.reset();
    emit InfoChanged({});
}

void SeqView::PressLost() {
    press_.End();
    ElementMouseDown.reset();
}

// Edits

void SeqView::ChooseInstrument(int32_t channel) {
    StopPlayingAndWait();
    if (const std::optional<PatchNumbers> patch = PickPatch(PatchOf(channel), window())) {
        StorePatch(channel, host_.PlaceOfNewEvent(channel), *patch);
        host_.RowChanged(channel);
        SendPatch(Strip(channel).row.channel, *patch);
        emit InstrumentChanged();
    }
    ShowChannels();
}

void SeqView::EditNumber(const CSeqElement& element) {
    if (element.type != SeqElementType::Patch && !IsEvent(SeqChannel.at(element.channel).PatchEventId)) return;
    StopPlayingAndWait();
    auto* txtEdit = new NumberField(this);
    txtEdit->setFont(TextFont("Arial", 11, true));
    txtEdit->setAlignment(Qt::AlignCenter);
    txtEdit->setText(strips_.at(element.channel).captions.at(static_cast<size_t>(element.type) - firstCaption));
    txtEdit->setGeometry(PlaceOf(element));
    connect(txtEdit, &NumberField::Left, this, [=, this](bool changed) {
        txtEdit->deleteLater();
        if (changed) Guarded("SeqView.txtEdit.LostFocus", [&] { StoreNumber(element, *txtEdit); });
    });
    txtEdit->show();
    txtEdit->setFocus();
}

void SeqView::StoreNumber(const CSeqElement& element, const NumberField& field) {
    const double number = field.Number();
    if (field.text().isEmpty() || number < 0 || number >= 128) return;
    PatchNumbers patch = PatchOf(element.channel);
    const CSeqChannel& record = SeqChannel.at(element.channel);
    const bool hasBank = IsEvent(record.MsbEventId) || IsEvent(record.LsbEventId);
    if (patch.program < 0 && (hasBank || element.type != SeqElementType::Patch)) return;  // a bank needs a program
    int32_t& changed = element.type == SeqElementType::Patch ? patch.program
                       : element.type == SeqElementType::Msb ? patch.msb
                                                             : patch.lsb;
    changed = static_cast<int32_t>(number);
    StorePatch(element.channel, host_.PlaceOfNewEvent(element.channel), patch);
    host_.RowChanged(element.channel);
    emit InstrumentChanged();
    ShowChannels();
    host_.SendTyped(element.channel, patch);
}

void SeqView::ElementSetValue(const CSeqElement& element, int32_t value) {
    const size_t knob = KnobOf(element.type);
    const int32_t& eventId = SeqChannel.at(element.channel).*knobs.at(knob).eventId;
    const int32_t eventBefore = eventId;
    value = std::clamp(value, 0, 127);
    Engine(MidiPortSendShort)(MidiStatus::Controller + Strip(element.channel).row.channel, knobs.at(knob).controller,
                              value);
    StoreKnob(element.channel, host_.PlaceOfNewEvent(element.channel), knobs.at(knob), value);
    host_.RowChanged(element.channel);
    ReadKnob(element.channel, knob);
    if (eventId == eventBefore)
        Redraw({element});
    else
        ShowChannels();  // the channel has one event more
    DisplayInfo(element);
}

// The line below

InfoLine::InfoLine(QWidget* parent) : Canvas(parent) { setFont(TextFont("Arial", 11)); }

void InfoLine::ShowText(const QString& text) {
    if (text_ == text) return;
    text_ = text;
    Refresh();
}

void InfoLine::Draw(QPainter& painter) {
    DrawRect(painter, 0, 0, width(), height(), 0xDDDDDD);
    painter.fillRect(2, 2, width() - 4, height() - 4, QColor(0xCCCCCC));
    painter.drawText(rect().adjusted(3, 0, -2, 0), Qt::AlignVCenter, text_);
}
