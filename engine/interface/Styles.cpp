#include <algorithm>

#include "interface/Export.h"
#include "zephnumbers.h"

namespace {

/// Runs the body on the style of a slot. For an empty or impossible slot the answer is 0.
template <class Body>
auto ExportStyle(const char* name, int32_t slot, Body body) noexcept {
    return Export(name, [&](const CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        return style ? body(*style) : decltype(body(*style))();
    });
}

bool IsVariation(const CStyle& style, int32_t part) { return part && style.HasPart(part); }
bool IsTrack(int32_t track) { return track >= 0 && track < 16; }
bool IsImportAction(int32_t code) { return IsBetween(code, ImportAction::NoControllers, ImportAction::ToVariation); }

/// A number with its high byte first.
void PutBytes(uint8_t* target, uint64_t value, size_t size) {
    for (size_t i = 0; target && i < size; ++i) target[i] = uint8_t(value >> 8 * (size - 1 - i));
}
uint64_t TakeBytes(const uint8_t* bytes, size_t size) {
    uint64_t value = 0;
    for (size_t i = 0; i < size; ++i) value = value << 8 | bytes[i];
    return value;
}

/// Gives a style to a style event of a song. False when there is none.
bool Attach(const char* function, const CZephSeq& engine, const std::shared_ptr<CStyle>& style, int32_t seqSlot,
            int32_t eventId) {
    CMidiSequence* song = !SequenceSlot::IsStyle(seqSlot) ? engine.Edit(seqSlot) : nullptr;
    if (!song) return false;
    if (!song->Holds(eventId)) ReportEventId(function, seqSlot, *song, eventId);
    if (!song->Holds(eventId) || song->At(eventId).status != PseudoEventStatus::Style) return false;
    song->SetStyle(eventId, style);
    return true;
}

}  // namespace

// Slots and files

void StyleLoad(int32_t* slot, const uint8_t* data, int32_t size, int32_t seqSlot, int32_t eventId, const char* name) {
    if (!slot) return;
    const int32_t wanted =
        std::exchange(*slot, *slot == StyleSlot::IdleLive ? StyleSlot::IdleLive : -1);  // what a failure leaves
    Export("StyleLoad", [&](CZephSeq& engine) {
        const int32_t used = engine.StyleSlotFor(wanted);
        if (used < 0) return;
        const auto style = CStyle::Read({data, data ? size_t(std::max(size, 0)) : 0});
        if (!style) return void(*slot = -1);
        engine.PutStyle(used, style);
        *slot = used;
        if (used < 2) engine.UseLiveStyle(used, View(name));
        if (wanted == StyleSlot::IdleLive) engine.live.PlayStyles();
        if (seqSlot >= 0) Attach("StyleLoad", engine, style, seqSlot, eventId);
    });
}

int32_t StyleCanLoad(const uint8_t* data, int32_t size) {
    return Guarded("StyleCanLoad", [&] { return int32_t{data && size >= 0 && CStyle::Read({data, size_t(size)})}; });
}

int32_t StyleAttach(int32_t slot, int32_t seqSlot, int32_t eventId) {
    return Export("StyleAttach", [&](const CZephSeq& engine) {
        return int32_t{engine.EditStyle(slot) &&
                       Attach("StyleAttach", engine, engine.styles[size_t(slot)], seqSlot, eventId)};
    });
}

void StyleClear(int32_t slot) {
    Export("StyleClear", [&](CZephSeq& engine) {
        if (engine.EditStyle(slot)) engine.PutStyle(slot, slot < 2 ? std::make_shared<CStyle>() : nullptr);
    });
}

int32_t StyleIsTooLong(int32_t slot) {
    return ExportStyle("StyleIsTooLong", slot, [](const CStyle& style) { return int32_t{style.IsTooLong()}; });
}

int32_t StyleSavePrepare(int32_t slot, const char* name) {
    return Export("StyleSavePrepare", [&](const CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        if (!style) return 0;
        const auto whole = std::static_pointer_cast<CStyle>(style->Copy());
        if (engine.trackOut.style.lock().get() == style) engine.InsertTrackOut(*whole);
        if (whole->IsTooLong()) return 0;
        style->image = whole->Write(View(name));
        return int32_t(style->image.size());
    });
}

int32_t StyleSaveGetBuffer(int32_t slot, uint8_t* data, int32_t size) {
    return slot < 0 ? 0 : SmfSaveGetBuffer(SequenceSlot::OfStyle(slot), data, size);
}

// Parts

int32_t StyleGetPartName(int32_t slot, int32_t* part, char* name, int32_t nameSize) {
    return Export("StyleGetPartName", [&](const CZephSeq& engine) {
        const CStyle* style = engine.EditStyle(slot);
        if (part && style && style->HasPart(*part)) return CopyText(style->Part(*part).name, name, nameSize);
        Put(part, -1);
        return 0;
    });
}

