// The tools that piano roll and staff have in common.

#pragma once

#include <cstdint>
#include <vector>

#include "platform/Controls.h"
#include "platform/NumberField.h"
#include "platform/SpinWheel.h"

/// What a press on a note does. The engine has the same numbers.
enum class EditMode : int32_t { Modify, Insert, Delete };

/// Chooses the mode. Keys choose another one for as long as they are held: I or Insert, D or Delete, and M.
class ModePopUp final : public PopUpMenuZeph {
public:
    explicit ModePopUp(QWidget* parent);

    EditMode Mode() const { return EditMode{currentIndex()}; }

    /// Give it the window's keys.
    void KeyChanged(int32_t key, bool down);

    /// While V or L is held, the mouse wheel changes the velocity or the length of a note.
    bool VelocityWheel() const { return velocityWheel_; }
    bool LengthWheel() const { return lengthWheel_; }

private:
    std::vector<int32_t> held_;  // mode keys; the last one counts
    int originalMode_ = 0;       // before the first of them
    bool velocityWheel_ = false;
    bool lengthWheel_ = false;
};

/// The velocity of inserted notes, with its spin wheel.
class VelocityField final : public NumberField {
public:
    explicit VelocityField(QWidget* parent);

    /// 1 to 127, whatever has been typed.
    int32_t Velocity() { return Corrected(lowest, highest); }

private:
    static constexpr int lowest = 1, highest = 127;

    SpinWheel SpinWheel1{parentWidget()};
};
