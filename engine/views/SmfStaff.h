#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "views/StaffPage.h"

/// The staff: a page of notation, the mouse on it, and what of it plays. Every call gets the sequence that was laid out
/// last.
class CSmfStaff {
public:
    void Create(const CMidiSequence& sequence, const StaffView& view);
    const StaffPage& Page() const { return page_; }

    // The mouse

    /// The event whose signs stand at a point, -1 none.
    int32_t EventAt(int32_t x, int32_t y) const;

    /// The bar number that belongs to a point, as an index of the page's signs; -1 beside the staves.
    int32_t BarNumberAt(int32_t x, int32_t y) const;

    int32_t ChannelAt(int32_t y) const;  ///< 0 beside the staves

    /// What a note means that is put at a point, and how it would look.
    struct Place {
        int32_t tick, key;
        bool isOnColumn;  // where something stands already
        Box box;          // that holds the signs
    };
    std::optional<Place> PlaceAt(int32_t x, int32_t y);
    const std::vector<StaffSign>& Preview() const { return preview_; }

    /// value: 1 a whole note, 2 a half, up to 32.
    void Insert(CMidiSequence& sequence, int32_t tick, int32_t key, int32_t value, int32_t dots, int32_t velocity,
                int32_t channel) const;

    /// Ticks or key -1, and 0 for the others, change nothing. The end moves by steps of the grid.
    void Edit(CMidiSequence& sequence, int32_t id, int32_t tick, int32_t key, int32_t steps, int32_t velocity) const;

    // Playing

    /// The bar to turn to when the music has left the page, at its end or for a repeat.
    std::optional<int32_t> BarToTurnTo(const CMidiSequence& sequence, int32_t tick);

    /// The next sign that the music has reached, as an index: each comes once.
    std::optional<int32_t> NextReached(const CMidiSequence& sequence, int32_t tick);

private:
    struct Time {
        int32_t unit;
        int32_t x;  // of the middle of its heads
        bool isOnColumn;
    };
    struct Spot {
        const StaffPage::Line* line = nullptr;
        const StaffPage::Row* row = nullptr;
    };
    Spot SpotAt(int32_t y) const;
    static size_t BarAt(const StaffPage::Line& line, int32_t x);
    Time TimeAt(const StaffPage::Bar& bar, int32_t x) const;
    int32_t KeyAt(const StaffPage::Row& row, const StaffPage::Bar& bar, const Time& time, int32_t y) const;
    void SetPreview(const StaffPage::Row& row, int32_t key, int32_t x);

    StaffView view_;
    StaffPage page_;
    std::vector<StaffSign> preview_;
    std::vector<int32_t> order_;  // of the signs to light, by time
    size_t reached_ = 0;
    int32_t playTick_ = 0;
};
