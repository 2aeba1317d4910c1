#include "views/SmfStaff.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "sequence/EventEdits.h"
#include "sequence/MidiSequence.h"
#include "zephnumbers.h"

using namespace StaffKind;

namespace {

int32_t FloorDivided(int32_t dividend, int32_t divisor) {
    return dividend / divisor - (dividend % divisor != 0 && (dividend ^ divisor) < 0);
}

int32_t WhiteKey(int32_t step) {
    constexpr int32_t tones[] = {0, 2, 4, 5, 7, 9, 11};
    const int32_t octave = FloorDivided(step, 7);
    return 60 + 12 * octave + tones[step - 7 * octave];
}

/// Whether a sign turns red while it sounds.
bool IsLit(int32_t kind) {
    return (kind >= BlockRest && kind <= Natural) || (kind >= FlagUp && kind <= Stem) || kind == Beam ||
           (kind >= Lyric && kind <= ChordSymbol);
}

int32_t NearestStep(const StaffBar& bar, int64_t tick, int32_t step) {
    const int64_t ticks = int64_t{bar.wholeTicks} * step;
    return int32_t((2 * (tick - bar.firstTick) * wholeNote + ticks) / (2 * ticks)) * step;
}

}  // namespace

void CSmfStaff::Create(const CMidiSequence& sequence, const StaffView& view) {
    view_ = view;
    page_ = MakeStaffPage(sequence, view);
    preview_.clear();
    reached_ = 0;
    order_.clear();
    for (size_t i = 0; i < page_.signs.size(); ++i)
        if (IsLit(page_.signs[i].kind)) order_.push_back(int32_t(i));
    std::stable_sort(order_.begin(), order_.end(),
                     [&](int32_t a, int32_t b) { return page_.signs[size_t(a)].tick < page_.signs[size_t(b)].tick; });
}

// The mouse

int32_t CSmfStaff::EventAt(int32_t x, int32_t y) const {
    const auto sign = std::find_if(page_.signs.begin(), page_.signs.end(),
                                   [&](const StaffSign& at) { return at.eventId >= 0 && at.box.Holds(x, y); });
    return sign == page_.signs.end() ? -1 : sign->eventId;
}

CSmfStaff::Spot CSmfStaff::SpotAt(int32_t y) const {
    for (const StaffPage::Line& line : page_.lines)
        for (const StaffPage::Row& row : line.rows)
            if (y >= row.top && y < row.bottom) return {&line, &row};
    return {};
}

int32_t CSmfStaff::ChannelAt(int32_t y) const {
    const Spot spot = SpotAt(y);
    return spot.row ? spot.row->channel : 0;
}

size_t CSmfStaff::BarAt(const StaffPage::Line& line, int32_t x) {
    const auto next =
        std::find_if(line.bars.begin() + 1, line.bars.end(), [&](const auto& bar) { return bar.left > x; });
    return size_t(next - line.bars.begin()) - 1;
}

int32_t CSmfStaff::BarNumberAt(int32_t x, int32_t y) const {
    const Spot spot = SpotAt(y);
    return spot.row && x >= 0 ? spot.row->barNumbers[BarAt(*spot.line, x)] : -1;
}

/// A point at a head or near a column means that column; one between two of them a step of the grid, and so never the
/// later one.
CSmfStaff::Time CSmfStaff::TimeAt(const StaffPage::Bar& bar, int32_t x) const {
    const int32_t half = view_.scale(11) / 2, step = view_.grid.start;
    Time nearest{};
    int32_t distance = INT32_MAX;
    const auto compare = [&](int32_t unit, int32_t left) {
        const int32_t away = std::abs(left + half - x);
        if (away < distance) nearest = {unit, bar.X(unit) + half, true}, distance = away;
    };
    for (const StaffColumn& column : bar.columns) compare(column.unit, column.x);
    for (const StaffPage::Head& head : bar.heads) compare(head.unit, head.x);
    const int32_t first = bar.columns.front().x + half;
    if (distance <= 3 * view_.scale.line / 4 || x < first) return nearest;

    Time before{bar.columns.front().unit, first, true}, behind{bar.bar.length, bar.right, false};
    for (const StaffColumn& column : bar.columns) {
        const Time time{column.unit, column.x + half, true};
        if (time.x > x) {
            behind = time;
            break;
        }
        before = time;
    }
    const int32_t units = behind.unit - before.unit, width = std::max(behind.x - before.x, 1);
    const int32_t unit = before.unit + units * (x - before.x) / width;
    const int32_t snapped = std::min((unit + step / 2) / step, (behind.unit - 1) / step) * step;
    if (snapped <= before.unit) return before;
    return {snapped, before.x + width * (snapped - before.unit) / units, false};
}

std::optional<CSmfStaff::Place> CSmfStaff::PlaceAt(int32_t x, int32_t y) {
    preview_.clear();
    const Spot spot = SpotAt(y);
    if (!spot.row) return {};
    const StaffPage::Bar& bar = spot.line->bars[BarAt(*spot.line, x)];
    const Time time = TimeAt(bar, x);
    const int32_t key = KeyAt(*spot.row, bar, time, y);
    if (key < 0 || key > 127) return {};
    SetPreview(*spot.row, key, time.x);
    Box box = preview_.front().box;
    for (const StaffSign& sign : preview_) {
        const int32_t right = std::max(box.x + box.width, sign.box.x + sign.box.width);
        const int32_t bottom = std::max(box.y + box.height, sign.box.y + sign.box.height);
        box.x = std::min(box.x, sign.box.x);
        box.y = std::min(box.y, sign.box.y);
        box.width = right - box.x;
        box.height = bottom - box.y;
    }
    return Place{bar.bar.Tick(time.unit), key, time.isOnColumn, {box.x - 1, box.y - 1, box.width + 2, box.height + 2}};
}

