#pragma once

#include <QByteArray>
#include <QHostAddress>
#include <cstdint>

/// The link to a remote control: a phone connects to one port and is called back on another. What it says goes to the
/// RemoteForm of the edition's main window. There is one phone at a time, the one that has spoken up last.
namespace Ghost {

/// Listens, or ends all connections, as GlobalStuff::bRemoteEnabled says. False, with a line in the log, when the port
/// is taken.
bool ApplySetting();

void RemoteConnectionClose();

/// The connection back to the phone is up.
bool IsConnected();

/// Never waits, and does nothing without that connection.
void Send(const QByteArray& line);

// Tests stay on their own machine, and ask for a free port with 0. Once the link listens, ReceivePort is the real one.
inline QHostAddress::SpecialAddress ListenAddress = QHostAddress::Any;
inline uint16_t ReceivePort = 4793;
inline uint16_t SendPort = 4794;

}  // namespace Ghost
