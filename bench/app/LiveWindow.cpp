// How fast the live window is at 1918 x 1292 pixels. A key must reach the engine within 5 ms, and the whole surface be
// drawn anew within 8.

#include <benchmark/benchmark.h>

#include "WindowBench.h"
#include "live/Live.h"

namespace {

void PressAndRelease(benchmark::State& state) {
    auto& keys = *Live::Window()->findChild<LiveKeys*>();
    for (auto _ : state) {
        keys.ProcessKey(2, 18, 0);  // the key "1"
        keys.ProcessKey(2, 18, 1);
    }
}
BENCHMARK(PressAndRelease)->Unit(benchmark::kMillisecond);

void Redraw(benchmark::State& state) {
    auto& surface = *Live::Window()->findChild<KeySurface*>();
    for (auto _ : state) surface.Refresh();
}
BENCHMARK(Redraw)->Unit(benchmark::kMillisecond);

void ShowAnotherMenu(benchmark::State& state) {
    auto& surface = *Live::Window()->findChild<KeySurface*>();
    const std::array<KeyLabel, 78> labels = surface.Labels();
    std::array<KeyLabel, 78> others = labels;
    for (KeyLabel& label : others) label.KeyText += " 2";
    for (auto _ : state) {
        surface.SetLabels(others);
        surface.SetLabels(labels);
    }
    state.SetItemsProcessed(2 * state.iterations());
}
BENCHMARK(ShowAnotherMenu)->Unit(benchmark::kMillisecond);

void Prepare() {
    Live::Open();
    Live::Window()->SetFormSize({1918, 1292});
    QCoreApplication::processEvents();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