/// Steps are a quarter of a line's distance high, with the black keys between them.
int32_t CSmfStaff::KeyAt(const StaffPage::Row& row, const StaffPage::Bar& bar, const Time& time, int32_t y) const {
    const int32_t line = view_.scale.line;
    const int32_t middleC =  // which fills the gap between two hands
        std::clamp(y, row.staffTop + row.staves.front().middleC, row.staffTop + row.staves.back().middleC);
    const int32_t place = FloorDivided(8 * (middleC - y) + line, 2 * line), step = FloorDivided(place, 2);
    if (place != 2 * step) return std::max(WhiteKey(step + 1) - 1, WhiteKey(step));
    const auto head = std::find_if(bar.heads.begin(), bar.heads.end(), [&](const StaffPage::Head& at) {
        return time.isOnColumn && at.channel == row.channel && at.unit == time.unit && at.step == step;
    });
    return head == bar.heads.end() ? WhiteKey(step) : head->key;
}

void CSmfStaff::SetPreview(const StaffPage::Row& row, int32_t key, int32_t x) {
    const StaffScale& scale = view_.scale;
    const int32_t line = scale.line, step = page_.spelling.Step(key), accidental = page_.spelling.Accidental(key);
    const Staff& staff = key >= 60 ? row.staves.front() : row.staves.back();
    const auto yOf = [&](int32_t wanted) { return row.staffTop + staff.Y(wanted, scale); };
    const int32_t left = x - (line + 2) / 2, y = yOf(step);
    preview_.push_back({NewHead, {left, y - (line + 1) / 2, line + 2, line + 1}});
    for (const int32_t ledger : staff.LedgerLines(step, step))
        preview_.push_back({Line, {x - line, yOf(ledger), 2 * line, 0}});
    if (accidental == Sharp) preview_.push_back({Sharp, {left - 2 - scale(8), y - scale(7), scale(8), scale(15)}});
    if (accidental == Flat) preview_.push_back({Flat, {left - 2 - scale(7), y - scale(10), scale(7), scale(14)}});
}

void CSmfStaff::Insert(CMidiSequence& sequence, int32_t tick, int32_t key, int32_t value, int32_t dots,
                       int32_t velocity, int32_t channel) const {
    const bool isValue = value >= 1 && value <= 32 && (value & (value - 1)) == 0;
    if (!isValue || tick < 0 || key < 0 || key > 127 || channel < 0 || channel > 15) return;
    const int64_t plain = std::min(4 * sequence.ticksPerQuarter / value, sequence.BarTicks(tick));
    const int64_t length = dots == 1 ? plain * 3 / 2 : dots == 2 ? plain * 7 / 4 : plain;
    const CMidiEvent note{.ticks = tick,
                          .value1 = key,
                          .value2 = std::clamp(velocity, 1, 127),
                          .status = int16_t(MidiStatus::NoteOn + channel)};
    InsertNote(sequence, note, tick + length);
}

void CSmfStaff::Edit(CMidiSequence& sequence, int32_t id, int32_t tick, int32_t key, int32_t steps,
                     int32_t velocityChange) const {
    if (tick >= 0 && tick != sequence.At(id).ticks) MoveEvent(sequence, id, tick);
    const CMidiEvent event = sequence.At(id);
    if (!IsNoteOn(event.status)) return;

    const int32_t newKey = key >= 0 && key <= 127 ? key : event.value1;
    const int32_t velocity = int32_t(std::clamp<int64_t>(int64_t{event.value2} + velocityChange, 1, 127));
    if (newKey != event.value1 || velocity != event.value2) SetValues(sequence, id, newKey, velocity, event.value3);

    if (!steps || !event.partner) return;
    const int32_t grid = view_.grid.start;
    const int64_t end =
        sequence.At(event.partner).ticks + int64_t{steps} * sequence.ticksPerQuarter * grid / quarterNote;
    if (end <= event.ticks) return;
    const StaffBar bar(sequence, sequence.BarAt(int32_t(std::min<int64_t>(end, INT32_MAX))));
    const int32_t snapped = bar.Tick(NearestStep(bar, end, grid));
    if (snapped > event.ticks) MoveEnd(sequence, id, snapped);
}

// Playing

std::optional<int32_t> CSmfStaff::BarToTurnTo(const CMidiSequence& sequence, int32_t tick) {
    const int32_t before = std::exchange(playTick_, tick);
    if (page_.lines.empty()) return {};
    const bool isBehind = tick >= page_.lines.back().bars.back().bar.endTick;
    const bool isRepeat = tick < before && tick < page_.lines.front().bars.front().bar.firstTick;
    if (!isBehind && !isRepeat) return {};
    return sequence.BarAt(tick);
}

std::optional<int32_t> CSmfStaff::NextReached(const CMidiSequence& sequence, int32_t tick) {
    const auto next = [&] { return page_.signs[size_t(order_[reached_])].tick; };
    while (reached_ < order_.size() && next() < tick - sequence.ticksPerQuarter) ++reached_;
    if (reached_ == order_.size() || next() > tick) return {};
    return order_[reached_++];
}
