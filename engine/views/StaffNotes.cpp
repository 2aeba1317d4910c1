#include "views/StaffNotes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "sequence/MidiSequence.h"

namespace {

int64_t Nearest(int64_t dividend, int64_t divisor) { return (2 * dividend + divisor) / (2 * divisor); }
int32_t Nearest(double value) { return int32_t(std::floor(value + 0.5)); }

struct Triplet {
    int32_t start, length;  // in its bar, in units

    int32_t Third() const { return length / 3; }
    int32_t End() const { return start + length; }
    bool IsCutBy(int32_t unit) const { return unit > start && unit < End(); }
};

/// Notes that are written at one time.
struct Start {
    int32_t tick;  // as written, like the end
    std::vector<StaffNote> notes;
    int32_t end = 0;
};

/// Reads the notes of one staff.
class Writer {
public:
    Writer(const CMidiSequence& sequence, std::span<const StaffNote> notes, const StaffGrid& grid, StaffSwing& swing)
        : sequence_(sequence), notes_(notes), grid_(grid), swing_(swing) {}

    /// All that begins in these bars, with the last that began ahead of them.
    std::vector<Start> Starts(std::span<const StaffBar> bars) const;

    std::vector<Triplet> Triplets(const StaffBar& bar) const;

    /// What is played in thirds: true triplets, and beats that are only swung.
    struct Thirds {
        std::vector<Triplet> triplets, swung;
    };
    Thirds ThirdsOf(const StaffBar& bar) const;

private:
    size_t FirstNote(int32_t bar) const;
    std::span<const StaffNote> Notes(int32_t bar) const;
    int32_t BarOf(const StaffNote& note) const;
    void AddStarts(const StaffBar& bar, std::vector<Start>& starts) const;
    int32_t End(const Start& start, int32_t next) const;

