#pragma once

#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "Messages.h"
#include "ZephTest.h"
#include "shared/Engine.h"
#include "shared/Program.h"

/// A test with a fresh engine and an empty user data folder of the full arranger.
struct WithEngine : testing::Test {
    explicit WithEngine(int32_t edition = 1) {
        GlobalStuff::ProductCode = edition;
        GlobalStuff::fDocuments = Folder.path() + '/';
        QDir(Folder.path()).mkdir("Styles");
        Engine(ZephTestMidi)(0, 0, 0);
        Engine(ObjectsInit)(edition);
    }
    ~WithEngine() override { Engine(ObjectsClose)(); }

    QString File(const QString& name) const { return Folder.filePath(name); }

    Messages Boxes;
    QTemporaryDir Folder;
};
