// How long the program takes, every 15 ms, to follow a playing song of 100,000 events.

#include <benchmark/benchmark.h>

#include <chrono>
#include <thread>

#include "LongSong.h"
#include "WindowBench.h"
#include "live/Live.h"
#include "sequencer/Sequencer.h"
#include "shared/engine/Engine.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

namespace {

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

void Prepare() {
    MakeLongSong();
    Live::Open();
    Sequencer::Open();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
