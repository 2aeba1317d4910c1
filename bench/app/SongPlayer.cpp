// How fast the song player is with a sheet of 200 bars. Play must start it within 150 ms, and a tick of its timer take
// less than 1.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "WindowBench.h"
#include "shared/play/Transport.h"
#include "song/Crv.h"

namespace {

void Start(benchmark::State& state) {
    for (auto _ : state) {
        if (!Crv::Window()->Play()) return state.SkipWithError("The sheet does not play");
        state.PauseTiming();
        Crv::Window()->Stop();
        state.ResumeTiming();
    }
}
BENCHMARK(Start)->Iterations(10)->Unit(benchmark::kMillisecond);

/// Half a minute at the highest tempo. Only the ticks' own time counts.
void Tick(benchmark::State& state) {
    Crv::Window()->SetTempo(250);
    Crv::Window()->Play();
    double longest = 0;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        GlobalStuff::CrvPlay.Run();
        const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
        state.SetIterationTime(took.count());
        longest = std::max(longest, took.count());
        QCoreApplication::processEvents();
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    state.counters["longest ms"] = longest * 1000;
    Crv::Window()->Stop();
}
BENCHMARK(Tick)->UseManualTime()->Iterations(2000)->Unit(benchmark::kMillisecond);

void Prepare() {
    Crv::Open();
    Crv::Window()->ChooseStyle(QCoreApplication::applicationDirPath() + "/resources/Styles/Rumba.sty");
    Crv::Window()->findChild<CTextField*>()->SetText(
        QString(".C,,Am    |F,,G7    |C,Em,F,G |C   |\r Sing a    song of   six       pence\r").repeated(50));
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
