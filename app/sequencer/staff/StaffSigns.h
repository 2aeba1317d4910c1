#pragma once

#include <cstdint>

class QPainter;

// How the staff's signs look. The engine lays them out and says which stand where; scale is the distance between two
// lines of a staff, in pixels.

/// Tells the engine how large the song's texts are. It wants to know ahead of each layout.
void MeasureStaffTexts(int32_t slot, int scale);

/// Draws the page laid out last. Nothing is drawn, and the answer is false, when there was nothing to lay out.
bool DrawStaffPage(QPainter& painter, int scale);

/// Draws one sign of that page again, in red while it sounds.
void DrawStaffSign(QPainter& painter, int32_t index, int scale, bool isLit);

/// Draws the note that a click would insert at the point asked for last; brown where other notes stand already.
void DrawNewNote(QPainter& painter, int scale, bool isOnColumn);
