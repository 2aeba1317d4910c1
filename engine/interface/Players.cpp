#include "interface/Export.h"
#include "zephnumbers.h"

namespace {

std::shared_ptr<CMidiSequence> Shared(const CZephSeq& engine, int32_t slot) {
    if (!engine.Edit(slot)) return nullptr;
    return !SequenceSlot::IsStyle(slot) ? engine.songs[size_t(slot)]
                                        : engine.styles[size_t(slot) - SequenceSlot::FirstStyle];
}

void ReadPorts(CZephSeq& engine) {
    if (engine.port.ReadPorts()) engine.input.EndKeys();  // whose note-offs may not come any more
}

/// Piano and strings hold the chord in the octave of middle C, a bass plays its lowest note.
void SoundChord(CMidiPort& port, const CChord& chord, int32_t velocity) {
    const uint32_t keys = chord.Pitches();
    for (int32_t channel = 0; channel < 2; ++channel)
        for (int32_t key = 0; key < 12; ++key)
            if (keys >> key & 1) port.SendMidiMessage(MidiStatus::NoteOn + channel, 60 + key, velocity);
    port.SendMidiMessage(MidiStatus::NoteOn + 2, 36 + (chord.bass < 0 ? chord.root : chord.bass), velocity);
}

void SetUpChordInstruments(CMidiPort& port) {
    static constexpr struct { int32_t program, volume; } instruments[] = {{0, 127}, {48, 80}, {33, 127}};
    for (int32_t channel = 0; channel < 3; ++channel) {
        port.SendMidiMessage(MidiStatus::Program + channel, instruments[channel].program, 0);
        port.SendMidiMessage(MidiStatus::Controller + channel, ControllerNumber::Volume, instruments[channel].volume);
    }
}

}  // namespace

// Playing

int32_t SmfPlay(int32_t slot, int32_t startBar, int32_t endBar, int32_t loop, int32_t record, int32_t metronome,
                int32_t halfTempo) {
    return Export("SmfPlay", [&](CZephSeq& engine) {
        const std::shared_ptr<CMidiSequence> song = Shared(engine, slot);
        const PlayOrder order{startBar, endBar, loop == 1, record > 0, metronome == 1, halfTempo != 0};
        return int32_t(!song || !engine.player.Play(song, order, engine.live.Chord()));
    });
}

int32_t StopPlaying(void) {
    return Export("StopPlaying", [](CZephSeq& engine) {
        engine.player.Stop();
        return int32_t(engine.take.HasEvents());
    });
}

int32_t IsPlaying(void) {
    return Export("IsPlaying", [](CZephSeq& engine) {
        const bool isPlaying = engine.transport.IsPlaying();  // asked first: when it has ended, all is recorded
        engine.Follow();
        return int32_t(isPlaying);
    });
}

int64_t GetSeqPlayTime(void) {
    return Export("GetSeqPlayTime", [](CZephSeq& engine) {
        engine.Follow();
        return engine.transport.Position();
    });
}

void SmfKeepRecording(int32_t slot) {
    Export("SmfKeepRecording", [&](CZephSeq& engine) {
        CMidiSequence* const song = engine.Edit(slot);
        if (!song || !engine.take.HasEvents() || engine.player.IsPlaying()) return;
        song->SaveCopy("Recording");
        engine.take.Keep(*song);
        song->PairNotes();
        song->Changed();
        if (CStyle* const style = engine.EditStyle(slot - SequenceSlot::FirstStyle)) style->Finish();
    });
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
    Export("MidiPortSendShort", [&](CZephSeq& engine) {
        engine.take.Record(status, data1, data2);
        engine.messageOut(status, data1, data2);
    });
}

void MidiPortReceiveShort(int32_t status, int32_t data1, int32_t data2) {
    Export("MidiPortReceiveShort", [&](CZephSeq& engine) {
        const uint8_t message[] = {uint8_t(status), uint8_t(data1), uint8_t(data2)};
        if (IsChannelMessage(status)) engine.input(message);
    });
}

int32_t MidiPortGetController(int32_t channel, int32_t controller) {
    if (!IsChannel(channel) || controller < 0 || size_t(controller) >= ChannelState::pressure) return -1;
    return Export("MidiPortGetController", [&](const CZephSeq& engine) {
        return int32_t{engine.port.State(channel).values[size_t(controller)]};
    });
}

void MidiPortAllNotesOff(void) {
    Export("MidiPortAllNotesOff", [](CZephSeq& engine) { engine.port.AllNotesOff(); });
}

int32_t MidiPortGetNameDest(int32_t* destination, char* text, int32_t textSize) {
    return Export("MidiPortGetNameDest", [&](CZephSeq& engine) {
        if (!destination) return 0;
        if (*destination == 0) ReadPorts(engine);
        const std::vector<std::string> names = engine.port.Destinations();
        if (*destination >= 0 && size_t(*destination) < names.size())
            return CopyText(names[size_t(*destination)], text, textSize);
        *destination = -1;
        return 0;
    });
}

void MidiPortGetChannelDevice(int32_t channel, int32_t* destination) {
    Export("MidiPortGetChannelDevice", [&](const CZephSeq& engine) {
        Put(destination, IsChannel(channel) ? engine.port.Destination(channel) : 0);
    });
}

int32_t MidiPortSetChannelDevice(int32_t channel, int32_t destination) {
    return Export("MidiPortSetChannelDevice", [&](CZephSeq& engine) {
        return int32_t(IsChannel(channel) && engine.port.SetDestination(channel, destination));
    });
}

int32_t MidiPortGetAwaitedDevice(int32_t channel, char* text, int32_t textSize) {
    return Export("MidiPortGetAwaitedDevice", [&](const CZephSeq& engine) {
        return CopyText(IsChannel(channel) ? engine.port.AwaitedDevice(channel) : "", text, textSize);
    });
}

int32_t MidiPortGetSynthProblem(char* text, int32_t textSize) {
    return Export("MidiPortGetSynthProblem",
                  [&](const CZephSeq& engine) { return CopyText(engine.port.SynthProblem(), text, textSize); });
}

void MidiPortWatch(void) {
    Export("MidiPortWatch", [](CZephSeq& engine) {
        if (engine.port.Watch()) engine.input.EndKeys();
    });
}

void MidiPortPlayChord(const char* chord, const char* release) {
    Export("MidiPortPlayChord", [&](CZephSeq& engine) {
        const CChord last = CChord::Read(Trimmed(View(release))), next = CChord::Read(Trimmed(View(chord)));
        if (last)
            SoundChord(engine.port, last, 0);
        else
            SetUpChordInstruments(engine.port);
        if (next)
            SoundChord(engine.port, next, 80);
        else
            engine.port.AllNotesOff();
    });
}

// MIDI input

int32_t MidiPortGetNameSource(int32_t* source, char* text, int32_t textSize) {
    return Export("MidiPortGetNameSource", [&](CZephSeq& engine) {
        if (!source) return 0;
        if (*source == 0) ReadPorts(engine);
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
    Export("MidiPortSetMidiInOpen", [&](CZephSeq& engine) {
        engine.port.SetOpen(source, open == 1);
        engine.input.EndKeys();  // whose note-offs may not come any more
    });
}

void MidiPortSetSequencerChannel(int32_t channel) {
    Export("MidiPortSetSequencerChannel", [&](CZephSeq& engine) { engine.input.SetSequencerChannel(channel); });
}

void SetBlockMidiIn(int32_t block) {
    Export("SetBlockMidiIn", [&](CZephSeq& engine) { engine.input.Block(block == 1); });
}
