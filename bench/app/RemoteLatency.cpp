// How long a button of the remote control takes, from its message to its note at another program: less than 5 ms. Then
// how exactly a song plays, without and with a stranger who floods the port. PlayTiming says how to measure.

#include <sys/resource.h>

#include <QNetworkProxy>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QThread>
#include <chrono>
#include <functional>
#include <memory>

#include "../../tests/engine/JackSession.h"
#include "../Lateness.h"
#include "live/keys/KeyAction.h"
#include "remote/Ghost.h"
#include "shared/engine/Engine.h"
#include "shared/program/Settings.h"
#include "shell/App.h"

namespace {

constexpr uint8_t buttonNote = 60, songNote = 100;

double Milliseconds() {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

/// Does the work with a connection on a thread of its own, while the program runs.
void AsPhone(const std::function<void(QTcpSocket&)>& work) {
    const std::unique_ptr<QThread> thread(QThread::create([&] {
        QTcpSocket socket;
        socket.setProxy(QNetworkProxy::NoProxy);
        socket.connectToHost(QHostAddress::LocalHost, Ghost::ReceivePort);
        if (!socket.waitForConnected()) return;
        socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
        work(socket);
    }));
    QEventLoop loop;
    QObject::connect(thread.get(), &QThread::finished, &loop, &QEventLoop::quit);
    thread->start();
    loop.exec();
    thread->wait();
}

void Say(QTcpSocket& socket, const QByteArray& bytes, int pauseMilliseconds) {
    socket.write(bytes);
    socket.waitForBytesWritten(100);
    QThread::msleep(pauseMilliseconds);
}

std::vector<double> Arrivals(const JackSession& listener, size_t from, uint8_t note) {
    std::vector<double> times;
    for (size_t i = from; i < listener.Count(); ++i)
        if (IsNoteOn(listener[i].bytes[0]) && listener[i].bytes[1] == note && listener[i].bytes[2] > 0)
            times.push_back(listener[i].time);
    return times;
}

void PrintButtons(const JackSession& listener) {
    std::vector<double> sent;
    AsPhone([&](QTcpSocket& socket) {
        for (int press = 0; press < 200; ++press) {
            sent.push_back(Milliseconds());
            Say(socket, "bt29\n", 20);
            Say(socket, "up29\n", 20);
        }
    });
    std::vector<double> delays = Arrivals(listener, 0, buttonNote);
    std::printf("%zu of %zu notes arrived; in ms:\n", delays.size(), sent.size());
    if (delays.empty() || delays.size() != sent.size()) return;
    for (size_t i = 0; i < sent.size(); ++i) delays[i] -= sent[i];
    Print("button", delays);
}

void PrintSong(const JackSession& listener, const char* name, const QByteArray& noise) {
    const size_t before = listener.Count();
    Engine(SmfPlay)(SequenceSlot::Song, 0, 0, 0, 0, 0, 0);
    AsPhone([&](QTcpSocket& socket) {
        for (const double end = Milliseconds() + 10'000; Milliseconds() < end;)
            Say(socket, socket.bytesToWrite() > 0 ? QByteArray() : noise, 1);
        socket.abort();
    });
    const std::vector<double> times = Arrivals(listener, before, songNote);
    if (times.empty()) return;
    Print(name, LatenessOf(times));
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    std::printf("most memory so far: %ld kB\n", usage.ru_maxrss);
}

}  // namespace

int main(int argumentCount, char** arguments) {
    const JackSession listener(96000, 32);
    const QTemporaryDir home;
    qputenv("HOME", home.path().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    App app(argumentCount, arguments);
    app.Open(EditionCode::Tavrolo);
    Ghost::ListenAddress = QHostAddress::LocalHost;
    Ghost::ReceivePort = 0;
    GlobalStuff::bRemoteEnabled = GlobalStuff::bDirectTouch = true;
    Ghost::ApplySetting();
    const int32_t destination = Listener(Engine(MidiPortGetNameDest));
    for (int32_t channel = 0; channel < 16; ++channel) Engine(MidiPortSetChannelDevice)(channel, destination);
    Engine(SetVoice)(0);
    StoreKeyAction({.SelectedKey = 43, .type1 = KeyActionType::Note, .note = buttonNote});
    PrintButtons(listener);

    for (int32_t ticks = 0; ticks < 72 * sixteenth; ticks += sixteenth) {
        Engine(SmfAddEventNoPointer)(SequenceSlot::Song, ticks, MidiStatus::NoteOn, songNote, 100, 0, "");
        Engine(SmfAddEventNoPointer)(SequenceSlot::Song, ticks + sixteenth / 2, MidiStatus::NoteOff, songNote, 0, 0,
                                     "");
    }
    Engine(SmfSetTempo)(SequenceSlot::Song, 120);
    PrintSong(listener, "quiet", {});
    PrintSong(listener, "flooded", QByteArray("bt99\nli99\nup01\nnonsense\n").repeated(1000));
    app.Close();
}
