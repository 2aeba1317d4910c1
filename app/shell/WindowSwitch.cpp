#include "platform/Guarded.h"
#include "shared/Engine.h"
#include "shared/MainWindows.h"
#include "shared/Transport.h"

void GlobalStuff::SetWindow(int32_t id) {
    Guarded("Global.SetWindow", [id] {
        bPlaylistPlaying = false;
        StopPlayingAndWait();
        if (CurrentWindow == 2 && id != 2)
            for (int32_t channel = 0; channel < 16; ++channel) Engine(SetChannelMute)(channel, 0);
        CurrentWindow = id;
        Engine(SetWindow)(id);
    });
}

void GlobalStuff::WindowsOpen(int32_t delta) { windowsOpenCount += delta; }

bool GlobalStuff::MayCloseWindow() { return true; }

void MainWindow::ShowMenus(bool /*show*/) {}
