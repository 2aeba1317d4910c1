#pragma once

#include <QRect>
#include <array>

/// The live window is designed for 959 x 646 pixels. This scales its places to the window's size.
class LiveScale {
public:
    explicit LiveScale(QSize window) : window_(window) {}

    /// Places and sizes are scaled alike, each by itself.
    int HPos(int x) const { return Scaled(x, window_.width(), 959); }
    int VPos(int y) const { return Scaled(y, window_.height(), 646); }
    QRect Scaled(const QRect& design) const {
        return {HPos(design.x()), VPos(design.y()), HPos(design.width()), VPos(design.height())};
    }

    /// Of all texts, in pixels.
    int TextSize() const { return std::max(1, std::min(HPos(13), VPos(13))); }

private:
    static int Scaled(int value, int window, int design) {
        return qRound(static_cast<double>(int64_t{value} * window) / design);
    }

    QSize window_;
};

/// A key of the live window, in its pixels.
struct CShape {
    QRect Key;
    QRect Char;  // where its name stands
    QRect Text;  // where its action stands
    int TextSize = 13;
    bool IsAvailable = false;  // can be clicked; the computer keyboard shows the others too
    bool IsBlack = false;

    /// The space below the name, in whose middle the action is printed.
    QRect ActionRoom() const;
};

inline constexpr int keyCount = 78;
inline constexpr int midiKeyCount = 73;  // six octaves

using KeyShapes = std::array<CShape, keyCount>;

/// The keys of a KeySurfaceType; the buttons come in five grids.
KeyShapes LayOutKeys(int LiveUItype, int LiveUIbuttons, const LiveScale& scale);

/// The key that a button of the grids and of the remote control stands for.
int BtnToKey(int button);

/// The key that a shape stands for.
int ShapeToKey(int shape, int LiveUItype, int LiveUIbuttons);
