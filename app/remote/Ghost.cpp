#include "remote/Ghost.h"

#include <QApplication>
#include <QNetworkProxy>
#include <QPointer>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <chrono>
#include <utility>

#include "platform/Forms.h"
#include "platform/Peer.h"
#include "platform/Progress.h"
#include "remote/RemoteForm.h"
#include "shared/play/Transport.h"
#include "shared/program/Log.h"
#include "shared/program/MainWindows.h"
#include "shared/program/Program.h"
#include "shared/program/Settings.h"

using namespace GlobalStuff;

namespace {

// Whatever a stranger sends or leaves unread, it takes no more than this.
constexpr qint64 bytesAPass = 64;  // of the event loop: a dozen messages
constexpr qint64 mostUnread = 4096;
constexpr qint64 mostUnsent = 4'000'000;
constexpr int logLinesASecond = 20;
constexpr qsizetype longestLogLine = 100;

// A phone that is out of reach for so long loses the keys that it holds, but may come back without connecting again.
constexpr std::chrono::milliseconds longestSilence{3000};
constexpr std::chrono::milliseconds silenceCheck{250};

int32_t WindowOfEdition() {
    if (ProductCode == EditionCode::Tavrolo) return WindowId::Live;
    if (ProductCode == EditionCode::Lumirel) return WindowId::Karaoke;
    return ProductCode == EditionCode::Corvane ? WindowId::SongPlayer : WindowId::None;
}

RemoteForm* FormIfOpen() {
    const MainWindow* window = MainWindow::Find(WindowOfEdition());
    return window ? window->findChild<RemoteForm*>() : nullptr;
}

/// A batch is at work, or the form's window would open beneath a dialog and take away what that works on.
bool MustWait() { return Progress::IsOpen() || (!FormIfOpen() && QApplication::activeModalWidget()); }

/// Opens its window if need be.
RemoteForm* Form() {
    if (bClosing || WindowOfEdition() == WindowId::None) return nullptr;
    if (!FormIfOpen()) OpenWindow(WindowOfEdition());
    return FormIfOpen();
}

void ReleaseButtons() {
    if (RemoteForm* form = FormIfOpen()) form->RemoteEnded();
}

/// A connection that has come in.
struct Caller {
    QTcpSocket* socket = nullptr;
    QHostAddress address;
    RemoteLines lines;
    QByteArrayList messages;  // complete, and not yet handled

    void Read() {
        if (messages.isEmpty() && HasMore()) messages = lines.Add(socket->read(bytesAPass));
    }
    bool HasMore() const { return socket && (!messages.isEmpty() || socket->bytesAvailable() > 0); }
    bool HasEnded() const { return socket && socket->state() != QAbstractSocket::ConnectedState && !HasMore(); }

    void Close() {
        if (!socket) return;
        socket->abort();
        socket->deleteLater();
        *this = {};
    }
};

class Link final : public QObject {
public:
    Link();

    bool RemoteConnectionOpen();
    void RemoteConnectionClose();
    bool IsConnected() const { return TCPSend.state() == QAbstractSocket::ConnectedState; }
    void Send(const QByteArray& line);

private:
    void Accept();
    void Work();
    void Admit();
    void HangUp();
    void Handle(const QByteArray& message);
    void ShowForm();
    void Log(const QByteArray& text);