    const CMidiSequence& sequence_;
    const std::span<const StaffNote> notes_;
    const StaffGrid grid_;
    StaffSwing& swing_;
};

size_t Writer::FirstNote(int32_t bar) const {
    const int32_t first = FirstWrittenTick(sequence_, bar, grid_);
    const auto isEarlier = [&](const StaffNote& note) { return note.tick < first; };
    return size_t(std::partition_point(notes_.begin(), notes_.end(), isEarlier) - notes_.begin());
}

std::span<const StaffNote> Writer::Notes(int32_t bar) const {
    const size_t first = FirstNote(bar);
    return notes_.subspan(first, FirstNote(bar + 1) - first);
}

int32_t Writer::BarOf(const StaffNote& note) const {
    const int32_t bar = sequence_.BarAt(note.tick);
    return bar + (note.tick >= FirstWrittenTick(sequence_, bar + 1, grid_));
}

/// Where notes stand nearer to the thirds of a half, quarter or eighth than to the grid. In a triplet one begins on
/// the second third.
Writer::Thirds Writer::ThirdsOf(const StaffBar& bar) const {
    std::vector<Triplet> triplets, swung;
    if (bar.HasTriples()) return {};
    const auto notes = Notes(bar.number);
    for (const int32_t length : {48, 24, 12}) {
        if (length < 4 * grid_.start) continue;
        for (Triplet triplet{0, length}; triplet.End() <= bar.length; triplet.start += length) {
            const auto overlaps = [&](const Triplet& other) {
                return other.start < triplet.End() && triplet.start < other.End();
            };
            if (std::any_of(triplets.begin(), triplets.end(), overlaps)) continue;
            double offGrid = 0, offThirds = 0;
            std::array<bool, 4> thirds{};
            for (const StaffNote& note : notes) {
                const double place = (note.tick - bar.firstTick) * double(wholeNote) / bar.wholeTicks - triplet.start;
                if (place < -grid_.start / 2.0 || place >= length - grid_.start / 2.0) continue;
                const int32_t third = std::max(Nearest(place / triplet.Third()), 0);
                offGrid += std::abs(place - Nearest(place / grid_.start) * grid_.start);
                offThirds += std::abs(place - third * triplet.Third());
                thirds[size_t(third)] = true;
            }
            if (offThirds >= offGrid) continue;
            if (thirds[1] && (length < 48 || thirds[2])) {
                triplets.push_back(triplet);
            } else if (thirds[2] && length == quarterNote) {
                swung.push_back(triplet);
            }
        }
    }
    return {triplets, swung};
}

std::vector<Triplet> Writer::Triplets(const StaffBar& bar) const {
    Thirds thirds = ThirdsOf(bar);
    if (thirds.swung.empty() || !swing_.IsInTriplets(bar)) return thirds.triplets;
    for (const Triplet& beat : thirds.swung) {
        const auto isInside = [&](const Triplet& other) { return beat.IsCutBy(other.start + 1); };
        if (std::none_of(thirds.triplets.begin(), thirds.triplets.end(), isInside)) thirds.triplets.push_back(beat);
    }
    return thirds.triplets;
}

void Writer::AddStarts(const StaffBar& bar, std::vector<Start>& starts) const {
    const auto triplets = Triplets(bar);
    for (const StaffNote& note : Notes(bar.number)) {
        const double place = std::max(note.tick - bar.firstTick, 0) * double(wholeNote) / bar.wholeTicks;
        int32_t unit = std::min(Nearest(place / grid_.start), (bar.length - 1) / grid_.start) * grid_.start;
        for (const Triplet& triplet : triplets) {
            if (unit < triplet.start || unit >= triplet.End()) continue;
            const double third = (place - triplet.start) / triplet.Third();
            unit = triplet.start + std::clamp(Nearest(third), 0, 2) * triplet.Third();
            break;
        }
        const int32_t tick = bar.Tick(unit);
        if (starts.empty() || starts.back().tick < tick) starts.push_back({tick, {}});
        starts.back().notes.push_back(note);
    }
}

/// A chord lasts until the place nearest to the end of its last note: the next chord, a bar line, or a step of the
/// resolution, counted from the bar line or from the chord.
int32_t Writer::End(const Start& start, int32_t next) const {
    int32_t end = start.tick;
    for (const StaffNote& note : start.notes) end = std::max(end, sequence_.At(sequence_.At(note.id).partner).ticks);
    const StaffBar bar(sequence_, sequence_.BarAt(end));
    const int64_t step = grid_.length;
    const int64_t steps = Nearest((end - start.tick) * int64_t{wholeNote}, bar.wholeTicks * step);
    const int64_t places[] = {
        next, bar.firstTick, bar.endTick,
        bar.Tick(Nearest((end - bar.firstTick) * int64_t{wholeNote}, bar.wholeTicks * step) * step),
        start.tick + bar.Ticks(std::max<int64_t>(steps, 1) * step)};
    int64_t nearest = INT32_MAX;
    for (const int64_t place : places)
        if (place > start.tick && place <= next && std::abs(place - end) < std::abs(nearest - end)) nearest = place;
    return int32_t(nearest);
}

std::vector<Start> Writer::Starts(std::span<const StaffBar> bars) const {
    std::vector<Start> starts;
    const size_t first = FirstNote(bars.front().number), behind = FirstNote(bars.back().number + 1);
    if (first > 0) AddStarts({sequence_, BarOf(notes_[first - 1])}, starts);
    for (const StaffBar& bar : bars) AddStarts(bar, starts);
    const size_t count = starts.size();
    if (behind < notes_.size()) AddStarts({sequence_, BarOf(notes_[behind])}, starts);
    for (size_t i = 0; i < count; ++i)
        starts[i].end = End(starts[i], i + 1 < starts.size() ? starts[i + 1].tick : INT32_MAX);
    starts.resize(count);
    return starts;
}

/// A note value with its dots; none when nothing is that long.
struct Value {
    int32_t value = 0, dots = 0;

    explicit operator bool() const { return value > 0; }
};

Value ValueOf(int32_t length) {
    for (int32_t value = 1, plain = wholeNote; value <= 32; value *= 2, plain /= 2) {
        if (length == plain) return {value, 0};
        if (2 * length == 3 * plain && value < 32) return {value, 1};
        if (4 * length == 7 * plain && value < 16) return {value, 2};
    }
    return {};
}

/// A bar while it is being written: cuts the time of chords and of silence into what has a note value.
class Bar {
public:
    Bar(const StaffBar& bar, std::vector<Triplet> triplets) : bar_(bar), triplets_(std::move(triplets)) {}

