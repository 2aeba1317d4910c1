#include "ProgramTest.h"

#include <QDir>
#include <QScopeGuard>
#include <QTest>
#include <stdexcept>

#include "SharedState.h"
#include "platform/Guarded.h"
#include "remote/Ghost.h"
#include "shared/music/Keyboard.h"
#include "shared/play/Transport.h"
#include "shared/program/Log.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"
#include "shell/App.h"

using namespace GlobalStuff;

namespace {

int64_t now = 0;
QStringList failures;

void Advance(int32_t milliseconds) {
    now += milliseconds;
    Engine(ZephTestAdvance)(1000 * milliseconds);
}

void CloseWindows() {
    MainWindow::ForEach("ProgramTest.CloseWindows", [](MainWindow& window) { window.CloseForReopening(); });
    for (QWidget* window : QApplication::topLevelWidgets())
        if (qobject_cast<MainWindow*>(window)) window->deleteLater();  // also those that closing only hides
    RunEventLoop();
}

void StartEmpty(int32_t edition, const QString& folder) {
    ProductCode = edition;
    fDocuments = folder + '/';
    QDir(folder).mkdir("Styles");
    OpenLog(folder);
    InitKeyChords();
    Engine(ObjectsInit)(edition);
    Engine(SmfInit)(SequenceSlot::Song);
    ReadPreferences();
    KeyboardPoll.Enabled = true;
}

void StartDelivered(int32_t edition) {
    EXPECT_TRUE(App::Instance().Open(edition));
    StopTickers();
    CloseWindows();
}

std::vector<QByteArray> TakeMessages() {
    std::vector<QByteArray> messages;
    QByteArray room(1024, '\0');
    while (const int32_t size = Engine(ZephTestSent)(nullptr, nullptr, RoomIn(room), int32_t(room.size())))
        messages.push_back(room.left(size));
    return messages;
}

}  // namespace

ProgramTest::ProgramTest(int32_t edition, UserFolder folder) : restore_(KeepSharedState()) {
    qputenv("HOME", home_.path().toUtf8());
    Now = [] { return now; };
    WaitAMillisecond = [] { Advance(1); };
    Ghost::ListenAddress = QHostAddress::LocalHost;
    Ghost::ReceivePort = 0;
    Engine(ZephTestMidi)(1, 1, 1);
    if (folder == UserFolder::Delivered)
        StartDelivered(edition);
    else
        StartEmpty(edition, home_.path());
}

ProgramTest::~ProgramTest() {
    Ghost::RemoteConnectionClose();
    CloseWindows();
    StopPlayingAndWait();
    StopTickers();
    QEvent keysComeUp(QEvent::WindowUnblocked);
    QCoreApplication::sendEvent(&Boxes, &keysComeUp);
    Engine(ObjectsClose)();
    for (const auto& restore : restore_) restore();
}

QString ProgramTest::File(const QString& name) { return fDocuments + name; }

MainWindow& ProgramTest::Open(int32_t windowId) {
    MainWindow* window = OpenWindow(windowId);
    if (!window || !QTest::qWaitForWindowActive(window)) throw std::runtime_error("the window has not opened");
    return *window;
}

void ProgramTest::Pass(int32_t milliseconds) {
    for (int32_t time = 0; time < milliseconds; time += 15) {
        Advance(15);
        RunTickers();
        RunEventLoop();
    }
}

QString FailuresIn(const std::function<void()>& work) {
    const FailureReport before = ReportFailuresTo([](const char* place, const std::exception*) { failures += place; });
    const auto end = qScopeGuard([before] { ReportFailuresTo(before); });
    work();
    return std::exchange(failures, {}).join('\n');
}

std::string Sent() {
    QByteArrayList texts;
    for (const QByteArray& message : TakeMessages()) texts += message.toHex(' ');
    return texts.join(", ").toStdString();
}

std::string SentNotes() {
    std::string notes;
    for (const QByteArray& message : TakeMessages()) {
        const uint8_t* bytes = BytesOf(message);
        if (IsNote(bytes[0])) notes += (IsNoteOn(bytes[0]) && bytes[2] ? "+" : "-") + std::to_string(bytes[1]) + ' ';
    }
    return notes;
}

void Receive(std::initializer_list<uint8_t> message) {
    Engine(ZephTestReceive)(0, message.begin(), int32_t(message.size()));
}

int32_t AddEvent(int32_t slot, int32_t ticks, int32_t status, int32_t value1, int32_t value2, int32_t value3) {
    return Engine(SmfAddEventNoPointer)(slot, ticks, status, value1, value2, value3, "");
}

int32_t AddText(int32_t slot, int32_t ticks, int32_t status, const QByteArray& text) {
    return Engine(SmfAddEventNoPointer)(slot, ticks, status, 0, 0, 0, text);
}

QByteArray SavedBytes(int32_t slot) {
    const bool changed = Engine(SmfIsDirty)(slot);
    const bool style = SequenceSlot::IsStyle(slot);
    const int32_t own = style ? slot - SequenceSlot::FirstStyle : slot;
    QByteArray bytes((style ? Engine(StyleSavePrepare) : Engine(SmfSavePrepare))(own, ""), '\0');
    (style ? Engine(StyleSaveGetBuffer) : Engine(SmfSaveGetBuffer))(own, RoomIn(bytes), int32_t(bytes.size()));
    if (changed) Engine(SmfSetDirty)(slot);
    return bytes;
}

QString UndoName(int32_t slot) { return TextOf(Engine(SmfGetUndoDescription), slot); }

QString StyleFile(const QString& name) { return QCoreApplication::applicationDirPath() + "/resources/Styles/" + name; }
