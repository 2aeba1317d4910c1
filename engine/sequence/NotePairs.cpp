#include "sequence/NotePairs.h"

#include "zephnumbers.h"

int32_t CMidiSequence::NotePairs::Pass(int32_t id) {
    CMidiEvent event = sequence_.At(id);
    if (!IsNote(event.status)) return event.next;
    if (IsNoteOn(event.status) && !event.value2 && !event.partner)
        sequence_.Edit(id).status = event.status = NoteOffOf(event.status);  // as files write note-offs
    Key& key = keys_[size_t(ChannelOfStatus(event.status)) * 128 + size_t(event.value1 & 127)];
    return IsNoteOn(event.status) ? NoteOn(id, key) : NoteOff(id, key);
}

int32_t CMidiSequence::NotePairs::NoteOff(int32_t id, Key& key) {
    const int32_t partner = sequence_.At(id).partner, note = key.sounding ? key.sounding : key.ended;
    if (partner && partner == key.sounding) {
        key.sounding = key.ended = 0;
    } else if (partner) {  // ahead of its note-on
        sequence_.Edit(partner).partner = 0;
        return Drop(id);
    } else if (note && key.elsewhere && IsFromOtherTrack(id, note)) {
        --key.elsewhere;
        return Drop(id);
    } else if (key.sounding && !sequence_.At(key.sounding).partner) {
        sequence_.Pair(key.ended = key.sounding, id);
        key.sounding = 0;
    } else if (!key.sounding && key.ended && key.surplus) {
        --key.surplus;
        Drop(sequence_.At(key.ended).partner);
        sequence_.Pair(key.ended, id);
    } else {
        return Drop(id);
    }
    return sequence_.Next(id);
}

int32_t CMidiSequence::NotePairs::NoteOn(int32_t id, Key& key) {
    if (!key.sounding) {
        key.surplus = 0;
    } else if (sequence_.At(key.sounding).ticks == sequence_.At(id).ticks) {
        return KeepLouder(id, key);
    } else {
        EndSounding(key, id);
    }
    key.sounding = id;
    return sequence_.Next(id);
}

/// Of two notes on one key and tick.
int32_t CMidiSequence::NotePairs::KeepLouder(int32_t id, Key& key) {
    const CMidiEvent first = sequence_.At(key.sounding), second = sequence_.At(id);
    const bool louder = second.value2 > first.value2;
    if (louder && first.partner && second.partner) {
        Drop(first.partner);
        Drop(std::exchange(key.sounding, id));
        return sequence_.Next(id);
    }
    if (louder) sequence_.Edit(key.sounding).value2 = second.value2;
    if (second.partner) {
        Drop(second.partner);
    } else if (IsFromOtherTrack(id, key.sounding)) {
        ++key.elsewhere;
    }
    return Drop(id);
}

bool CMidiSequence::NotePairs::IsFromOtherTrack(int32_t a, int32_t b) const {
    return sequence_.At(a).track != sequence_.At(b).track;
}

/// The sounding note ends directly before the next one of its key.
void CMidiSequence::NotePairs::EndSounding(Key& key, int32_t next) {
    int32_t off = sequence_.At(key.sounding).partner;
    if (off) {
        sequence_.Unlink(off);
    } else {
        off = NewEnd(key.sounding);
        ++(IsFromOtherTrack(next, key.sounding) ? key.elsewhere : key.surplus);
    }
    sequence_.Edit(off).ticks = sequence_.At(next).ticks;
    sequence_.Link(off, sequence_.At(next).previous);
    sequence_.Pair(key.sounding, off);
}

void CMidiSequence::NotePairs::End() {
    for (const Key& key : keys_) {
        if (!key.sounding) continue;
        const int32_t off = NewEnd(key.sounding), last = sequence_.Last();
        sequence_.Edit(off).ticks = sequence_.At(last).ticks;
        sequence_.Link(off, last);
        sequence_.Pair(key.sounding, off);
    }
}

int32_t CMidiSequence::NotePairs::NewEnd(int32_t noteOn) {
    const int32_t off = sequence_.NewRecord();
    CMidiEvent event = sequence_.At(noteOn);
    event.status = NoteOffOf(event.status);
    event.value2 = 0;
    event.chain = 1;
    sequence_.Edit(off) = event;
    return off;
}

int32_t CMidiSequence::NotePairs::Drop(int32_t id) {
    const int32_t next = sequence_.Next(id);
    sequence_.Unlink(id);
    sequence_.Free(id);
    return next;
}
