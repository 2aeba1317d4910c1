#include "interface/Export.h"

int32_t SmfInit(int32_t slot) {
    return Export("SmfInit", [&](CZephSeq& engine) {
        if (slot < 0 || slot >= 100) return -1;
        engine.songs[size_t(slot)] = engine.NewSong();
        return 0;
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

int32_t SmfGetUndoDescription(int32_t slot, char* text, int32_t textSize) {
    return Export("SmfGetUndoDescription",
                  [&](const CZephSeq& engine) { return CopyText(engine.Read(slot).UndoName(), text, textSize); });
}
