#include <algorithm>

#include "interface/Export.h"
#include "zephnumbers.h"

namespace {

bool IsSlot(int32_t slot) { return slot >= 0 && slot < 8; }

/// Runs the body on the loop generator, for a channel or slot that exists.
template <class Body>
auto ForChannel(const char* name, int32_t channel, Body body) noexcept {
    return Export(name, [&](CZephSeq& engine) {
        return IsChannel(channel) ? body(engine.mirandol) : decltype(body(engine.mirandol))();
    });
}
template <class Body>
void ForSlot(const char* name, int32_t slot, Body body) noexcept {
    if (IsSlot(slot)) Export(name, [&](CZephSeq& engine) { body(engine.mirandol); });
}

}  // namespace

// Loops and what the channels play

void MirandolMidiLoopsInit(void) {
    Export("MirandolMidiLoopsInit",
           [](CZephSeq& engine) { engine.mirandol.SetLibrary(engine.Read(SequenceSlot::Loops)); });
}

int32_t MirandolGetLoop(int32_t index, int32_t* found, int32_t* channel, int32_t* program, int32_t* bankMsb,
                        int32_t* bankLsb, int32_t* volume, char* name, int32_t nameSize) {
    return Export("MirandolGetLoop", [&](const CZephSeq& engine) {
        const auto loop = engine.mirandol.Loop(index);
        Put(found, loop ? 1 : -1);
        if (!loop) return 0;
        Put(channel, loop->channel);
        Put(program, loop->program);
        Put(bankMsb, loop->bankMsb);
        Put(bankLsb, loop->bankLsb);
        Put(volume, loop->volume);
        return CopyText(loop->name, name, nameSize);
    });
}

void MirandolActivateMidiLoop(int32_t channel, int32_t identifier) {
    ForChannel("MirandolActivateMidiLoop", channel,
               [&](CMirandolPhone& mirandol) { mirandol.Choose(channel, identifier); });
}

int32_t MirandolGetChannelIdent(int32_t channel) {
    return Export("MirandolGetChannelIdent", [&](const CZephSeq& engine) {
        return IsChannel(channel) ? engine.mirandol.Choice(channel) : CMirandolPhone::nothing;
    });
}

void MirandolGetChannelLoop(int32_t channel, int32_t* loopChannel, int32_t* startTick) {
    Export("MirandolGetChannelLoop", [&](const CZephSeq& engine) {
        if (!IsChannel(channel)) return;
        const auto loop = engine.mirandol.ChannelLoop(channel);
        Put(loopChannel, loop ? loop->channel : -1);
        Put(startTick, loop ? std::max(loop->start - engine.Read(SequenceSlot::Loops).BarTicks(loop->start), 0) : 0);
    });
}

// Note generators

void MirandolGetInstr(int32_t index, int32_t* found, int32_t* id, int32_t* program, int32_t* bankMsb, int32_t* bankLsb,
                      int32_t* type, int32_t* subtype, int32_t* lowestNote, int32_t* highestNote, int32_t* barFrequency,
                      int32_t* beatFrequency, int32_t* tickFrequency, int32_t* volume, int32_t* velocity) {
    Export("MirandolGetInstr", [&](const CZephSeq& engine) {
        const auto instrument = engine.mirandol.Instrument(index);
        Put(found, instrument ? 1 : -1);
        if (instrument)
            PutFields(*instrument, id, program, bankMsb, bankLsb, type, subtype, lowestNote, highestNote, barFrequency,
                      beatFrequency, tickFrequency, volume, velocity);
    });
}

void MirandolAddInstrument(int32_t program, int32_t bankMsb, int32_t bankLsb, int32_t type, int32_t subtype,
                           int32_t lowestNote, int32_t highestNote, int32_t barFrequency, int32_t beatFrequency,
                           int32_t tickFrequency, int32_t volume, int32_t velocity) {
    Export("MirandolAddInstrument", [&](CZephSeq& engine) {
        engine.mirandol.AddInstrument({0, program, bankMsb, bankLsb, type, subtype, lowestNote, highestNote,
                                       barFrequency, beatFrequency, tickFrequency, volume, velocity});
    });
}

