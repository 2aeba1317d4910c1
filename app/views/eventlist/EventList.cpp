// Listing, drawing, the cursor, and what mouse and keys mean.

#include "views/eventlist/EventList.h"

#include <QKeyEvent>
#include <QMainWindow>
#include <QPainter>
#include <algorithm>
#include <utility>

#include "platform/Forms.h"
#include "platform/Look.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/Paths.h"
#include "shared/music/Texts.h"
#include "shared/program/Drawing.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

constexpr int32_t byTime = -1;     // in place of the first row's number
constexpr int emptyRowsAtEnd = 3;  // that scrolling may bring up

QColor TextColour(int32_t status) {
    switch (KindOfStatus(status)) {
        case MidiStatus::Controller:
        case MidiStatus::Program:
            return {0, 0, 200};
        case MidiStatus::NoteOn:
        case PseudoEventStatus::ChannelVoice:
            return Qt::black;
        case MetaType::Tempo:
        case MetaType::TimeSignature:
        case MetaType::Marker:
        case PseudoEventStatus::Chord:
        case PseudoEventStatus::Style:
        case PseudoEventStatus::Variation:
        case PseudoEventStatus::MultiVoice:
            return {127, 0, 0};
        default:
            return {127, 0, 127};
    }
}

void DrawSunkenCell(QPainter& painter, const QRect& cell, const QColor& ground) {
    const QColor dark(63, 63, 63), light(191, 191, 191);
    painter.fillRect(cell, ground);
    painter.fillRect(cell.x(), cell.y(), cell.width(), 1, dark);
    painter.fillRect(cell.x(), cell.y(), 1, cell.height(), dark);
    painter.fillRect(cell.x(), cell.bottom(), cell.width(), 1, light);
    painter.fillRect(cell.right(), cell.y(), 1, cell.height(), light);
}

/// The font, condensed as far as a text needs it and stays readable.
QFont Fitted(QFont font, const QString& text, int width) {
    for (int stretch = 90; stretch >= 70 && QFontMetrics(font).horizontalAdvance(text) > width; stretch -= 10)
        font.setStretch(stretch);
    return font;
}

QWidget* FormOf(const QWidget& control) {
    const auto* window = qobject_cast<QMainWindow*>(control.window());
    return window ? window->centralWidget() : control.window();
}

}  // namespace

EventList::EventList(EventListHost& host, QWidget* parent)
    : Canvas(parent), host_(host), boldFont_(TextFont({}, 0, true)) {
    Place(EventListScrollBar, {});
    EventListScrollBar.setTracking(false);
    On(EventListScrollBar, "EventList.EventListScrollBar.ValueChanged", [this](int value) { Scroll(value + 1); });
    ConnectEditing();
}

void EventList::showEvent(QShowEvent*) { FormOf(*this)->installEventFilter(this); }

void EventList::resizeEvent(QResizeEvent*) {
    Guarded("EventList.Resized", [this] { Scroll(firstRowEventNr_); });
}

// Listing

void EventList::ListEvents(int32_t firstRowEventNr) { List(std::max(firstRowEventNr, 1), 0); }

void EventList::ListEventsTicksOffset(int32_t ticks) { List(byTime, ticks); }

void EventList::ListOtherEvents() {
    NumberField::EndEdit();
    ListEventsTicksOffset(RowAt(1).ticks);
    const int32_t lastPage = eventCount_ - (numberOfRows_ - 1) + 1;
    if (firstRowEventNr_ > lastPage) ListEvents(lastPage);
}

void EventList::Scroll(int32_t firstRowEventNr) {
    if (txtEdit.isVisible()) NumberField::EndEdit();
    ListEvents(firstRowEventNr);
}

