#pragma once

#include <compare>
#include <optional>

#include <QByteArray>
#include <QHostAddress>
#include <QString>

namespace quillo {

/// An IPv4 address with its port, as the session's socket reaches it.
struct Endpoint {
    QHostAddress address{};
    quint16 port = 0;

    /// "192.0.2.1:47100"
    QString text() const;
    bool operator==(const Endpoint&) const = default;
    bool operator<(const Endpoint& other) const;
};

/// Reads what Endpoint::text() wrote; none for names, IPv6 addresses and ports outside 1 to 65535.
std::optional<Endpoint> parseEndpoint(const QString& text);

/// An invite as datagrams name it: the 16 bytes of its UUID. Throws std::invalid_argument for anything else.
using LinkId = QByteArray;
LinkId uuidBytes(const QString& id);
bool isUuid(const QString& id);
/// 32 lower-case digits.
QString bytesToHex(const LinkId& id);

/// Names the rig of the host itself, which no invite brought.
LinkId hostLinkId();

/// Where a peer is reached. With a link, the transport chooses the way, and `endpoint` only stands for the relay.
struct PeerAddress {
    Endpoint endpoint{};
    LinkId link{};  // empty: reached directly

    bool operator==(const PeerAddress&) const = default;
};

/// What a peer is known by; with a link it stays the same on every way.
QString peerIdOf(const PeerAddress& address);

}  // namespace quillo
