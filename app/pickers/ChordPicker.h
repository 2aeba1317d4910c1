#pragma once

#include <cstdint>

class QWidget;

/// Lets the user choose a chord, beginning with the given one: root 0 (C) to 11, -1 for no chord; type 0 to 33; bass 0
/// to 11, -1 for none. Returns whether one was chosen.
bool PickChord(int32_t& root, int32_t& type, int32_t& bass, QWidget* window);
