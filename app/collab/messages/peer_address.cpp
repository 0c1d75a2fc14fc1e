/*
 * Turns endpoints and invite ids into text or bytes and back, strictly enough that a peer has one
 * spelling, and builds from them the id a peer is known by.
 */
#include "app/collab/messages/peer_address.h"

#include <stdexcept>
#include <tuple>

namespace quillo {

QString Endpoint::text() const { return address.toString() + QLatin1Char(':') + QString::number(port); }

bool Endpoint::operator<(const Endpoint& other) const {
    return std::tuple(address.toIPv4Address(), port) < std::tuple(other.address.toIPv4Address(), other.port);
}

std::optional<Endpoint> parseEndpoint(const QString& text) {
    const qsizetype colon = text.lastIndexOf(QLatin1Char(':'));
    if (colon < 0) return std::nullopt;
    QHostAddress address;
    bool isNumber = false;
    // Read as a wide number, so that 65536 is still seen as too large below and doesn't wrap to 0
    // as a quint16.
    const uint port = text.mid(colon + 1).toUInt(&isNumber);
    const bool isIpv4 = address.setAddress(text.left(colon)) && address.protocol() == QAbstractSocket::IPv4Protocol;
    if (!isIpv4 || !isNumber || port < 1 || port > 65535) return std::nullopt;
    return Endpoint{address, quint16(port)};
}

namespace {
QByteArray digitsOf(const QString& id) { return QString(id).remove(QLatin1Char('-')).toUtf8().toLower(); }
}  // namespace

bool isUuid(const QString& id) {
    const QByteArray digits = digitsOf(id);
    // fromHex() skips what is no hex digit, so only digits that come back unchanged were all
    // valid: 32 times "g" would return empty.
    return digits.size() == 32 && QByteArray::fromHex(digits).toHex() == digits;
}

LinkId uuidBytes(const QString& id) {
    if (!isUuid(id)) throw std::invalid_argument("not a UUID: " + id.toStdString());
    return QByteArray::fromHex(digitsOf(id));
}

QString bytesToHex(const LinkId& id) { return QString::fromLatin1(id.toHex()); }

LinkId hostLinkId() { return LinkId(16, '\0'); }

QString peerIdOf(const PeerAddress& address) {
    return address.link.isEmpty() ? address.endpoint.text() : QStringLiteral("relay:") + bytesToHex(address.link);
}

}  // namespace quillo
