// How fast the views turn their pages in a song of 100,000 events in 1,000 bars. The argument is the bar shown.

#include <benchmark/benchmark.h>

#include <random>
#include <vector>

#include "interface/ZephSeq.h"
#include "zephseq.h"

namespace {

constexpr int32_t bars = 1'000, quarter = 480, bar = 4 * quarter;

/// Sixteen parts that play quarters, eighths and sixteenths, and a chord and a lyric in each bar.
struct Song : benchmark::Fixture {
    void SetUp(benchmark::State&) override {
        ObjectsInit(EditionCode::Tavrolo);
        SmfInit(0);
        std::mt19937 random(1);
        std::vector<NewEvent> events;
        for (int32_t at = 0; at < bars; ++at) {
            events.push_back(
                {.event = {.ticks = at * bar, .value1 = at % 12, .value3 = -1, .status = PseudoEventStatus::Chord}});
            events.push_back({.event = {.ticks = at * bar, .status = MetaType::Lyric}, .details = {.text = "la "}});
            for (int32_t i = 0; i < 49; ++i) {
                const int32_t start = at * bar + int32_t(random() % 16) * quarter / 4;
                const int32_t channel = i % 16, key = 36 + channel * 3 + int32_t(random() % 12);
                events.push_back({.event = {.ticks = start,
                                            .value1 = key,
                                            .value2 = 90,
                                            .status = int16_t(MidiStatus::NoteOn + channel)},
                                  .end = start + quarter / 4 * int32_t(1 + random() % 4)});
            }
        }
        zephSeq->Edit(0)->AddAll(events);
    }
    void TearDown(benchmark::State&) override { ObjectsClose(); }
};

BENCHMARK_DEFINE_F(Song, BarOverview)(benchmark::State& state) {
    for (auto run : state) BarViewCreate(0, int32_t(state.range(0)), 30);
}

BENCHMARK_DEFINE_F(Song, EventList)(benchmark::State& state) {
    for (auto run : state) {
        int32_t number = -1, tick = (int32_t(state.range(0)) - 1) * bar;
        EventListCreate(0, 0, 0, &number, &tick, 600, 900, 0, 0, nullptr, nullptr);
    }
}

BENCHMARK_DEFINE_F(Song, PianoRoll)(benchmark::State& state) {
    for (auto run : state) {
        int32_t tick = (int32_t(state.range(0)) - 1) * bar;
        RollPrepare(0, -1, &tick, 0, 20, 5, 1600, 640, 2);
    }
}

/// All channels in a large window.
BENCHMARK_DEFINE_F(Song, Staff)(benchmark::State& state) {
    for (auto run : state) {
        int32_t first = int32_t(state.range(0)), row = 0, rows = 0;
        StaffCreate(0, -1, 0, &first, 1600, 900, 16, 4, 8, &row, &rows);
    }
}

#define PAGES(name) BENCHMARK_REGISTER_F(Song, name)->Arg(1)->Arg(bars)->Unit(benchmark::kMillisecond)
PAGES(BarOverview);
PAGES(EventList);
PAGES(PianoRoll);
PAGES(Staff);

}  // namespace
