#include "sequence/BarTriggers.h"

#include <algorithm>
#include <cstdlib>

#include "zephnumbers.h"

namespace {

constexpr int32_t slowest = 10, fastest = 1000;

bool IsTrigger(const CMidiEvent& event, const TriggerNote& trigger) {
    return event.status == MidiStatus::NoteOn + trigger.channel && (trigger.key < 0 || trigger.key == event.value1);
}

/// Where an old time goes. From here on time runs slower or faster, up to the next one.
struct Beat {
    int32_t id, from;  // trigger and its old tick
    int64_t to;
    int64_t length = 0;  // old ticks to the next trigger, 0 for the last one
};

std::vector<Beat> FindBeats(CMidiSequence& sequence, const TriggerNote& trigger, int64_t bar) {
    std::vector<Beat> beats;
    std::vector<int32_t> gone;
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (!beats.empty() && event.status == MetaType::TimeSignature)
            gone.push_back(id);  // all bars are equal from here on
        if (!IsTrigger(event, trigger)) continue;
        if (beats.empty()) {
            beats.push_back({id, event.ticks, (event.ticks / bar + 1) * bar});
        } else if (event.ticks == beats.back().from) {
            gone.push_back(id);
        } else {
            beats.back().length = event.ticks - beats.back().from;
            beats.push_back({id, event.ticks, beats.back().to + bar});
        }
    }
    for (const int32_t id : gone) sequence.Remove(id);
    return beats;
}

}  // namespace

void SnapTriggers(CMidiSequence& sequence, const TriggerNote& trigger, int32_t channel, int32_t resolution) {
    const int32_t window = sequence.ticksPerQuarter >> (resolution + 1);
    std::vector<int32_t> triggers, notes;  // ids, and ticks of what they may move to
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        const CMidiEvent& event = sequence.At(id);
        if (IsTrigger(event, trigger)) {
            triggers.push_back(id);
        } else if (event.status == MidiStatus::NoteOn + channel) {
            notes.push_back(event.ticks);
        }
    }
    for (const int32_t id : triggers) {
        const CMidiEvent event = sequence.At(id);
        const auto after = std::upper_bound(notes.begin(), notes.end(), event.ticks);
        int32_t nearest = after == notes.end() ? INT32_MAX : *after;
        if (after != notes.begin()) {  // a chord counts from its first note
            const int32_t before = *std::lower_bound(notes.begin(), after, after[-1] - window / 10);
            if (event.ticks - before <= nearest - event.ticks) nearest = before;
        }
        const int32_t shift = nearest - event.ticks;
        if (std::abs(shift) > window) continue;
        sequence.MoveBehind(sequence.Before(nearest), id, nearest);
        if (event.partner) sequence.Move(event.partner, sequence.At(event.partner).ticks + shift);
    }
    sequence.PairNotes();
}

void MakeBars(CMidiSequence& sequence, const TriggerNote& trigger) {
    const int64_t bar = sequence.BarTicks(0);
    const std::vector<Beat> beats = FindBeats(sequence, trigger, bar);
    if (beats.empty()) return;

    // tempos change as much as the bars do, so that all sounds as before
    int32_t tempo = sequence.tempo;
    auto next = beats.begin();
    const auto inBar = [&](const Beat& beat, int32_t bpm) {
        const int64_t changed = beat.length ? bpm * bar / beat.length : bpm;
        return int32_t(std::clamp<int64_t>(changed, slowest, fastest));
    };
    for (int32_t id = sequence.First(); id; id = sequence.Next(id)) {
        CMidiEvent event = sequence.At(id);
        if (event.status == MetaType::Tempo) {
            tempo = event.value1;
            if (next == beats.begin()) continue;
            event.value1 = inBar(next[-1], tempo);
            sequence.Change(id, event);
        } else if (next != beats.end() && id == next->id) {
            sequence.Change(id, {.value1 = inBar(*next++, tempo), .status = MetaType::Tempo});
        }
    }

    auto beat = beats.begin();
    sequence.MoveFrom(sequence.FirstAt(beats.front().from), [&](int32_t tick) {
        while (beat + 1 != beats.end() && tick >= beat[1].from) ++beat;
        const int64_t behind = tick - beat->from;
        return beat->to + (beat->length ? behind * bar / beat->length : behind);
    });
    sequence.PairNotes();
}
