#include "views/StaffPage.h"

#include <algorithm>

#include "sequence/MidiSequence.h"
#include "views/StaffRow.h"

using namespace StaffKind;

namespace {

/// The staves that suit a channel's notes: one with the clef in which few lie far outside, else both. Both also for a
/// new part, which may be written in any register.
std::vector<StaffPart> PartsOf(int32_t channel, std::vector<StaffNote>& notes, int32_t line) {
    constexpr int32_t middleC = 60;
    const Staff treble{0, 5 * line, 6}, bass{0, -line, -6};
    const auto few = [&](auto isOutside) {
        return std::count_if(notes.begin(), notes.end(), isOutside) * 20 <= std::ssize(notes);
    };
    constexpr size_t newPart = 8;
    if (notes.size() >= newPart) {
        if (few([](const StaffNote& note) { return note.key < 55; })) return {{channel, treble, notes}};
        if (few([](const StaffNote& note) { return note.key > 65; })) return {{channel, bass, notes}};
    }
    const auto isHigh = [](const StaffNote& note) { return note.key >= middleC; };
    const auto low = std::stable_partition(notes.begin(), notes.end(), isHigh);
    const Staff upper{.top = 0, .middleC = 5 * line, .middleStep = 6, .lowestStem = 6 * line};
    const Staff lower{.top = 9 * line, .middleC = 8 * line, .middleStep = -6, .highestStem = 7 * line};
    return {{channel, upper, {notes.begin(), low}}, {channel, lower, {low, notes.end()}}};
}

/// Texts of one kind below each other where they would touch.
class TextRows {
public:
    TextRows(const std::vector<StaffLineBar>& bars, int32_t kind, int32_t line) {
        constexpr size_t mostRows = 4;
        std::vector<int32_t> ends;  // of each row
        std::vector<size_t> syllables;
        int32_t highest = 0;
        for (const StaffLineBar& bar : bars)
            for (const StaffText& text : bar.texts) {
                if (text.sign.kind != kind) continue;
                StaffSign sign = text.sign;
                sign.box.x = bar.X(text.unit);
                size_t row = 0;
                while (row < ends.size() && ends[row] > sign.box.x) ++row;
                row = std::min(row, mostRows - 1);
                if (row == ends.size()) ends.push_back(0);
                ends[row] = sign.box.x + sign.box.width + line / 2;
                highest = std::max(highest, sign.box.height);
                sign.box.y = int32_t(row);
                if (text.hasHyphen) syllables.push_back(signs_.size());
                signs_.push_back(std::move(sign));
            }
        for (StaffSign& sign : signs_) sign.box.y = sign.box.y * (highest + line / 2) + highest - sign.box.height;
        height_ = int32_t(ends.size()) * (highest + line / 2);
        std::vector<StaffSign> hyphens;
        hyphens.reserve(syllables.size());
        for (const size_t syllable : syllables) hyphens.push_back(HyphenBehind(syllable, line));
        signs_.insert(signs_.end(), hyphens.begin(), hyphens.end());
    }

    int32_t Height() const { return height_; }

    void MoveTo(int32_t y, std::vector<StaffSign>& page) {
        for (StaffSign& sign : signs_) {
            sign.box.y += y;
            page.push_back(std::move(sign));
        }
    }

private:
    /// Halfway to the next syllable, if that stands beside it.
    StaffSign HyphenBehind(size_t syllable, int32_t line) const {
        const Box& box = signs_[syllable].box;
        const int32_t end = box.x + box.width, width = line / 2 - 1;
        const bool isBeside = syllable + 1 < signs_.size() && signs_[syllable + 1].box.y == box.y;
        const int32_t gap = isBeside ? std::max(signs_[syllable + 1].box.x - end, width) : line;
        return {Line, {end + (gap - width) / 2, box.y + 3 * box.height / 4, width, 0}};
    }

    std::vector<StaffSign> signs_;
    int32_t height_ = 0;
};

/// A line of music with all its rows. Texts stand at the topmost one that is shown.
class LineOfSigns {
public:
    LineOfSigns(const StaffView& view, const StaffSong& song, const StaffSetter& setter, std::vector<StaffLineBar> bars)
        : view_(view),
          parts_(setter.Parts()),
          bars_(std::move(bars)),
          chords_(bars_, ChordSymbol, view.scale.line),
          lyrics_(bars_, Lyric, view.scale.line),
          texts_(bars_, Text, view.scale.line) {
        for (size_t first = 0, end; first < parts_.size(); first = end) {
            end = first + 1;
            while (end < parts_.size() && parts_[end].channel == parts_[first].channel) ++end;
            rows_.emplace_back(view, song, parts_.subspan(first, end - first), first);
            rows_.back().Write(bars_, setter.LastBar());
        }
    }

