#pragma once

#include <cstdint>
#include <string>
#include <string_view>

/// "Note", "Controller" … of a status: the undo description and the event list's type.
std::string_view EventKindName(int32_t status);

/// "Acoustic Grand Piano" for 0; empty outside 0 to 127.
std::string_view ProgramName(int32_t program);

/// "000-Acoustic Grand Piano" for 0; empty outside 0 to 127.
std::string NumberedProgramName(int32_t program);

/// The standard form of a variation's name, letter case ignored; "none" for any other text.
std::string_view PartName(std::string_view text);

/// Whole quarter notes and the remaining ticks: "1:0000 ".
std::string NoteLengthText(int32_t ticks, int32_t ticksPerQuarter);
