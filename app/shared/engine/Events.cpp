#include "shared/engine/Events.h"

#include "shared/engine/Engine.h"
#include "shared/program/Log.h"

SongEvent EventAfter(int32_t slot, int32_t id) {
    SongEvent event;
    event.id = id;
    Engine(SmfGetNextEvent)(slot, &event.id, &event.ticks, &event.status, &event.value1, &event.value2, &event.value3);
    return event;
}

std::optional<EventValues> ValuesOf(int32_t slot, int32_t id, const QByteArray& place) {
    if (!IsEvent(id)) return {};
    EventValues values;
    Engine(SmfGetEventDB)(slot, &id, &values.value1, &values.value2, &values.value3);
    if (IsEvent(id)) return values;
    GlobalStuff::LogLine(1, "Invalid eventId in " + place);
    return {};
}

QByteArray KindMask(std::initializer_list<EditKindMask::Code> kinds) {
    QByteArray mask(EditKindMask::Count, '0');
    for (const EditKindMask::Code kind : kinds) mask[kind] = '1';
    return mask;
}

UndoStep::UndoStep(int32_t slot, QByteArray name) : slot_(slot), name_(std::move(name)) {
    Engine(SmfBatchMut)(slot_, name_);
}

UndoStep::~UndoStep() { Engine(SmfBatchMut)(slot_, name_); }
