#pragma once

#include <functional>
#include <map>

#include <QString>
#include <QTimer>

#include "platform/dns_sd/multicast_socket.h"

namespace quillo::platform {

/// A service that some device announces.
struct NetworkService {
    QString name{};
    QString hostName{};
    QHostAddress address{};  // null until it is known
    quint16 port = 0;
};

/// Looks for the services of one kind for as long as it lives.
class ServiceBrowser {
public:
    struct Handlers {
        std::function<void(const NetworkService&)> found;  // again when more of it is known
        std::function<void(const QString& name)> lost;
    };
    /// `type` reads like "_http._tcp". Throws std::runtime_error when nothing can be searched.
    ServiceBrowser(const QString& type, Handlers handlers);

private:
    void ask();
    void read(const DnsMessage& message);

    const Handlers handlers_;
    const DnsName type_;
    MulticastSocket socket_;
    QTimer again_;
    std::map<DnsName, NetworkService> services_;  // by full name
    std::map<DnsName, QHostAddress> addresses_;   // by host
};

}  // namespace quillo::platform
