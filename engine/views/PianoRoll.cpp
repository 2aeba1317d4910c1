#include "views/PianoRoll.h"

#include <algorithm>
#include <utility>

#include "sequence/EventEdits.h"
#include "zephnumbers.h"

void CPianoRoll::Prepare(const CMidiSequence& sequence, const RollView& view) {
    view_ = view;
    view_.beatWidth = std::max(view.beatWidth, 1);
    view_.rowHeight = std::max(view.rowHeight, 1);
    const int64_t quarter = sequence.ticksPerQuarter;
    const auto place = [&](int32_t tick) {
        const int64_t pixels = (int64_t{tick} - view_.leftTick) * view_.beatWidth;
        constexpr int64_t farAway = INT32_MAX / 4;  // sums of places must fit
        return int32_t(std::clamp((pixels < 0 ? pixels - quarter + 1 : pixels) / quarter, -farAway, farAway));
    };

    beats_.clear();
    BarPosition at = sequence.Position(view_.leftTick);
    at.tick = 0;
    do {
        int32_t tick = sequence.TickOf(at);
        if (const int32_t next = sequence.BarStart(at.bar + 1); tick >= next) {
            at = {at.bar + 1};
            tick = next;
        }
        beats_.push_back({at.bar, at.beat++, place(tick), tick});
    } while (beats_.back().x <= view_.width && beats_.back().tick < INT32_MAX);

    notes_.clear();
    begun_ = 0;
    const int32_t first = beats_.front().tick, last = beats_.back().tick;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (event.ticks > last) break;
        const int32_t end = std::max(event.ticks, sequence.At(event.partner).ticks);
        if (end < first) continue;  // tested first: of all tests on a long song this is the one that can be foreseen
        if (!IsNoteOn(event.status) || (view_.channel >= 0 && ChannelOfStatus(event.status) != view_.channel)) continue;
        const int32_t x = place(event.ticks);
        const int64_t y = view_.height + (int64_t{view_.lowestNote} - event.value1 - 1) * view_.rowHeight;
        notes_.push_back({id, event.ticks, end, {x, int32_t(y), place(end) - x, view_.rowHeight - 1}});
    }
}

int32_t CPianoRoll::NoteAt(int32_t x, int32_t y) const {
    const auto top =
        std::find_if(notes_.rbegin(), notes_.rend(), [&](const Note& note) { return note.box.Holds(x, y); });
    return int32_t(notes_.rend() - top) - 1;
}

RollZone::Code CPianoRoll::ZoneAt(int32_t note, int32_t x) const {
    if (note < 0) return RollZone::Nowhere;
    constexpr int32_t grip = 10;
    const Box& box = notes_[size_t(note)].box;
    if (box.width < grip) return RollZone::Tail;
    if (x <= box.x + grip && x <= box.x + box.width / 3) return RollZone::Head;
    const int64_t twoThirds = int64_t{box.width} * 2 / 3;
    return x >= box.x + box.width - grip && x >= box.x + twoThirds ? RollZone::Tail : RollZone::Body;
}

// The mouse

void CPianoRoll::SetGrid(const CMidiSequence& sequence, int32_t code) {
    const int32_t quarter = sequence.ticksPerQuarter;
    const int32_t steps[] = {0,           quarter,     quarter * 2 / 3, quarter / 2, quarter / 3,
                             quarter / 4, quarter / 6, quarter / 8,     quarter / 12};
    if (code >= 0 && code < int32_t(std::size(steps))) step_ = steps[code];
    step_ = std::min(step_, sequence.BarTicks(view_.leftTick));
}

int32_t CPianoRoll::Snapped(int64_t tick) const {
    if (step_) tick = (std::max<int64_t>(tick, 0) + step_ / 2) / step_ * step_;
    return int32_t(std::clamp<int64_t>(tick, 0, INT32_MAX));
}

int64_t CPianoRoll::TicksAcross(const CMidiSequence& sequence, int64_t pixels) const {
    return pixels * sequence.ticksPerQuarter / view_.beatWidth;
}

