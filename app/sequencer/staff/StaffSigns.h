#pragma once

#include <QRect>
#include <QString>
#include <cstdint>

class QPainter;

// How the staff's signs look. The engine lays them out and says which stand where; scale is the distance between two
// lines of a staff, in pixels.

/// What the staff shows of the current song, and how.
struct StaffSettings {
    static constexpr int32_t allButDrums = -2, allChannels = -1;

    int32_t channel = allButDrums;  // or 0 to 15
    int32_t grid = 16;              // note values: where notes begin
    int32_t resolution = 4;         // and how exactly their lengths are written
    int StaffLineHeight = 8;        // the scale
};

/// Where a page begins: a bar, from 1, and a row among the channels that have notes, from 0.
struct StaffStart {
    int32_t bar = 1, row = 0;
};

struct StaffLayout {
    StaffStart next;  // what has not found room; each is -1 when all has
    int32_t rowCount = 0;
};

enum class StaffMedium : int32_t { Screen, Paper };

/// Lays out a page of the current song. The engine keeps only this one, for drawing and for the mouse.
StaffLayout LayOutStaff(const StaffSettings& settings, StaffMedium medium, StaffStart start, QSize size);

/// Of words and numbers, in pixels.
constexpr int StaffTextSize(int scale) { return (3 * scale + 1) / 2; }

/// Tells the engine how large the current song's texts are. It wants to know ahead of each layout.
void MeasureStaffTexts(int scale);

/// Draws the page laid out last. Nothing is drawn, and the answer is false, when there was nothing to lay out.
bool DrawStaffPage(QPainter& painter, int scale);

/// Draws one sign of that page again, in red while it sounds. Gives the area that has changed.
QRect DrawStaffSign(QPainter& painter, int32_t index, int scale, bool isLit);

/// The text of a sign. A bar number has the name of the instrument.
QString TextOfStaffSign(int32_t index);

/// Draws the note that a click would insert at the point asked for last; brown where other notes stand already.
void DrawNewNote(QPainter& painter, int scale, bool isOnColumn);