void EventList::List(int32_t firstRowEventNr, int32_t ticks) {
    listed_ = host_.EventsToList();
    const int wide = IsControlArea() ? width() * 114 / 100 : width();  // the other columns share that of the lengths
    host_.InListedPart([&] {
        Engine(EventListCreate)(listed_.slot, listed_.barOffset, listed_.barLength, &firstRowEventNr, &ticks, wide,
                                height(), listed_.channel, listed_.kind, &eventCount_, &numberOfRows_);
        CopyGrid();
    });
    firstRowEventNr_ = firstRowEventNr;
    cursorRow_ = std::min(cursorRow_, LastRowFilled());
    Refresh();

    EventListScrollBar.setGeometry(x() + width(), y(), ScrollBarWidth, numberOfRows_ * RowHeight);
    EventListScrollBar.setPageStep(std::max(numberOfRows_ - 1, 1));
    const int32_t last = eventCount_ - (numberOfRows_ - 1) + emptyRowsAtEnd;
    EventListScrollBar.SetRangeWithoutAction(std::max(last, firstRowEventNr_ - 1), firstRowEventNr_ - 1);
}

void EventList::CopyGrid() {
    rows_.assign(std::max(numberOfRows_, 0), {});
    for (int32_t number = 0; number < numberOfRows_; ++number) {
        Row& row = rows_[number];
        for (int column = 0; column < NumberOfColumns; ++column) {
            int32_t index = number * NumberOfColumns + column, left = 0, width = 0;
            row.texts.at(column) = Decode(TextOf([&](char* text, int32_t size) {
                return Engine(EventListGetElement)(&index, &row.eventId, &row.status, nullptr, nullptr, text, size,
                                                   &left, nullptr, &width, nullptr);
            }));
            header_.at(column) = {left, 0, width, RowHeight};
        }
        if (!IsEvent(row.eventId)) continue;
        row.ticks = Engine(SmfGetEventTicks)(listed_.slot, row.eventId);
        const QString value = GetEventValue1(listed_.slot, row.eventId);
        row.texts[Value1] = row.status == PseudoEventStatus::Style ? CleanFileName(value) : value;
    }
}

const EventList::Row& EventList::RowAt(int row) const {
    static const Row none;
    return row >= 0 && row < std::ssize(rows_) ? rows_[row] : none;
}

int EventList::LastRowFilled() const {
    return std::max(std::min(eventCount_ - firstRowEventNr_ + 1, numberOfRows_ - 1), 0);
}

bool EventList::IsControlArea() const { return SequenceSlot::IsStyle(listed_.slot); }

// Drawing

QRect EventList::CellPlace(int row, int column) const { return header_.at(column).translated(0, row * RowHeight); }

QFont EventList::FontOf(const Row& row, int column) const {
    const bool isText = (row.status == MetaType::Text || row.status == MetaType::Lyric) && column == Value1;
    if (isText && !Unicode && KaraokeFontNameEditor != "Courier New") return TextFont(KaraokeFontNameEditor, 0, true);
    return boldFont_;
}

void EventList::Draw(QPainter& painter) {
    for (int row = 0; row < std::ssize(rows_); ++row) DrawRow(painter, row);
}

void EventList::DrawRow(QPainter& painter, int number) const {
    const Row& row = RowAt(number);
    const bool isHeader = number == 0;
    const QColor ground = isHeader ? QColor(200, 200, 200) : number == cursorRow_ ? QColor(164, 255, 255) : Qt::white;
    painter.setPen(isHeader ? Qt::black : TextColour(row.status));
    for (int column = 0; column < (IsControlArea() ? Length : NumberOfColumns); ++column) {
        const QRect cell = CellPlace(number, column);
        DrawSunkenCell(painter, cell, ground);
        const QString text = row.texts.at(column).simplified();  // a lyric may hold line ends
        if (text.isEmpty()) continue;
        painter.setFont(Fitted(isHeader ? font() : FontOf(row, column), text, cell.width() - 4));
        DrawStringCentered(text, painter, cell.x() + 2, cell.y() + RowHeight - 4, cell.width() - 4);
    }
}

void EventList::RedrawRow(int row) {
    if (row < 1 || row >= std::ssize(rows_) || Image().isNull()) return;
    QPainter painter(&DrawingImage());
    DrawRow(painter, row);
    update(0, row * RowHeight, width(), RowHeight);
}

// The cursor

void EventList::SetCursor(int row) {
    const int old = std::exchange(cursorRow_, std::clamp(row, 0, LastRowFilled()));
    if (old == cursorRow_) return;
    RedrawRow(old);
    RedrawRow(cursorRow_);
}

