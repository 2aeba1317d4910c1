#include <QMenuBar>
#include <QTimer>

#include "platform/Guarded.h"
#include "shared/Engine.h"
#include "shared/MainWindows.h"
#include "shared/Program.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"
#include "shell/App.h"

void GlobalStuff::SetWindow(int32_t id) {
    Guarded("Global.SetWindow", [id] {
        bPlaylistPlaying = false;
        StopPlayingAndWait();
        if (CurrentWindow == 2 && id != 2)
            for (int32_t channel = 0; channel < 16; ++channel) Engine(SetChannelMute)(channel, 0);
        CurrentWindow = id;
        if (id == 4 || id == 10) CurrentSeqId = 0;
        App::Instance().Menus.ShowItems(id, ProductCode);
        Engine(SetWindow)(id);
        if (id == 4 && Engine(IsPlaying)() == 0) Engine(SendControlData)();
    });
}

void GlobalStuff::WindowsOpen(int32_t delta) {
    windowsOpenCount += delta;
    if (windowsOpenCount > 0) return;
    // The settings close the live window and open it again, so the count is looked at again afterwards.
    QTimer::singleShot(0, qApp, [] {
        if (windowsOpenCount == 0) QCoreApplication::quit();
    });
}

bool GlobalStuff::MayCloseWindow() { return windowsOpenCount > 1 || App::Instance().CancelClose(); }

void MainWindow::ShowMenus(bool show) {
    menuBar()->clear();
    if (show) App::Instance().Menus.PutInto(*menuBar());
    menuBar()->setVisible(show);
}
