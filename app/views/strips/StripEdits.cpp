#include "views/strips/StripEdits.h"

#include "shared/engine/Engine.h"
#include "shared/play/Transport.h"
#include "shared/program/Log.h"

using namespace GlobalStuff;

std::optional<int32_t> EventValue(int32_t channel, const Knob& knob, const std::string& place) {
    int32_t eventId = SeqChannel.at(channel).*knob.eventId;
    if (eventId < 1) return std::nullopt;
    int32_t value = 0;
    Engine(SmfGetEventDB)(DefinedSeqId(), &eventId, nullptr, &value, nullptr);
    if (eventId > 0) return value;
    LogLine(1, ("Invalid eventId in " + place).c_str());
    return std::nullopt;
}

int32_t KnobValue(int32_t channel, const Knob& knob) {
    const int32_t recorded = SeqChannel.at(channel).*knob.recordingValue;
    if (SequencerRecording && recorded >= 0) return recorded;
    return EventValue(channel, knob, std::string("Sequencer.SeqView.MouseDown ") + knob.logName)
        .value_or(*knob.defaultValue);
}

void TurnKnob(int32_t channel, const Knob& knob, int32_t value) {
    Engine(MidiPortSendShort)(176 + channel, knob.controller, value);
    CSeqChannel& record = SeqChannel.at(channel);
    if (SequencerRecording) {
        record.*knob.recordingValue = value;
        return;
    }
    const int32_t song = DefinedSeqId();
    if (EventValue(channel, knob, "StyleEditor.Sequencer.ElementSetValue"))
        Engine(SmfSetEventDB)(song, record.*knob.eventId, knob.controller, value, 0);
    else
        record.*knob.eventId = Engine(SmfAddEventNoPointer)(song, 0, 176 + channel, knob.controller, value, 0, "");
}

PatchNumbers PatchOf(int32_t channel) {
    PatchNumbers patch;
    const int32_t eventId = SeqChannel.at(channel).PatchEventId;
    if (eventId > 0) Engine(SmfGetPatchMsbLsb)(DefinedSeqId(), eventId, &patch.program, &patch.msb, &patch.lsb);
    return patch;
}

void StorePatch(int32_t channel, const PatchNumbers& patch) {
    const int32_t song = DefinedSeqId();
    int32_t& eventId = SeqChannel.at(channel).PatchEventId;
    if (eventId < 1) eventId = Engine(SmfAddEventNoPointer)(song, 0, 192 + channel, patch.program, 0, 0, "");
    Engine(SmfSetPatchMsbLsb)(song, eventId, patch.program, patch.msb, patch.lsb);
}

void SendPatch(int32_t channel, const PatchNumbers& patch) {
    const bool hasBank = patch.msb >= 0;
    if (hasBank || channel != drumChannel) {  // there bank 0 ends the drums of some instruments
        Engine(MidiPortSendShort)(176 + channel, 0, hasBank ? patch.msb : 0);
        Engine(MidiPortSendShort)(176 + channel, 32, hasBank ? patch.lsb : 0);
    }
    Engine(MidiPortSendShort)(192 + channel, patch.program, 0);
}

void RemoveEvent(int32_t channel, int32_t CSeqChannel::*eventId) {
    CSeqChannel& record = SeqChannel.at(channel);
    const int32_t song = DefinedSeqId();
    const auto remove = [&](int32_t id) {
        if (id > 0) Engine(SmfDeleteEvent)(song, &id);
    };
    if (eventId != &CSeqChannel::PatchEventId) return remove(record.*eventId);
    if (record.PatchEventId < 1) return;
    const char* const step = "Delete instrument";
    Engine(SmfBatchMut)(song, step);
    for (const int32_t id : {record.PatchEventId, record.MsbEventId, record.LsbEventId}) remove(id);
    Engine(SmfBatchMut)(song, step);
}

void MuteChannel(int32_t channel, bool mute) {
    Engine(SetChannelMute)(channel, mute);
    AllNotesOff();
}

void SoloChannel(int32_t channel) {
    constexpr int32_t channels = 16;
    int32_t muted = 0;
    for (int32_t other = 0; other < channels; ++other) muted += Engine(GetChannelMute)(other);
    const bool isSolo = muted == channels - 1 && !Engine(GetChannelMute)(channel);
    for (int32_t other = 0; other < channels; ++other) Engine(SetChannelMute)(other, !isSolo && other != channel);
    AllNotesOff();
}
