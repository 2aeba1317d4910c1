#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "chords/Chord.h"
#include "sequence/MidiSequence.h"
#include "style/Style.h"

/// What a song tells its band at one tick. Of several styles, parts or chords there the last one counts, and a style
/// counts before a part, wherever they stand.
struct Cue {
    int32_t tick;
    std::shared_ptr<const CStyle> style;  // null: none, or not loaded
    std::vector<std::string> directives;
    std::string part;  // empty: none named. "none" is silence
    std::optional<CChord> chord;
    bool textPosition = false;
    std::optional<int32_t> tempo;
};
std::vector<Cue> ReadCues(const CMidiSequence& song);

/// The style loaded for an event, null when it has none.
std::shared_ptr<const CStyle> StyleOf(const CMidiSequence& song, int32_t event);

/// The part of that name, or what takes its place in a style without it; 0 for "none".
int32_t FindPart(const CStyle& style, std::string_view name);
