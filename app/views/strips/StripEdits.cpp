#include "views/strips/StripEdits.h"

#include <algorithm>

#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

std::optional<int32_t> EventValue(int32_t channel, const Knob& knob, const std::string& place) {
    const auto values = ValuesOf(DefinedSeqId(), SeqChannel.at(channel).*knob.eventId, place.c_str());
    return values ? std::optional(values->value2) : std::nullopt;
}

int32_t KnobValue(int32_t channel, const Knob& knob) {
    const int32_t recorded = SeqChannel.at(channel).*knob.recordingValue;
    if (SequencerRecording && recorded >= 0) return recorded;
    return EventValue(channel, knob, std::string("SeqView.MouseDown ") + knob.logName).value_or(*knob.defaultValue);
}

void StoreKnob(int32_t channel, NewEventPlace place, const Knob& knob, int32_t value) {
    CSeqChannel& record = SeqChannel.at(channel);
    if (SequencerRecording) {
        record.*knob.recordingValue = value;
        return;
    }
    const int32_t song = DefinedSeqId();
    if (EventValue(channel, knob, "SeqView.ElementSetValue"))
        Engine(SmfSetEventDB)(song, record.*knob.eventId, knob.controller, value, 0);
    else
        record.*knob.eventId = Engine(SmfAddEventNoPointer)(song, place.ticks, MidiStatus::Controller + place.track,
                                                            knob.controller, value, 0, "");
}

PatchNumbers PatchOf(int32_t channel) {
    PatchNumbers patch;
    const int32_t eventId = SeqChannel.at(channel).PatchEventId;
    if (IsEvent(eventId)) Engine(SmfGetPatchMsbLsb)(DefinedSeqId(), eventId, &patch.program, &patch.msb, &patch.lsb);
    return patch;
}

void StorePatch(int32_t channel, NewEventPlace place, const PatchNumbers& patch) {
    const int32_t song = DefinedSeqId();
    int32_t& eventId = SeqChannel.at(channel).PatchEventId;
    if (!IsEvent(eventId))
        eventId =
            Engine(SmfAddEventNoPointer)(song, place.ticks, MidiStatus::Program + place.track, patch.program, 0, 0, "");
    Engine(SmfSetPatchMsbLsb)(song, eventId, patch.program, patch.msb, patch.lsb);
}

void SendPatch(int32_t channel, const PatchNumbers& patch) {
    const bool hasBank = patch.msb >= 0 || patch.lsb >= 0;
    if (hasBank || channel != MidiChannel::Drums) {  // there bank 0 ends the drums of some instruments
        Engine(MidiPortSendShort)(MidiStatus::Controller + channel, ControllerNumber::BankMsb, std::max(patch.msb, 0));
        Engine(MidiPortSendShort)(MidiStatus::Controller + channel, ControllerNumber::BankLsb, std::max(patch.lsb, 0));
    }
    Engine(MidiPortSendShort)(MidiStatus::Program + channel, patch.program, 0);
}

bool RemoveEvent(int32_t channel, int32_t CSeqChannel::*eventId) {
    const CSeqChannel& record = SeqChannel.at(channel);
    if (!IsEvent(record.*eventId)) return false;
    const int32_t song = DefinedSeqId();
    const auto remove = [&](int32_t id) {
        if (IsEvent(id)) Engine(SmfDeleteEvent)(song, &id);
    };
    if (eventId != &CSeqChannel::PatchEventId) {
        remove(record.*eventId);
        return true;
    }
    const UndoStep step(song, "Delete instrument");
    for (const int32_t id : {record.PatchEventId, record.MsbEventId, record.LsbEventId}) remove(id);
    return true;
}
