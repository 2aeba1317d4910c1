#include "shared/music/Channels.h"

#include <QScopedValueRollback>
#include <algorithm>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/engine/Events.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/StyleTracks.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"

namespace {

/// A setting of a channel that is chased and sent: the field that names its event, and the message that makes it.
struct ChannelSetting {
    int32_t CSeqChannel::*eventId;
    int32_t status;
    int32_t controller;           // 0 for programs
    const int32_t* defaultValue;  // sent without an event; null for a bank: 0 where another was sent
    const char* name;             // in the log
};

constexpr int32_t program = 0;

// In the order in which they are sent: a bank select counts from the next program on.
constexpr ChannelSetting settings[] = {
    {&CSeqChannel::MsbEventId, MidiStatus::Controller, ControllerNumber::BankMsb, nullptr, "msb"},
    {&CSeqChannel::LsbEventId, MidiStatus::Controller, ControllerNumber::BankLsb, nullptr, "lsb"},
    {&CSeqChannel::PatchEventId, MidiStatus::Program, 0, &program, "patch"},
    {&CSeqChannel::ModEventId, MidiStatus::Controller, ControllerNumber::Modulation, &GlobalStuff::ctrlDefault1, "mod"},
    {&CSeqChannel::VolEventId, MidiStatus::Controller, ControllerNumber::Volume, &GlobalStuff::ctrlDefault7, "vol"},
    {&CSeqChannel::PanEventId, MidiStatus::Controller, ControllerNumber::Pan, &GlobalStuff::ctrlDefault10, "pan"},
    {&CSeqChannel::ReverbEventId, MidiStatus::Controller, ControllerNumber::Reverb, &GlobalStuff::ctrlDefault91,
     "reverb"},
    {&CSeqChannel::ChorusEventId, MidiStatus::Controller, ControllerNumber::Chorus, &GlobalStuff::ctrlDefault93,
     "chorus"},
};

/// Takes note of an event that sets something on a channel. One of the next bar counts only where there is no other.
void Chase(int32_t record, const SongEvent& event, bool ofNextBar) {
    for (const ChannelSetting& setting : settings) {
        if (setting.status != event.Kind()) continue;
        if (setting.status == MidiStatus::Controller && setting.controller != event.value1) continue;
        int32_t& eventId = GlobalStuff::SeqChannel[static_cast<size_t>(record)].*setting.eventId;
        if (!ofNextBar || !IsEvent(eventId)) eventId = event.id;
    }
}

bool InStyleEditor() { return GlobalStuff::CurrentWindow == WindowId::StyleEditor; }

int32_t ControlAreaEnd() {
    int32_t part = GlobalStuff::controlArea, bars = 0;
    Engine(StyleGetPartBars)(GlobalStuff::CurrentStyleId, &part, nullptr, &bars);
    return Engine(SmfBarBeatTickToTicks)(GlobalStuff::DefinedSeqId(), bars + 1, 1, 0);
}

void Send(int32_t seqId, int32_t row, int32_t channel, const ChannelSetting& setting) {
    const int32_t eventId = GlobalStuff::SeqChannel[static_cast<size_t>(row)].*setting.eventId;
    if (const auto values = ValuesOf(seqId, eventId, QByteArray("SequencerSendChannels ") + setting.name))
        return Engine(MidiPortSendShort)(setting.status + channel, values->value1, values->value2);
    const bool takesBank0 = channel != MidiChannel::Drums;  // there it ends the drums of some instruments
    if (setting.defaultValue)
        Engine(MidiPortSendShort)(setting.status + channel, setting.controller, *setting.defaultValue);
    else if (takesBank0 && Engine(MidiPortGetController)(channel, setting.controller) > 0)
        Engine(MidiPortSendShort)(setting.status + channel, setting.controller, 0);
}

}  // namespace

int32_t GlobalStuff::DefinedSeqId() { return InStyleEditor() ? SequenceSlot::OfStyle(CurrentStyleId) : CurrentSeqId; }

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
        const int32_t controlAreaEnd = inStyle ? ControlAreaEnd() : chaseTick;

        for (const SongEvent& event : EventsOf(seqId)) {
            if (!IsChannelMessage(event.status)) continue;
            const bool inPart = !inStyle || (event.ticks >= chaseTick && event.ticks < partEnd);
            if (const int32_t row = SimpleTrackToChan(-1, event.Channel()); row >= 0 && inPart && !event.EndsNote())
                ++SeqChannel[static_cast<size_t>(row)].Events;

            const bool inEarlierVariation = event.ticks >= controlAreaEnd && event.ticks < chaseTick;
            if (event.ticks > chaseTick || inEarlierVariation) continue;
            if (const int32_t row = SimpleTrackToChan(inPart ? -1 : controlArea, event.Channel()); row >= 0)
                Chase(row, event, !inStyle && event.ticks == chaseTick);
        }
    });
}

void GlobalStuff::SendRow(int32_t row, int32_t channel) {
    if (SequencerRecording || StyleRecording) return;
    for (const ChannelSetting& setting : settings) Send(DefinedSeqId(), row, channel, setting);
}

void GlobalStuff::SequencerSendChannels() {
    if (MirandolPlay.Enabled) return;
    Guarded("Global.SequencerSendChannels", [] {
        for (int32_t channel = 0; channel < 16; ++channel) SendRow(channel, channel);
    });
}

void GlobalStuff::SendChannelsAt(int32_t bar) {
    SequencerSetBar(bar);
    SequencerSendChannels();
}

void GlobalStuff::SendSongChannelsAt(int32_t bar) {
    const QScopedValueRollback<int32_t> asInSongViews(CurrentWindow, WindowId::Sequencer);
    SendChannelsAt(bar);
}

void GlobalStuff::UnmuteAll() {
    for (int32_t channel = 0; channel < 16; ++channel) Engine(SetChannelMute)(channel, 0);
}

void GlobalStuff::AllNotesOff() {
    Guarded("Global.AllNotesOff", [] { Engine(MidiPortAllNotesOff)(); });
}
