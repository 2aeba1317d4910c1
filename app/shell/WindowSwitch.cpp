#include <QMenuBar>
#include <QTimer>

#include "platform/Guarded.h"
#include "shared/engine/Engine.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/music/Channels.h"
#include "shared/play/Transport.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shell/App.h"

void GlobalStuff::SetWindow(int32_t id) {
    Guarded("Global.SetWindow", [id] {
        bPlaylistPlaying = false;
        StopPlayingAndWait();
        if (CurrentWindow == WindowId::StyleEditor && id != WindowId::StyleEditor) UnmuteAll();
        CurrentWindow = id;
        if (id == WindowId::Live || id == WindowId::Mirandol) CurrentSeqId = SequenceSlot::Song;
        App::Instance().Menus.ShowItems(id, ProductCode);
        Engine(SetWindow)(id);
        if (id == WindowId::Live && Engine(IsPlaying)() == 0) Engine(SendControlData)();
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

bool GlobalStuff::MayQuit() { return App::Instance().CancelClose(); }

void MainWindow::ShowMenus(bool show) {
    menuBar()->clear();
    if (show) App::Instance().Menus.PutInto(*menuBar());
    menuBar()->setVisible(show);
}
