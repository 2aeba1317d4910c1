// How long a musician waits for the band: building the accompaniment of 1,000 bars, some 100,000 events, and converting
// them.

#include <benchmark/benchmark.h>

#include "interface/ZephSeq.h"
#include "zephseq.h"

namespace {

constexpr int32_t bars = 1'000, bar = 1920;

/// Drums, a bass and three instruments that play fifty notes a bar.
std::shared_ptr<CStyle> MakeStyle() {
    auto style = std::make_shared<CStyle>();
    const int32_t start = style->BarStart(2);
    style->Add({.ticks = start, .status = MetaType::Marker}, "Main A");
    for (int32_t track = 9; track < 14; ++track)
        for (int32_t i = 0; i < 10; ++i) {
            const int32_t tick = start + i * bar / 10;
            style->AddNote(
                {.ticks = tick, .value1 = 48 + i % 4 * 4, .value2 = 90, .status = int16_t(MidiStatus::NoteOn + track)},
                tick + 150);
        }
    style->Finish();
    for (int32_t track = 9; track < 14; ++track) style->SetTrack(1, track, CStyleTrack::Default(track));
    return style;
}

struct Arranged : benchmark::Fixture {
    void SetUp(benchmark::State&) override {
        ObjectsInit(EditionCode::Tavrolo);
        SmfInit(0);
        zephSeq->PutStyle(10, MakeStyle());
        StyleAttach(10, 0, SmfAddEventNoPointer(0, 0, PseudoEventStatus::Style, 0, 0, 0, "band.sty"));
        for (int32_t i = 0; i < bars; ++i)
            SmfAddEventNoPointer(0, i * bar, PseudoEventStatus::Chord, i * 5 % 12, i % 3 ? 0 : 10, -1, "");
        AccompCreateSequence(0);
    }
    void TearDown(benchmark::State&) override { ObjectsClose(); }
};

BENCHMARK_DEFINE_F(Arranged, Generate)(benchmark::State& state) {
    for (auto run : state) {
        SmfSaveBatchMut(0, "Generate");
        AccompDeleteSequence(0);
        AccompCreateSequence(0);
    }
}

BENCHMARK_DEFINE_F(Arranged, Tweak)(benchmark::State& state) {
    TweakerSetRule(0, 0, 1, 12, -1, -1, -1, 3, 5, -1, -1, 50, 60, 2);
    for (auto run : state) {
        TweakerConvert(0);
        state.PauseTiming();
        SmfUndo(0);
        state.ResumeTiming();
    }
}

BENCHMARK_REGISTER_F(Arranged, Generate)->Unit(benchmark::kMillisecond);
BENCHMARK_REGISTER_F(Arranged, Tweak)->Unit(benchmark::kMillisecond);

}  // namespace
