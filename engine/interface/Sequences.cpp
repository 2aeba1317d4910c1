#include <algorithm>

#include "interface/Export.h"

int32_t SmfInit(int32_t slot) {
    return Export("SmfInit", [&](CZephSeq& engine) {
        if (slot < 0 || slot >= 100) return -1;
        engine.songs[size_t(slot)] = engine.NewSong();
        return 0;
    });
}

int32_t SmfLoad(int32_t slot, const uint8_t* data, int32_t size) {
    return Export("SmfLoad", [&](CZephSeq& engine) {
        if (slot < 0 || slot >= 100 || !data || size < 0) return 0;
        const auto song = engine.NewSong();
        if (!song->ReadFile({data, size_t(size)})) return 0;
        engine.songs[size_t(slot)] = song;
        return 1;
    });
}

int32_t SmfSavePrepare(int32_t slot, const char* name) {
    return Export("SmfSavePrepare", [&](const CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(slot);
        if (!sequence) return 0;
        sequence->image = sequence->WriteFile({.name = name ? name : ""});
        return int32_t(sequence->image.size());
    });
}

int32_t SmfSaveGetBuffer(int32_t slot, uint8_t* data, int32_t size) {
    return Export("SmfSaveGetBuffer", [&](const CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(slot);
        if (!sequence || !data || sequence->image.empty() || size < int32_t(sequence->image.size())) return 0;
        std::copy(sequence->image.begin(), sequence->image.end(), data);
        sequence->image = {};
        sequence->SetChanged(false);
        return 1;
    });
}

int32_t SmfIsDirty(int32_t slot) {
    return Export("SmfIsDirty", [&](const CZephSeq& engine) { return int32_t{engine.Read(slot).IsChanged()}; });
}

void SmfSetDirty(int32_t slot) {
    Export("SmfSetDirty", [&](const CZephSeq& engine) {
        if (CMidiSequence* sequence = engine.Edit(slot)) sequence->SetChanged(true);
    });
}

int32_t GetSeqName(int32_t slot, char* text, int32_t textSize) {
    return Export("GetSeqName",
                  [&](const CZephSeq& engine) { return CopyText(engine.Read(slot).name, text, textSize); });
}

int32_t SmfUndo(int32_t slot) {
    return Export("SmfUndo", [&](const CZephSeq& engine) {
        CMidiSequence* sequence = engine.Edit(slot);
        return int32_t{sequence && sequence->Undo()};
    });
}

int32_t SmfGetUndoDescription(int32_t slot, char* text, int32_t textSize) {
    return Export("SmfGetUndoDescription",
                  [&](const CZephSeq& engine) { return CopyText(engine.Read(slot).UndoName(), text, textSize); });
}
