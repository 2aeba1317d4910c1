#include "platform/Peer.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>

void KeepAsking(QTcpSocket& socket) {
    constexpr int seconds = 1, tries = 120;
    const auto set = [&](int option, int value) {
        setsockopt(int(socket.socketDescriptor()), IPPROTO_TCP, option, &value, sizeof value);
    };
    set(TCP_KEEPIDLE, seconds);
    set(TCP_KEEPINTVL, seconds);
    set(TCP_KEEPCNT, tries);
    socket.setSocketOption(QAbstractSocket::KeepAliveOption, 1);
}

std::chrono::milliseconds SilenceOf(const QTcpSocket& socket) {
    tcp_info info{};
    socklen_t size = sizeof info;
    getsockopt(int(socket.socketDescriptor()), IPPROTO_TCP, TCP_INFO, &info, &size);
    return std::chrono::milliseconds(std::min(info.tcpi_last_data_recv, info.tcpi_last_ack_recv));
}
