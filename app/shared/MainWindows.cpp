#include "shared/MainWindows.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTextEdit>
#include <algorithm>

#include "platform/Guarded.h"
#include "platform/KeyTable.h"
#include "platform/NumberField.h"
#include "shared/Program.h"
#include "shared/SongsAndStyles.h"
#include "shared/Transport.h"

namespace {

QString SongViewName(int32_t window) {
    switch (window) {
        case 1:
            return "Sequencer Main/Recorder View";
        case 5:
            return "Sequencer Eventlist View";
        case 6:
            return "Sequencer Pianoroll View";
        case 7:
            return "Sequencer Staff View";
        case 8:
            return "Sequencer Arranger View";
        case 9:
            return "Sequencer Karaoke View";
        default:
            return {};
    }
}

}  // namespace

void GlobalStuff::DisplaySequencerWindow(MainWindow* view) {
    const QString file = QFileInfo(bEditStyleTrack ? OpenedStyleFile : OpenedMidiFile).fileName();
    MainWindow::ForEach("Global.DisplaySequencerWindow", [&](MainWindow& window) {
        const QString name = SongViewName(window.Id());
        if (name.isEmpty() || (view && view != &window)) return;
        window.setWindowTitle(name + " - " + (file.isEmpty() ? "Untitled" : file));
        window.ShowSong();
    });
}

bool GlobalStuff::TextHasFocus() {
    const QWidget* control = QApplication::focusWidget();
    return qobject_cast<const QLineEdit*>(control) || qobject_cast<const QTextEdit*>(control) ||
           qobject_cast<const QPlainTextEdit*>(control);
}

GlobalStuff::Ticker GlobalStuff::KeyboardPoll{"CKeyboardPoll", PollKeyboard};

void GlobalStuff::PollKeyboard() {
    MainWindow::ForEach("MainWindow.TakeKeys", [](MainWindow& window) {
        const bool front = window.Id() == foreGroundWindow && window.isActiveWindow();
        window.TakeKeys(front && !bClosing && !QApplication::activePopupWidget() && !TextHasFocus());
    });
}

void MainWindow::ForEach(const char* place, const std::function<void(MainWindow&)>& work) {
    const auto windows = all_;  // work may open and close some
    for (const auto& window : windows)
        if (window && window->IsOpen()) Guarded(place, [&] { work(*window); });
}

MainWindow::MainWindow(int32_t id, bool* openFlag) : id_(id), openFlag_(openFlag) {
    ShowMenus(true);
    all_.push_back(this);
    if (openFlag_) *openFlag_ = true;
    GlobalStuff::WindowsOpen(1);
}

MainWindow::~MainWindow() {
    if (open_) Forget();  // it could not be made whole
}

void MainWindow::Activate(bool back) {
    if (!back) GlobalStuff::SetWindow(id_);
    GlobalStuff::foreGroundWindow = id_;
}

void MainWindow::Deactivate(OrderedWindow* /*next*/) {
    TakeKeys(false);
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
}

void MainWindow::TakeKeys(bool mayPress) {
    const QPointer<MainWindow> self = this;  // a key may open a dialog, and the window be closed meanwhile
    for (int32_t key = 0; self && key < std::ssize(keysDown_); ++key) {
        const bool down = mayPress && KeyTable::IsDown(key);
        if (std::exchange(keysDown_.at(key), down) != down)
            Guarded("MainWindow.KeyChanged", [&] { KeyChanged(key, down); });
    }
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
    TakeKeys(false);
    Guarded("MainWindow.Close", [this] {
        GlobalStuff::StopPlayingAndWait();
        Closing();
    });
    Forget();
    deleteLater();
}

void MainWindow::Forget() {
    open_ = false;
    std::erase_if(all_, [this](const auto& window) { return !window || window == this; });
    if (openFlag_) *openFlag_ = false;
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
    GlobalStuff::WindowsOpen(-1);
}
