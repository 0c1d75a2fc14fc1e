#pragma once

#include <optional>
#include <vector>

#include <QByteArray>
#include <QByteArrayView>
#include <QHostAddress>

namespace quillo::platform {

/// The labels of a domain name. Upper and lower case count as the same: isSameName().
using DnsName = std::vector<QByteArray>;
/// "_http._tcp.local"; no label has a dot.
DnsName dnsName(QByteArrayView text);
bool isSameName(const DnsName& a, const DnsName& b);

enum class DnsType : quint16 { a = 1, ptr = 12, txt = 16, srv = 33, any = 255 };

struct DnsRecord {
    DnsName name{};
    DnsType type{};
    quint32 ttl = 0;         // seconds; 0 takes the record back
    DnsName target{};        // ptr, srv
    quint16 port = 0;        // srv
    QHostAddress address{};  // a
};

struct DnsQuestion {
    DnsName name{};
    DnsType type{};
    bool wantsDirectAnswer = false;
};

struct DnsMessage {
    bool isResponse = false;
    std::vector<DnsQuestion> questions{};
    std::vector<DnsRecord> records{};  // of all sections; other types are left out
};

QByteArray encodeDns(const DnsMessage& message);
/// None for bytes that are no whole message.
std::optional<DnsMessage> decodeDns(QByteArrayView bytes);

}  // namespace quillo::platform
