#pragma once

#include <memory>

#include "style/Style.h"

/// A style in 4/4 at 120 beats a minute. Each part has a drum of its own on every beat, a bass note on every first one
/// and a chord that lasts a bar.
inline std::shared_ptr<CStyle> TestStyle(int32_t tempo = 120, int32_t firstDrum = 36) {
    static constexpr struct {
        const char* name;
        int32_t bars;
    } parts[] = {{"Main A", 2},     {"Main B", 1},     {"Main C", 1},  {"Fill In AA", 1},
                 {"Fill In BB", 1}, {"Fill In AB", 1}, {"Intro A", 2}, {"Ending A", 1}};
    auto style = std::make_shared<CStyle>();
    style->SetTempo(tempo);
    const auto note = [&](int32_t tick, int32_t length, int32_t track, int32_t key) {
        style->AddNote({.ticks = tick, .value1 = key, .value2 = 80, .status = int16_t(144 + track)}, tick + length);
    };
    int32_t start = style->BarStart(2), drum = firstDrum;
    for (const auto& [name, bars] : parts) {
        style->Add({.ticks = start, .status = 6}, name);
        for (int32_t bar = 0; bar < bars; ++bar, start += 1920) {
            for (int32_t beat = 0; beat < 4; ++beat) note(start + beat * 480, 100, 9, drum);
            note(start, 450, 10, 36);
            for (const int32_t key : {48, 52, 55}) note(start, 1900, 12, key);
        }
        ++drum;
    }
    style->Add({.ticks = start - 1, .status = 1}, "end");
    style->Finish();
    for (int32_t part = 0; part < int32_t(style->Parts().size()); ++part)
        for (const int32_t track : {9, 10, 12}) style->SetTrack(part, track, CStyleTrack::Default(track));
    return style;
}
