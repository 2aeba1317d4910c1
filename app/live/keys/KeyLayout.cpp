#include "live/keys/KeyLayout.h"

#include <algorithm>

#include "shared/music/Keyboard.h"
#include "zephnumbers.h"

namespace {

constexpr bool IsAnyOf(int value, std::initializer_list<int> values) {
    return std::find(values.begin(), values.end(), value) != values.end();
}

int ComputerKeyWidth(int key) {
    switch (key) {
        case 27:
        case 28:
            return 87;  // Backspace, Tab
        case 42:
            return 103;  // Caps Lock
        case 54:
            return 106;  // Return
        case 55:
            return 134;  // left and
        case 66:
            return 138;  // right Shift
        case 70:
        case 72:
            return 71;  // on both sides of
        case 71:
            return 311;  // the space bar
        default:
            return key < 14 || key == 73 ? 61 : 59;
    }
}

KeyShapes ComputerKeys(const LiveScale& scale) {
    KeyShapes keys;
    QRect key(25, 275, 0, 49);
    for (int i = 0; i < keyCount; ++i) {
        if (IsAnyOf(i, {14, 28, 42, 55, 67})) key.moveTo(25, key.y() + 52);
        if (i == 74) key.moveTo(807, 540);  // the arrows
        if (i == 75) key.moveTo(745, 592);
        key.setWidth(ComputerKeyWidth(i));

        CShape& shape = keys[static_cast<size_t>(i)];
        shape.Key = scale.Scaled(key);
        shape.Char = scale.Scaled({key.x() + 2, key.y(), key.width() - 4, 16}).translated(0, -1);
        shape.Text = scale.Scaled({key.x() + 2, key.y() + 14, key.width() - 4, 32}).adjusted(-4, -2, 2, 0);
        shape.Text.setBottom(shape.Key.bottom() + 4);
        shape.IsAvailable = !(i >= 1 && i <= 13) && !(i >= 66 && i <= 70) && !IsAnyOf(i, {42, 55, 72, 73});
        key.moveLeft(key.x() + key.width() + 4);
    }
    return keys;
}

/// Three rows of two octaves. Black keys stand above the gap between their white neighbours.
KeyShapes MidiKeys(const LiveScale& scale) {
    KeyShapes keys;
    for (int i = 0; i < midiKeyCount; ++i) {
        const int row = std::min(i / 24, 2);
        const int note = i % 12;
        CShape& shape = keys[static_cast<size_t>(i)];
        shape.IsAvailable = true;
        shape.IsBlack = GlobalStuff::IsBlackKey(note);
        const int afterE = note > 4 ? 30 : 0;  // no black key between E and F
        const QRect key(35 + (i / 12 - 2 * row) * 420 + note * 30 + afterE, 340 + row * 120 - (shape.IsBlack ? 55 : 0),
                        57, 50);
        shape.Key = scale.Scaled(key);
        shape.Char = scale.Scaled({key.x() + 2, key.y(), key.width() - 4, 16});
        shape.Text = scale.Scaled({key.x() + 2, key.y() + 14, key.width() - 4, 32}).adjusted(-2, -2, 2, 0);
        shape.Text.setBottom(shape.Key.bottom());
    }
    return keys;
}

struct Grid {
    int rows, columns, width, height, larger;  // larger: the text than elsewhere in the window
};
constexpr Grid grids[] = {
    {3, 7, 131, 112, 6}, {4, 9, 102, 90, 4}, {5, 11, 85, 70, 2}, {6, 13, 71, 60, 4}, {7, 8, 115, 50, 2}};
constexpr int gridOfAllKeys = 3;  // the others leave out the keys that a computer keyboard shows grey

KeyShapes Buttons(int LiveUIbuttons, const LiveScale& scale) {
    KeyShapes keys;
    if (LiveUIbuttons < 0 || LiveUIbuttons >= static_cast<int>(std::size(grids))) return keys;
    const Grid& grid = grids[LiveUIbuttons];
    for (int i = 0; i < grid.rows * grid.columns; ++i) {
        const QRect key(20 + i % grid.columns * grid.width, 280 + i / grid.columns * grid.height, grid.width - 5,
                        grid.height - 5);
        CShape& shape = keys[static_cast<size_t>(i)];
        shape.IsAvailable = true;
        shape.Key = scale.Scaled(key);
        shape.Text = scale.Scaled({key.x() + 2, key.y(), key.width() - 4, 32}).adjusted(-6, 2, 6, 0);
        shape.Text.setBottom(shape.Key.bottom());
    }
    return keys;
}

}  // namespace

QRect CShape::ActionRoom() const {
    const int side = std::max(3, Key.width() / 24);
    return {Key.x() + side, Text.top(), Key.width() - 2 * side, Key.bottom() - Key.height() / 20 - Text.top()};
}

KeyShapes LayOutKeys(int LiveUItype, int LiveUIbuttons, const LiveScale& scale) {
    KeyShapes keys = LiveUItype == KeySurfaceType::ComputerKeyboard ? ComputerKeys(scale)
                     : LiveUItype == KeySurfaceType::MidiKeyboard   ? MidiKeys(scale)
                     : LiveUItype == KeySurfaceType::Buttons        ? Buttons(LiveUIbuttons, scale)
                                                                    : KeyShapes{};
    const bool buttons = LiveUItype == KeySurfaceType::Buttons && keys[0].IsAvailable;
    for (CShape& key : keys) key.TextSize = scale.TextSize() + (buttons ? grids[LiveUIbuttons].larger : 0);
    return keys;
}

int BtnToKey(int button) {
    int key = button;
    if (button > 0) key += 13;
    if (button > 28) key += 1;
    if (button > 40) key += 1;
    if (button > 50) key += 5;
    if (button > 51) key += 2;
    return key;
}

int ShapeToKey(int shape, int LiveUItype, int LiveUIbuttons) {
    return LiveUItype == KeySurfaceType::Buttons && LiveUIbuttons != gridOfAllKeys ? BtnToKey(shape) : shape;
}