    /// To be called in the order of time.
    void AddChord(const Start& start);
    std::vector<StaffChord> Finish();

private:
    struct Piece {
        int32_t start, end;
    };

    int32_t Place(int32_t tick, int32_t after) const;
    void Split(const Piece& piece, std::vector<Piece>& pieces) const;
    int32_t SplitPoint(const Piece& piece) const;
    void AddRests(int32_t end);
    int32_t RestLength(int32_t start, int32_t end) const;
    StaffChord Written(const Piece& piece) const;

    const StaffBar& bar_;
    const std::vector<Triplet> triplets_;
    std::vector<StaffChord> chords_;
    int32_t end_ = 0;  // of what is written
};

/// The unit of a written tick, where something can begin or end.
int32_t Bar::Place(int32_t tick, int32_t after) const {
    if (tick <= bar_.firstTick) return 0;
    if (tick >= bar_.endTick) return bar_.length;
    const int32_t unit = bar_.Unit(tick);
    int32_t start = 0, step = thirtySecond;
    for (const Triplet& triplet : triplets_)
        if (triplet.IsCutBy(unit)) start = triplet.start, step = triplet.Third();
    const int32_t place = start + Nearest(double(unit - start) / step) * step;
    return place > after ? place : place + step;
}

void Bar::AddChord(const Start& start) {
    const int32_t from = Place(start.tick, -1), to = Place(start.end, from);
    AddRests(from);
    std::vector<StaffNote> notes = start.notes;
    std::stable_sort(notes.begin(), notes.end(), [](const auto& a, const auto& b) { return a.key < b.key; });
    const auto isSame = [](const auto& a, const auto& b) { return a.key == b.key; };
    notes.erase(std::unique(notes.begin(), notes.end(), isSame), notes.end());
    std::vector<Piece> pieces;
    Split({from, to}, pieces);
    for (const Piece& piece : pieces) {
        StaffChord chord = Written(piece);
        chord.tiedBack = piece.start > from || start.tick < bar_.firstTick;
        chord.tiedOn = piece.end < to || start.end > bar_.endTick;
        chord.notes = notes;
        chords_.push_back(std::move(chord));
    }
    end_ = to;
}

std::vector<StaffChord> Bar::Finish() {
    if (chords_.empty()) return {{.fillsBar = true}};
    AddRests(bar_.length);
    return std::move(chords_);
}

StaffChord Bar::Written(const Piece& piece) const {
    StaffChord chord{.start = piece.start};
    int32_t length = piece.end - piece.start;
    for (const Triplet& triplet : triplets_) {
        if (piece.start < triplet.start || piece.end > triplet.End() || length == triplet.length) continue;
        chord.triplet = triplet.length;
        length = length * 3 / 2;
        break;
    }
    const Value value = ValueOf(length);
    chord.value = value.value;
    chord.dots = value.dots;
    return chord;
}

void Bar::Split(const Piece& piece, std::vector<Piece>& pieces) const {
    const int32_t point = SplitPoint(piece);
    if (!point) return pieces.push_back(piece);
    Split({piece.start, point}, pieces);
    Split({point, piece.end}, pieces);
}

/// Where a note is cut in two so that the strong points of the bar can be seen, or for want of a value; 0 nowhere.
int32_t Bar::SplitPoint(const Piece& piece) const {
    const auto [start, end] = piece;
    for (const Triplet& triplet : triplets_) {
        if (start >= triplet.start && end <= triplet.End()) return 0;
        if (start < triplet.start && triplet.IsCutBy(end)) return triplet.start;
        if (triplet.IsCutBy(start)) return triplet.End();
    }

    const int32_t beat = bar_.Beat(), numerator = bar_.signature.numerator;
    const int32_t triple = bar_.HasTriples() ? 3 * beat : 0;
    const bool isEven = numerator > 1 && (numerator & (numerator - 1)) == 0;
    const bool hasValue = bool(ValueOf(end - start));
    int32_t forWant = 0;
    for (int32_t strength = triple   ? triple
                            : isEven ? numerator * beat / 2
                                     : beat;
         strength >= 2 * thirtySecond; strength = strength == triple ? beat : strength / 2) {
        const int32_t first = (start / strength + 1) * strength, last = (end - 1) / strength * strength;
        if (first >= end) continue;
        const int32_t point = start % strength == 0 ? last : first;
        const int32_t half = strength / 2;
        const bool runsOver = strength == triple
                                  ? start % strength == 0 && end % strength == 0
                                  : start % strength == 0 || (first == last && start % half == 0 && end % half == 0);
        if (!runsOver) return point;
        if (!forWant) forWant = point;
    }
    if (hasValue) return 0;
    return forWant ? forWant : start + thirtySecond;
}

void Bar::AddRests(int32_t end) {
    while (end_ < end) {
        const int32_t length = RestLength(end_, end);
        chords_.push_back(Written({end_, end_ + length}));
        end_ += length;
    }
}

/// The longest rest that leaves the beats to be seen.
int32_t Bar::RestLength(int32_t start, int32_t end) const {
    for (const Triplet& triplet : triplets_) {
        if (start >= triplet.start && start < triplet.End()) return std::min(end, triplet.End()) - start;
        if (start < triplet.start) end = std::min(end, triplet.start);
    }
    const int32_t beat = bar_.Beat();
    const int32_t group = bar_.HasTriples() ? 3 * beat : bar_.signature.numerator == 3 ? beat : bar_.length;
    const int32_t offset = start % group, longest = std::min(end - start, group - offset);
    int32_t length = wholeNote;
    while (length > thirtySecond && (length > longest || offset % length)) length /= 2;
    return length;
}

}  // namespace

