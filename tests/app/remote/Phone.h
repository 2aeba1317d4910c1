#pragma once

#include <QDeadlineTimer>
#include <QNetworkProxy>
#include <QStringList>
#include <QTcpServer>
#include <QTcpSocket>
#include <functional>
#include <memory>
#include <stdexcept>

#include "User.h"
#include "remote/Ghost.h"
#include "shared/program/Settings.h"

/// Runs the event loop until something has happened. Ends the test when it doesn't.
inline void Await(const std::function<bool()>& happened) {
    for (const QDeadlineTimer patience(20'000); !happened(); RunEventLoop())
        if (patience.hasExpired()) throw std::runtime_error("waited in vain");
}

/// A connection to the program's port, which this switches on.
struct Caller : QTcpSocket {
    Caller() {
        GlobalStuff::bRemoteEnabled = true;
        Ghost::ApplySetting();
        setProxy(QNetworkProxy::NoProxy);
        connectToHost(QHostAddress::LocalHost, Ghost::ReceivePort);
        if (!waitForConnected()) throw std::runtime_error("nobody listens");
        setSocketOption(LowDelayOption, 1);
    }

    /// Gives the program the passes of its event loop that it needs for them.
    void Say(const QByteArray& bytes) {
        write(bytes);
        flush();
        for (int pass = 0; pass < 10 + bytes.size() / 32; ++pass) RunEventLoop();
    }

    void AwaitEnd() {
        Await([this] { return state() == UnconnectedState; });
    }
};

/// A remote control that has connected and been called back.
struct Phone : Caller {
    Phone() {
        QTcpServer server;
        server.setProxy(QNetworkProxy::NoProxy);
        server.listen(QHostAddress::LocalHost);
        Ghost::SendPort = server.serverPort();
        Say("ip192.0.2.1\n");  // not its own
        Await([&] { return server.hasPendingConnections() && Ghost::IsConnected(); });
        Back.reset(server.nextPendingConnection());
        Back->setParent(nullptr);
    }

    /// The program's messages since the last call.
    QStringList Heard() {
        Ghost::Send("end\n");
        QByteArray lines;
        Await([&] { return ('\n' + (lines += Back->readAll())).endsWith("\nend\n"); });
        return QString::fromUtf8(lines).split('\n').sliced(0, lines.count('\n') - 1);
    }

    /// Both give the answer.
    QStringList Tap(int button) { return Answer(QString::asprintf("bt%02d\nup%02d\n", button, button)); }
    QStringList Touch(qsizetype row) { return Answer(QString::asprintf("li%02d\n", int(row))); }

    std::unique_ptr<QTcpSocket> Back;

private:
    QStringList Answer(const QString& messages) {
        Say(messages.toUtf8());
        return Heard();
    }
};

/// The messages of a form of eight buttons.
inline QStringList Panel(const QStringList& captions) {
    QStringList form{"fc0000"};
    for (int button = 0; button < 8; ++button)
        form << QString("st0%1").arg(button) + "00" + captions[button] << QString("ss0%1").arg(button) + "01";
    return form << "st-100"
                << "ss-101"
                << "ss-2-1"
                << "cl0000"
                << "ss-301";
}

/// The number of the row that ends with a name; -1 without one.
inline qsizetype RowIn(const QStringList& messages, const QString& name) {
    qsizetype row = 0;
    for (const QString& message : messages) {
        if (!message.startsWith("al0000")) continue;
        if (message.endsWith(name)) return row;
        ++row;
    }
    return -1;
}
