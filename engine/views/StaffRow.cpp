#include "views/StaffRow.h"

#include <algorithm>

#include "sequence/MidiSequence.h"

using namespace StaffKind;

void StaffRow::Write(const std::vector<StaffLineBar>& bars, int32_t lastBar) {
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

void StaffRow::Add(const StaffSign& sign) {
    signs_.push_back(sign);
    const Box& box = sign.box;
    if (sign.kind == Signature || sign.kind == BarNumber || sign.kind == ChannelNumber) return;
    above_ = std::max(above_, -box.y - std::min(box.height, 0));
    below_ = std::max(below_, box.y + box.height - Bottom());
}

void StaffRow::AddStaves() {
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
    if (parts_.size() > 1) Add({Line, {0, 0, 0, Bottom()}});  // joins the two hands
    Add({.kind = ChannelNumber, .box = {0, 0, 3 * line_ / 2, 3 * line_ / 2}, .value = Channel() + 1});
}

void StaffRow::AddBarNumber(const StaffLineBar& bar, int32_t x) {
    StaffSign sign{.kind = BarNumber, .box = {x, 0, 3 * line_ / 2, 3 * line_ / 2}, .value = bar.bar.number};
    const auto& patches = song_.patches[size_t(Channel())];
    const auto next = std::partition_point(patches.begin(), patches.end(),
                                           [&](const StaffNote& patch) { return patch.tick <= bar.bar.firstTick; });
    if (next != patches.begin()) sign.text = ProgramName(next[-1].key);
    for (const StaffSong::Event& change : EventsIn(song_.changes, bar.bar)) {
        int32_t& id = sign.changes[size_t(PseudoEventStatus::Style - change.status)];
        if (id < 0) id = change.id;
    }
    Add(sign);
}

void StaffRow::AddBarLines(const StaffLineBar& bar, bool isFinal) {
    const int32_t x = std::min(bar.right, view_.width - 1);
    Add(isFinal ? StaffSign{FinalBarLine, {x - 7, 0, 0, Bottom()}} : StaffSign{BarLine, {x, 0, 0, Bottom() - 1}});
}

void StaffRow::AddChords(const StaffLineBar& bar, const std::vector<ChordSigns>& chords) {
    for (const ChordSigns& chord : chords)
        for (StaffSign sign : chord.signs) {
            const bool isCentred = chord.chord->fillsBar;
            sign.box.x += isCentred ? (bar.left + bar.right - sign.box.width) / 2 : bar.X(chord.chord->start);
            Add(sign);
        }
}

// What joins chords

void StaffRow::AddBeams(const StaffLineBar& bar, const std::vector<ChordSigns>& chords) {
    for (auto first = chords.begin(); first != chords.end(); ++first) {
        if (!first->isBeamed) continue;
        auto last = first;
        while (!last->isLastOfBeam) ++last;
        AddBeam(bar, {first, last + 1});
        first = last;
    }
}

void StaffRow::AddBeam(const StaffLineBar& bar, std::span<const ChordSigns> chords) {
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

void StaffRow::AddTriplets(const StaffLineBar& bar, const std::vector<ChordSigns>& chords, const Staff& staff) {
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
void StaffRow::AddTriplet(const StaffLineBar& bar, std::span<const ChordSigns> chords, const Staff& staff) {
    const bool isUp = std::any_of(chords.begin(), chords.end(), [](const auto& chord) { return chord.stemX > 0; });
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

void StaffRow::AddTies(const StaffLineBar& bar, const StaffLineBar* nextBar, size_t part) {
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
void StaffRow::AddTie(const ChordSigns& chord, size_t head, int32_t from, int32_t to, const Staff& staff) {
    const size_t count = chord.heads.size();
    const bool isAbove = count == 1 ? !chord.isUp : head >= (count + 1) / 2;
    const int32_t y = staff.Y(chord.heads[head].step, view_.scale);
    const int32_t x = from + view_.scale(11) / 2;
    Add({Tie, {x, isAbove ? y - line_ / 2 : y + line_ / 2, to - from, isAbove ? -line_ : line_}});
}

std::vector<Staff> StaffRow::Staves() const {
    std::vector<Staff> staves;
    for (const StaffPart& part : parts_) staves.push_back(part.staff);
    return staves;
}

std::vector<int32_t> StaffRow::MoveTo(int32_t y, std::vector<StaffSign>& page) {
    std::vector<int32_t> barNumbers;
    const int32_t numbers = -above_ - line_ / 4;  // their baseline
    for (StaffSign& sign : signs_) {
        if (sign.kind == ChannelNumber) sign.box.y = numbers;
        if (sign.kind == BarNumber) {
            sign.box.y = numbers - sign.box.height;
            barNumbers.push_back(int32_t(page.size()));
        }
        sign.box.y += y;
        page.push_back(std::move(sign));
    }
    return barNumbers;
}