    int32_t Height() const {
        int32_t height = TextHeight();
        for (const StaffRow& row : rows_) height += row.Height();
        return height;
    }

    /// Adds the rows that have room on the page below y, and returns where they end.
    int32_t MoveTo(int32_t y, StaffPage& page) {
        const size_t first = std::min(size_t(std::max(view_.firstRow, 0)), rows_.size() - 1);
        StaffPage::Line line{.bars = Bars()};
        for (size_t i = first; i < rows_.size(); ++i) {
            const bool isTop = i == first;
            const int32_t bottom = y + rows_[i].Height() + (isTop ? TextHeight() : 0);
            const bool fits = isTop || (view_.isPaper ? bottom <= view_.height : y < view_.height);
            if (!fits) {
                page.nextRow = int32_t(i);
                break;
            }
            const int32_t staff = y + rows_[i].Above() + (isTop ? chords_.Height() : 0);
            line.rows.push_back({.channel = rows_[i].Channel(),
                                 .top = y,
                                 .bottom = bottom,
                                 .staffTop = staff,
                                 .staves = rows_[i].Staves(),
                                 .barNumbers = rows_[i].MoveTo(staff, page.signs)});
            if (isTop) {
                const int32_t texts = bottom - view_.scale.line - texts_.Height();
                chords_.MoveTo(y, page.signs);
                lyrics_.MoveTo(texts - lyrics_.Height(), page.signs);
                texts_.MoveTo(texts, page.signs);
            }
            y = bottom;
        }
        page.lines.push_back(std::move(line));
        return y;
    }

private:
    int32_t TextHeight() const { return chords_.Height() + lyrics_.Height() + texts_.Height(); }

    std::vector<StaffPage::Bar> Bars() const {
        std::vector<StaffPage::Bar> bars;
        for (const StaffLineBar& bar : bars_) {
            bars.push_back({bar});
            for (size_t part = 0; part < parts_.size(); ++part)
                for (const ChordSigns& chord : bar.parts[part])
                    for (const ChordSigns::Head& head : chord.heads) {
                        const int32_t unit = chord.chord->start, x = bar.X(unit) + head.x;
                        bars.back().heads.push_back({parts_[part].channel, unit, head.step, head.key, x});
                    }
        }
        return bars;
    }

    const StaffView& view_;
    const std::span<const StaffPart> parts_;
    const std::vector<StaffLineBar> bars_;
    TextRows chords_, lyrics_, texts_;
    std::vector<StaffRow> rows_;
};

/// The parts of the channels that the view selects.
std::vector<StaffPart> PartsOf(const StaffView& view, StaffSong& song) {
    std::vector<StaffPart> parts;
    for (int32_t channel = 0; channel < 16; ++channel) {
        auto& notes = song.notes[size_t(channel)];
        const bool isAmongAll = !notes.empty() && (view.channel == -1 || channel != MidiChannel::Drums);
        if (view.channel < 0 ? !isAmongAll : view.channel != channel) continue;
        const auto added = PartsOf(channel, notes, view.scale.line);
        parts.insert(parts.end(), added.begin(), added.end());
    }
    return parts;
}

}  // namespace

StaffPage MakeStaffPage(const CMidiSequence& sequence, const StaffView& view) {
    StaffPage page;
    StaffSong song(sequence);
    for (int32_t channel = 0; channel < 16; ++channel)
        page.rowCount += !song.notes[size_t(channel)].empty() && (view.channel != -2 || channel != MidiChannel::Drums);
    StaffSetter setter(sequence, view, song, PartsOf(view, song));
    if (setter.Parts().empty()) return page;
    page.spelling = setter.KeySpelling();

    int32_t bar = view.firstBar, y = 0;
    for (int32_t used = 0; page.lines.empty() || bar <= setter.LastBar() + !view.isPaper;) {
        auto bars = setter.Line(bar);
        const int32_t last = bars.back().bar.number;
        LineOfSigns line(view, song, setter, std::move(bars));
        used += line.Height();
        if (!page.lines.empty() && used > view.height) break;
        y = line.MoveTo(y, page);
        bar = last + 1;
        if (page.lines.back().bars.back().bar.endTick == INT32_MAX) break;
    }
    page.nextBar = bar > setter.LastBar() ? -1 : bar;
    return page;
}
