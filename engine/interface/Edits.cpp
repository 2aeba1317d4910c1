#include <algorithm>

#include "interface/Export.h"
#include "sequence/ArrangerBar.h"
#include "sequence/BarTriggers.h"
#include "sequence/Humanize.h"
#include "sequence/NoteEdits.h"
#include "zephnumbers.h"

namespace {

/// An edit of a song is one undo step; ahead of one of a style the program saves the step itself.
template <class Edit>
void EditRange(const char* function, int32_t slot, const char* step, Edit edit) {
    EditSlot(function, slot, [&](CMidiSequence& sequence) {
        if (step && !SequenceSlot::IsStyle(slot)) sequence.SaveCopy(step);
        edit(sequence);
        if (CStyle* style = zephSeq->EditStyle(slot - SequenceSlot::FirstStyle)) style->Finish();
    });
}

/// Null when there are no events to paste.
const CMidiSequence* PasteSource(const CZephSeq& engine, int32_t clipboardSlot, int32_t mode) {
    const CMidiSequence* source = engine.Edit(mode == PasteMode::Import ? SequenceSlot::Import : clipboardSlot);
    if (source && mode != PasteMode::Import) source = source->clipboard.get();
    return source && source->First() ? source : nullptr;
}

}  // namespace

// Bars

void SmfEditCopy(int32_t slot, int32_t fromBar, int32_t thruBar, const char* channels, const char* kinds,
                 int32_t controllerType, int32_t mode) {
    const BarRange bars{fromBar, thruBar};
    const EventSelection selection{ReadMask(View(channels)), ReadMask(View(kinds)), controllerType - 1};
    if (mode == CopyMode::Cut)
        return EditRange("SmfEditCopy", slot, "Cut",
                         [&](CMidiSequence& sequence) { CutBars(sequence, bars, selection); });
    EditSlot("SmfEditCopy", slot, [&](CMidiSequence& sequence) { CopyBars(sequence, bars, selection); });
}

int32_t SmfEditCanPaste(int32_t clipboardSlot, int32_t mode) {
    return Export("SmfEditCanPaste",
                  [&](const CZephSeq& engine) { return PasteSource(engine, clipboardSlot, mode) ? 1 : 0; });
}

int32_t SmfEditPaste(int32_t slot, int32_t clipboardSlot, int32_t bar, int32_t channel, int32_t mode) {
    return Export("SmfEditPaste", [&](const CZephSeq& engine) {
        const CMidiSequence* source = PasteSource(engine, clipboardSlot, mode);
        if (!source || !engine.Edit(slot)) return 0;
        const bool imports = mode == PasteMode::Import;
        const bool foreign = SequenceSlot::IsStyle(slot) && (imports || clipboardSlot != slot);
        const int32_t target = channel >= 1 && channel <= 16 ? channel - 1 : -1;
        EditRange("SmfEditPaste", slot, imports ? "Import" : "Paste", [&](CMidiSequence& sequence) {
            if (imports && !foreign) return ImportBars(sequence, *source, bar, target);
            PasteBars(sequence, *source, bar, target, foreign);
        });
        return 1;
    });
}

void SmfEditDelete(int32_t slot, int32_t first, int32_t second, int32_t mode) {
    const auto edit = [&](const char* step, auto body) {
        EditRange("SmfEditDelete", slot, slot == SequenceSlot::StyleTrack ? nullptr : step, body);
    };
    switch (mode) {
        case BarEditMode::Delete:
        case BarEditMode::DeleteWithoutUndo:
            return edit(mode == BarEditMode::Delete ? "Delete" : nullptr, [&](CMidiSequence& sequence) {
                DeleteBars(sequence, {first, second});
            });
        case BarEditMode::Insert:
            return edit("Insert", [&](CMidiSequence& sequence) { InsertBars(sequence, first, second); });
        case BarEditMode::Clear:
            return edit("Clear", [&](CMidiSequence& sequence) {
                ClearRange(sequence, TicksOf(sequence, {first, second}));
            });
        case BarEditMode::ClearInClipboard:
            EditSlot("SmfEditDelete", slot, [&](CMidiSequence& sequence) {
                if (sequence.clipboard) ClearRange(*sequence.clipboard, TicksOf(sequence, {first, second}));
            });
    }
}

// Notes and controllers

void SmfEditQuantize(int32_t slot, int32_t fromBar, int32_t thruBar, const char* channels, int32_t resolution) {
    EditRange("SmfEditQuantize", slot, "Quantize", [&](CMidiSequence& sequence) {
        Quantize(sequence, {fromBar, thruBar}, ReadMask(View(channels)), resolution);
    });
}

void SmfEditTranspose(int32_t slot, int32_t fromBar, int32_t thruBar, const char* channels, int32_t semitones,
                      int32_t chords) {
    EditRange("SmfEditTranspose", slot, "Transpose", [&](CMidiSequence& sequence) {
        Transpose(sequence, {fromBar, thruBar}, ReadMask(View(channels)), semitones, chords == 1);
    });
}

void SmfEditAdjust(int32_t slot, int32_t fromBar, int32_t thruBar, const char* channels, int32_t notes,
                   int32_t controllers, int32_t controllerType, int32_t low, int32_t high) {
    EditRange("SmfEditAdjust", slot, "Adjust", [&](CMidiSequence& sequence) {
        Adjust(sequence, {fromBar, thruBar}, ReadMask(View(channels)),
               {notes == 1, controllers == 1, controllerType - 1, low, high});
    });
}

