// How fast the style editor shows another variation or track of a delivered style, painting included.

#include "style/editor/StyleEditor.h"

#include <benchmark/benchmark.h>

#include <QMouseEvent>

#include "WindowBench.h"
#include "shared/files/SongsAndStyles.h"

namespace {

void Variation(benchmark::State& state) {
    int32_t count = 0;
    for (auto run : state) {
        StyleEditor::Window()->SelectVariation(++count % 4 + 1);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(Variation)->Unit(benchmark::kMillisecond);

void Track(benchmark::State& state) {
    int32_t count = 0;
    for (auto run : state) {
        QMouseEvent press(QEvent::MouseButtonPress, {}, {}, Qt::LeftButton, Qt::LeftButton, {});
        const QString label = "lblTrackNr" + QString::number(8 + ++count % 8);
        QCoreApplication::sendEvent(StyleEditor::Window()->findChild<QLabel*>(label), &press);
        QCoreApplication::processEvents();
    }
}
BENCHMARK(Track)->Unit(benchmark::kMillisecond);

void Prepare() {
    if (!GlobalStuff::UseStyle(QApplication::applicationDirPath() + "/resources/Styles/Country.sty", 0))
        qFatal("The style can't be loaded");
    StyleEditor::Open();
    StyleEditor::Window()->findChild<PushButton*>("btnAdvanced")->click();
}

}  // namespace

int main(int count, char** arguments) { return RunWindowBench(count, arguments, EditionCode::Tavrolo, Prepare); }
