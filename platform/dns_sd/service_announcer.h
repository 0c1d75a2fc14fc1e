#pragma once

#include "platform/dns_sd/multicast_socket.h"

namespace quillo::platform {

/// Tells the local network of a service for as long as it lives. The studio only looks for services: this stands in for
/// the devices that have them, in tests.
class ServiceAnnouncer {
public:
    /// `type` reads like "_http._tcp". Throws std::runtime_error when there is no network.
    ServiceAnnouncer(const QString& type, const QString& name, const QHostAddress& address, quint16 port);
    ~ServiceAnnouncer();

private:
    DnsMessage announcement(quint32 ttl) const;

    const DnsName type_;
    const DnsName instance_;
    const DnsName host_;
    const QHostAddress address_;
    const quint16 port_;
    MulticastSocket socket_;
};

}  // namespace quillo::platform
