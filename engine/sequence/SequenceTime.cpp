// Bars and beats. Only this file knows what a time signature means in ticks.

#include <algorithm>
#include <cstdio>

#include "sequence/MidiSequence.h"

namespace {

int32_t HeldTick(int64_t tick) { return int32_t(std::clamp<int64_t>(tick, 0, INT32_MAX)); }

int64_t LengthOfBar(const TimeSignature& signature, int32_t ticksPerQuarter) {
    return std::max<int64_t>(int64_t{signature.numerator} * 4 * ticksPerQuarter / signature.denominator, 1);
}

}  // namespace

TimeSignature TimeSignature::Corrected() const {
    const bool noteValue = denominator >= 1 && denominator <= 32 && (denominator & (denominator - 1)) == 0;
    return {std::clamp(numerator, 1, 99), noteValue ? denominator : 4};
}

const std::vector<CMidiSequence::SignatureChange>& CMidiSequence::Signatures() const {
    TimeMap& map = timeMap_;
    if (!map.changes.empty() && map.ticksPerQuarter == ticksPerQuarter && map.signature == signature)
        return map.changes;
    map.ticksPerQuarter = ticksPerQuarter;
    map.signature = signature;
    map.changes = {{signature.Corrected(), 0, 1}};
    for (int32_t id = First(); id; id = Next(id)) {
        const CMidiEvent& event = At(id);
        if (event.status != MetaType::TimeSignature) continue;
        const SignatureChange& last = map.changes.back();
        const int64_t bar = LengthOfBar(last.signature, ticksPerQuarter);
        const SignatureChange change{TimeSignature{event.value1, event.value2}.Corrected(), event.ticks,
                                     int32_t(last.bar + (event.ticks - last.tick + bar - 1) / bar)};
        if (event.ticks == last.tick) map.changes.pop_back();
        map.changes.push_back(change);
    }
    return map.changes;
}

const CMidiSequence::SignatureChange& CMidiSequence::ChangeAt(int32_t tick) const {
    const auto& changes = Signatures();
    const auto next =
        std::upper_bound(changes.begin() + 1, changes.end(), tick,
                         [](int32_t wanted, const SignatureChange& change) { return wanted < change.tick; });
    return next[-1];
}

TimeSignature CMidiSequence::SignatureAt(int32_t tick) const { return ChangeAt(tick).signature; }

int32_t CMidiSequence::BarTicks(int32_t tick) const {
    return HeldTick(LengthOfBar(SignatureAt(tick), ticksPerQuarter));
}

double CMidiSequence::BeatTicks(int32_t tick) const { return 4.0 * ticksPerQuarter / SignatureAt(tick).denominator; }

int32_t CMidiSequence::BarStart(int32_t bar) const {
    const auto& changes = Signatures();
    const auto next =
        std::upper_bound(changes.begin() + 1, changes.end(), bar,
                         [](int32_t wanted, const SignatureChange& change) { return wanted < change.bar; });
    const SignatureChange& change = next[-1];
    return HeldTick(change.tick + (std::max(bar, 1) - change.bar) * LengthOfBar(change.signature, ticksPerQuarter));
}

BarPosition CMidiSequence::Position(int32_t tick) const {
    tick = std::max(tick, 0);
    const SignatureChange& change = ChangeAt(tick);
    const int64_t bar = LengthOfBar(change.signature, ticksPerQuarter);
    const int64_t behindBar = (tick - change.tick) % bar;
    const int64_t quarters = int64_t{4} * ticksPerQuarter, value = change.signature.denominator;
    const int64_t beat = ((behindBar + 1) * value - 1) / quarters;  // the last one that has begun
    return {int32_t(change.bar + (tick - change.tick) / bar), int32_t(beat) + 1,
            int32_t(behindBar - beat * quarters / value)};
}

int32_t CMidiSequence::TickOf(const BarPosition& position) const {
    const int32_t bar = BarStart(position.bar);
    const double beats = (std::max(position.beat, 1) - 1) * BeatTicks(bar);
    return HeldTick(bar + int64_t(beats) + std::max(position.tick, 0));
}

std::string CMidiSequence::TimeText(int32_t tick, int32_t firstBar) const {
    const BarPosition position = Position(tick);
    char text[40];
    std::snprintf(text, sizeof text, "%d:%02d:%04d", position.bar - firstBar + 1, position.beat, position.tick);
    return text;
}

void CMidiSequence::LineUpSignatures() {
    struct Gap {
        int32_t tick;
        int64_t ticks;
    };
    std::vector<Gap> gaps;  // needed ahead of a signature to bring it to a bar line
    const auto& changes = Signatures();
    for (size_t i = 1; i < changes.size(); ++i) {
        const int64_t bar = LengthOfBar(changes[i - 1].signature, ticksPerQuarter);
        const int64_t surplus = (changes[i].tick - changes[i - 1].tick) % bar;
        if (surplus) gaps.push_back({changes[i].tick, bar - surplus});
    }
    if (gaps.empty()) return;

    auto gap = gaps.begin();
    int64_t movedBefore = 0, moved = 0;
    int32_t ahead = 0;  // of the last gap
    for (int32_t id = First(), next; id; id = next) {
        next = Next(id);
        const int32_t tick = At(id).ticks, partner = At(id).partner;
        for (; gap != gaps.end() && gap->tick <= tick; ++gap) {
            movedBefore = moved;
            moved += gap->ticks;
            ahead = At(id).previous;
        }
        const bool noteOff = partner && !IsNoteOn(At(id).status);
        if (noteOff && gap != gaps.begin() && gap[-1].tick == tick && At(partner).ticks < tick + movedBefore) {
            MoveBehind(ahead, id, HeldTick(tick + movedBefore));  // a note that ends at the gap isn't drawn into it
            ahead = id;
        } else if (moved) {
            Edit(id).ticks = HeldTick(tick + moved);
        }
    }
    SetAllSignposts();
    Changed();
}

void CMidiSequence::SetSignature(TimeSignature newSignature, int32_t newTicksPerQuarter) {
    newSignature = newSignature.Corrected();
    newTicksPerQuarter = PossibleResolution(newTicksPerQuarter);
    if (newSignature == SignatureAt(0) && newTicksPerQuarter == ticksPerQuarter) return;
    SaveCopy("Change time signature");
    SetResolution(newTicksPerQuarter);
    signature = newSignature;
    for (int32_t id = First(); id && At(id).ticks == 0; id = Next(id)) {
        if (At(id).status != MetaType::TimeSignature) continue;
        CMidiEvent event = At(id);
        event.value1 = newSignature.numerator;
        event.value2 = newSignature.denominator;
        Change(id, event);
    }
    LineUpSignatures();
    Changed();
}

void CMidiSequence::SetResolution(int32_t newTicksPerQuarter) {
    const int32_t old = std::exchange(ticksPerQuarter, newTicksPerQuarter);
    if (old == newTicksPerQuarter) return;
    MoveFrom(First(), [&](int32_t tick) { return (int64_t{tick} * newTicksPerQuarter + old / 2) / old; });
    if (clipboard) clipboard->SetResolution(newTicksPerQuarter);
}