void CPianoRoll::Take(const CMidiSequence& sequence, int32_t x, int32_t y) {
    held_.reset();
    const int32_t index = NoteAt(x, y);
    if (index < 0) return;
    const Note& note = notes_[size_t(index)];
    if (!sequence.Holds(note.id)) return;
    held_ = {note.id, ZoneAt(index, x), x, note.start, note.end, sequence.At(note.id).value1, note.box};
}

void CPianoRoll::Drag(CMidiSequence& sequence, int32_t x, int32_t y) {
    if (!held_ || !sequence.Holds(held_->id)) return;
    const CMidiEvent note = sequence.At(held_->id);
    switch (held_->zone) {
        case RollZone::Head: {
            const int32_t moved = Snapped(held_->start + TicksAcross(sequence, int64_t{x} - held_->x));
            const int32_t start = x == held_->x ? held_->start : moved;  // a click doesn't quantize
            if (start != note.ticks) MoveEvent(sequence, held_->id, start);
            return;
        }
        case RollZone::Body: {
            const int32_t rows = (held_->box.y - y + view_.rowHeight / 2) / view_.rowHeight;
            const int32_t key = std::clamp(held_->key + rows, 0, 127);
            if (key != note.value1) SetValues(sequence, held_->id, key, note.value2, note.value3);
            return;
        }
        case RollZone::Tail: {
            const int64_t right = int64_t{held_->box.x} + held_->box.width;
            const int64_t end = held_->end + TicksAcross(sequence, x - right);
            const int32_t old = note.partner ? sequence.At(note.partner).ticks : note.ticks;
            if (end > note.ticks && end != old) MoveEnd(sequence, held_->id, end);
            return;
        }
        case RollZone::Nowhere:
            return;
    }
}

std::optional<CMidiEvent> CPianoRoll::Listen(const CMidiSequence& sequence, int32_t x, int32_t y) {
    const int32_t note = NoteAt(x, y);
    if (note >= 0 && sequence.Holds(notes_[size_t(note)].id)) sounding_ = sequence.At(notes_[size_t(note)].id);
    return sounding_;
}

std::optional<CMidiEvent> CPianoRoll::Release() {
    held_.reset();
    return std::exchange(sounding_, {});
}

void CPianoRoll::Insert(CMidiSequence& sequence, int32_t x, int32_t y, int32_t channel, int32_t velocity,
                        int32_t length) {
    if (beats_.empty() || channel < 0 || channel > 15 || length < 1) return;
    const auto right = std::find_if(beats_.begin() + 1, beats_.end(), [&](const Beat& beat) { return beat.x > x; });
    const int32_t start = Snapped(right[-1].tick + TicksAcross(sequence, int64_t{x} - right[-1].x));
    const int32_t key = (view_.height - 1 - y) / view_.rowHeight + view_.lowestNote;
    const CMidiEvent note{.ticks = start,
                          .value1 = std::clamp(key, 0, 127),
                          .value2 = std::clamp(velocity, 1, 127),
                          .status = int16_t(MidiStatus::NoteOn + channel)};
    InsertNote(sequence, note, int64_t{start} + std::min(length, sequence.BarTicks(start)));
}

void CPianoRoll::Delete(CMidiSequence& sequence, int32_t x, int32_t y) {
    const int32_t index = NoteAt(x, y);
    if (index < 0) return;
    const int32_t id = notes_[size_t(index)].id;
    notes_.erase(notes_.begin() + index);
    if (sequence.Holds(id)) DeleteEvent(sequence, id);
}

// Playing

bool CPianoRoll::IsOver(const CMidiSequence& sequence, int64_t tick) const {
    return tick >= view_.leftTick + TicksAcross(sequence, view_.width);
}

std::optional<int32_t> CPianoRoll::NextBegun(const CMidiSequence& sequence, int64_t tick) {
    while (begun_ < notes_.size() && notes_[begun_].end < tick - sequence.ticksPerQuarter) ++begun_;
    if (begun_ == notes_.size() || notes_[begun_].start > tick) return {};
    return int32_t(begun_++);
}
