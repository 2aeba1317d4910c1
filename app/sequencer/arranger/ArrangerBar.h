#pragma once

#include <QString>
#include <cstdint>
#include <optional>

/// What a bar of the current song asks of the band.
struct ArrangerBar {
    /// Going through bars in order, pass the cursor on from call to call; begin with 0. It is no event once the song
    /// has ended.
    static ArrangerBar Read(int32_t bar, int32_t& cursor);

    QString chords;  // a comma for each quarter note: "Dm,,G"
    int32_t styleEventId = 0;
    QString style;  // its file
    QString part;
    std::optional<int32_t> multiVoice;  // -1 switches it off
};
