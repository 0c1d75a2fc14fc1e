#pragma once

#include <functional>

#include <QNetworkDatagram>
#include <QNetworkInterface>
#include <QUdpSocket>

#include "platform/dns_sd/dns_message.h"

namespace quillo::platform {

/// Speaks multicast DNS on every network that the machine is in.
class MulticastSocket {
public:
    using Handler = std::function<void(const DnsMessage&, const QNetworkDatagram&)>;
    /// Throws std::runtime_error when there is no such network, or no socket to be had.
    explicit MulticastSocket(Handler handler);

    void send(const DnsMessage& message);
    void answer(const QNetworkDatagram& question, const DnsMessage& message);

private:
    void readAll();

    const Handler handler_;
    QList<QNetworkInterface> interfaces_;
    QUdpSocket socket_;
};

}  // namespace quillo::platform
