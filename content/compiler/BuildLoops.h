#pragma once

#include <memory>

#include "BuildSong.h"

namespace content {

/// The library of the loop generator: the third Main of many styles over C major, each behind a marker with its name.
std::shared_ptr<CMidiSequence> BuildLoops(const StyleMap& styles);

}  // namespace content
