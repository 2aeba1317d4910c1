#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "views/StaffLine.h"

/// One row of a line of music on its way to signs. Until it has its place on the page, y counts from its upper staff.
class StaffRow {
public:
    StaffRow(const StaffView& view, const StaffSong& song, std::span<const StaffPart> parts, size_t firstPart)
        : view_(view), song_(song), parts_(parts), firstPart_(firstPart) {}

    /// lastBar: of the song.
    void Write(const std::vector<StaffLineBar>& bars, int32_t lastBar);

    int32_t Channel() const { return parts_.front().channel; }
    std::vector<Staff> Staves() const;
    int32_t Above() const { return above_ + 2 * line_; }  ///< the upper staff, with the bar numbers
    int32_t Height() const { return Above() + Bottom() + below_ + line_; }

    /// Gives it its place on the page, where the upper staff begins at y. Returns where its bar numbers stand there.
    std::vector<int32_t> MoveTo(int32_t y, std::vector<StaffSign>& page);

private:
    int32_t Bottom() const { return parts_.back().staff.top + 4 * line_; }  ///< y of the lowest staff line
    void Add(const StaffSign& sign);
    void AddStaves();
    void AddBarNumber(const StaffLineBar& bar, int32_t x);
    void AddBarLines(const StaffLineBar& bar, bool isFinal);
    void AddChords(const StaffLineBar& bar, const std::vector<ChordSigns>& chords);
    void AddBeams(const StaffLineBar& bar, const std::vector<ChordSigns>& chords);
    void AddBeam(const StaffLineBar& bar, std::span<const ChordSigns> chords);
    void AddTriplets(const StaffLineBar& bar, const std::vector<ChordSigns>& chords, const Staff& staff);
    void AddTriplet(const StaffLineBar& bar, std::span<const ChordSigns> chords, const Staff& staff);
    void AddTies(const StaffLineBar& bar, const StaffLineBar* nextBar, size_t part);
    void AddTie(const ChordSigns& chord, size_t head, int32_t from, int32_t to, const Staff& staff);

    const StaffView& view_;
    const StaffSong& song_;
    const std::span<const StaffPart> parts_;
    const size_t firstPart_;  // among all parts of the line
    const int32_t line_ = view_.scale.line;
    std::vector<StaffSign> signs_;
    int32_t above_ = line_, below_ = 5 * line_ / 4;  // how far the notes reach beyond the staves
};
