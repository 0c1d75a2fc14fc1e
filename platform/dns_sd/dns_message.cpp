/*
 * Converts DNS messages between structures and the bytes sent over the network. Encoding appends
 * each field in order, high byte first, and writes names in full. Decoding runs through a Reader
 * that remembers damage, so callers can read several fields in a row and check once. One damaged
 * place makes the whole message invalid, while a record of an unknown type is merely skipped.
 */
#include "platform/dns_sd/dns_message.h"

#include <algorithm>

#include <QtEndian>

namespace quillo::platform {

namespace {

constexpr quint16 kInternet = 1;
constexpr quint16 kTopBit = 0x8000;  // of a class: a direct answer is wanted, or older records are void
// The response bit 0x8000, which decodeDns() tests, and 0x0400 for an authoritative answer.
constexpr quint16 kResponse = 0x8400;
// Counts the length bytes and the final zero as well as the letters.
constexpr int kLongestName = 255;
constexpr qsizetype kLongestLabel = 63;

void put16(QByteArray& out, quint16 value) {
    out.append(char(value >> 8));
    out.append(char(value));
}

void put32(QByteArray& out, quint32 value) {
    put16(out, quint16(value >> 16));
    put16(out, quint16(value));
}

void putName(QByteArray& out, const DnsName& name) {
    for (const QByteArray& label : name) {
        // Cut to 63 bytes, not characters, because a length byte with both top bits set means a
        // jump. A label must not be empty either: its 0 would end the name.
        const QByteArray part = label.first(std::min(label.size(), kLongestLabel));
        out.append(char(part.size()));
        out.append(part);
    }
    out.append('\0');
}

QByteArray dataOf(const DnsRecord& record) {
    QByteArray data;
    switch (record.type) {
        case DnsType::a: put32(data, record.address.toIPv4Address()); break;
        case DnsType::ptr: putName(data, record.target); break;
        case DnsType::srv:
            put32(data, 0);  // priority and weight
            put16(data, record.port);
            putName(data, record.target);
            break;
        default: data.append('\0');  // an empty text
    }
    return data;
}

/// Reads on until the message turns out to be damaged; from then on everything is 0.
class Reader {
public:
    explicit Reader(QByteArrayView bytes) : bytes_(bytes) {}

    // take() has already moved on when the bytes are read, hence the step back by 2.
    quint16 u16() { return take(2) ? qFromBigEndian<quint16>(bytes_.data() + at_ - 2) : quint16(0); }
    quint32 u32() { return take(4) ? qFromBigEndian<quint32>(bytes_.data() + at_ - 4) : 0; }
    // `at` follows the name wherever it leads, while `at_` moves only past the part that stands
    // here. "A.b" followed by C0 0C is six bytes in place, though the name goes on at offset 12.
    DnsName name() {
        DnsName name;
        int length = 0;
        qsizetype at = at_;
        bool hasJumped = false;
        while (isWhole) {
            if (at >= bytes_.size()) return fail();
            const quint8 size = quint8(bytes_[at]);
            if (size >= 0xC0) {  // the rest stands earlier in the message
                if (at + 2 > bytes_.size()) return fail();
                const qsizetype target = qFromBigEndian<quint16>(bytes_.data() + at) & 0x3FFF;
                // Only the first jump sets the place to read on from; later ones happen elsewhere
                // in the message.
                if (!std::exchange(hasJumped, true)) at_ = at + 2;
                // Jumps lead backwards only, so a chain of bare jumps comes to an end. A loop that
                // passes labels on its way is ended by the length limit below.
                if (target >= at) return fail();
                at = target;
                continue;
            }
            // "local" counts 6 and the closing zero 1. Sizes from 64 to 191 are neither labels nor
            // jumps and fail in the next line.
            length += size + 1;
            if (size > kLongestLabel || length > kLongestName || at + 1 + size > bytes_.size()) return fail();
            if (size == 0) break;
            name.push_back(bytes_.sliced(at + 1, size).toByteArray());
            at += 1 + size;
        }
        // Without a jump `at` stands on the closing zero, and reading goes on behind it.
        if (!hasJumped) at_ = at + 1;
        return name;
    }
    void skipTo(qsizetype place) { at_ = place; }
    qsizetype place() const { return at_; }

