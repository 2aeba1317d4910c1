// How fast the tweaker converts a folder of 1,000 songs of 50 kB, how long a click on Cancel would wait at most, and
// whether memory grows. The processor time is the program's; what the real time has more is the disk's.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>

#include "WindowBench.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/MainWindows.h"
#include "tweaker/Conversion.h"
#include "tweaker/Rule.h"

namespace {

constexpr int32_t songs = 1'000, notes = 6'400;

void MakeSongs(const QDir& folder) {
    Engine(SmfInit)(0);
    for (int32_t note = 0; note < notes; ++note) {
        Engine(SmfAddEventNoPointer)(0, note * 60, MidiStatus::NoteOn + note % 16, 30 + note % 60, 100, 0, "");
        Engine(SmfAddEventNoPointer)(0, note * 60 + 50, MidiStatus::NoteOff + note % 16, 30 + note % 60, 0, 0, "");
    }
    GlobalStuff::SaveMidiFile(folder.filePath("0.mid"), 0);
    for (int32_t song = 1; song < songs; ++song)
        QFile::copy(folder.filePath("0.mid"), folder.filePath(QString("%1.mid").arg(song)));
}

/// Every note gets another channel and is moved into one octave.
void MakeScheme() {
    for (int32_t channel = 0; channel < 16; ++channel) {
        const TweakerRule rule{.kind = TweakerRule::ByChannel,
                               .channel = channel,
                               .newChannel = 15 - channel,
                               .lowKey = 48,
                               .highKey = 59,
                               .outsideAction = 2};
        rule.Store(Engine(TweakerAddRule)());
    }
}

long PeakKilobytes() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

void Folder(benchmark::State& state) {
    const QTemporaryDir from, to;
    MakeSongs(from.path());
    MakeScheme();
    QElapsedTimer sinceEvents;
    qint64 longestWait = 0;
    long earlyPeak = 0;
    int32_t turns = 0;
    QTimer user;
    user.callOnTimeout([&] {
        longestWait = std::max(longestWait, sinceEvents.restart());
        if (++turns == songs / 10) earlyPeak = PeakKilobytes();
    });
    user.start(0);
    sinceEvents.start();
    for (auto run : state)
        if (!ConvertFolder(Tweaked::Songs, from.path(), to.path())) state.SkipWithError("The run ended early");
    state.counters["song_kB"] = double(QFileInfo(to.filePath("0.mid")).size()) / 1000;
    state.counters["cancel_ms"] = double(longestWait);
    state.counters["growth_kB"] = double(PeakKilobytes() - earlyPeak);
}
BENCHMARK(Folder)->Iterations(1)->Unit(benchmark::kMillisecond);

void Prepare() { GlobalStuff::OpenWindow(WindowId::Sequencer); }

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
