#pragma once

#include <cstdint>
#include <string_view>

#include "zephnumbers.h"

/// How a live function is named on a key, in a list, and explained.
struct FunctionTexts {
    std::string_view shortName, name, help;
};

/// Empty texts outside 0 to 78.
const FunctionTexts& TextsOf(int32_t function);
