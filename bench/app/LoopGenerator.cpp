// What the loop generator's window costs while all channels play and a take is recorded.

#include <benchmark/benchmark.h>

#include <QCheckBox>
#include <algorithm>
#include <chrono>
#include <ctime>
#include <thread>

#include "WindowBench.h"
#include "mirandol/MirandolPhone.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"

using namespace GlobalStuff;

namespace {

double ThreadSeconds() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

/// Ticks come at their usual distance, of which only their processor time counts. The longest moves the bold part.
void Tick(benchmark::State& state) {
    double longest = 0;
    for (auto run : state) {
        const double start = ThreadSeconds();
        MirandolPlay.Run();
        const double seconds = ThreadSeconds() - start;
        state.SetIterationTime(seconds);
        longest = std::max(longest, seconds);
        std::this_thread::sleep_for(std::chrono::milliseconds(15));
    }
    state.counters["longest ms"] = longest * 1000;
}
BENCHMARK(Tick)->UseManualTime()->Iterations(1000)->Unit(benchmark::kMillisecond);

/// After each edit of a loop, and when the window comes to the front.
void FillPopUps(benchmark::State& state) {
    for (auto run : state) MirandolPhone::Window()->ShowLoops();
}
BENCHMARK(FillPopUps)->Unit(benchmark::kMillisecond);

void Prepare() {
    LoadMidiFile(App::applicationDirPath() + "/resources/Files/midiloops.mid", SequenceSlot::Loops);
    MirandolPhone::Open();
    for (auto* box : MirandolPhone::Window()->findChildren<QCheckBox*>())
        if (!box->objectName().startsWith("chkMute")) box->setChecked(true);
    MirandolPhone::Window()->findChild<PushButton*>("btnPlay")->click();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Mirandol, Prepare); }
