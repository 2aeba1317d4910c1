#pragma once

#include <QTcpSocket>
#include <chrono>

// Whether the other end of a connection is still there. One that leaves the network closes nothing.

/// From now on the system asks the peer every second, and ends the connection after two minutes without an answer.
void KeepAsking(QTcpSocket& socket);

/// Since the peer's last data or answer; 0 without a connection.
std::chrono::milliseconds SilenceOf(const QTcpSocket& socket);
