// How fast the style editor shows another variation or track of a delivered style, painting included.

#include "style/editor/StyleEditor.h"

#include <benchmark/benchmark.h>

#include <QMouseEvent>

#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/program/Program.h"
#include "shell/App.h"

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

}  // namespace

int main(int argumentCount, char** arguments) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    App app(argumentCount, arguments);
    GlobalStuff::ProductCode = EditionCode::Tavrolo;
    Engine(ObjectsInit)(EditionCode::Tavrolo);
    if (!GlobalStuff::UseStyle(QApplication::applicationDirPath() + "/resources/Styles/Country.sty", 0)) return 1;
    StyleEditor::Open();
    StyleEditor::Window()->findChild<PushButton*>("btnAdvanced")->click();
    benchmark::Initialize(&argumentCount, arguments);
    benchmark::RunSpecifiedBenchmarks();
    StyleEditor::Window()->CloseForReopening();
    Engine(ObjectsClose)();
}
