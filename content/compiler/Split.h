#pragma once

#include <sstream>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"

namespace content {

/// The parts between separators, without blanks around them.
inline std::vector<std::string> Split(std::string_view text, char separator) {
    std::vector<std::string> parts;
    std::istringstream stream{std::string(text)};
    for (std::string part; std::getline(stream, part, separator);) parts.emplace_back(Trimmed(part));
    return parts;
}

}  // namespace content