void SmfEditChannels(int32_t slot, int32_t fromBar, int32_t thruBar, const uint8_t* map) {
    if (!map) return;
    std::array<uint8_t, 16> channels;
    std::copy_n(map, 16, channels.begin());
    EditRange("SmfEditChannels", slot, "Switch channels", [&](CMidiSequence& sequence) {
        SwitchChannels(sequence, {fromBar, thruBar}, channels);
    });
}

void SmfEditSlide(int32_t slot, int32_t fromBar, int32_t thruBar, int32_t channel, int32_t kind, int32_t ticks) {
    const Slides what{kind};
    if (what < Slides::Channel || what > Slides::Texts) return;
    if (what == Slides::Channel && !IsBetween(channel, -1, 15)) return;
    EditRange("SmfEditSlide", slot, "Slide", [&](CMidiSequence& sequence) {
        Slide(sequence, {fromBar, thruBar}, what, channel, ticks);
    });
}

void SmfEditHumanize(int32_t slot, int32_t fromBar, int32_t thruBar, const char* channels, int32_t bass, int32_t pitch,
                     int32_t velocity, int32_t start, int32_t length) {
    EditRange("SmfEditHumanize", slot, "Humanize", [&](CMidiSequence& sequence) {
        Humanize(sequence, {fromBar, thruBar}, ReadMask(View(channels)), {bass, pitch, velocity, start, length},
                 zephSeq->random);
    });
}

void SmfEditProcessBarTriggers(int32_t slot, int32_t triggerChannel, int32_t triggerNote, int32_t snapChannel,
                               int32_t snapResolution, int32_t snap, int32_t create) {
    const bool sound = IsChannel(triggerChannel) && IsBetween(triggerNote, -1, 127) && IsChannel(snapChannel) &&
                       IsBetween(snapResolution, 0, 2) && IsBetween(snap, 0, 1) && IsBetween(create, 0, 1);
    if (!sound || (!snap && !create)) return;
    EditRange("SmfEditProcessBarTriggers", slot, "Process Bar Triggers", [&](CMidiSequence& sequence) {
        const TriggerNote trigger{triggerChannel, triggerNote};
        if (snap) SnapTriggers(sequence, trigger, snapChannel, snapResolution);
        if (create) MakeBars(sequence, trigger);
    });
}

// Undo steps of callers

int32_t SmfBatchMut(int32_t slot, const char* name) {
    return Export("SmfBatchMut", [&](CZephSeq& engine) { return int32_t{engine.SwitchBatch(slot, View(name))}; });
}

void SmfSaveBatchMut(int32_t slot, const char* name) {
    EditSlot("SmfSaveBatchMut", slot, [&](CMidiSequence& sequence) { sequence.SaveCopy(View(name)); });
}

// Arranger bars

int32_t SmfGetArrangerBar(int32_t slot, int32_t bar, int32_t* cursor, int32_t* styleEventId, int32_t* variationEventId,
                          int32_t* multiVoiceEventId, char* chords, int32_t chordsSize) {
    return Guarded("SmfGetArrangerBar", [&] {
        const CMidiSequence* sequence = zephSeq ? zephSeq->Edit(slot) : nullptr;
        const int32_t from = cursor ? *cursor : 0;
        if (!sequence || (from && !sequence->Holds(from))) {
            if (sequence) ReportEventId("SmfGetArrangerBar", slot, *sequence, from);
            Put(cursor, -1);
            return 0;
        }
        const ArrangerBar found =
            ReadArrangerBar(*sequence, bar, from ? from : sequence->FirstAt(sequence->BarStart(bar)));
        Put(cursor, found.next);
        Put(styleEventId, found.style);
        Put(variationEventId, found.variation);
        Put(multiVoiceEventId, found.multiVoice);

        std::string_view fitting = found.chords;
        if (chordsSize > 0 && int32_t(fitting.size()) >= chordsSize) {  // only whole chords
            fitting = fitting.substr(0, fitting.rfind(',', size_t(chordsSize - 1)));
            if (int32_t(fitting.size()) >= chordsSize) fitting = {};
            fitting = fitting.substr(0, fitting.find_last_not_of(',') + 1);
        }
        CopyText(fitting, chords, chordsSize);
        return int32_t(found.chords.size());
    });
}

void SmfSetArrangerBar(int32_t slot, int32_t bar, int32_t styleChange, int32_t* styleEventId, const char* variation,
                       int32_t multiVoice, const char* chords) {
    EditSlot("SmfSetArrangerBar", slot, [&](CMidiSequence& sequence) {
        if (!SequenceSlot::IsStyle(slot) && !sequence.Batch()) sequence.SaveCopy("Edit arranger bar");
        ArrangerChange change{
            .keptStyle = styleEventId ? *styleEventId : 0, .variation = View(variation), .multiVoice = multiVoice};
        if (styleChange == 1) change.style = ArrangerChange::Style::Add;
        if (styleChange == -1) change.style = ArrangerChange::Style::None;
        if (chords) change.chords = chords;
        const int32_t style = ChangeArrangerBar(sequence, bar, change);
        if (styleEventId && styleChange == 1) *styleEventId = style;
    });
}
