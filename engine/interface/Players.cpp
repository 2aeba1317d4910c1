#include "interface/Export.h"

namespace {
bool IsChannel(int32_t channel) { return channel >= 0 && channel < 16; }
}  // namespace

// Playing

int32_t StopPlaying(void) {
    return Export("StopPlaying", [](CZephSeq& engine) {
        engine.transport.RequestStop();
        return 0;
    });
}

int32_t IsPlaying(void) {
    return Export("IsPlaying", [](CZephSeq& engine) { return int32_t(engine.transport.IsPlaying()); });
}

int64_t GetSeqPlayTime(void) {
    return Export("GetSeqPlayTime", [](CZephSeq& engine) { return engine.transport.Position(); });
}

int32_t GetChannelMute(int32_t channel) {
    return Export("GetChannelMute",
                  [&](const CZephSeq& engine) { return int32_t(IsChannel(channel) && engine.mutes[size_t(channel)]); });
}

void SetChannelMute(int32_t channel, int32_t mute) {
    Export("SetChannelMute", [&](CZephSeq& engine) {
        if (IsChannel(channel)) engine.mutes[size_t(channel)] = mute == 1;
    });
}

// MIDI output

void MidiPortSendShort(int32_t status, int32_t data1, int32_t data2) {
    Export("MidiPortSendShort", [&](CZephSeq& engine) { engine.messageOut(status, data1, data2); });
}

void MidiPortAllNotesOff(void) {
    Export("MidiPortAllNotesOff", [](CZephSeq& engine) { engine.port.AllNotesOff(); });
}

int32_t MidiPortGetNameDest(int32_t* destination, char* text, int32_t textSize) {
    return Export("MidiPortGetNameDest", [&](CZephSeq& engine) {
        if (!destination) return 0;
        if (*destination == 0) engine.port.ReadPorts();
        const std::vector<std::string> names = engine.port.Destinations();
        if (*destination >= 0 && size_t(*destination) < names.size())
            return CopyText(names[size_t(*destination)], text, textSize);
        *destination = -1;
        return 0;
    });
}

void MidiPortGetChannelDevice(int32_t channel, int32_t* destination) {
    Export("MidiPortGetChannelDevice", [&](const CZephSeq& engine) {
        if (destination) *destination = IsChannel(channel) ? engine.port.Destination(channel) : 0;
    });
}

void MidiPortSetChannelDevice(int32_t channel, int32_t destination) {
    Export("MidiPortSetChannelDevice", [&](CZephSeq& engine) {
        if (IsChannel(channel)) engine.port.SetDestination(channel, destination);
    });
}

// MIDI input

int32_t MidiPortGetNameSource(int32_t* source, char* text, int32_t textSize) {
    return Export("MidiPortGetNameSource", [&](CZephSeq& engine) {
        if (!source) return 0;
        if (*source == 0) engine.port.ReadPorts();
        const std::vector<std::string> names = engine.port.Sources();
        if (*source >= 0 && size_t(*source) < names.size()) return CopyText(names[size_t(*source)], text, textSize);
        *source = -1;
        return 0;
    });
}

int32_t MidiPortGetMidiInOpen(int32_t source) {
    return Export("MidiPortGetMidiInOpen", [&](const CZephSeq& engine) { return int32_t(engine.port.IsOpen(source)); });
}

void MidiPortSetMidiInOpen(int32_t source, int32_t open) {
    Export("MidiPortSetMidiInOpen", [&](CZephSeq& engine) { engine.port.SetOpen(source, open == 1); });
}
