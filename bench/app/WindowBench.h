#pragma once

#include <benchmark/benchmark.h>

#include <cstdint>
#include <functional>

#include "shared/engine/Engine.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shell/App.h"

/// The main function of a bench of windows: makes the program and its engine, without a screen and without the user's
/// files, lets `prepare` load songs and open windows, and runs the benchmarks.
inline int RunWindowBench(int argumentCount, char** arguments, int32_t edition, const std::function<void()>& prepare) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const App app(argumentCount, arguments);
    benchmark::Initialize(&argumentCount, arguments);
    GlobalStuff::ProductCode = edition;
    Engine(ObjectsInit)(edition);
    prepare();
    benchmark::RunSpecifiedBenchmarks();
    MainWindow::ForEach("WindowBench.Close", [](MainWindow& window) { window.CloseForReopening(); });
    Engine(ObjectsClose)();
    return 0;
}
