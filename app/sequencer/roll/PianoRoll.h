#pragma once

#include <QRect>
#include <QString>
#include <cstdint>
#include <optional>
#include <vector>

#include "platform/Canvas.h"
#include "platform/Mouse.h"
#include "sequencer/NoteTools.h"

/// The part of the song that the roll shows, and how large.
struct RollView {
    int32_t Channel = 0;        // 0 to 15
    int32_t TicksOffset = 0;    // at the left edge
    int32_t BottomOffset = 24;  // the note of the lowest row
    int32_t BeatLength = 20;    // pixels of a quarter note
    int32_t NoteHeight = 5;     // pixels of a row
};

struct RollBeat {
    int32_t bar = 0, beat = 0, x = 0;
};

struct RollNote {
    QRect place;
    int32_t eventId = 0;
    int32_t velocity = 0;
    bool isHeld = false;
};

/// What the roll asks of its window.
class PianoRollHost {
public:
    struct Tools {
        EditMode mode;
        int32_t grid;  // as RollMouseDown has them
        int32_t velocity;
        bool velocityWheel;
    };

    virtual Tools RollTools() = 0;

    /// The ticks of the next note. May ask the user, who may want none.
    virtual std::optional<int32_t> InsertLength() = 0;

    /// Shows the values of the note under the pointer, or that there is none.
    virtual void RollDisplayNoteValues(const std::optional<RollNote>& note) = 0;

    /// Brings higher notes into view, or with a negative number lower ones.
    virtual void ScrollRows(int32_t rows) = 0;

protected:
    ~PianoRollHost() = default;
};

/// The notes of one channel of the current song as bars over rows of pitches. The engine lays them out and carries out
/// what the mouse does to them.
class PianoRoll final : public Canvas {
    Q_OBJECT

public:
    PianoRoll(PianoRollHost& host, QWidget* parent);

    /// Reads the notes anew and draws at once.
    void Show(const RollView& view);

    /// What was laid out last.
    static std::vector<RollBeat> Beats();
    static std::optional<RollNote> NoteAt(int32_t index);

    /// Marks the notes that the song has reached since the last call. They stay red until the roll is drawn anew.
    void MarkPlayedNotes();

    bool IsPressed() const { return press_.Button() != Qt::NoButton; }

protected:
    void Draw(QPainter& painter) override;
    void PressLost() override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void resizeEvent(QResizeEvent*) override {}  // the window shows the roll anew

private:
    void DrawRows(QPainter& painter) const;
    void Press(QPoint point, bool listens);
    void Drag(QPoint point);
    void Hover(QPoint point);
    void ChangeVelocity(QPoint point, int step);

    PianoRollHost& host_;
    RollView view_;
    MousePress press_;
    WheelSteps wheel_;
    std::optional<RollNote> held_;  // as drawn last
};
