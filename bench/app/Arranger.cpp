// How fast the arranger shows, follows and generates a song of 1,000 bars with a full band.

#include <benchmark/benchmark.h>

#include "WindowBench.h"
#include "sequencer/arranger/SeqArranger.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"

namespace {

constexpr int32_t bars = 1'000;

ArrangerGrid& Grid() { return *SeqArranger::Window()->findChild<ArrangerGrid*>(); }
void PressGenerate() { SeqArranger::Window()->findChild<PushButton*>("btnGenerate")->click(); }

void Page(benchmark::State& state) {
    for (auto run : state) Grid().TurnTo(static_cast<int32_t>(state.range()));
}
BENCHMARK(Page)->Arg(1)->Arg(bars - 95)->Unit(benchmark::kMillisecond);

void Mark(benchmark::State& state) {
    Grid().TurnTo(1);
    int32_t bar = 0;
    for (auto run : state) Grid().MarkBar(++bar % 50 + 1);
}
BENCHMARK(Mark)->Unit(benchmark::kMillisecond);

void Generate(benchmark::State& state) {
    for (auto run : state) PressGenerate();
}
BENCHMARK(Generate)->Unit(benchmark::kMillisecond);

void Prepare() {
    Engine(SmfInit)(0);
    const QString style = QApplication::applicationDirPath() + "/resources/Styles/Country.sty";
    Engine(SmfAddEventNoPointer)(0, 0, PseudoEventStatus::Style, 0, 0, 0, style.toUtf8());
    for (int32_t half = 0; half < 2 * bars; ++half)
        Engine(SmfAddEventNoPointer)(0, half * 960, PseudoEventStatus::Chord, half * 5 % 12, 0, -1, "");
    GlobalStuff::LoadSequenceStyles(0);
    SeqArranger::Open();
    PressGenerate();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
