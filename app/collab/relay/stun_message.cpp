/*
 * Turns STUN messages into datagrams and back, and signs them and checks signatures. Encoding
 * writes the header and attributes, then the signature if there is a key, then the fingerprint;
 * these two are computed over all bytes before them, with the length field already counting the
 * one being added. Parsing and the signature check share one header test and one walk over the
 * attributes. The check works on the raw datagram, because the signature covers its exact bytes.
 */
#include "app/collab/relay/stun_message.h"

#include <algorithm>
#include <chrono>

#include <QMessageAuthenticationCode>
#include <QtEndian>

#include "app/base/deflate.h"

namespace quillo {

namespace {

constexpr quint32 kMagicCookie = 0x2112A442;
constexpr quint32 kFingerprintMask = 0x5354554E;
// Type and length take 2 bytes each, the cookie 4 and the transaction id 12.
constexpr qsizetype kHeader = 20;
// 4 bytes of header and 20 of SHA-1; the fingerprint below has 4 and a CRC of 4.
constexpr qsizetype kIntegrity = 24;  // with its own header, as the next
constexpr qsizetype kFingerprint = 8;

template <class Number>
QByteArray bigEndian(Number number) {
    QByteArray bytes(sizeof number, '\0');
    qToBigEndian(number, bytes.data());
    return bytes;
}

// Doesn't check bounds: the caller has to know that the whole number lies inside the bytes.
template <class Number>
Number readNumber(const QByteArray& bytes, qsizetype at) {
    return qFromBigEndian<Number>(bytes.constData() + at);
}

// Three numbers of 4 bytes make the 12 that the header needs. The multiplier is odd, so different
// counters give different products and ids made within one microsecond still differ.
QByteArray makeTransactionId() {
    using namespace std::chrono;
    const auto now = quint64(duration_cast<microseconds>(system_clock::now().time_since_epoch()).count());
    static quint32 counter = now & 0xFFFFFF;
    return bigEndian(quint32(now)) + bigEndian(quint32(now >> 20)) + bigEndian(quint32(counter++ * 0x9E3779B1u));
}

// The length names the value alone, while zeros fill it up to a multiple of 4: a value of 5 bytes
// gets 3, one of 8 none.
void appendAttribute(QByteArray& message, StunAttribute name, const QByteArray& value) {
    message += bigEndian(quint16(name)) + bigEndian(quint16(value.size())) + value;
    message.append((4 - value.size() % 4) % 4, '\0');
}

// The field stands at bytes 2 and 3 and leaves the header of 20 bytes out of its count.
void setLength(QByteArray& message, qsizetype length) { qToBigEndian(quint16(length), message.data() + 2); }

QByteArray signatureOf(const QByteArray& message, const QByteArray& key) {
    return QMessageAuthenticationCode::hash(message, key, QCryptographicHash::Sha1);
}

/// Calls visit(name, at, size) for each value; false when one runs past the end.
template <class Visit>
bool visitAttributes(const QByteArray& datagram, Visit visit) {
    // Relies on isStun() having passed, which makes sure that the stated end lies within the
    // datagram.
    const qsizetype end = kHeader + readNumber<quint16>(datagram, 2);
    for (qsizetype at = kHeader; at < end;) {
        if (at + 4 > end) return false;
        const qsizetype size = readNumber<quint16>(datagram, at + 2);
        if (at + 4 + size > end) return false;
        visit(StunAttribute(readNumber<quint16>(datagram, at)), at + 4, size);
        // Steps over the padding too: a value of 5 bytes moves on by 4 + 8.
        at += 4 + (size + 3) / 4 * 4;
    }
    return true;
}

// The size comes first, as the reads after it need a full header. A first byte below 0x40 tells
// STUN from channel data, whose numbers start at 0x4000. Bytes after the stated length are
// allowed.
bool isStun(const QByteArray& datagram) {
    return datagram.size() >= kHeader && quint8(datagram[0]) < 0x40 &&
           readNumber<quint32>(datagram, 4) == kMagicCookie &&
           kHeader + readNumber<quint16>(datagram, 2) <= datagram.size();
}

}  // namespace

StunMessage::StunMessage(StunType type) : type(quint16(type)), transactionId(makeTransactionId()) {}

// Gives the first attribute of that name. The pointer leads into the list, so it doesn't outlast a
// change to it.
const QByteArray* StunMessage::find(StunAttribute name) const {
    const auto found = std::ranges::find(attributes, name, [](const auto& attribute) { return attribute.first; });
    return found == attributes.end() ? nullptr : &found->second;
}

QString StunMessage::text(StunAttribute name) const {
    const QByteArray* const value = find(name);
    return value ? QString::fromUtf8(*value) : QString();
}

void StunMessage::addNumber(StunAttribute name, quint32 value) { add(name, bigEndian(value)); }

void StunMessage::addAddress(StunAttribute name, const Endpoint& endpoint) {
    constexpr quint16 kIpv4 = 1;
    // Written as 16 bits, the family fills the zero byte before it as well. The port is mixed with
    // the upper half of the cookie: 5000 is 0x1388, and with 0x2112 it becomes 0x329A.
    add(name, bigEndian(kIpv4) + bigEndian(quint16(endpoint.port ^ (kMagicCookie >> 16))) +
                  bigEndian(endpoint.address.toIPv4Address() ^ kMagicCookie));
}

std::optional<Endpoint> StunMessage::address(StunAttribute name) const {
    const QByteArray* const value = find(name);
    if (!value || value->size() < 8 || (*value)[1] != 1) return std::nullopt;
    // The same XOR undoes itself: 0x329A with 0x2112 is 0x1388 again, port 5000.
    return Endpoint{QHostAddress(readNumber<quint32>(*value, 4) ^ kMagicCookie),
                    quint16(readNumber<quint16>(*value, 2) ^ (kMagicCookie >> 16))};
}

QByteArray encodeStunMessage(const StunMessage& message, const QByteArray& key) {
    QByteArray bytes =
        bigEndian(message.type) + bigEndian(quint16(0)) + bigEndian(kMagicCookie) + message.transactionId;
    for (const auto& [name, value] : message.attributes) appendAttribute(bytes, name, value);
    // The length has to count the signature before the hash is taken, since the hash covers the
    // header. Without other attributes it says 24 here and 32 once the fingerprint is counted
    // below.
    if (!key.isEmpty()) {
        setLength(bytes, bytes.size() - kHeader + kIntegrity);
        appendAttribute(bytes, StunAttribute::messageIntegrity, signatureOf(bytes, key));
    }
    // Has to come last: the CRC covers everything before it, signature and final length included.
    setLength(bytes, bytes.size() - kHeader + kFingerprint);
    appendAttribute(bytes, StunAttribute::fingerprint, bigEndian(quint32(crc32Of(bytes) ^ kFingerprintMask)));
    return bytes;
}

// Signature and fingerprint are taken in like other attributes and not verified here;
// isSignedWith() checks the signature. An attribute that runs past the end discards the whole
// message.
std::optional<StunMessage> parseStunMessage(const QByteArray& datagram) {
    if (!isStun(datagram)) return std::nullopt;
    StunMessage message;
    message.type = readNumber<quint16>(datagram, 0);
    message.transactionId = datagram.mid(8, 12);
    const auto take = [&](StunAttribute name, qsizetype at, qsizetype size) {
        message.add(name, datagram.mid(at, size));
    };
    if (!visitAttributes(datagram, take)) return std::nullopt;
    return message;
}

bool isSignedWith(const QByteArray& datagram, const QByteArray& key) {
    if (!isStun(datagram)) return false;
    // 0 can stand for "none", as no value starts before byte 24. The first signature of the right
    // size counts.
    qsizetype signature = 0;
    visitAttributes(datagram, [&](StunAttribute name, qsizetype at, qsizetype size) {
        if (name == StunAttribute::messageIntegrity && size == 20 && signature == 0) signature = at;
    });
    if (signature == 0) return false;
    // Cuts before the signature's own header and sets the length back to what it was at signing,
    // when the fingerprint wasn't counted yet. With no other attributes, 32 becomes 24 again.
    QByteArray covered = datagram.left(signature - 4);
    setLength(covered, covered.size() - kHeader + kIntegrity);
    return signatureOf(covered, key) == datagram.mid(signature, 20);
}

}  // namespace quillo
