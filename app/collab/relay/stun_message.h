#pragma once

#include <vector>

#include "app/collab/messages/peer_address.h"

namespace quillo {

enum class StunType : quint16 {
    allocate = 0x0003,
    refresh = 0x0004,
    createPermission = 0x0008,
    channelBind = 0x0009,
    sendIndication = 0x0016,
    dataIndication = 0x0017,
};

enum class StunAttribute : quint16 {
    username = 0x0006,
    messageIntegrity = 0x0008,
    errorCode = 0x0009,
    channelNumber = 0x000C,
    lifetime = 0x000D,
    xorPeerAddress = 0x0012,
    data = 0x0013,
    realm = 0x0014,
    nonce = 0x0015,
    xorRelayedAddress = 0x0016,
    requestedTransport = 0x0019,
    xorMappedAddress = 0x0020,
    fingerprint = 0x8028,
};

/// A message to or from a STUN or TURN server.
struct StunMessage {
    enum class Class { request = 0x0000, indication = 0x0010, success = 0x0100, error = 0x0110 };

    quint16 type = 0;
    QByteArray transactionId{};  // 12 bytes
    std::vector<std::pair<StunAttribute, QByteArray>> attributes{};

    StunMessage() = default;
    /// With a transaction id that no other message of this run has.
    explicit StunMessage(StunType type);

    Class messageClass() const { return Class(type & 0x0110); }
    /// Null when it is missing.
    const QByteArray* find(StunAttribute name) const;
    QString text(StunAttribute name) const;

    void add(StunAttribute name, QByteArray value) { attributes.emplace_back(name, std::move(value)); }
    void addNumber(StunAttribute name, quint32 value);
    void addAddress(StunAttribute name, const Endpoint& endpoint);
    /// IPv4 only.
    std::optional<Endpoint> address(StunAttribute name) const;
};

/// Signed with the key, unless that is empty.
QByteArray encodeStunMessage(const StunMessage& message, const QByteArray& key = {});
std::optional<StunMessage> parseStunMessage(const QByteArray& datagram);
/// Whether who knows the key sent it.
bool isSignedWith(const QByteArray& datagram, const QByteArray& key);

}  // namespace quillo
