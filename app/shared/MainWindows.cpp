#include "shared/MainWindows.h"

#include <QCloseEvent>
#include <algorithm>

#include "platform/Guarded.h"
#include "platform/NumberField.h"
#include "shared/Program.h"
#include "shared/Transport.h"

MainWindow::MainWindow(int32_t id, bool* openFlag) : id_(id), openFlag_(openFlag) {
    ShowMenus(true);
    all_.push_back(this);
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
    const bool closes = open_ && (GlobalStuff::bClosing || AgreesToClose()) && GlobalStuff::MayCloseWindow();
    event->setAccepted(closes);
    if (closes) Leave();
}

void MainWindow::CloseForReopening() {
    NumberField::EndEdit();
    hide();
    Leave();
}

void MainWindow::Leave() {
    Guarded("MainWindow.Close", [this] {
        GlobalStuff::StopPlayingAndWait();
        Closing();
    });
    open_ = false;
    std::erase(all_, this);
    if (openFlag_) *openFlag_ = false;
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
    GlobalStuff::WindowsOpen(-1);
    deleteLater();
}
