#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

#include "platform/Canvas.h"
#include "platform/Controls.h"
#include "platform/EventListField.h"
#include "platform/Mouse.h"
#include "platform/SpinWheel.h"
#include "zephnumbers.h"

/// Which events a list shows. The list of a style is that of its control area: it shows no lengths, and times and
/// channels can't be changed there.
struct ListedEvents {
    int32_t slot = 0;     // a style's from 100 on
    int32_t channel = 0;  // 1 to 16; 0: all
    int32_t kind = EventListKind::All;
    int32_t barOffset = 0;  // of a style only: the first bar, from 0, and how many
    int32_t barLength = 0;
};

/// What an event list asks of the window that shows it.
class EventListHost {
public:
    virtual ListedEvents EventsToList() const = 0;

    /// Does the work, which changes events, then shows the result wherever they are seen, in the list too.
    virtual void ChangeEvents(const std::function<void()>& work) = 0;

    /// Surrounds all that the list reads and writes: a style's times count from the part that is current in the engine.
    virtual void InListedPart(const std::function<void()>& work) { work(); }

    /// The user has left the edit field of an event, or has picked a sound for it.
    virtual void EditEnded(int32_t /*eventId*/, bool /*changed*/) {}

protected:
    ~EventListHost() = default;
};

/// Events as rows under a header, with a cursor. A click moves the cursor, a click in its row edits the cell, the right
/// button sounds a note. While the list can be seen, the keys that reach its window's form move, insert and delete.
///
/// The host places only the list, and leaves 16 pixels at its right for the scroll bar that it brings along.
class EventList final : public Canvas {
    Q_OBJECT

public:
    static constexpr int RowHeight = 18;
    static constexpr int ScrollBarWidth = 16;

    EventList(EventListHost& host, QWidget* parent);

    // Listing. Each reads the events anew and draws at once.

    /// From the same place as before.
    void ListEvents() { ListEvents(firstRowEventNr_); }

    /// From the event with this number among the listed ones, counted from 1.
    void ListEvents(int32_t firstRowEventNr);

    /// From the first event at or behind a tick.
    void ListEventsTicksOffset(int32_t ticks);

    /// After the host has chosen other events: from the same time, or earlier if that fills the page.
    void ListOtherEvents();

    int32_t FirstRowEventNr() const { return firstRowEventNr_; }
    int32_t EventCount() const { return eventCount_; }

    // The cursor. Rows count from 1; 0 is the header, and no cursor.

    void SetCursor(int row);
    int CursorRow() const { return cursorRow_; }
    int32_t CursorEventId() const { return RowAt(cursorRow_).eventId; }

    /// The time of the cursor's event, or without one that of the first row.
    int32_t CursorTicks() const;

    /// Moves the cursor to the last event that a song has reached, and turns the page behind the last row.
    void Follow(int32_t ticks);

    /// Turns back if the page begins behind this tick.
    void TurnBackTo(int32_t ticks);

    // Cells

    enum Column { Ticks, Channel, Type, Value1, Value2, Length, NumberOfColumns };

    QRect CellPlace(int row, int column) const;
    QString CellText(int row, int column) const { return RowAt(row).texts.at(column); }

    bool eventFilter(QObject* form, QEvent* event) override;

protected:
    void Draw(QPainter& painter) override;
    void PressLost() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    /// The engine has one grid for all lists, so each keeps a copy of its own rows.
    struct Row {
        int32_t eventId = -1;
        int32_t status = 0;
        int32_t ticks = 0;
        std::array<QString, NumberOfColumns> texts;
    };

    /// What an edit was opened for. It stays with that event, whatever becomes of the rows meanwhile.
    struct Cell {
        int32_t slot = 0;
        int32_t eventId = -1;
        int32_t status = 0;
        int column = 0;
    };

    // EventList.cpp
    void List(int32_t firstRowEventNr, int32_t ticks);
    void CopyGrid();
    const Row& RowAt(int row) const;
    int LastRowFilled() const;
    bool IsControlArea() const;
    void DrawRow(QPainter& painter, int row) const;
    void RedrawRow(int row);
    QFont FontOf(const Row& row, int column) const;
    void Click(int row, int column);
    void Sound(const Row& row);
    void Scroll(int32_t firstRowEventNr);
    void KeyDown(const QKeyEvent& key);
    void TakeFocusFromField();

    // EventListEditing.cpp
    void ConnectEditing();
    void InsertEvent();
    void DeleteEvent();
    void EditStart(int row, int column);
    void OpenField(int row);
    void EditFinish(bool changed);
    void EventValueScroll(int delta);
    void Change(const Cell& cell, const std::function<void()>& work);
    void ChooseType(Cell cell);
    void ChoosePatch(Cell cell);
    void ChooseMultiVoice(Cell cell);
    void ChooseStyle(Cell cell);
    void ChooseNoteGenerator(Cell cell);
    void ChooseChord(Cell cell);
    void ChooseVariation(Cell cell);

    EventListHost& host_;
    const QFont boldFont_;
    ListedEvents listed_;
    std::vector<Row> rows_;  // the header first
    std::array<QRect, NumberOfColumns> header_;
    int32_t firstRowEventNr_ = 0;
    int32_t eventCount_ = 0;
    int32_t numberOfRows_ = 0;  // that fit whole, the header included
    int cursorRow_ = 0;
    Cell edited_;
    MousePress press_;
    WheelSteps wheel_;
    std::function<void()> endNote_;  // of the right button

    // Beside the list and over its edge, so they belong to its parent
    CScrollBar EventListScrollBar{Qt::Vertical, parentWidget()};
    CEventListField txtEdit{parentWidget()};
    PushButton PopupButton{"...", parentWidget()};
    SpinWheel SpinWheel1{parentWidget()};
};
