#pragma once

#include <cstdint>

/// A place on a canvas, in pixels. Its right and lower edges belong to it.
struct Box {
    int32_t x = 0, y = 0, width = 0, height = 0;

    bool Holds(int32_t pointX, int32_t pointY) const {
        return pointX >= x && pointX <= x + width && pointY >= y && pointY <= y + height;
    }
};
