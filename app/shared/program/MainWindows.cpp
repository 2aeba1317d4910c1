#include "shared/program/MainWindows.h"

#include <QApplication>
#include <QCloseEvent>
#include <QFileInfo>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QScreen>
#include <QTextEdit>
#include <algorithm>

#include "platform/Guarded.h"
#include "platform/KeyTable.h"
#include "platform/NumberField.h"
#include "shared/files/SongsAndStyles.h"
#include "shared/play/Transport.h"
#include "shared/program/Command.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

const MainWindowKind& KindOfWindow(int32_t id) {
    using namespace GlobalStuff;
    constexpr bool songView = true;
    static const std::array<MainWindowKind, WindowId::SongPlayer> kinds{{
        {"WindowSequencer",
         "Sequencer Main/Recorder View",
         {&SequencerLeft, &SequencerTop, &SequencerWidth, &SequencerHeight},
         songView},
        {"WindowStyle", "Style Editor"},
        {"WindowMultiVoices",
         "Multivoices",
         {&MultivoiceDefinitionLeft, &MultivoiceDefinitionTop, &MultivoiceDefinitionWidth,
          &MultivoiceDefinitionHeight}},
        {"WindowLive", "Live", {&LiveLeft, &LiveTop, &LiveWidth, &LiveHeight}},
        {"WindowSeqEventlist",
         "Sequencer Eventlist View",
         {&seqEventListLeft, &seqEventListTop, &seqEventListWidth, &seqEventListHeight},
         songView},
        {"WindowSeqRoll",
         "Sequencer Pianoroll View",
         {&seqRollLeft, &seqRollTop, &seqRollWidth, &seqRollHeight},
         songView},
        {"WindowSeqStaff",
         "Sequencer Staff View",
         {&seqStaffLeft, &seqStaffTop, &seqStaffWidth, &seqStaffHeight},
         songView},
        {"WindowSeqArranger",
         "Sequencer Arranger View",
         {&SeqArrangerLeft, &SeqArrangerTop, &SeqArrangerWidth, &SeqArrangerHeight},
         songView},
        {"WindowSeqKaraoke",
         "Sequencer Karaoke View",
         {&SeqKaraokeLeft, &SeqKaraokeTop, &SeqKaraokeWidth, &SeqKaraokeHeight},
         songView},
        {"WindowMirandol", "Mirandol"},
        {"WindowCrv", "Chords and Lyrics"},
    }};
    return kinds.at(static_cast<size_t>(id - WindowId::Sequencer));
}

MainWindow* GlobalStuff::OpenWindow(int32_t id) {
    if (const Command* open = Command::Find(KindOfWindow(id).item)) open->Run();
    return MainWindow::Find(id);
}

void GlobalStuff::DisplaySequencerWindow(MainWindow* view) {
    const QString file = QFileInfo(FileOfCurrentSong()).fileName();
    MainWindow::ForEach("Global.DisplaySequencerWindow", [&](MainWindow& window) {
        const MainWindowKind& kind = KindOfWindow(window.Id());
        if (CurrentSeqId == SequenceSlot::Loops) window.ShowLoops();
        if (!kind.isSongView || (view && view != &window)) return;
        window.setWindowTitle(QString(kind.title) + " - " + (file.isEmpty() ? "Untitled" : file));
        window.ShowSong();
    });
}

void GlobalStuff::DisplayStyle() {
    MainWindow::ForEach("MainWindow.ShowStyle", [](MainWindow& window) { window.ShowStyle(); });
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

MainWindow* MainWindow::Find(int32_t id) {
    for (const auto& window : all_)
        if (window && window->Id() == id) return window;
    return nullptr;
}

MainWindow::MainWindow(int32_t id) : id_(id) {
    const MainWindowKind& kind = KindOfWindow(id);
    setWindowTitle(kind.title);
    ShowMenus(true);
    if (const auto& stored = kind.stored; stored.left)
        SetStoredPlace({*stored.left, *stored.top, *stored.width, *stored.height});
    Count();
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

void MainWindow::resizeEvent(QResizeEvent* event) {
    OrderedWindow::resizeEvent(event);
    const MainWindowKind::Settings& stored = KindOfWindow(id_).stored;
    const QSize size = FormSize();
    const QSize screen = QGuiApplication::primaryScreen()->size();
    const bool fillsScreen = isFullScreen() || size.width() >= screen.width() || size.height() >= screen.height() - 50;
    if (!stored.width || fillsScreen || size.width() < 100 || size.height() < 100) return;
    *stored.width = size.width();
    *stored.height = size.height();
}

bool MainWindow::MayClose() {
    if (GlobalStuff::bClosing) return true;
    if (!AgreesToClose()) return false;
    return GlobalStuff::windowsOpenCount > 1 ? OfferToSave() : GlobalStuff::MayQuit();
}

void MainWindow::closeEvent(QCloseEvent* event) {
    NumberField::EndEdit();
    const bool closes = open_ && Guarded("MainWindow.CancelClose", [this] { return MayClose(); });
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
    if (const auto& stored = KindOfWindow(id_).stored; stored.left && !isFullScreen()) {
        *stored.left = StoredPlace().left();
        *stored.top = StoredPlace().top();
    }
    Forget();
    if (!IsKept()) deleteLater();
}

bool MainWindow::Reopen() {
    if (IsKept()) Count();
    return open_;
}

void MainWindow::Count() {
    open_ = true;
    all_.push_back(this);
    GlobalStuff::WindowsOpen(1);
}

void MainWindow::Forget() {
    open_ = false;
    std::erase_if(all_, [this](const auto& window) { return !window || window == this; });
    if (GlobalStuff::foreGroundWindow == id_) GlobalStuff::foreGroundWindow = -1;
    GlobalStuff::WindowsOpen(-1);
}