    QTcpServer server_{this};
    Caller waiting_;  // has not yet shown that it is a remote control
    Caller TCPReceive;
    QTcpSocket TCPSend;
    QTimer work_;  // a window may ask a question, and a socket is deaf while its own signal is being handled
    QTimer watch_;
    int64_t logSecond_ = 0;
    int logLines_ = 0;
};

QPointer<Link> theLink;  // from the first time that it is switched on

Link::Link() : QObject(qApp) {
    server_.setProxy(QNetworkProxy::NoProxy);
    TCPSend.setProxy(QNetworkProxy::NoProxy);
    TCPSend.setReadBufferSize(mostUnread);
    work_.setSingleShot(true);
    work_.callOnTimeout([this] { Guarded("Ghost.TCPReceive.DataAvailable", [this] { Work(); }); });
    watch_.callOnTimeout([this] {
        if (SilenceOf(*TCPReceive.socket) > longestSilence) Guarded("Ghost.TCPReceive.Silent", ReleaseButtons);
    });
    On(server_, &QTcpServer::newConnection, "Ghost.TCPReceive.Connected", [this] { Accept(); });
    On(TCPSend, &QTcpSocket::readyRead, "Ghost.TCPSend.DataAvailable", [this] { TCPSend.readAll(); });
    On(TCPSend, &QTcpSocket::errorOccurred, "Ghost.TCPSend.Error",
       [this] { Log("TCPSend Error:" + QByteArray::number(TCPSend.error())); });
    On(TCPSend, &QTcpSocket::connected, "Ghost.TCPSend.Connected", [this] {
        TCPSend.setSocketOption(QAbstractSocket::LowDelayOption, 1);
        Log("TCPSend Connected");
        ShowForm();
    });
}

bool Link::RemoteConnectionOpen() {
    if (server_.isListening()) return true;
    if (!server_.listen(Ghost::ListenAddress, Ghost::ReceivePort)) {
        LogLine(1, "The remote control cannot listen on port " + QByteArray::number(Ghost::ReceivePort) + ": " +
                       server_.errorString().toUtf8());
        return false;
    }
    Ghost::ReceivePort = server_.serverPort();
    return true;
}

void Link::RemoteConnectionClose() {
    server_.close();
    waiting_.Close();
    HangUp();
}

void Link::Send(const QByteArray& line) {
    if (!IsConnected()) return;
    TCPSend.write(line);
    if (TCPSend.bytesToWrite() <= mostUnsent) return;
    Log("The remote control does not read its messages");
    TCPSend.abort();
    TCPReceive.messages.clear();
    TCPReceive.socket->abort();  // Work tells the window, which is in the middle of something now
}

void Link::Accept() {
    while (QTcpSocket* socket = server_.nextPendingConnection()) {
        waiting_.Close();
        waiting_.socket = socket;
        waiting_.address = socket->peerAddress();
        socket->setReadBufferSize(mostUnread);
        connect(socket, &QTcpSocket::readyRead, &work_, qOverload<>(&QTimer::start));
        connect(socket, &QTcpSocket::disconnected, &work_, qOverload<>(&QTimer::start));
    }
}

void Link::Work() {
    Admit();
    TCPReceive.Read();
    if (waiting_.HasMore() || TCPReceive.HasMore()) work_.start();  // now, so that it goes on beneath a question
    while (!TCPReceive.messages.isEmpty()) Handle(TCPReceive.messages.takeFirst());
    if (!TCPReceive.HasEnded()) return;
    Log("TCPReceive Error:" + QByteArray::number(TCPReceive.socket->error()));
    HangUp();
}

/// Neither a port scan nor a web page's request throws the phone off.
void Link::Admit() {
    waiting_.Read();
    if (waiting_.HasEnded()) return waiting_.Close();
    if (waiting_.messages.isEmpty()) return;
    if (!ParseRemoteCommand(waiting_.messages.first())) return waiting_.Close();
    HangUp();
    TCPReceive = std::exchange(waiting_, {});
    KeepAsking(*TCPReceive.socket);
    watch_.start(silenceCheck);
}

void Link::HangUp() {
    watch_.stop();
    TCPReceive.Close();
    TCPSend.abort();
    ReleaseButtons();
}

void Link::Handle(const QByteArray& message) {
    using Kind = RemoteCommand::Kind;
    Log(message);
    std::optional<RemoteCommand> command = ParseRemoteCommand(message);
    if (!command) return;
    if (command->kind == Kind::Address) {
        TCPSend.abort();
        return TCPSend.connectToHost(TCPReceive.address, Ghost::SendPort);  // never to one that it merely names
    }
    if (!bDirectTouch && command->kind == Kind::Press) return;
    if (!bDirectTouch && command->kind == Kind::Release) command->kind = Kind::Press;
    if (MustWait()) return ReleaseButtons();  // the message may have been a release
    if (RemoteForm* form = Form()) form->RemoteMessage(*command);
}

void Link::ShowForm() {
    if (!IsConnected()) return;
    if (MustWait())
        return QTimer::singleShot(100, this, [this] { Guarded("Ghost.TCPSend.Connected", [this] { ShowForm(); }); });
    if (RemoteForm* form = Form()) form->RemoteInitForm();
}

void Link::Log(const QByteArray& text) {
    const int64_t second = Now() / 1000;
    if (std::exchange(logSecond_, second) != second) logLines_ = 0;
    if (logLines_ == logLinesASecond) return;
    ++logLines_;
    LogLine(1, OnOneLine(text.left(longestLogLine)));
}

}  // namespace

bool Ghost::ApplySetting() {
    if (!bRemoteEnabled) {
        RemoteConnectionClose();
        return true;
    }
    if (!theLink) theLink = new Link;
    return theLink->RemoteConnectionOpen();
}

void Ghost::RemoteConnectionClose() {
    if (theLink) theLink->RemoteConnectionClose();
}

bool Ghost::IsConnected() { return theLink && theLink->IsConnected(); }

void Ghost::Send(const QByteArray& line) {
    if (theLink) theLink->Send(line);
}
