#pragma once

#include <map>
#include <memory>

#include "Tune.h"
#include "style/Style.h"

namespace content {

struct SongStyle {
    std::shared_ptr<CStyle> style;
    double swing = 0.5;  // part of the beat that its first half takes
    int32_t slowest = 0, fastest = 0;
};
using StyleMap = std::map<std::string, SongStyle>;

/// Throws a std::runtime_error when there is no such style, or when it is not made for the tempo.
const SongStyle& StyleFor(const StyleMap& styles, const std::string& name, int32_t tempo);

/// Arranges a song for the bands of its styles: voices on the first channels, the band on channels 9 to 16, and words,
/// chords, styles and variations as events.
std::shared_ptr<CMidiSequence> BuildSong(const Song& song, const StyleMap& styles);

}  // namespace content
