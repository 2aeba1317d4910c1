#include "style/Wizard.h"

#include <algorithm>

#include "interface/Export.h"

namespace {

constexpr int32_t song = 0;

/// The style under way; null when there is none.
CStyle* WizardStyle(const CZephSeq& engine) {
    const auto style = engine.wizard.style.lock();
    return style && engine.EditStyle(engine.wizard.slot) == style.get() ? style.get() : nullptr;
}

void Begin(CZephSeq& engine, int32_t slot, int32_t bar) {
    const auto style = NewStyleOf(engine.Read(song), bar);
    engine.PutStyle(slot, style);
    engine.wizard = {slot, style};
}

}  // namespace

void WizardInit(int32_t* firstBar, uint8_t* destinations) {
    Export("WizardInit", [&](CZephSeq& engine) {
        const WizardAdvice advice = AdviseOn(engine.Read(song));
        Put(firstBar, advice.firstBar);
        if (destinations) std::copy(advice.channels.begin(), advice.channels.end(), destinations);
        engine.wizard = {};
        const int32_t slot = engine.live.SlotForStyle();
        if (slot >= 0) Begin(engine, slot, advice.firstBar);
    });
}

void WizardPartAdd(const char* name, int32_t firstBar, int32_t bars, const uint8_t* destinations, int32_t transposition,
                   int32_t effect, int32_t velocity, int32_t repeats) {
    Export("WizardPartAdd", [&](CZephSeq& engine) {
        const bool isVariation = name && CStylePart(name).kind != PartKind::Control;
        if (!WizardStyle(engine) || !isVariation || firstBar < 1 || bars < 1) return;
        WizardPart part{
            .name = name,
            .firstBar = std::min(firstBar, engine.Read(song).BarAt(INT32_MAX)),
            .bars = std::min(bars, mostBarsOfVariation),
            .keepsMelody = transposition == 1,
            .effect = WizardEffect::Code(std::clamp<int32_t>(effect, WizardEffect::None, WizardEffect::FadeIn)),
            .velocity = velocity,
            .repeats = std::clamp(repeats, 0, mostBarsOfVariation)};
        for (size_t channel = 0; destinations && channel < 16; ++channel)
            if (destinations[channel] <= 16) part.channels[channel] = destinations[channel];
        if (!WizardStyle(engine)->HasPart(1)) Begin(engine, engine.wizard.slot, part.firstBar);
        AddPartOf(engine.Read(song), part, *WizardStyle(engine), engine.random);
    });
}

int32_t WizardFinish(void) {
    return Export("WizardFinish", [](CZephSeq& engine) {
        CStyle* const style = WizardStyle(engine);
        if (!style) return engine.live.ActiveStyle();
        if (style->IsTooLong()) return -1;
        const int32_t slot = engine.wizard.slot;
        engine.wizard = {};
        engine.UseLiveStyle(slot, "");
        style->SetChanged(true);
        return slot;
    });
}
