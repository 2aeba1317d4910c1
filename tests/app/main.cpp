#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "platform/Guarded.h"
#include "shell/App.h"

int main(int argumentCount, char** arguments) {
    testing::InitGoogleTest(&argumentCount, arguments);
    if (GTEST_FLAG_GET(list_tests)) return RUN_ALL_TESTS();
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qunsetenv("XDG_CONFIG_HOME");  // may name the real folder of documents
    const App app(argumentCount, arguments);
    ReportFailuresTo([](const char* place, const std::exception* failure) {
        ADD_FAILURE() << "A failure in " << place << ": " << (failure ? failure->what() : "unknown");
    });
    return RUN_ALL_TESTS();
}