    bool isWhole = true;

private:
    bool take(qsizetype size) {
        // `isWhole` is never set back to true, so a small read after a failed one fails as well.
        if (size > bytes_.size() - at_) isWhole = false;
        if (isWhole) at_ += size;
        return isWhole;
    }
    DnsName fail() {
        isWhole = false;
        return {};
    }

    const QByteArrayView bytes_;
    qsizetype at_ = 0;
};

// None means either a damaged message or a type that is not kept; `in.isWhole` tells the caller
// which.
std::optional<DnsRecord> readRecord(Reader& in, qsizetype messageSize) {
    DnsRecord record{.name = in.name()};
    record.type = DnsType(in.u16());
    in.u16();  // class
    record.ttl = in.u32();
    const qsizetype end = in.u16() + in.place();
    if (end > messageSize) in.isWhole = false;
    bool isKnown = true;
    switch (record.type) {
        case DnsType::a: record.address = QHostAddress(in.u32()); break;
        case DnsType::ptr: record.target = in.name(); break;
        case DnsType::srv:
            in.u32();
            record.port = in.u16();
            record.target = in.name();
            break;
        default: isKnown = false;
    }
    // The stated length decides where the next record starts, which also carries the reader over
    // data of unknown types.
    if (in.isWhole) in.skipTo(end);
    return in.isWhole && isKnown ? std::optional(record) : std::nullopt;
}

}  // namespace

DnsName dnsName(QByteArrayView text) {
    // Splits at every dot, so a label that has one itself, such as "A.b", must be put into a
    // DnsName directly. Empty text gives one empty label.
    const QList<QByteArray> labels = text.toByteArray().split('.');
    return {labels.begin(), labels.end()};
}

bool isSameName(const DnsName& a, const DnsName& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const QByteArray& x, const QByteArray& y) { return x.compare(y, Qt::CaseInsensitive) == 0; });
}

QByteArray encodeDns(const DnsMessage& message) {
    QByteArray out;
    put16(out, 0);
    put16(out, message.isResponse ? kResponse : quint16(0));
    put16(out, quint16(message.questions.size()));
    put16(out, quint16(message.records.size()));
    // The counts of the two other record sections: all records are written as answers.
    put32(out, 0);
    for (const DnsQuestion& question : message.questions) {
        putName(out, question.name);
        put16(out, quint16(question.type));
        put16(out, kInternet | (question.wantsDirectAnswer ? kTopBit : quint16(0)));
    }
    for (const DnsRecord& record : message.records) {
        putName(out, record.name);
        put16(out, quint16(record.type));
        put16(out, kInternet);
        put32(out, record.ttl);
        // Built apart, because its length has to be written in front of it.
        const QByteArray data = dataOf(record);
        put16(out, quint16(data.size()));
        out += data;
    }
    return out;
}

std::optional<DnsMessage> decodeDns(QByteArrayView bytes) {
    Reader in(bytes);
    in.u16();
    DnsMessage message{.isResponse = (in.u16() & 0x8000) != 0};
    const int questions = in.u16();
    // The three record sections are read as one list. Their counts are only added up, so the order
    // of these calls does not matter.
    const int records = in.u16() + in.u16() + in.u16();
    // Stopping at damage keeps a short message with a count of 65535 from running through empty
    // rounds.
    for (int i = 0; i < questions && in.isWhole; ++i) {
        DnsQuestion question{.name = in.name(), .type = DnsType(in.u16())};
        question.wantsDirectAnswer = (in.u16() & kTopBit) != 0;
        message.questions.push_back(std::move(question));
    }
    for (int i = 0; i < records && in.isWhole; ++i)
        if (auto record = readRecord(in, bytes.size())) message.records.push_back(std::move(*record));
    return in.isWhole ? std::optional(std::move(message)) : std::nullopt;
}

}  // namespace quillo::platform
