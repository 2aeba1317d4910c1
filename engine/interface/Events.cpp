#include "interface/Export.h"
#include "sequence/EventEdits.h"

namespace {

/// Whether an event stands in the sequence; a wrong id is reported.
bool Known(const char* function, int32_t slot, const CMidiSequence& sequence, int32_t id) {
    if (sequence.Holds(id)) return true;
    ReportEventId(function, slot, sequence, id);
    return false;
}

template <class T>
void Give(T* result, T value) {
    if (result) *result = value;
}

}  // namespace

void SmfGetNextEvent(int32_t slot, int32_t* eventId, int32_t* ticks, int32_t* status, int32_t* value1, int32_t* value2,
                     int32_t* value3) {
    Export("SmfGetNextEvent", [&](const CZephSeq& engine) {
        const CMidiSequence& sequence = engine.Read(slot);
        if (!eventId) return;
        if (*eventId && !Known("SmfGetNextEvent", slot, sequence, *eventId)) {
            *eventId = -1;
            return;
        }
        *eventId = sequence.Next(*eventId);
        const CMidiEvent& event = *eventId ? sequence.At(*eventId) : CMidiEvent{};
        Give(ticks, event.ticks);
        Give(status, int32_t{event.status});
        Give(value1, event.value1);
        Give(value2, event.value2);
        Give(value3, event.value3);
    });
}
