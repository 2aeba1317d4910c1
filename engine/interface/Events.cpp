#include "interface/Export.h"
#include "sequence/EventEdits.h"

namespace {

/// The id as an event of the slot. A wrong one is reported and becomes -1, and the answer is 0.
int32_t KnownEvent(const char* function, int32_t slot, const CMidiSequence& sequence, int32_t* eventId) {
    const int32_t id = eventId ? *eventId : -1;
    if (sequence.Holds(id)) return id;
    ReportEventId(function, slot, sequence, id);
    Put(eventId, -1);
    return 0;
}

/// Writes one text of an event.
template <class Text>
int32_t EventText(const char* function, int32_t slot, int32_t* eventId, char* buffer, int32_t size, Text text) {
    return ReadSlot(function, slot, [&](const CMidiSequence& sequence) {
        const int32_t id = KnownEvent(function, slot, sequence, eventId);
        return id ? CopyText((sequence.*text)(id), buffer, size) : 0;
    });
}

/// Edits one event.
template <class Edit>
void EditEvent(const char* function, int32_t slot, int32_t* eventId, Edit edit) {
    Guarded(function, [&] {
        const int32_t id = KnownEvent(function, slot, ReadSequence(slot), eventId);
        if (id) edit(*zephSeq->Edit(slot), id);
    });
}

int32_t ChannelIndex(int32_t channel) { return channel < 1 || channel > 16 ? 0 : channel - 1; }

}  // namespace

// Reading

void SmfGetNextEvent(int32_t slot, int32_t* eventId, int32_t* ticks, int32_t* status, int32_t* value1, int32_t* value2,
                     int32_t* value3) {
    ReadSlot("SmfGetNextEvent", slot, [&](const CMidiSequence& sequence) {
        if (!eventId || (*eventId && !KnownEvent("SmfGetNextEvent", slot, sequence, eventId))) return;
        *eventId = sequence.Next(*eventId);
        const CMidiEvent& event = *eventId ? sequence.At(*eventId) : CMidiEvent{};
        Put(ticks, event.ticks);
        Put(status, int32_t{event.status});
        Put(value1, event.value1);
        Put(value2, event.value2);
        Put(value3, event.value3);
    });
}

int32_t SmfGetNextEventId(int32_t slot, int32_t eventId) {
    return ReadSlot("SmfGetNextEventId", slot, [&](const CMidiSequence& sequence) {
        if (eventId && !KnownEvent("SmfGetNextEventId", slot, sequence, &eventId)) return -1;
        int32_t id = sequence.Next(eventId);
        while (id && IsNoteOff(sequence.At(id).status)) id = sequence.Next(id);
        return id;
    });
}

int32_t SmfGetEventStatus(int32_t slot, int32_t eventId) {
    return ReadSlot("SmfGetEventStatus", slot, [&](const CMidiSequence& sequence) {
        const int32_t id = KnownEvent("SmfGetEventStatus", slot, sequence, &eventId);
        return id ? int32_t{sequence.At(id).status} : 0;
    });
}

int32_t SmfGetEventTicks(int32_t slot, int32_t eventId) {
    return ReadSlot("SmfGetEventTicks", slot, [&](const CMidiSequence& sequence) {
        const int32_t id = KnownEvent("SmfGetEventTicks", slot, sequence, &eventId);
        return id ? sequence.At(id).ticks : 0;
    });
}

void SmfGetEventDB(int32_t slot, int32_t* eventId, int32_t* value1, int32_t* value2, int32_t* value3) {
    ReadSlot("SmfGetEventDB", slot, [&](const CMidiSequence& sequence) {
        const int32_t id = KnownEvent("SmfGetEventDB", slot, sequence, eventId);
        if (!id) return;
        Put(value1, sequence.At(id).value1);
        Put(value2, sequence.At(id).value2);
        Put(value3, sequence.At(id).value3);
    });
}

int32_t SmfGetEventValue1(int32_t slot, int32_t* eventId, char* text, int32_t textSize) {
    return EventText("SmfGetEventValue1", slot, eventId, text, textSize, &CMidiSequence::Value1Text);
}

int32_t SmfGetEventValue2(int32_t slot, int32_t eventId, char* text, int32_t textSize) {
    return EventText("SmfGetEventValue2", slot, &eventId, text, textSize, &CMidiSequence::Value2Text);
}

int32_t SmfGetEventTimeA(int32_t slot, int32_t eventId, char* text, int32_t textSize) {
    return EventText("SmfGetEventTimeA", slot, &eventId, text, textSize, &CMidiSequence::EventTimeText);
}

