#pragma once

#include <cstdint>

class QWidget;

/// Lets the user change the chords, style, variation and multi-voice of a bar of the current song, as one undo step.
void EditArrangerBar(int32_t bar, QWidget* window);