void StyleGetPartBars(int32_t slot, int32_t* part, int32_t* firstBar, int32_t* barCount) {
    Export("StyleGetPartBars", [&](const CZephSeq& engine) {
        const CStyle* style = engine.EditStyle(slot);
        if (!part || !style || !style->HasPart(*part)) return Put(part, -1);
        Put(firstBar, style->BarAt(style->FirstTick(*part)) - 1);
        Put(barCount, style->Part(*part).bars);
    });
}

void StyleSetPartBars(int32_t slot, int32_t part, int32_t bars, int32_t fill, int32_t fromStart) {
    ExportStyle("StyleSetPartBars", slot, [&](CStyle& style) {
        if (IsVariation(style, part)) style.SetBars(part, bars, fill == 1, fromStart == 1);
    });
}

void StylePartAdd(int32_t slot, const char* name, int32_t bars, int32_t source, bool copyEvents, bool fill) {
    ExportStyle("StylePartAdd", slot, [&](CStyle& style) {
        const bool isVariation = name && CStylePart(name).kind != PartKind::Control;
        if (isVariation && style.HasPart(source)) style.AddPart(name, bars, source, copyEvents, fill);
    });
}

void StylePartDelete(int32_t slot, int32_t part) {
    ExportStyle("StylePartDelete", slot, [&](CStyle& style) {
        if (IsVariation(style, part)) style.DeletePart(part);
    });
}

void StyleFinish(int32_t slot) {
    Export("StyleFinish", [&](CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        if (!style) return;
        style->Finish();
        if (slot == engine.live.ActiveStyle() && !engine.transport.IsPlaying()) engine.live.SetTempo(style->tempo);
    });
}

void StyleVelocity(int32_t slot, int32_t part, int32_t track, int32_t mode, int32_t value, int32_t scope) {
    Export("StyleVelocity", [&](CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        if (!style || !IsVariation(*style, part) || !IsBetween(track, -1, 15)) return;
        if (IsBetween(mode, VelocityMode::Percent, VelocityMode::FadeOut) &&
            IsBetween(scope, UpdateScope::Part, UpdateScope::Variations))
            style->SetVelocity(part, track, VelocityMode::Code(mode), value, UpdateScope::Code(scope), engine.random);
    });
}

void StyleImportPart(int32_t slot, int32_t sourcePart, int32_t part, int32_t controllers, bool copyTempo) {
    Export("StyleImportPart", [&](const CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        const CStyle* source = engine.EditStyle(StyleSlot::Import);
        if (!style || !source || style == source || !IsImportAction(controllers)) return;
        if (IsVariation(*source, sourcePart) && IsVariation(*style, part))
            style->ImportPart(*source, sourcePart, part, ImportAction::Code(controllers), copyTempo);
    });
}

void StyleImportTrack(int32_t slot, int32_t sourcePart, int32_t sourceTrack, int32_t part, int32_t track,
                      int32_t controllers, bool copySettings, bool clearFirst, bool fill) {
    Export("StyleImportTrack", [&](const CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        const CStyle* source = engine.EditStyle(StyleSlot::Import);
        if (!style || !source || style == source || !IsImportAction(controllers)) return;
        if (!IsTrack(sourceTrack) || !IsTrack(track)) return;
        if (IsVariation(*source, sourcePart) && IsVariation(*style, part))
            style->ImportTrack(*source, sourcePart, sourceTrack, part, track, ImportAction::Code(controllers),
                               copySettings, clearFirst, fill);
    });
}

// Tracks

int32_t StyleGetTrack(int32_t slot, int32_t part, int32_t track, int32_t* destination, char* name, int32_t nameSize,
                      int32_t* editable, uint8_t* noteMute, int32_t* drum, uint8_t* chordMute, int32_t* sourceRoot,
                      int32_t* sourceType, int32_t* ntr, int32_t* ntt, int32_t* highKey, int32_t* lowNote,
                      int32_t* highNote, int32_t* retrigger) {
    return Export("StyleGetTrack", [&](const CZephSeq& engine) {
        static const CStyleTrack none{.editable = 0,
                                      .roots = 0,
                                      .types = 0,
                                      .sourceRoot = -1,
                                      .sourceType = -1,
                                      .ntr = -1,
                                      .ntt = -1,
                                      .highKey = -1,
                                      .lowNote = -1,
                                      .highNote = -1,
                                      .retrigger = -1};
        const CStyle* style = engine.EditStyle(slot);
        const bool exists = style && style->HasPart(part) && IsTrack(track);
        const CStyleTrack& settings = exists ? style->Part(part).tracks[size_t(track)] : none;
        Put(destination, settings.destination);
        Put(editable, settings.editable);
        PutBytes(noteMute, settings.roots, 2);
        Put(drum, settings.drum);
        PutBytes(chordMute, settings.ChordMute(), 5);
        Put(sourceRoot, settings.sourceRoot);
        Put(sourceType, settings.sourceType);
        Put(ntr, settings.ntr);
        Put(ntt, settings.ntt);
        Put(highKey, settings.highKey);
        Put(lowNote, settings.lowNote);
        Put(highNote, settings.highNote);
        Put(retrigger, settings.retrigger);
        return CopyText(settings.name, name, nameSize);
    });
}

