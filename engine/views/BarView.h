#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class CMidiSequence;

/// What a channel does in a bar.
struct BarElement {
    bool hasNotes = false;        // one sounds
    std::string_view instrument;  // that it changes to; in the first bar the one in force
};

/// The bar overview: 16 elements for each bar, channel by channel.
std::vector<BarElement> BarView(const CMidiSequence& sequence, int32_t firstBar, int32_t numberOfBars);
