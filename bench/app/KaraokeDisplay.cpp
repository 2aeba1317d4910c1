// How fast the karaoke display is at 1920 x 1080 pixels. 10,000 syllables must be laid out within 30 ms, a full page
// with outline and picture be drawn within 12, and a syllable change its colour within 2.

#include <benchmark/benchmark.h>

#include <QThreadPool>

#include "WindowBench.h"
#include "shared/engine/Engine.h"
#include "views/lyrics/Karaoke.h"

namespace {

constexpr int32_t syllables = 10'000, ticksApart = 240;
constexpr QSize screen{1920, 1080};

/// Its lines fill the screen's width.
void MakeSong() {
    Engine(SmfInit)(0);
    for (int32_t i = 0; i < syllables; ++i) {
        const QByteArray text = QByteArray(1, char('a' + i % 26)) + "aeiou"[i / 26 % 5] + "lmnrst"[i / 130 % 6];
        Engine(SmfAddEventNoPointer)(0, (i + 1) * ticksApart, MetaType::Lyric, 0, 0, 0,
                                     QByteArray(text + (i % 2 ? " " : "")));
    }
}

void ShowWithPicture(Karaoke& display) {
    display.resize(screen);
    display.show();
    display.InitKaraokeText(true, true);
    display.ChoosePicture(QCoreApplication::applicationDirPath() + "/resources/MIDI files/Tenerife1.jpg");
    display.findChild<QThreadPool*>()->waitForDone();
    QCoreApplication::processEvents();
}

void LayOut(benchmark::State& state) {
    for (auto _ : state)
        state.counters["syllables"] = double(LayOutLyrics({.width = screen.width()}).KaraokeText.size());
}
BENCHMARK(LayOut)->Unit(benchmark::kMillisecond);

void DrawPage(benchmark::State& state) {
    Karaoke display(nullptr);
    ShowWithPicture(display);
    for (auto _ : state) display.Refresh();
    state.counters["pixels"] = display.width() * display.height();
}
BENCHMARK(DrawPage)->Unit(benchmark::kMillisecond);

void ColourSyllable(benchmark::State& state) {
    Karaoke display(nullptr);
    ShowWithPicture(display);
    int32_t ticks = 0;
    for (auto _ : state) {
        display.LiveDisplay(ticks += ticksApart);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(ColourSyllable)->Iterations(2000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, MakeSong); }
