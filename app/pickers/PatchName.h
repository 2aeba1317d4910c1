#pragma once

#include <cstdint>
#include <optional>

class QWidget;

/// A sound by its numbers; -1 where there is none.
struct PatchNumbers {
    int32_t program = -1;
    int32_t msb = -1;
    int32_t lsb = -1;
};

/// Lets the user choose a sound by its name; the present one is selected first. A sound of the General MIDI list comes
/// without a bank.
std::optional<PatchNumbers> PickPatch(const PatchNumbers& present, QWidget* window);
