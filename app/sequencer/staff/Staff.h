#pragma once

#include <QString>
#include <cstdint>
#include <optional>

#include "platform/Canvas.h"
#include "platform/Mouse.h"
#include "sequencer/NoteTools.h"
#include "sequencer/staff/StaffInsert.h"
#include "sequencer/staff/StaffSigns.h"
#include "shared/engine/Events.h"

/// What lies under the pointer, in words. One without a caption is not shown.
struct StaffInformation {
    struct Item {
        QString caption = {}, value = {};
    };
    Item start = {}, pitch = {}, length = {}, velocity = {};
};

/// What the staff asks of its window.
class StaffHost {
public:
    virtual const ModePopUp& Tools() const = 0;
    virtual int32_t InsertVelocity() = 0;

    /// What a click inserts; the staff is made fine enough to show it. May ask the user, who may want nothing.
    virtual std::optional<StaffInsertion> Insertion() = 0;

    virtual void ShowInformation(const StaffInformation& information) = 0;

protected:
    ~StaffHost() = default;
};

/// A page of the current song in notation, and the mouse on it. The engine lays it out and knows what a point means.
class Staff final : public Canvas {
    Q_OBJECT

public:
    Staff(StaffHost& host, QWidget* parent);

    /// Lays the page out anew and draws at once.
    StaffLayout PaintStaff(const StaffSettings& settings, StaffStart start);

    /// Marks the signs that the song has reached since the last call; they stay red until the page is drawn anew. When
    /// the song has left the page, gives the bar to turn to.
    std::optional<int32_t> MarkPlayedSigns();

    /// Lets go of what follows the pointer. The song stays as it is.
    void EndDrag();

protected:
    void Draw(QPainter& painter) override;
    void PressLost() override;
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent*) override {}  // the window shows the page anew

private:
    /// What a point means. Beside the staves ticks and pitch are -1.
    struct Spot {
        QPoint point;
        int32_t ticks = -1, pitch = -1, channel = 0;
        bool isOnColumn = false;
        QString startText, pitchText;
        QRect preview;  // the area that is drawn over the page
    };

    /// The event that has been picked up.
    struct Held {
        int32_t id;
        bool isNote;    // of others only the time follows the pointer
        int32_t ticks;  // of the place of the press
    };

    static Spot SpotAt(QPoint point);

    void Press(QPoint point);
    void Listen(const SongEvent& event);
    void Insert(QPoint point);
    void Drop();
    void DragNote(QPoint point);
    bool DragsWords() const { return held_ && !held_->isNote; }
    void Hover(QPoint point);

    StaffHost& host_;
    int scale_ = 0;
    MousePress press_;
    WheelSteps wheel_;
    std::optional<Spot> spot_;  // of the preview
    std::optional<Held> held_;
    std::optional<SongEvent> sounding_;  // as it was sent: the event may be gone by the release
};
