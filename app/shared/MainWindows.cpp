#include "shared/MainWindows.h"

#include <QCloseEvent>

#include "platform/Guarded.h"
#include "platform/NumberField.h"
#include "shared/Transport.h"

MainWindow::MainWindow(int32_t id, bool* openFlag) : id_(id), openFlag_(openFlag) {
    ShowMenus(true);
    if (openFlag_) *openFlag_ = true;
    GlobalStuff::WindowsOpen(1);
}

void MainWindow::Activate(bool back) {
    if (!back) GlobalStuff::SetWindow(id_);
    GlobalStuff::foreGroundWindow = id_;
}

void MainWindow::Deactivate(OrderedWindow* /*next*/) {
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
}

void MainWindow::closeEvent(QCloseEvent* event) {
    NumberField::EndEdit();
    if (!open_ || !AgreesToClose() || !GlobalStuff::MayCloseWindow()) return event->ignore();
    Guarded("MainWindow.Close", [this] {
        GlobalStuff::StopPlayingAndWait();
        Closing();
    });
    open_ = false;
    if (openFlag_) *openFlag_ = false;
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
    GlobalStuff::WindowsOpen(-1);
    deleteLater();
}
