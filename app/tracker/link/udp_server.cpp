/*
 * Hands each datagram that arrives on its socket to the handler, and sends answers back through
 * the same socket. Everything runs on the socket's event loop: start binds it, and readyRead then
 * leads to readAll.
 */
#include "app/tracker/link/udp_server.h"

#include "app/base/guarded.h"
#include "app/base/log.h"

namespace quillo {

namespace {

constexpr int kMostAtOnce = 256;  // so that a flood leaves the window its turn

}  // namespace

UdpServer::UdpServer(Handlers handlers) : handlers_(std::move(handlers)) {
    QObject::connect(&socket_, &QUdpSocket::readyRead, &socket_, guarded("UdpServer", [this] { readAll(); }));
}

void UdpServer::start() {
    // Binding happens once, so the port told to the phone stays the same.
    if (isRunning()) return logLine("UdpServer", QStringLiteral("UDP Server already running on port %1").arg(port()));
    if (!socket_.bind(QHostAddress::AnyIPv4, 0))
        return logLine("UdpServer", QStringLiteral("Error starting UDP server: ") + socket_.errorString());
    logLine("UdpServer",
            QStringLiteral("UDP Server started at %1:%2").arg(socket_.localAddress().toString()).arg(port()));
}

void UdpServer::readAll() {
    for (int i = 0; socket_.hasPendingDatagrams(); ++i) {
        if (i == kMostAtOnce) {
            // Raises readyRead again through the event queue, because Qt doesn't repeat it for
            // datagrams that already lie there. Without this the rest would wait.
            QMetaObject::invokeMethod(&socket_, &QUdpSocket::readyRead, Qt::QueuedConnection);
            break;
        }
        const QNetworkDatagram datagram = socket_.receiveDatagram();
        if (datagram.isValid()) runGuarded("UdpServer", [&] { handlers_.received(datagram); });
    }
    if (handlers_.emptied) handlers_.emptied();
}

void UdpServer::answer(const QNetworkDatagram& datagram, const QByteArray& bytes) {
    // makeReply swaps sender and receiver, so the answer goes to the port that the datagram came
    // from.
    if (isRunning()) socket_.writeDatagram(datagram.makeReply(bytes));
}

}  // namespace quillo
