// How long the program takes, every 15 ms, to follow a playing song of 100,000 events.

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "live/Live.h"
#include "sequencer/Sequencer.h"
#include "shared/Engine.h"
#include "shared/Transport.h"
#include "shell/App.h"

using namespace GlobalStuff;

namespace {

void MakeSong() {
    constexpr int32_t events = 100'000, bars = 1'000, ticksPerBar = 4 * 480;
    Engine(SmfInit)(0);
    for (int32_t event = 0; event < events / 2; ++event) {
        const int32_t ticks = int32_t(int64_t{event} * bars * ticksPerBar / (events / 2));
        const int32_t status = event % 50 ? 0x90 + event % 16 : 0xB0 + event / 50 % 16;
        Engine(SmfAddEventNoPointer)(0, ticks, status, event % 50 ? 60 : 7, 100, 0, "");
        Engine(SmfAddEventNoPointer)(0, ticks + 50, event % 50 ? status - 16 : status, event % 50 ? 60 : 10, 0, 0, "");
    }
}

/// Ticks come at their usual distance, of which only their own time counts.
void Follow(benchmark::State& state) {
    Engine(SmfPlay)(0, int32_t(state.range(0)), 0, 0, 0, 0, 0);
    SequencerPlay.Enabled = true;
    SequencerPlay.Run();  // begins
    for (auto run : state) {
        const auto start = std::chrono::steady_clock::now();
        SequencerPlay.Run();
        state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    StopPlayingAndWait();
}
BENCHMARK(Follow)->ArgName("bar")->Arg(1)->UseManualTime()->Iterations(400)->Unit(benchmark::kMillisecond);
BENCHMARK(Follow)
    ->Name("FirstTick")
    ->ArgName("bar")
    ->Arg(900)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argumentCount, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const App app(argumentCount, arguments);
    Engine(ObjectsInit)(1);
    MakeSong();
    Live::Open();
    Sequencer::Open();
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
    Engine(ObjectsClose)();
}