StaffBar::StaffBar(const CMidiSequence& sequence, int32_t bar)
    : number(bar),
      firstTick(sequence.BarStart(bar)),
      endTick(sequence.BarStart(bar + 1)),
      wholeTicks(4 * sequence.ticksPerQuarter),
      signature(sequence.SignatureAt(firstTick)) {
    // in whole thirty-seconds, also where a change of signature cuts a bar short
    const int64_t thirtySeconds = (int64_t{endTick - firstTick} * 32 + wholeTicks - 1) / wholeTicks;
    length = int32_t(std::max<int64_t>(thirtySeconds, 1)) * thirtySecond;
}

int64_t StaffBar::Ticks(int64_t units) const { return Nearest(units * wholeTicks, wholeNote); }

int32_t StaffBar::Tick(int64_t unit) const { return int32_t(std::min<int64_t>(firstTick + Ticks(unit), endTick)); }

int32_t StaffBar::Unit(int64_t tick) const { return int32_t(Nearest((tick - firstTick) * wholeNote, wholeTicks)); }

int32_t FirstWrittenTick(const CMidiSequence& sequence, int32_t bar, const StaffGrid& grid) {
    if (bar <= 1) return 0;
    const StaffBar before(sequence, bar - 1);
    const int64_t last = int64_t{before.length - 1} / grid.start * grid.start;  // what is nearer to the step behind it
    const int64_t border = (2 * last + grid.start) * before.wholeTicks;
    return int32_t(std::min<int64_t>(
        before.firstTick + (border + int64_t{2} * wholeNote - 1) / (int64_t{2} * wholeNote), before.endTick));
}

bool StaffSwing::IsInTriplets(const StaffBar& bar) {
    const auto [known, isNew] = bars_.try_emplace(bar.number, false);
    if (!isNew) return known->second;
    for (const auto notes : staves_)
        for (const Triplet& triplet : Writer(sequence_, notes, grid_, *this).ThirdsOf(bar).triplets)
            known->second |= triplet.length == quarterNote;
    return known->second;
}

std::vector<std::vector<StaffChord>> WriteNotes(const CMidiSequence& sequence, std::span<const StaffNote> notes,
                                                std::span<const StaffBar> bars, const StaffGrid& grid,
                                                StaffSwing& swing) {
    const Writer writer(sequence, notes, grid, swing);
    const std::vector<Start> starts = writer.Starts(bars);
    std::vector<std::vector<StaffChord>> written;
    auto next = starts.begin();
    for (const StaffBar& bar : bars) {
        Bar writing(bar, writer.Triplets(bar));
        while (next != starts.end() && next->end <= bar.firstTick) ++next;
        for (auto start = next; start != starts.end() && start->tick < bar.endTick; ++start) writing.AddChord(*start);
        written.push_back(writing.Finish());
    }
    return written;
}
