// How fast the sequencer's views paint a song of 100,000 events in 1,000 bars.

#include <benchmark/benchmark.h>

#include <QApplication>

#include "LongSong.h"
#include "platform/Look.h"
#include "sequencer/BarOverview.h"
#include "sequencer/SongStrips.h"
#include "shared/engine/Engine.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "views/strips/ChannelStrips.h"

namespace {

void Strips(benchmark::State& state) {
    SongStrips host;
    SeqView strips(host, nullptr);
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
    Engine(ObjectsInit)(1);
    MakeLongSong();
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
}
