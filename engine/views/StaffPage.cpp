#include "views/StaffPage.h"

#include <algorithm>

#include "sequence/MidiSequence.h"

using namespace StaffKind;

namespace {

constexpr size_t drums = 9;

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
    const Staff upper{.top = 0, .middleC = 5 * line, .middleStep = 6, .lowestStem = 4 * line};
    const Staff lower{.top = 6 * line, .middleC = 5 * line, .middleStep = -6, .highestStem = 6 * line};
    return {{channel, upper, {notes.begin(), low}}, {channel, lower, {low, notes.end()}}};
}

/// One row of a line of music on its way to signs. Until it has its place on the page, y counts from its upper staff.
class RowOfSigns {
public:
    RowOfSigns(const StaffView& view, const StaffSong& song, std::span<const StaffPart> parts, size_t firstPart)
        : view_(view), song_(song), parts_(parts), firstPart_(firstPart) {}

    void Write(const std::vector<StaffLineBar>& bars, int32_t lastBar);

    int32_t Channel() const { return parts_.front().channel; }
    int32_t Above() const { return above_ + 2 * line_; }  ///< the upper staff, with the bar numbers
    int32_t Height() const { return Above() + parts_.back().staff.top + 4 * line_ + below_ + line_; }

    /// Gives it its place on the page, where the upper staff begins at y.
    void MoveTo(int32_t y, StaffPage::Row& row, std::vector<StaffSign>& page);

private:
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

void RowOfSigns::Write(const std::vector<StaffLineBar>& bars, int32_t lastBar) {
    AddStaves();
    for (size_t i = 0; i < bars.size(); ++i) {
        const StaffLineBar& bar = bars[i];
        AddBarNumber(bar, i == 0 ? 3 * line_ : bar.left);
        if (bar.hasSignature)
            for (const StaffPart& part : parts_) {
                const auto [numerator, denominator] = bar.bar.signature;
                const int32_t baseline = part.staff.top + 2 * line_ - line_ / 4;
                Add({Signature, {bar.left + line_ / 2, baseline, numerator, denominator}});
            }
        for (size_t part = 0; part < parts_.size(); ++part) {
            const auto& chords = bar.parts[firstPart_ + part];
            AddChords(bar, chords);
            AddBeams(bar, chords);
            AddTriplets(bar, chords, parts_[part].staff);
            AddTies(bar, i + 1 < bars.size() ? &bars[i + 1] : nullptr, part);
        }
        AddBarLines(bar, bar.bar.number == lastBar);
    }
}

void RowOfSigns::Add(const StaffSign& sign) {
    signs_.push_back(sign);
    const Box& box = sign.box;
    const int32_t lowest = parts_.back().staff.top + 4 * line_;
    if (sign.kind == Signature || sign.kind == BarNumber || sign.kind == ChannelNumber) return;
    above_ = std::max(above_, -box.y - std::min(box.height, 0));
    below_ = std::max(below_, box.y + box.height - lowest);
}

void RowOfSigns::AddStaves() {
    const StaffScale& scale = view_.scale;
    for (const StaffPart& part : parts_)
        for (int32_t i = 0; i < 5; ++i) Add({Line, {0, part.staff.top + i * line_, view_.width, 0}});
    for (const StaffPart& part : parts_) {
        const int32_t top = part.staff.top;
        if (part.staff.middleStep > 0) {
            Add({TrebleClef, {line_ / 2, top - scale(7), scale(22), scale(50)}});
        } else {
            Add({BassClef, {line_ / 2, top, scale(22), scale(28)}});
        }
    }
    Add({.kind = ChannelNumber, .box = {0, 0, 3 * line_ / 2, 3 * line_ / 2}, .value = Channel() + 1});
}

void RowOfSigns::AddBarNumber(const StaffLineBar& bar, int32_t x) {
    StaffSign sign{.kind = BarNumber, .box = {x, 0, 3 * line_ / 2, 3 * line_ / 2}, .value = bar.bar.number};
    const auto& patches = song_.patches[size_t(Channel())];
    const auto next = std::partition_point(patches.begin(), patches.end(),
                                           [&](const StaffNote& patch) { return patch.tick <= bar.bar.firstTick; });
    if (next != patches.begin()) sign.text = ProgramName(next[-1].key);
    for (const StaffSong::Event& change : song_.changes) {
        if (change.tick < bar.bar.firstTick || change.tick >= bar.bar.endTick) continue;
        int32_t& id = sign.changes[size_t(StyleEvent - change.status)];
        if (id < 0) id = change.id;
    }
    Add(sign);
}

void RowOfSigns::AddBarLines(const StaffLineBar& bar, bool isFinal) {
    const int32_t x = std::min(bar.right, view_.width - 1);
    for (const StaffPart& part : parts_) {
        if (isFinal) {
            Add({FinalBarLine, {x - 7, part.staff.top, 0, 4 * line_}});
        } else {
            Add({BarLine, {x, part.staff.top, 0, 4 * line_ - 1}});
        }
    }
}

void RowOfSigns::AddChords(const StaffLineBar& bar, const std::vector<ChordSigns>& chords) {
    for (const ChordSigns& chord : chords)
        for (StaffSign sign : chord.signs) {
            const bool isCentred = chord.chord->fillsBar;
            sign.box.x += isCentred ? (bar.left + bar.right - sign.box.width) / 2 : bar.X(chord.chord->start);
            Add(sign);
        }
}

// What joins chords

void RowOfSigns::AddBeams(const StaffLineBar& bar, const std::vector<ChordSigns>& chords) {
    for (auto first = chords.begin(); first != chords.end(); ++first) {
        if (!first->isBeamed) continue;
        auto last = first;
        while (!last->isLastOfBeam) ++last;
        AddBeam(bar, {first, last + 1});
        first = last;
    }
}

void RowOfSigns::AddBeam(const StaffLineBar& bar, std::span<const ChordSigns> chords) {
    const int32_t thickness = line_ == 5 ? 1 : (line_ + 1) / 3;
    const auto stem = [&](size_t i) { return bar.X(chords[i].chord->start) + chords[i].stemX; };
    const auto needs = [&](size_t i, int32_t value) { return i < chords.size() && chords[i].chord->value >= value; };
    for (int32_t beam = 0, value = 8; value <= 32; ++beam, value *= 2) {
        const int32_t offset = beam * (thickness + 2), end = chords[0].stemEnd;
        const int32_t y = chords[0].isUp ? end + offset : end - thickness + 1 - offset;
        for (size_t first = 0, last; first < chords.size(); first = last + 1) {
            last = first;
            if (!needs(first, value)) continue;
            while (needs(last + 1, value)) ++last;
            int32_t from = stem(first), to = stem(last);
            if (first == last && first == 0) to += line_;  // a stub
            if (first == last && first > 0) from -= line_;
            const int32_t tick = bar.bar.Tick(chords[first].chord->start);
            Add({.kind = Beam, .box = {from, y, to - from, thickness}, .tick = tick});
        }
    }
}

void RowOfSigns::AddTriplets(const StaffLineBar& bar, const std::vector<ChordSigns>& chords, const Staff& staff) {
    const auto group = [](const ChordSigns& chord) { return chord.chord->start / chord.chord->triplet; };
    for (auto first = chords.begin(); first != chords.end();) {
        auto end = first + 1;
        const int32_t triplet = first->chord->triplet;
        if (triplet) {
            while (end != chords.end() && end->chord->triplet == triplet && group(*end) == group(*first)) ++end;
            AddTriplet(bar, {first, end}, staff);
        }
        first = end;
    }
}

/// A 3 at the beam, or in a bracket where no beam holds the notes together.
void RowOfSigns::AddTriplet(const StaffLineBar& bar, std::span<const ChordSigns> chords, const Staff& staff) {
    const auto isNote = [](const ChordSigns& chord) { return !chord.heads.empty(); };
    const bool isUp = std::find_if(chords.begin(), chords.end(), isNote)->isUp;
    const bool isBeamed = std::all_of(chords.begin(), chords.end(), [](const auto& chord) { return chord.isBeamed; });
    int32_t top = staff.top, bottom = staff.top + 4 * line_;
    for (const ChordSigns& chord : chords)
        for (const StaffSign& sign : chord.signs) {
            top = std::min(top, sign.box.y);
            bottom = std::max(bottom, sign.box.y + sign.box.height);
        }
    const int32_t left = bar.X(chords.front().chord->start);
    const int32_t right = bar.X(chords.back().chord->start) + view_.scale(11), middle = (left + right) / 2;
    const int32_t y = isUp ? top - line_ : bottom + line_;  // of the middle of the number
    Add({.kind = PlainText, .box = {middle - 2 * line_ / 5, y - line_, line_, 3 * line_ / 2}, .text = "3"});
    if (isBeamed) return;
    const int32_t hook = isUp ? y : y - line_ / 2;
    Add({Line, {left, y, middle - line_ - left, 0}});
    Add({Line, {left, hook, 0, line_ / 2}});
    Add({Line, {middle + line_, y, right - middle - line_, 0}});
    Add({Line, {right, hook, 0, line_ / 2}});
}

void RowOfSigns::AddTies(const StaffLineBar& bar, const StaffLineBar* nextBar, size_t part) {
    const auto& chords = bar.parts[firstPart_ + part];
    for (size_t i = 0; i < chords.size(); ++i) {
        const ChordSigns& chord = chords[i];
        if (!chord.chord->tiedOn) continue;
        const bool isInBar = i + 1 < chords.size();
        const StaffLineBar* const barOfNext = isInBar ? &bar : nextBar;
        const ChordSigns* const next = isInBar   ? &chords[i + 1]
                                       : nextBar ? &nextBar->parts[firstPart_ + part][0]
                                                 : nullptr;
        for (size_t head = 0; head < chord.heads.size(); ++head) {
            const int32_t from = bar.X(chord.chord->start) + chord.heads[head].x;
            const int32_t to = next ? barOfNext->X(next->chord->start) + next->heads[head].x : from + 4 * line_;
            AddTie(chord, head, from, to, parts_[part].staff);
        }
    }
}

/// Ties stand away from the stem; those of a chord lie around it.
void RowOfSigns::AddTie(const ChordSigns& chord, size_t head, int32_t from, int32_t to, const Staff& staff) {
    const size_t count = chord.heads.size();
    const bool isAbove = count == 1 ? !chord.isUp : head >= (count + 1) / 2;
    const int32_t y = staff.Y(chord.heads[head].step, view_.scale);
    const int32_t x = from + view_.scale(11) / 2;
    Add({Tie, {x, isAbove ? y - line_ / 2 : y + line_ / 2, to - from, isAbove ? -line_ : line_}});
}

void RowOfSigns::MoveTo(int32_t y, StaffPage::Row& row, std::vector<StaffSign>& page) {
    row.staffTop = y;
    for (const StaffPart& part : parts_) row.staves.push_back(part.staff);
    for (StaffSign& sign : signs_) {
        if (sign.kind == BarNumber) row.barNumbers.push_back(int32_t(page.size()));
        if (sign.kind == BarNumber) sign.box.y = -above_ - line_ / 4 - sign.box.height;
        if (sign.kind == ChannelNumber) sign.box.y = -above_ - line_ / 4;
        sign.box.y += y;
        page.push_back(std::move(sign));
    }
}

/// Texts of one kind below each other where they would touch.
class TextRows {
public:
    TextRows(const std::vector<StaffLineBar>& bars, int32_t kind, int32_t line) {
        constexpr size_t mostRows = 4;
        std::vector<int32_t> ends;  // of each row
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
                signs_.push_back(std::move(sign));
            }
        for (StaffSign& sign : signs_) sign.box.y = sign.box.y * (highest + line / 2) + highest - sign.box.height;
        height_ = int32_t(ends.size()) * (highest + line / 2);
    }

    int32_t Height() const { return height_; }

    void MoveTo(int32_t y, std::vector<StaffSign>& page) {
        for (StaffSign& sign : signs_) {
            sign.box.y += y;
            page.push_back(std::move(sign));
        }
    }

private:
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
        for (const RowOfSigns& row : rows_) height += row.Height();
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
            StaffPage::Row row{.channel = rows_[i].Channel(), .top = y, .bottom = bottom};
            rows_[i].MoveTo(y + rows_[i].Above() + (isTop ? chords_.Height() : 0), row, page.signs);
            line.rows.push_back(std::move(row));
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
    std::vector<RowOfSigns> rows_;
};

/// The parts of the channels that the view selects.
std::vector<StaffPart> PartsOf(const StaffView& view, StaffSong& song) {
    std::vector<StaffPart> parts;
    for (int32_t channel = 0; channel < 16; ++channel) {
        auto& notes = song.notes[size_t(channel)];
        const bool isAmongAll = !notes.empty() && (view.channel == -1 || channel != drums);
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
        page.rowCount += !song.notes[size_t(channel)].empty() && (view.channel != -2 || channel != drums);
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
