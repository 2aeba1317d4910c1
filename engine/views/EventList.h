#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "views/Box.h"

class CMidiSequence;

/// Which events a list shows.
struct ListFilter {
    int32_t kind = 0;        // an EventListKind
    int32_t channel = 0;     // 1 to 16; 0 all
    bool isLibrary = false;  // of loops: what belongs to no channel shows with each
    int32_t firstTick = 0, endTick = INT32_MAX;

    bool Takes(int32_t status) const;
};

/// The page of the event list in view: rows of six cells below a header.
class CEventList {
public:
    static constexpr int32_t columns = 6, rowHeight = 18;

    /// Shows the events from a number on, which counts from 1; with -1 those from a tick on.
    void Create(const CMidiSequence& sequence, const ListFilter& filter, int32_t number, int32_t tick, int32_t width,
                int32_t height);

    int32_t Count() const { return count_; }    ///< events that the filter takes
    int32_t Number() const { return number_; }  ///< of the first event shown, 0 without any
    int32_t Tick() const { return rows_.empty() ? 0 : rows_.front().tick; }
    int32_t LastRow() const { return lastRow_; }  ///< the header is row 0

    struct Cell {
        int32_t eventId = -1, status = 0;
        int32_t row, column;
        std::string_view caption;
        Box box;
    };
    bool Holds(int32_t cell) const { return cell >= 0 && cell / columns <= lastRow_; }
    Cell At(int32_t cell) const;
    int32_t CellAt(int32_t x, int32_t y) const;  ///< -1 beside the list

    /// The row with the last event that has begun at a tick, 0 ahead of the first; -1 without events.
    int32_t RowAt(int64_t tick) const;

private:
    struct Row {
        int32_t id, status, tick;
        std::array<std::string, columns> captions;
    };
    std::vector<Row> rows_;  // with an event
    std::array<int32_t, columns + 1> edges_{};
    int32_t count_ = 0, number_ = 0, lastRow_ = -1;
};
