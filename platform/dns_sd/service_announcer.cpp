/*
 * Announces one service by three linked records: the type points to the instance, the instance to
 * a host and port, the host to an address. They are sent on construction, again whenever a
 * question names one of the three, and a last time with a lifetime of 0 on destruction.
 */
#include "platform/dns_sd/service_announcer.h"

#include <algorithm>

namespace quillo::platform {

namespace {

constexpr quint32 kTtl = 120;

DnsName instanceName(const QString& name, const DnsName& type) {
    // The name stays one label whatever dots it has: "Anna's phone. 2" would fall into two through
    // dnsName().
    DnsName instance{name.toUtf8()};
    instance.insert(instance.end(), type.begin(), type.end());
    return instance;
}

}  // namespace

ServiceAnnouncer::ServiceAnnouncer(const QString& type, const QString& name, const QHostAddress& address, quint16 port)
    : type_(dnsName(type.toUtf8() + ".local")),
      instance_(instanceName(name, type_)),
      host_(dnsName("device-" + QByteArray::number(port) + ".local")),
      address_(address),
      port_(port),
      socket_([this](const DnsMessage& message, const QNetworkDatagram&) {
          const bool isAsked =
              std::any_of(message.questions.begin(), message.questions.end(), [this](const DnsQuestion& question) {
                  return isSameName(question.name, type_) || isSameName(question.name, instance_) ||
                         isSameName(question.name, host_);
              });
          // Responses are ignored, so announcements never set off further ones. Any matching
          // question gets all three records, whatever type it asks for.
          if (!message.isResponse && isAsked) socket_.send(announcement(kTtl));
      }) {
    socket_.send(announcement(kTtl));
}

// The socket is still alive in the destructor's body, so the goodbye can go out.
ServiceAnnouncer::~ServiceAnnouncer() { socket_.send(announcement(0)); }

DnsMessage ServiceAnnouncer::announcement(quint32 ttl) const {
    return {.isResponse = true,
            .records = {{.name = type_, .type = DnsType::ptr, .ttl = ttl, .target = instance_},
                        {.name = instance_, .type = DnsType::srv, .ttl = ttl, .target = host_, .port = port_},
                        {.name = host_, .type = DnsType::a, .ttl = ttl, .address = address_}}};
}

}  // namespace quillo::platform