int32_t SmfGetEventNoteLengthA(int32_t slot, int32_t eventId, char* text, int32_t textSize) {
    return EventText("SmfGetEventNoteLengthA", slot, &eventId, text, textSize, &CMidiSequence::LengthText);
}

void SmfGetPatchMsbLsb(int32_t slot, int32_t eventId, int32_t* program, int32_t* msb, int32_t* lsb) {
    ReadSlot("SmfGetPatchMsbLsb", slot, [&](const CMidiSequence& sequence) {
        if (!KnownEvent("SmfGetPatchMsbLsb", slot, sequence, &eventId)) return;
        const Patch patch = PatchOf(sequence, eventId);
        Put(program, patch.program);
        Put(msb, patch.msb);
        Put(lsb, patch.lsb);
    });
}

// Adding and deleting

int32_t SmfAddEventNoPointer(int32_t slot, int32_t ticks, int32_t status, int32_t value1, int32_t value2,
                             int32_t value3, const char* text) {
    return Guarded("SmfAddEventNoPointer", [&] {
        CMidiSequence* sequence = zephSeq ? zephSeq->Edit(slot) : nullptr;
        if (!sequence) return -1;
        const CMidiEvent event{
            .ticks = ticks, .value1 = value1, .value2 = value2, .value3 = value3, .status = int16_t(status)};
        return AddEvent(*sequence, event, View(text));
    });
}

int32_t SmfInsertEvent(int32_t slot, int32_t eventId, int32_t kind, int32_t channel, int32_t bar) {
    return Guarded("SmfInsertEvent", [&] {
        CMidiSequence* sequence = zephSeq ? zephSeq->Edit(slot) : nullptr;
        if (!sequence) return -1;
        if (eventId < CMidiSequence::firstId) return InsertEvent(*sequence, kind, ChannelIndex(channel), bar);
        const int32_t id = KnownEvent("SmfInsertEvent", slot, *sequence, &eventId);
        return id ? InsertCopy(*sequence, id) : -1;
    });
}

void SmfDeleteEvent(int32_t slot, int32_t* eventId) {
    EditEvent("SmfDeleteEvent", slot, eventId,
              [&](CMidiSequence& sequence, int32_t id) { *eventId = DeleteEvent(sequence, id); });
}

// Changing

void SmfSetEventDB(int32_t slot, int32_t eventId, int32_t value1, int32_t value2, int32_t value3) {
    EditEvent("SmfSetEventDB", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetValues(sequence, id, value1, value2, value3); });
}

void SmfSetEventType(int32_t slot, int32_t eventId, int32_t kind, int32_t channel) {
    EditEvent("SmfSetEventType", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetKind(sequence, id, kind, ChannelIndex(channel)); });
}

void SmfSetEventTicks(int32_t slot, int32_t* eventId, const char* text) {
    EditEvent("SmfSetEventTicks", slot, eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetTimeText(sequence, id, View(text)); });
}

void SmfSetEventChannel(int32_t slot, int32_t eventId, const char* text) {
    EditEvent("SmfSetEventChannel", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetChannelText(sequence, id, View(text)); });
}

void SmfSetEventValue1(int32_t slot, int32_t eventId, const char* text) {
    EditEvent("SmfSetEventValue1", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetValue1Text(sequence, id, View(text)); });
}

void SmfSetEventValue2(int32_t slot, int32_t eventId, const char* text) {
    EditEvent("SmfSetEventValue2", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetValue2Text(sequence, id, View(text)); });
}

void SmfSetEventLength(int32_t slot, int32_t eventId, const char* text) {
    EditEvent("SmfSetEventLength", slot, &eventId,
              [&](CMidiSequence& sequence, int32_t id) { SetLengthText(sequence, id, View(text)); });
}

void SmfSetPatchMsbLsb(int32_t slot, int32_t eventId, int32_t program, int32_t msb, int32_t lsb) {
    EditEvent("SmfSetPatchMsbLsb", slot, &eventId, [&](CMidiSequence& sequence, int32_t id) {
        SetPatch(sequence, id, {program, msb, lsb});
    });
}

int32_t SmfEventValueScroll(int32_t slot, int32_t eventId, int32_t field, int32_t part, int32_t delta, char* text,
                            int32_t textSize) {
    return ReadSlot("SmfEventValueScroll", slot, [&](const CMidiSequence& sequence) {
        const std::string old(View(text));
        const bool known = KnownEvent("SmfEventValueScroll", slot, sequence, &eventId);
        const EventField scrolled{field};
        if (!known || scrolled < EventField::Time || scrolled > EventField::Length) return int32_t(old.size());
        return CopyText(Scrolled(sequence, eventId, scrolled, part, delta, old), text, textSize);
    });
}
