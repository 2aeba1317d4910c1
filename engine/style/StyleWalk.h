#pragma once

#include <cstdint>

#include "style/StyleVoicing.h"

/// Leads a voicing through the parts of its style at a steady pace, tick by tick: for songs and tests, where nobody
/// waits for the next beat. Ticks are the voicing's. A part repeats until another begins.
class CStyleWalk {
public:
    CStyleWalk(const CStyle& style, CStyleVoicing& voicing) : style_(style), voicing_(voicing) {}

    /// The part begins with the next step.
    void Begin(int32_t part);

    /// Plays what is due. The function is called where a chord may be set: behind the notes that end.
    template <class SetChord>
    void Step(int64_t now, SetChord setChord) {
        voicing_.EndDue(now);
        const bool begins = now >= end_;
        if (begins) voicing_.EndNotes();
        if (!begins) PlayDue(now, true);
        setChord();
        if (begins) Enter(now);
        PlayDue(now, false);
        while (next_ && TimeOf(next_) <= now) next_ = style_.Next(next_);
    }

private:
    void Enter(int64_t now);
    void PlayDue(int64_t now, bool ends);
    int64_t TimeOf(int32_t id) const { return start_ + TicksTo(style_.At(id).ticks); }
    int64_t TicksTo(int32_t tick) const {
        return int64_t{tick - style_.FirstTick(part_)} * playerQuarter / style_.ticksPerQuarter;
    }

    const CStyle& style_;
    CStyleVoicing& voicing_;
    int32_t part_ = 0, next_ = 0;
    int64_t start_ = 0, end_ = INT64_MAX;
};
