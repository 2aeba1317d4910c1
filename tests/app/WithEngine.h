#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "Messages.h"
#include "ZephTest.h"
#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/program/Program.h"

/// A test with a fresh engine and an empty user data folder of the full arranger. It fails with every handler that
/// does.
struct WithEngine : testing::Test {
    explicit WithEngine(int32_t edition = 1) {
        GlobalStuff::ProductCode = edition;
        GlobalStuff::fDocuments = Folder.path() + '/';
        QDir(Folder.path()).mkdir("Styles");
        Engine(ZephTestMidi)(0, 0, 0);
        Engine(ObjectsInit)(edition);
    }
    ~WithEngine() override {
        Engine(ObjectsClose)();
        ReportFailuresTo(Log);
    }

    QString File(const QString& name) const { return Folder.filePath(name); }

    FailureReport Log =
        ReportFailuresTo([](const char* place, const std::exception*) { ADD_FAILURE() << "A failure in " << place; });
    Messages Boxes;
    QTemporaryDir Folder;
};
