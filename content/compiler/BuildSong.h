#pragma once

#include <memory>

#include "Tune.h"
#include "style/Style.h"

namespace content {

/// Arranges a tune for the band of a style: its voices on the first channels, the band on channels 9 to 16, and words,
/// chords, style and variations as events.
std::shared_ptr<CMidiSequence> BuildSong(const Tune& tune, const std::shared_ptr<CStyle>& style);

}  // namespace content
