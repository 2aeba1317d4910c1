#pragma once

#include <cstdint>
#include <optional>

class QWidget;

struct Metre {
    int32_t beats = 0;
    int32_t beatValue = 0;
    int32_t ticksPerQuarter = 0;
};

/// Asks for the time signature at the start of the song or style in an engine slot, and for its resolution. The caller
/// hands the answer to SmfSetTimesig, which corrects what is impossible.
std::optional<Metre> PickTimesignature(int32_t seqId, QWidget* window);
