#include "shared/program/Karaoke.h"

#include "shared/music/Texts.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Settings.h"

void GlobalStuff::DisplayKaraokeSettings() {
    Unicode = SaveUnicode;
    MainWindow::ForEach("MainWindow.ShowKaraokeSettings", [](MainWindow& window) { window.ShowKaraokeSettings(); });
}
