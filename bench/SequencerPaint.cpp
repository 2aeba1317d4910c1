// How fast the sequencer's views paint a song of 100,000 events in 1,000 bars.

#include <benchmark/benchmark.h>

#include <QApplication>

#include "platform/Look.h"
#include "sequencer/BarOverview.h"
#include "sequencer/ChannelStrips.h"
#include "shared/Engine.h"
#include "shared/MainWindows.h"
#include "shared/Program.h"

namespace {

void MakeSong() {
    constexpr int32_t events = 100'000, bars = 1'000, ticksPerBar = 4 * 480;
    Engine(ObjectsInit)(1);
    Engine(SmfInit)(0);
    for (int32_t event = 0; event < events / 2; ++event) {
        const int32_t ticks = int32_t(int64_t{event} * bars * ticksPerBar / (events / 2));
        const int32_t status = event % 50 ? 0x90 + event % 16 : 0xB0 + event / 50 % 16;
        Engine(SmfAddEventNoPointer)(0, ticks, status, event % 50 ? 60 : 7, 100, 0, "");
        Engine(SmfAddEventNoPointer)(0, ticks + 50, event % 50 ? status - 16 : status, event % 50 ? 60 : 10, 0, 0, "");
    }
}

void Strips(benchmark::State& state) {
    SeqView strips(1, nullptr);
    int32_t bar = 0;
    for (auto run : state) strips.ShowBar(++bar % 1'000);
}
BENCHMARK(Strips)->Unit(benchmark::kMillisecond);

void Overview(benchmark::State& state) {
    BarOverview overview(nullptr);
    overview.FitInto(800);
    int32_t bar = 0;
    for (auto run : state) overview.MarkBar(bar = (bar + 100) % 1'000 + 1);
}
BENCHMARK(Overview)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argumentCount, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argumentCount, arguments);
    SetLook();
    GlobalStuff::ProductCode = 1;
    GlobalStuff::CurrentWindow = 1;
    MakeSong();
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
