#pragma once

#include <cstdint>
#include <vector>

#include "views/StaffLine.h"

/// A page of notation: the signs to draw, and where things stand.
struct StaffPage {
    struct Head {
        int32_t channel, unit, step, key;
        int32_t x;  // of its left edge
    };
    struct Bar : StaffPlaces {
        std::vector<Head> heads = {};
    };
    struct Row {
        int32_t channel;
        int32_t top, bottom;
        int32_t staffTop;                 // y of the upper staff, from which its staves count
        std::vector<Staff> staves;        // the upper one first
        std::vector<int32_t> barNumbers;  // among the signs, one for each bar
    };
    /// It has a row for each channel.
    struct Line {
        std::vector<Bar> bars;
        std::vector<Row> rows;
    };

    std::vector<StaffSign> signs;  // none when there is nothing to show
    std::vector<Line> lines;
    Spelling spelling{{}};
    int32_t nextBar = -1;  // the first one of the next page, -1 at the end of the song
    int32_t nextRow = -1;  // the first one that did not fit, -1 when all did
    int32_t rowCount = 0;  // channels with notes
};

StaffPage MakeStaffPage(const CMidiSequence& sequence, const StaffView& view);