int32_t EventList::CursorTicks() const { return RowAt(IsEvent(CursorEventId()) ? cursorRow_ : 1).ticks; }

void EventList::Follow(int32_t ticks) {
    const auto reached = [&] {
        int row = 0;
        while (IsEvent(RowAt(row + 1).eventId) && RowAt(row + 1).ticks <= ticks) ++row;
        return row;
    };
    const int lastRow = numberOfRows_ - 1;
    const bool hasNextPage = lastRow > 0 && firstRowEventNr_ + lastRow <= eventCount_;
    if (hasNextPage && reached() == lastRow) ListEventsTicksOffset(ticks + 1);
    SetCursor(reached());
}

void EventList::TurnBackTo(int32_t ticks) {
    if (RowAt(1).ticks > ticks && firstRowEventNr_ > 1) ListEventsTicksOffset(ticks);
}

// Mouse and keys

void EventList::TakeFocusFromField() { FormOf(*this)->setFocus(); }

void EventList::mousePressEvent(QMouseEvent* event) {
    if (!press_.Begin(*event)) return;
    Guarded("EventList.MouseDown", [&] {
        const QPoint point = event->position().toPoint();
        const int row = point.y() / RowHeight;
        const int32_t pointedAt = RowAt(row).eventId;
        NumberField::EndEdit();
        TakeFocusFromField();
        if (!IsEvent(pointedAt) || RowAt(row).eventId != pointedAt) return;  // a new time may have moved the rows
        if (event->button() == Qt::RightButton) return Sound(RowAt(row));
        for (int column = 0; column < NumberOfColumns; ++column)
            if (event->button() == Qt::LeftButton && CellPlace(row, column).contains(point)) return Click(row, column);
    });
}

void EventList::Click(int row, int column) {
    if (row == cursorRow_) return EditStart(row, column);
    SetCursor(row);
}

void EventList::Sound(const Row& row) {
    const auto note = IsNoteOn(row.status) ? ValuesOf(listed_.slot, row.eventId, "EventList.MouseDown") : std::nullopt;
    if (!note || note->value2 == 0) return;
    Engine(MidiPortSendShort)(row.status, note->value1, note->value2);
    endNote_ = [status = row.status, key = note->value1] { Engine(MidiPortSendShort)(status, key, 0); };
}

void EventList::mouseReleaseEvent(QMouseEvent* event) {
    if (press_.End(*event)) Guarded("EventList.MouseUp", [this] { PressLost(); });
}

void EventList::PressLost() {
    press_.End();
    if (const auto endNote = std::exchange(endNote_, {})) endNote();
}

void EventList::wheelEvent(QWheelEvent* event) {
    constexpr int rowsAStep = 3;
    EventListScrollBar.setValue(EventListScrollBar.value() - rowsAStep * wheel_.Take(*event));
}

bool EventList::eventFilter(QObject*, QEvent* event) {
    if (event->type() == QEvent::KeyPress && !txtEdit.isVisible() && !TextHasFocus() && !visibleRegion().isEmpty())
        Guarded("EventList.KeyDown", [&] { KeyDown(*static_cast<QKeyEvent*>(event)); });
    return false;
}

void EventList::KeyDown(const QKeyEvent& key) {
    const auto scroll = [this](QAbstractSlider::SliderAction step) { EventListScrollBar.triggerAction(step); };
    if (key.key() == Qt::Key_Insert || key.text() == "i") return InsertEvent();
    if (key.key() == Qt::Key_Delete || key.text() == "d") return DeleteEvent();
    switch (key.key()) {
        case Qt::Key_PageUp:
            return scroll(QAbstractSlider::SliderPageStepSub);
        case Qt::Key_PageDown:
            return scroll(QAbstractSlider::SliderPageStepAdd);
        case Qt::Key_Up:
            return cursorRow_ > 1 ? SetCursor(cursorRow_ - 1) : scroll(QAbstractSlider::SliderSingleStepSub);
        case Qt::Key_Down:
            return cursorRow_ < LastRowFilled() ? SetCursor(cursorRow_ + 1)
                                                : scroll(QAbstractSlider::SliderSingleStepAdd);
        default:
            return;
    }
}
