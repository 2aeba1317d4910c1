#include "shared/Channels.h"

#include <algorithm>
#include <string>

#include "platform/Guarded.h"
#include "shared/Engine.h"
#include "shared/Log.h"
#include "shared/MainWindows.h"
#include "shared/Settings.h"
#include "shared/SongsAndStyles.h"
#include "shared/StyleTracks.h"
#include "shared/Transport.h"

namespace {

/// A setting of a channel that is chased and sent: the field that names its event, and the message that makes it.
struct ChannelSetting {
    int32_t CSeqChannel::*eventId;
    int32_t status;
    int32_t controller;           // 0 for programs
    const int32_t* defaultValue;  // sent without an event; null: nothing is sent
    const char* name;             // in the log
};

constexpr int32_t program = 0;

// In the order in which they are sent: a bank select counts from the next program on.
constexpr ChannelSetting settings[] = {
    {&CSeqChannel::MsbEventId, 176, 0, nullptr, "msb"},
    {&CSeqChannel::LsbEventId, 176, 32, nullptr, "lsb"},
    {&CSeqChannel::PatchEventId, 192, 0, &program, "patch"},
    {&CSeqChannel::ModEventId, 176, 1, &GlobalStuff::ctrlDefault1, "mod"},
    {&CSeqChannel::VolEventId, 176, 7, &GlobalStuff::ctrlDefault7, "vol"},
    {&CSeqChannel::PanEventId, 176, 10, &GlobalStuff::ctrlDefault10, "pan"},
    {&CSeqChannel::ReverbEventId, 176, 91, &GlobalStuff::ctrlDefault91, "reverb"},
    {&CSeqChannel::ChorusEventId, 176, 93, &GlobalStuff::ctrlDefault93, "chorus"},
};

/// Takes note of an event that sets something on a channel.
void Chase(int32_t record, int32_t kind, int32_t data1, int32_t eventId) {
    if (kind != 176 && kind != 192) return;
    for (const ChannelSetting& setting : settings)
        if (setting.status == kind && (kind == 192 || setting.controller == data1))
            GlobalStuff::SeqChannel[static_cast<size_t>(record)].*setting.eventId = eventId;
}

bool InStyleEditor() { return GlobalStuff::CurrentWindow == 2; }

void Send(int32_t seqId, int32_t channel, const ChannelSetting& setting) {
    int32_t eventId = GlobalStuff::SeqChannel[static_cast<size_t>(channel)].*setting.eventId;
    int32_t data1 = 0;
    int32_t data2 = 0;
    if (eventId >= 100) {
        Engine(SmfGetEventDB)(seqId, &eventId, &data1, &data2, nullptr);
        if (eventId >= 100) return Engine(MidiPortSendShort)(setting.status + channel, data1, data2);
        GlobalStuff::LogLine(1, ("Invalid eventId in SequencerSendChannels " + std::string(setting.name)).c_str());
    }
    if (!setting.defaultValue) return;
    Engine(MidiPortSendShort)(setting.status + channel, setting.controller, *setting.defaultValue);
}

}  // namespace

int32_t GlobalStuff::DefinedSeqId() { return InStyleEditor() ? 100 + CurrentStyleId : CurrentSeqId; }

void GlobalStuff::SequencerSetBar(int32_t bar) {
    Guarded("Global.SequencerSetBar", [bar] {
        for (CSeqChannel& channel : SeqChannel) {
            channel.Events = 0;
            for (const ChannelSetting& setting : settings) channel.*setting.eventId = 0;
        }

        const int32_t seqId = DefinedSeqId();
        const bool inStyle = InStyleEditor();
        const int32_t chaseBar = inStyle ? EditedPart.PartOffset + 1 : std::max(bar, 1) + 1;
        const int32_t chaseTick = Engine(SmfBarBeatTickToTicks)(seqId, chaseBar, 1, 0);
        const int32_t partEnd =
            inStyle ? Engine(SmfBarBeatTickToTicks)(seqId, chaseBar + EditedPart.PartLength, 1, 0) : 0;

        const auto nextEvent = Engine(SmfGetNextEvent);
        int32_t eventId = 0;
        int32_t ticks = 0;
        int32_t status = 0;
        int32_t data1 = 0;
        int32_t data2 = 0;
        while (nextEvent(seqId, &eventId, &ticks, &status, &data1, &data2, nullptr), eventId >= 100) {
            if (status < 128) continue;
            const int32_t kind = status & 0xF0;
            const int32_t channel = status & 0x0F;

            const bool noteOff = kind == 128 || (kind == 144 && data2 == 0);
            const bool inPart = !inStyle || (ticks >= chaseTick && ticks < partEnd);
            if (const int32_t row = SimpleTrackToChan(-1, channel); row >= 0 && inPart && !noteOff)
                ++SeqChannel[static_cast<size_t>(row)].Events;

            if (ticks > chaseTick) continue;
            if (const int32_t row = SimpleTrackToChan(0, channel); row >= 0) Chase(row, kind, data1, eventId);
        }
    });
}

void GlobalStuff::SequencerSendChannels() {
    if (SequencerRecording) return;
    Guarded("Global.SequencerSendChannels", [] {
        const int32_t seqId = DefinedSeqId();
        for (int32_t channel = 0; channel < 16; ++channel)
            for (const ChannelSetting& setting : settings) Send(seqId, channel, setting);
    });
}

void GlobalStuff::AllNotesOff() {
    Guarded("Global.AllNotesOff", [] { Engine(MidiPortAllNotesOff)(); });
}