void StyleSetTrack(int32_t slot, int32_t part, int32_t track, int32_t destination, const char* name, int32_t editable,
                   const uint8_t* noteMute, int32_t drum, const uint8_t* chordMute, int32_t sourceRoot,
                   int32_t sourceType, int32_t ntr, int32_t ntt, int32_t highKey, int32_t lowNote, int32_t highNote,
                   int32_t retrigger, bool saveUndo) {
    ExportStyle("StyleSetTrack", slot, [&](CStyle& style) {
        if (!style.HasPart(part) || !IsTrack(track)) return;
        const std::string_view action = destination == -2   ? "Set Default Properties"
                                        : destination == -1 ? "Clear Track"
                                                            : " Settings Edit";
        if (saveUndo) style.SaveCopy(std::string(action) + style.ScopeText(part, track));
        if (destination == -2) return style.SetTrack(part, track, CStyleTrack::Default(track));
        if (destination == -1) return style.SetTrack(part, track, {});

        CStyleTrack settings = style.Part(part).tracks[size_t(track)];
        const auto set = [&](int32_t field, int32_t value) { FindTrackField(field)->Set(settings, value, View(name)); };
        set(TrackFieldCode::Name, 0);
        set(TrackFieldCode::Channel, destination);
        set(TrackFieldCode::Drum, drum);
        set(TrackFieldCode::SourceRoot, sourceRoot);
        set(TrackFieldCode::SourceType, sourceType);
        set(TrackFieldCode::Ntt, ntt);
        set(TrackFieldCode::LowNote, lowNote);
        set(TrackFieldCode::HighNote, highNote);
        set(TrackFieldCode::HighKey, highKey);
        set(TrackFieldCode::Retrigger, retrigger);
        set(TrackFieldCode::Ntr, ntr);
        if (IsBetween(editable, 0, 1)) settings.editable = editable;
        if (noteMute) settings.roots = uint16_t(TakeBytes(noteMute, 2));
        if (chordMute) settings.types = TakeBytes(chordMute, 5) & CStyleTrack::allTypes;
        style.SetTrack(part, track, settings);
    });
}

void StyleTrackUpdate(int32_t slot, int32_t part, int32_t track, int32_t field, int32_t value, int32_t scope,
                      const char* text) {
    ExportStyle("StyleTrackUpdate", slot, [&](CStyle& style) {
        if (style.HasPart(part) && IsTrack(track) && IsBetween(scope, UpdateScope::Part, UpdateScope::Everything))
            style.UpdateTrack(part, track, field, value, UpdateScope::Code(scope), View(text));
    });
}

// Simple view

void StyleSimplifyPrepare(int32_t, int32_t simple) {
    Export("StyleSimplifyPrepare", [&](CZephSeq& engine) { engine.preferences.style.simpleView = simple == 1; });
}

void StyleGetSimplified(int32_t slot, int32_t part, int32_t* track, int32_t* channel, bool* alternate) {
    Put(alternate, false);
    ExportStyle("StyleGetSimplified", slot, [&](CStyle& style) {
        if (!track || !channel || !style.HasPart(part) || *track > 15 || *channel > 15) return;
        const StyleFacts::Part& map = style.Facts().parts[size_t(part)];
        if (*channel >= 0) {
            *track = map.trackOf[size_t(*channel)];
        } else if (*track >= 0) {
            *channel = map.channelOf[size_t(*track)];
        }
        if (*track >= 0) Put(alternate, map.alternates >> *track & 1);
    });
}

int32_t StyleGetSimpleTrackNrNew(int32_t slot, int32_t channel) {
    return Export("StyleGetSimpleTrackNrNew", [&](const CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        return style && IsTrack(channel) ? style->NewSimpleTrack(channel) : -1;
    });
}

void StyleSimplify(int32_t slot) {
    ExportStyle("StyleSimplify", slot, [](CStyle& style) { style.Simplify(); });
}

