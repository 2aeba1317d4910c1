#pragma once

#include <QFile>
#include <QTabWidget>

#include "ProgramTest.h"
#include "shared/program/Settings.h"

/// Turns to a tab of the open settings window.
inline void ShowTab(const QString& caption) {
    auto& panel = Control<QTabWidget>("TabPanel1");
    for (int tab = 0; tab < panel.count(); ++tab)
        if (panel.tabText(tab) == caption) return panel.setCurrentIndex(tab);
    ADD_FAILURE() << "no tab " << caption.toStdString();
}

/// Opens the settings, does the work on a tab, and leaves with Exit.
inline void InPreferences(const QString& tab, const std::function<void()>& work) {
    InDialog([] { RunMenuItem("FilePreference"); },
             [&] {
                 ShowTab(tab);
                 work();
                 Click("btnExit");
             });
    RunEventLoop();
}

/// What the end of the program would write.
inline QByteArray Configuration() {
    QFile file(ProgramTest::File("now.cfg"));
    EXPECT_TRUE(GlobalStuff::SaveConfiguration(file.fileName()) && file.open(QIODevice::ReadOnly));
    return file.readAll();
}
