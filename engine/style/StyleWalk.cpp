#include "style/StyleWalk.h"

void CStyleWalk::Begin(int32_t part) {
    part_ = part;
    end_ = INT64_MIN;
}

void CStyleWalk::Enter(int64_t now) {
    start_ = now;
    end_ = now + TicksTo(style_.EndTick(part_));
    next_ = style_.FirstAt(style_.FirstTick(part_));
    voicing_.SetPart(part_, now, now);
}

void CStyleWalk::PlayDue(int64_t now, bool ends) {
    for (int32_t id = next_; id && TimeOf(id) <= now; id = style_.Next(id))
        if (IsNoteOff(style_.At(id).status) == ends) voicing_.Play(id);
}
