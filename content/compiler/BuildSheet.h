#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "BuildSong.h"

namespace content {

/// Makes a file for the song player of a text: the style's name and the tempo in its first two lines, the chord sheet
/// behind an empty one. Throws a std::runtime_error that names what the player would not understand.
std::vector<uint8_t> BuildSheet(std::string_view text, const StyleMap& styles);

}  // namespace content
