// How fast the sequencer's views paint a song of 100,000 events in 1,000 bars.

#include <benchmark/benchmark.h>

#include "LongSong.h"
#include "WindowBench.h"
#include "sequencer/BarOverview.h"
#include "sequencer/SongStrips.h"
#include "shared/program/MainWindows.h"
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

void Prepare() {
    GlobalStuff::CurrentWindow = WindowId::Sequencer;
    MakeLongSong();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
