#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <span>
#include <vector>

#include "views/StaffChords.h"
#include "views/StaffSong.h"

/// Which part of a song a page shows, and how.
struct StaffView {
    int32_t channel = -2;  // 0 to 15; -1 all that have notes, -2 all of them but the drums
    bool isPaper = false;
    int32_t firstBar = 1, firstRow = 0;
    int32_t width = 0, height = 0;
    StaffGrid grid;
    StaffScale scale;
};

/// Five lines with the notes that stand there. A channel has one or, for both hands of a piano, two of them.
struct StaffPart {
    int32_t channel;
    Staff staff;  // in a row whose upper staff begins at 0
    std::span<const StaffNote> notes;
    std::deque<std::vector<StaffChord>> written = {};  // from the first bar of the page on
};

struct StaffColumn {
    int32_t unit;
    int32_t left = 0, right = 0;  // how far its signs reach
    double place = 0;             // behind the bar line, in a line that is not stretched
    int32_t x = 0;                // of its heads and rests on the page
};

/// A lyric, text or chord symbol.
struct StaffText {
    int32_t unit;
    StaffSign sign;  // its place on the page is still open
    bool hasHyphen = false;
};

/// Where the columns of a bar stand on the page.
struct StaffPlaces {
    StaffBar bar;
    std::vector<StaffColumn> columns = {};
    int32_t left = 0, right = 0;  // its bar lines

    int32_t X(int32_t unit) const;  ///< of the column that begins there
};

/// A bar of a line of music.
struct StaffLineBar : StaffPlaces {
    bool hasSignature;
    std::vector<std::vector<ChordSigns>> parts = {};
    std::vector<StaffText> texts = {};
    double width = 0;  // in a line that is not stretched
};

/// Fills lines of music with bars, so that notes stand as far apart as they are long and nothing touches.
class StaffSetter {
public:
    StaffSetter(const CMidiSequence& sequence, const StaffView& view, const StaffSong& song,
                std::vector<StaffPart> parts);

    int32_t LastBar() const { return lastBar_; }  ///< of the song
    const std::vector<StaffPart>& Parts() const { return parts_; }
    const Spelling& KeySpelling() const { return spelling_; }

    /// Lines come one after the other, from the first bar of the page on.
    std::vector<StaffLineBar> Line(int32_t firstBar);

private:
    static constexpr int32_t textKinds = 3;
    using Reach = std::array<double, textKinds>;  // where the next text of each kind may begin

    const std::vector<StaffChord>& Written(StaffPart& part, int32_t bar);
    StaffLineBar Bar(int32_t number, Reach& reach);
    void AddTexts(StaffLineBar& bar) const;
    void SetColumns(StaffLineBar& bar) const;
    void SetPlaces(StaffLineBar& bar, Reach& reach) const;
    double Distance(int32_t units) const;
    void Stretch(std::vector<StaffLineBar>& bars) const;

    const CMidiSequence& sequence_;
    const StaffView view_;
    const StaffSong& song_;
    const int32_t lastBar_;
    const Spelling spelling_;
    std::vector<StaffPart> parts_;
    StaffSwing swing_;
};
