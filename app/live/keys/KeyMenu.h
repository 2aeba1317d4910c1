#pragma once

#include <cstdint>

class Live;
class LiveKeys;

/// The menu at the mouse pointer that gives a live key another action. True when the keys do other things now.
bool ShowKeyMenu(int32_t key, LiveKeys& keys, Live& live);
