#include "interface/Export.h"

int32_t BarViewCreate(int32_t slot, int32_t firstBar, int32_t numberOfBars) {
    return Export("BarViewCreate", [&](CZephSeq& engine) {
        engine.barView = BarView(engine.Read(slot), firstBar, numberOfBars);
        return int32_t(engine.barView.size());
    });
}

int32_t BarViewGetElement(int32_t index, int32_t* hasNotes, char* text, int32_t textSize) {
    return Export("BarViewGetElement", [&](const CZephSeq& engine) {
        const bool exists = index >= 0 && index < std::ssize(engine.barView);
        const BarElement element = exists ? engine.barView[size_t(index)] : BarElement();
        if (hasNotes) *hasNotes = element.hasNotes;
        return CopyText(element.instrument, text, textSize);
    });
}