void StyleSyncAlternateControls(int32_t slot, int32_t channel) {
    ExportStyle("StyleSyncAlternateControls", slot, [&](CStyle& style) {
        if (IsTrack(channel)) style.SyncAlternates(channel);
    });
}

// Undo, and one track taken out

void StyleSaveUndo(int32_t slot, const char* description) {
    ExportStyle("StyleSaveUndo", slot, [&](CStyle& style) { style.SaveCopy(View(description)); });
}

void StyleSaveUndoEdit(int32_t slot, const char* description, int32_t hold) {
    ExportStyle("StyleSaveUndoEdit", slot, [&](CStyle& style) {
        style.RenameCopy(View(description));
        style.SetBatch(hold == 1);
    });
}

int32_t StyleExtractTrack(int32_t slot, int32_t part, int32_t track, const char* text) {
    return Export("StyleExtractTrack", [&](CZephSeq& engine) {
        CStyle* style = engine.EditStyle(slot);
        if (!style || !style->HasPart(part) || !IsTrack(track)) return 0;
        engine.PutTrackBack();
        style->SaveCopy(std::string(View(text)) + " Edit" + style->ScopeText(part, track));
        const auto song = engine.NewSong();
        style->ExtractTrack(part, track, *song);
        engine.songs[SequenceSlot::StyleTrack] = song;
        engine.trackOut = {engine.styles[size_t(slot)], part, track};
        return style->Part(part).bars;
    });
}

void StyleInsertTrack(int32_t slot) {
    Export("StyleInsertTrack", [&](CZephSeq& engine) {
        const auto style = engine.trackOut.style.lock();
        if (style && style.get() == engine.EditStyle(slot)) engine.PutTrackBack();
    });
}

void CZephSeq::InsertTrackOut(CStyle& style) const {
    if (songs[SequenceSlot::StyleTrack] && style.HasPart(trackOut.part))
        style.InsertTrack(trackOut.part, trackOut.track, *songs[SequenceSlot::StyleTrack]);
}

void CZephSeq::PutTrackBack() {
    const auto style = trackOut.style.lock();
    if (style) {
        InsertTrackOut(*style);
        songs[SequenceSlot::StyleTrack] = NewSong();
    }
    trackOut = {};
}

// Drum notes

void GetDrumNoteConversion(int32_t note, int32_t* newNote, int32_t* velocity, bool* remove) {
    Export("GetDrumNoteConversion", [&](const CZephSeq& engine) {
        if (!IsBetween(note, 0, 127)) return;
        const NoteTable::Entry& entry = engine.drumNotes.entries[size_t(note)];
        Put(newNote, entry.note);
        Put(velocity, entry.velocity);
        Put(remove, entry.remove);
    });
}

void SetDrumNoteConversion(int32_t note, int32_t newNote, int32_t velocity, bool remove) {
    Export("SetDrumNoteConversion", [&](CZephSeq& engine) {
        if (IsBetween(note, 0, 127)) engine.drumNotes.entries[size_t(note)] = {newNote, velocity, remove};
    });
}

int32_t LoadNct(const uint8_t* data, int32_t size) {
    return Export("LoadNct", [&](CZephSeq& engine) {
        return int32_t{data && size >= 0 && ReadTable({data, size_t(size)}, engine.drumNotes)};
    });
}

int32_t SaveNctPrepare(void) {
    return Export("SaveNctPrepare", [&](CZephSeq& engine) {
        engine.image = WriteTable(engine.drumNotes);
        return int32_t(engine.image.size());
    });
}

void DrumNoteConversion(int32_t seqSlot, const char* variation, int32_t track) {
    Export("DrumNoteConversion", [&](const CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(seqSlot);
        if (!sequence || !IsTrack(track)) return;
        const std::string_view name = View(variation);
        sequence->SaveCopy("Drum note conversion " + std::string(name) + " track: " + std::to_string(track + 1));
        const auto* style = dynamic_cast<const CStyle*>(sequence);
        const StyleFacts facts = style ? style->Facts() : StyleFacts();
        const bool simple = style && engine.preferences.style.simpleView;
        engine.drumNotes.Convert(*sequence, [&](const CMidiEvent& note) {
            const int32_t part = style ? style->PartAt(note.ticks) : 0;
            if (style && !name.empty() && style->Part(part).name != name) return false;
            if (simple && !part) return false;
            return ChannelOfStatus(note.status) == (simple ? facts.parts[size_t(part)].trackOf[size_t(track)] : track);
        });
    });
}

// The editor's track

void SetStyleEditorTrack(int32_t track, int32_t destination) {
    Export("SetStyleEditorTrack", [&](CZephSeq& engine) {
        if (IsTrack(track)) engine.input.SetStyleTrack(track, destination);
    });
}
