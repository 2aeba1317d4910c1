#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "sequence/MidiSequence.h"

/// What a bar tells the band: ids of its last style, variation and multi-voice event, 0 for none, and its chords. One
/// comma for each quarter note leads from chord to chord: "Dm,,G" has Dm on the first and G on the third.
struct ArrangerBar {
    int32_t style = 0, variation = 0, multiVoice = 0;
    std::string chords;
    int32_t next = 0;  // first event behind the bar
};

/// Starts to look at an event that isn't behind the bar's start.
ArrangerBar ReadArrangerBar(const CMidiSequence& sequence, int32_t bar, int32_t from);

/// New contents of a bar.
struct ArrangerChange {
    enum class Style { None = -1, Keep, Add };
    Style style = Style::Keep;
    int32_t keptStyle = 0;                   // the event that stays, unless there is to be none
    std::string_view variation;              // empty for none
    int32_t multiVoice = -2;                 // -1 switches off; below that no event
    std::optional<std::string_view> chords;  // nothing leaves the chords as they are
};

/// Makes no undo step. Returns the style event that was kept or added.
int32_t ChangeArrangerBar(CMidiSequence& sequence, int32_t bar, const ArrangerChange& change);
