#include <algorithm>
#include <utility>

#include "interface/Export.h"
#include "zephnumbers.h"

// Slots, files, undo

int32_t SmfInit(int32_t slot) {
    return Export("SmfInit", [&](CZephSeq& engine) {
        const int32_t style = slot - SequenceSlot::FirstStyle;
        if (style >= 0 && engine.StyleSlotFor(style) == style) {
            engine.PutStyle(style, std::make_shared<CStyle>());
            if (style == engine.live.ActiveStyle()) {
                engine.live.StyleLoaded(style, "");
                engine.live.PlayStyles();
            }
            return style;
        }
        if (!CZephSeq::IsSongSlot(slot)) return -1;
        engine.PutSong(slot, engine.NewSong());
        return 0;
    });
}

int32_t SmfLoad(int32_t slot, const uint8_t* data, int32_t size) {
    return Export("SmfLoad", [&](CZephSeq& engine) {
        if (!CZephSeq::IsSongSlot(slot) || !data || size < 0) return 0;
        const auto song = engine.NewSong();
        if (!song->ReadFile({data, size_t(size)})) return 0;
        engine.PutSong(slot, song);
        if (slot == SequenceSlot::Song && !engine.transport.IsPlaying()) engine.transport.SetTempo(song->tempo);
        return 1;
    });
}

int32_t SmfCanLoad(const uint8_t* data, int32_t size) {
    return Guarded("SmfCanLoad", [&] {
        return int32_t{data && size >= 0 && CMidiSequence().ReadFile({data, size_t(size)})};
    });
}

int32_t SmfIsCutShort(int32_t slot) {
    return ReadSlot("SmfIsCutShort", slot, [](const CMidiSequence& sequence) { return int32_t{sequence.cutShort}; });
}

int32_t SmfSavePrepare(int32_t slot, const char* name) {
    return Export("SmfSavePrepare", [&](const CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(slot);
        if (!sequence) return 0;
        const Preferences::Files& files = engine.preferences.files;
        sequence->image = sequence->WriteFile(
            {.name = View(name), .type = files.type, .subType = files.subType, .metaSongData = files.metaChords == 1});
        return int32_t(sequence->image.size());
    });
}

int32_t SmfSaveGetBuffer(int32_t slot, uint8_t* data, int32_t size) {
    return EditSlot("SmfSaveGetBuffer", slot, [&](CMidiSequence& sequence) {
        if (!data || sequence.image.empty() || size < int32_t(sequence.image.size())) return 0;
        const std::vector<uint8_t> image = std::exchange(sequence.image, {});
        std::copy(image.begin(), image.end(), data);
        sequence.SetChanged(false);
        return 1;
    });
}

int32_t SmfIsDirty(int32_t slot) {
    return ReadSlot("SmfIsDirty", slot, [](const CMidiSequence& sequence) { return int32_t{sequence.IsChanged()}; });
}

void SmfSetDirty(int32_t slot) {
    EditSlot("SmfSetDirty", slot, [](CMidiSequence& sequence) { sequence.SetChanged(true); });
}

int32_t GetSeqName(int32_t slot, char* text, int32_t textSize) {
    return ReadSlot("GetSeqName", slot,
                    [&](const CMidiSequence& sequence) { return CopyText(sequence.name, text, textSize); });
}

int32_t SmfUndo(int32_t slot) {
    return EditSlot("SmfUndo", slot, [](CMidiSequence& sequence) { return int32_t{sequence.Undo()}; });
}

int32_t SmfGetUndoDescription(int32_t slot, char* text, int32_t textSize) {
    return ReadSlot("SmfGetUndoDescription", slot,
                    [&](const CMidiSequence& sequence) { return CopyText(sequence.UndoName(), text, textSize); });
}

// Tempo, time signature, positions

int32_t SmfGetTempo(int32_t slot) {
    return ReadSlot("SmfGetTempo", slot, [](const CMidiSequence& sequence) { return sequence.tempo; });
}

void SmfSetTempo(int32_t slot, int32_t tempo) {
    Export("SmfSetTempo", [&](CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(slot);
        const bool songPlays = engine.player.IsPlaying();
        if (!sequence || (songPlays && (tempo < Transport::slowest || tempo > Transport::fastest))) return;
        if (!songPlays || SequenceSlot::IsStyle(slot)) sequence->SetTempo(tempo);
        if (tempo <= 0 || (!songPlays && engine.transport.IsPlaying())) return;
        if (SequenceSlot::IsStyle(slot))
            engine.live.SetTempo(tempo);
        else
            engine.transport.SetTempo(tempo);
    });
}

void SmfGetTimesig(int32_t slot, int32_t* numerator, int32_t* denominator, int32_t* ticksPerQuarter) {
    ReadSlot("SmfGetTimesig", slot, [&](const CMidiSequence& sequence) {
        const TimeSignature signature = sequence.SignatureAt(0);
        Put(numerator, signature.numerator);
        Put(denominator, signature.denominator);
        Put(ticksPerQuarter, sequence.ticksPerQuarter);
    });
}

void SmfSetTimesig(int32_t slot, int32_t numerator, int32_t denominator, int32_t ticksPerQuarter) {
    EditSlot("SmfSetTimesig", slot, [&](CMidiSequence& sequence) {
        sequence.SetSignature({numerator, denominator}, ticksPerQuarter);
    });
}

int32_t SmfGetLastTick(int32_t slot) {
    return ReadSlot("SmfGetLastTick", slot, [](const CMidiSequence& sequence) { return sequence.LastTick(); });
}

int32_t SmfGetLastBar(int32_t slot) {
    return ReadSlot("SmfGetLastBar", slot,
                    [](const CMidiSequence& sequence) { return sequence.BarAt(sequence.LastTick()); });
}

int32_t SmfTicksToBars(int32_t slot, int32_t ticks) {
    return ReadSlot("SmfTicksToBars", slot, [&](const CMidiSequence& sequence) { return sequence.BarAt(ticks); });
}

int32_t SmfBarBeatTickToTicks(int32_t slot, int32_t bar, int32_t beat, int32_t tick) {
    return ReadSlot("SmfBarBeatTickToTicks", slot, [&](const CMidiSequence& sequence) {
        return sequence.TickOf({bar, beat, tick});
    });
}

int32_t SmfGetTimeA(int32_t slot, int32_t ticks, char* text, int32_t textSize) {
    return ReadSlot("SmfGetTimeA", slot,
                    [&](const CMidiSequence& sequence) { return CopyText(sequence.TimeText(ticks), text, textSize); });
}