void MirandolGetChannelInstr(int32_t channel, int32_t* program, int32_t* bankMsb, int32_t* bankLsb, int32_t* type,
                             int32_t* subtype, int32_t* lowestNote, int32_t* highestNote, int32_t* barFrequency,
                             int32_t* beatFrequency, int32_t* tickFrequency, int32_t* volume, int32_t* velocity) {
    ForChannel("MirandolGetChannelInstr", channel, [&](const CMirandolPhone& mirandol) {
        if (const auto instrument = mirandol.ChannelInstrument(channel))
            PutFields(*instrument, nullptr, program, bankMsb, bankLsb, type, subtype, lowestNote, highestNote,
                      barFrequency, beatFrequency, tickFrequency, volume, velocity);
    });
}

void MirandolSetChannelInstr(int32_t channel, int32_t program, int32_t bankMsb, int32_t bankLsb, int32_t type,
                             int32_t subtype, int32_t lowestNote, int32_t highestNote, int32_t barFrequency,
                             int32_t beatFrequency, int32_t tickFrequency, int32_t volume, int32_t velocity) {
    ForChannel("MirandolSetChannelInstr", channel, [&](CMirandolPhone& mirandol) {
        mirandol.SetChannelInstrument(channel, {0, program, bankMsb, bankLsb, type, subtype, lowestNote, highestNote,
                                                barFrequency, beatFrequency, tickFrequency, volume, velocity});
    });
}

void MirandolSaveInstrument(int32_t channel) {
    ForChannel("MirandolSaveInstrument", channel, [&](CMirandolPhone& mirandol) { mirandol.SaveInstrument(channel); });
}

void MirandolRestoreInstrument(int32_t channel) {
    ForChannel("MirandolRestoreInstrument", channel,
               [&](CMirandolPhone& mirandol) { mirandol.RestoreInstrument(channel); });
}

void MirandolDeleteInstrument(int32_t channel) {
    ForChannel("MirandolDeleteInstrument", channel,
               [&](CMirandolPhone& mirandol) { mirandol.DeleteInstrument(channel); });
}

// Percussion

void MirandolGetPerc(int32_t index, int32_t* found, int32_t* id, int32_t* drumNote, int32_t* barFrequency,
                     int32_t* beatFrequency, int32_t* tickFrequency, int32_t* velocity) {
    Export("MirandolGetPerc", [&](const CZephSeq& engine) {
        const auto percussion = engine.mirandol.Percussion(index);
        Put(found, percussion ? 1 : -1);
        if (percussion) PutFields(*percussion, id, drumNote, barFrequency, beatFrequency, tickFrequency, velocity);
    });
}

void MirandolAddPerc(int32_t drumNote, int32_t barFrequency, int32_t beatFrequency, int32_t tickFrequency,
                     int32_t velocity) {
    Export("MirandolAddPerc", [&](CZephSeq& engine) {
        engine.mirandol.AddPercussion({0, drumNote, barFrequency, beatFrequency, tickFrequency, velocity});
    });
}

void MirandolActivatePercussion(int32_t slot, int32_t id) {
    ForSlot("MirandolActivatePercussion", slot, [&](CMirandolPhone& mirandol) { mirandol.ChoosePercussion(slot, id); });
}

void MirandolGetSlotPerc(int32_t slot, int32_t* id, int32_t* drumNote, int32_t* barFrequency, int32_t* beatFrequency,
                         int32_t* tickFrequency, int32_t* velocity) {
    ForSlot("MirandolGetSlotPerc", slot, [&](const CMirandolPhone& mirandol) {
        const auto percussion = mirandol.SlotPercussion(slot);
        if (!percussion) return Put(id, CMirandolPhone::nothing);
        PutFields(*percussion, id, drumNote, barFrequency, beatFrequency, tickFrequency, velocity);
    });
}

