/*
 * Turns the owner's wishes into TURN requests and the server's datagrams into events. A request
 * that needs an answer goes through request(), which files it in pending_ by transaction id;
 * onDatagram() finds it there again and hands it to onSuccess() or onRefusal(). The first refusal
 * brings the realm and nonce from which key_ is made, and from then on requests are signed. There
 * is no timer here: repeats, refreshes, delayed allocations and the renewal of permissions and
 * channels happen in tick(), by the owner's clock.
 */
#include "app/collab/relay/turn_client.h"

#include <algorithm>

#include <QCryptographicHash>
#include <QtEndian>

namespace quillo {

namespace {

constexpr qint64 kSecond = 1'000'000;
// A little under a second, so that a tick that comes slightly early still finds the request due.
constexpr qint64 kRepeatAfter = 800'000;
// With the first sending that makes seven; the next tick at which it is due drops the request.
constexpr int kMostRepeats = 6;
constexpr int kMostRenewals = 4;  // a server that always wants other words is not asked for ever
constexpr qint64 kPermissionAge = 240 * kSecond;  // they last 300 s
constexpr qint64 kChannelAge = 480 * kSecond;     // 600 s
constexpr qint64 kReleaseTime = 1'500'000;      // until a server has taken an address back
constexpr quint32 kLifetime = 600;
// UDP is protocol 17, which goes in the first of four bytes: 11 00 00 00 in hex.
constexpr quint32 kUdp = 17u << 24;

QString requestName(quint16 type) {
    switch (StunType(type)) {
        case StunType::allocate: return QStringLiteral("allocate");
        case StunType::refresh: return QStringLiteral("refresh");
        case StunType::createPermission: return QStringLiteral("permission");
        default: return QStringLiteral("channel");
    }
}

StunMessage releaseMessage() {
    StunMessage message(StunType::refresh);
    message.addNumber(StunAttribute::lifetime, 0);
    return message;
}

// A value that is missing or shorter than four bytes counts as not given.
quint32 numberOf(const StunMessage& message, StunAttribute name, quint32 otherwise) {
    const QByteArray* const value = message.find(name);
    return value && value->size() >= 4 ? qFromBigEndian<quint32>(value->constData()) : otherwise;
}

}  // namespace

// ---- Asking ----

/// With what tells who asks, once the server wanted to know.
QByteArray TurnClient::signedBytes(StunMessage message) const {
    if (!key_.isEmpty()) {
        // Added to this copy only. The message in pending_ stays without them, so a renewal can be
        // signed with another nonce and doesn't carry both.
        message.add(StunAttribute::username, with_.username.toUtf8());
        message.add(StunAttribute::realm, realm_.toUtf8());
        message.add(StunAttribute::nonce, nonce_.toUtf8());
    }
    return encodeStunMessage(message, key_);
}

void TurnClient::request(StunMessage message, int renewals) {
    // Signed once and kept, since a repeat must have the same bytes and transaction id. Both are
    // taken before the message is moved away.
    const QByteArray bytes = signedBytes(message);
    const QByteArray transaction = message.transactionId;
    pending_[transaction] = {
        .message = std::move(message), .bytes = bytes, .sentAt = with_.now(), .renewals = renewals};
    with_.send(bytes);
}

bool TurnClient::isAsked(StunType type) const {
    return std::ranges::any_of(pending_, [&](const auto& entry) { return entry.second.message.type == quint16(type); });
}

void TurnClient::allocate() {
    // isAllocating_ stays set through a renewal and through the wait after a 437, so calls in the
    // meantime ask for nothing.
    if (relayed_ || isAllocating_) return;
    isAllocating_ = true;
    StunMessage message(StunType::allocate);
    message.addNumber(StunAttribute::requestedTransport, kUdp);
    message.addNumber(StunAttribute::lifetime, kLifetime);
    request(std::move(message));
}

void TurnClient::release() {
    // Not filed in pending_: it is sent once, and its answer finds no request and is dropped.
    // Without relayed_, tick() stops its upkeep.
    if (relayed_) with_.send(signedBytes(releaseMessage()));
    relayed_.reset();
}

void TurnClient::permit(const std::vector<Endpoint>& peers) {
    if (peers.empty()) return;
    StunMessage message(StunType::createPermission);
    for (const Endpoint& peer : peers) {
        message.addAddress(StunAttribute::xorPeerAddress, peer);
        // Counted from the asking, not from the answer, so isPermitted() is true at once. The
        // entry also makes tick() renew the permission.
        peers_[peer].permittedAt = with_.now();
    }
    request(std::move(message));
}

quint16 TurnClient::bindChannel(const Endpoint& peer) {
    Peer& entry = peers_[peer];
    // Numbers count up from 0x4000. A peer that was forgotten and comes back gets a new one.
    if (!entry.channel) entry.channel = nextChannel_++;
    sendBind(peer, entry);
    return *entry.channel;
}

void TurnClient::sendBind(const Endpoint& peer, Peer& entry) {
    StunMessage message(StunType::channelBind);
    // The number fills the upper two of four bytes: 0x4001 is sent as 0x40010000.
    message.addNumber(StunAttribute::channelNumber, quint32(*entry.channel) << 16);
    message.addAddress(StunAttribute::xorPeerAddress, peer);
    entry.boundAt = with_.now();
    request(std::move(message));
}

// ---- Sending ----

void TurnClient::sendIndication(const Endpoint& peer, const QByteArray& data) {
    if (!relayed_) return;
    StunMessage message(StunType::sendIndication);
    message.addAddress(StunAttribute::xorPeerAddress, peer);
    message.add(StunAttribute::data, data);
    with_.send(encodeStunMessage(message));
}

void TurnClient::sendByChannel(quint16 channel, const QByteArray& data) {
    QByteArray bytes(4, '\0');
    qToBigEndian(channel, bytes.data());
    // The length counts the data without the padding. Five bytes of data give length 5 and three
    // zeros after them, 12 bytes with the header.
    qToBigEndian(quint16(data.size()), bytes.data() + 2);
    bytes += data;
    bytes.append((4 - data.size() % 4) % 4, '\0');
    with_.send(bytes);
}

// ---- What the server says ----

TurnClient::Event TurnClient::onDatagram(const QByteArray& datagram) {
    // Channel numbers from 0x4000 to 0x4FFF begin with the half byte 4, while a STUN message
    // begins with two zero bits, so the first byte tells them apart.
    if (datagram.size() >= 4 && (quint8(datagram[0]) & 0xF0) == 0x40) {
        const auto channel = qFromBigEndian<quint16>(datagram.constData());
        const auto size = qFromBigEndian<quint16>(datagram.constData() + 2);
        if (datagram.size() < 4 + size) return {};
        return FromPeer{.data = datagram.mid(4, size), .channel = channel};
    }
    const std::optional<StunMessage> message = parseStunMessage(datagram);
    if (!message) return {};
    if (message->type == quint16(StunType::dataIndication)) {
        const QByteArray* const data = message->find(StunAttribute::data);
        if (!data) return {};
        return FromPeer{.data = *data, .peer = message->address(StunAttribute::xorPeerAddress)};
    }
    // A second answer to a repeated request ends here, as the first one took the entry away.
    const auto found = pending_.find(message->transactionId);
    if (found == pending_.end()) return {};
    const StunMessage::Class answer = message->messageClass();
    if (answer != StunMessage::Class::error && answer != StunMessage::Class::success) return {};
    // Somebody else's answer is as good as none: the request goes on waiting for the server's own.
    if (answer == StunMessage::Class::success && !key_.isEmpty() && !isSignedWith(datagram, key_)) return {};

    // Taken out before the handlers run, as they may file a new request in pending_.
    const Pending asked = std::move(found->second);
    pending_.erase(found);
    return answer == StunMessage::Class::error ? onRefusal(asked, *message) : onSuccess(asked, *message);
}

void TurnClient::endAllocate(const Pending& asked) {
    if (asked.message.type == quint16(StunType::allocate)) isAllocating_ = false;
}

TurnClient::Event TurnClient::onRefusal(const Pending& asked, const StunMessage& answer) {
    int code = 0;
    QString reason;
    if (const QByteArray* const error = answer.find(StunAttribute::errorCode); error && error->size() >= 4) {
        // The hundreds are in the low three bits of the third byte, the rest in the fourth: 4 and
        // 38 make 438.
        code = (quint8((*error)[2]) & 7) * 100 + quint8((*error)[3]);
        reason = QString::fromUtf8(error->mid(4));
    }
    const QString realm = answer.text(StunAttribute::realm);
    const QString nonce = answer.text(StunAttribute::nonce);
    // 438 means that the nonce is too old. A 401 counts only while there is no key: after that it
    // means that the credentials were refused, and the same ones would not help.
    const bool asksWhoWeAre = code == 438 || (code == 401 && key_.isEmpty());
    if (asksWhoWeAre && !realm.isEmpty() && !nonce.isEmpty() && asked.renewals < kMostRenewals) {
        realm_ = realm;
        nonce_ = nonce;
        const QString secret = with_.username + QLatin1Char(':') + realm_ + QLatin1Char(':') + with_.credential;
        key_ = QCryptographicHash::hash(secret.toUtf8(), QCryptographicHash::Md5);
        // A new message for a new transaction id, with the old attributes. request() signs it with
        // the new key and nonce, and the count of renewals goes along to end the exchange.
        StunMessage again{StunType(asked.message.type)};
        again.attributes = asked.message.attributes;
        request(std::move(again), asked.renewals + 1);
        return {};
    }
    if (code == 437 && asked.message.type == quint16(StunType::allocate) && releases_ < kMostRenewals) {
        // The server still keeps what this socket had in an earlier session, and may yet want to know who we are.
        ++releases_;
        // isAllocating_ stays set, so nothing is asked until tick() reaches allocateAt_ 1.5 s
        // later. releases_ is not reset, which allows four such rounds in the life of this client.
        request(releaseMessage());
        allocateAt_ = with_.now() + kReleaseTime;
        return {};
    }
    endAllocate(asked);
    // Not every server says it with 437 that it doesn't know this address: one that the network has changed meanwhile.
    const bool isOfPeer = asked.message.type == quint16(StunType::createPermission) ||
                          asked.message.type == quint16(StunType::channelBind);
    const bool isLost = code == 437 || (code == 400 && isOfPeer);
    // The first refusal sets the time and then empties relayed_, so the refusals that follow don't
    // put it off. A refused first allocation has no address to lose and is not tried again from
    // here.
    if (isLost && relayed_) allocateAt_ = with_.now() + kReleaseTime;  // not at once: other requests may be refused yet
    if (isLost) relayed_.reset();
    return Refused{requestName(asked.message.type), code, reason};
}

TurnClient::Event TurnClient::onSuccess(const Pending& asked, const StunMessage& answer) {
    endAllocate(asked);
    const bool isAllocate = asked.message.type == quint16(StunType::allocate);
    // For a permission or a channel there is nothing to do, since its time was noted when it was
    // asked for.
    if (!isAllocate && asked.message.type != quint16(StunType::refresh)) return {};
    // A refresh answered without a lifetime keeps the one known before.
    lifetime_ = numberOf(answer, StunAttribute::lifetime, isAllocate ? kLifetime : quint32(lifetime_));
    refreshedAt_ = with_.now();
    if (!isAllocate) return {};
    relayed_ = answer.address(StunAttribute::xorRelayedAddress);
    mapped_ = answer.address(StunAttribute::xorMappedAddress);
    if (!relayed_) return Refused{requestName(asked.message.type), 0, QStringLiteral("no relayed address")};
    return Allocated{};
}

// ---- Keeping it alive ----

void TurnClient::tick() {
    const qint64 now = with_.now();
    for (auto each = pending_.begin(); each != pending_.end();) {
        Pending& asked = each->second;
        const bool isDue = now - asked.sentAt >= kRepeatAfter;
        if (isDue && asked.repeats == kMostRepeats) {
            // The owner gets no event for this, but allocate() works again.
            endAllocate(asked);
            each = pending_.erase(each);
            continue;
        }
        if (isDue) {
            ++asked.repeats;
            asked.sentAt = now;
            with_.send(asked.bytes);
        }
        ++each;
    }
    if (allocateAt_ && now >= *allocateAt_) {
        allocateAt_.reset();
        // Otherwise allocate() would return at once.
        isAllocating_ = false;
        allocate();
    }
    if (!relayed_) return;

    // At half the lifetime, 300 s of 600, there is time left for repeats. One that is still
    // waiting is not joined by another at each tick.
    if (refreshedAt_ && (now - *refreshedAt_) / kSecond >= lifetime_ / 2 && !isAsked(StunType::refresh)) {
        StunMessage message(StunType::refresh);
        message.addNumber(StunAttribute::lifetime, kLifetime);
        request(std::move(message));
    }
    // Gathered so that one request can carry all the peers, while a bind is sent for each channel.
    // A peer known only by bindChannel() gets its permission here too.
    std::vector<Endpoint> stale;
    for (auto& [peer, entry] : peers_) {
        if (!entry.permittedAt || now - *entry.permittedAt >= kPermissionAge) stale.push_back(peer);
        if (entry.channel && (!entry.boundAt || now - *entry.boundAt >= kChannelAge)) sendBind(peer, entry);
    }
    permit(stale);
}

}  // namespace quillo
