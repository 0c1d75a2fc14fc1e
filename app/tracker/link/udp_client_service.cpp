/*
 * Sends handshakes, heartbeats and stream control to the phone as JSON over UDP. The public
 * methods build a message and pass it to send, which finds the IPv4 address of the host, remembers
 * it for addressOf and hands over to sendTo. With a host name this happens later on the event
 * loop, so returning doesn't mean that anything was sent.
 */
#include "app/tracker/link/udp_client_service.h"

#include <QHostInfo>

#include "app/base/json.h"
#include "app/base/log.h"
#include "app/tracker/link/tracker_messages.h"

namespace quillo {

namespace {

void log(const QString& text) { logLine("UdpClientService", text); }

std::optional<QHostAddress> firstIPv4(const QList<QHostAddress>& addresses) {
    for (const QHostAddress& address : addresses)
        if (address.protocol() == QAbstractSocket::IPv4Protocol) return address;
    return std::nullopt;
}

}  // namespace

void UdpClientService::sendHandshake(quint16 replyPort, const QString& host, quint16 port) {
    send(host, port, handshakeMessage(replyPort), QStringLiteral("handshake"));
}

void UdpClientService::sendHeartbeat(const QString& host, quint16 port) {
    send(host, port, heartbeatMessage(), QStringLiteral("heartbeat"));
}

void UdpClientService::sendStreamControl(bool start, const QString& host, quint16 port) {
    send(host, port, streamControlMessage(start),
         QStringLiteral("stream_control(%1)").arg(QLatin1StringView(start ? "true" : "false")));
}

std::optional<QHostAddress> UdpClientService::addressOf(const QString& host) const {
    const QHostAddress* known = addresses_.get(host);
    return known ? std::optional(*known) : std::nullopt;
}

// A phone may get another address: its name is looked up each time.
void UdpClientService::send(const QString& host, quint16 port, const Json& message, const QString& kind) {
    log(QStringLiteral("Resolving %1...").arg(host));
    const QByteArray bytes = jsonText(message);
    // Text that is no numeric address gives a QHostAddress without the IPv4 protocol and goes on
    // to the lookup.
    if (const QHostAddress numeric(host); numeric.protocol() == QAbstractSocket::IPv4Protocol) {
        addresses_.set(host, numeric);
        return sendTo(numeric, port, bytes, kind);
    }
    // The socket is the context: once it is destroyed, the callback no longer runs and can't touch
    // this object. Everything else is captured by value, because the arguments are gone by then.
    QHostInfo::lookupHost(host, &socket_, [=, this](const QHostInfo& info) {
        const std::optional<QHostAddress> address = firstIPv4(info.addresses());
        // An address found earlier stays in addresses_.
        if (!address) return log(QStringLiteral("DNS Error: Could not resolve %1.").arg(host));
        addresses_.set(host, *address);
        sendTo(*address, port, bytes, kind);
    });
}

void UdpClientService::sendTo(const QHostAddress& address, quint16 port, const QByteArray& bytes, const QString& kind) {
    log(QStringLiteral("Sending %1 to %2:%3").arg(kind, address.toString()).arg(port));
    // Bound at the first message, to any free port, and kept, so that later messages leave from
    // the same port. The phone learns where to reply from the handshake's replyPort.
    if (socket_.state() != QAbstractSocket::BoundState) socket_.bind(QHostAddress::AnyIPv4, 0);
    if (socket_.writeDatagram(bytes, address, port) < 0)
        log(QStringLiteral("Error sending %1: %2").arg(kind, socket_.errorString()));
}

}  // namespace quillo