void MirandolSetPerc(int32_t slot, int32_t drumNote, int32_t barFrequency, int32_t beatFrequency, int32_t tickFrequency,
                     int32_t velocity) {
    ForSlot("MirandolSetPerc", slot, [&](CMirandolPhone& mirandol) {
        mirandol.SetSlotPercussion(slot, {0, drumNote, barFrequency, beatFrequency, tickFrequency, velocity});
    });
}

void MirandolSavePerc(int32_t slot) {
    ForSlot("MirandolSavePerc", slot, [&](CMirandolPhone& mirandol) { mirandol.SavePercussion(slot); });
}

void MirandolRestorePerc(int32_t slot) {
    ForSlot("MirandolRestorePerc", slot, [&](CMirandolPhone& mirandol) { mirandol.RestorePercussion(); });
}

// Playing

void MirandolPlayStart(void) {
    Export("MirandolPlayStart", [](CZephSeq& engine) { engine.mirandol.Start(); });
}

void MirandolPlayStop(void) {
    Export("MirandolPlayStop", [](CZephSeq& engine) { engine.mirandol.Stop(); });
}

void MirandolGetPlayingStatus(int32_t* playing, int32_t* position) {
    Export("MirandolGetPlayingStatus", [&](CZephSeq& engine) {
        engine.mirandol.FetchTake();
        Put(playing, engine.mirandol.IsPlaying());
        Put(position, engine.mirandol.Position());
    });
}

int32_t MirandolKeepTake(int32_t slot) {
    return Export("MirandolKeepTake", [&](CZephSeq& engine) {
        auto song = engine.NewSong();
        if (!CZephSeq::IsSongSlot(slot) || !engine.mirandol.KeepTake(*song)) return 0;
        song->SetChanged(true);
        engine.PutSong(slot, std::move(song));
        return 1;
    });
}

void MirandolSetArrangement(int32_t record, int32_t autoConductor, int32_t balance, int32_t tempo, int32_t beatsPerBar,
                            int32_t ticksPerBeat, const char* chordSequence) {
    Export("MirandolSetArrangement", [&](CZephSeq& engine) {
        engine.mirandol.SetArrangement({record > 0, autoConductor > 0, balance, tempo, beatsPerBar, ticksPerBeat},
                                       chordSequence ? chordSequence : "");
    });
}

int32_t MirandolGetArrangement(char* chordSequence, int32_t textSize, int32_t* tempo, int32_t* beatsPerBar,
                               int32_t* ticksPerBeat) {
    return Export("MirandolGetArrangement", [&](const CZephSeq& engine) {
        const auto [arrangement, chords] = engine.mirandol.GetArrangement();
        Put(tempo, arrangement.tempo);
        Put(beatsPerBar, arrangement.beatsPerBar);
        Put(ticksPerBeat, arrangement.ticksPerBeat);
        return CopyText(chords, chordSequence, textSize);
    });
}

void MirandolSetArrangementChannel(int32_t channel, int32_t autoInstrument, int32_t mute, int32_t volume,
                                   int32_t storeInDefinition) {
    Export("MirandolSetArrangementChannel", [&](CZephSeq& engine) {
        if (!IsChannel(channel)) return;
        engine.mirandol.SetMute(channel, autoInstrument > 0, mute > 0);
        if (volume < 0) return;
        engine.mirandol.SetVolume(channel, volume, storeInDefinition == 1);
        const auto loop = engine.mirandol.ChannelLoop(channel);
        CMidiSequence* const loops = engine.Edit(SequenceSlot::Loops);
        if (storeInDefinition != 1 || !loop || !loops) return;
        SetLoopVolume(*loops, *loop, std::min(volume, 127));
        engine.mirandol.SetLibrary(*loops);
    });
}
