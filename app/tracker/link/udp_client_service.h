#pragma once

#include <optional>

#include <QHostAddress>
#include <QUdpSocket>

#include "app/base/json_fwd.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// Sends the phone its messages. Failures are logged: whoever sends tries again.
class UdpClientService {
public:
    void sendHandshake(quint16 replyPort, const QString& host, quint16 port);
    void sendHeartbeat(const QString& host, quint16 port);
    void sendStreamControl(bool start, const QString& host, quint16 port);

    /// Where messages to this host go; none before its name was looked up.
    std::optional<QHostAddress> addressOf(const QString& host) const;

private:
    void send(const QString& host, quint16 port, const Json& message, const QString& kind);
    void sendTo(const QHostAddress& address, quint16 port, const QByteArray& bytes, const QString& kind);

    QUdpSocket socket_;
    OrderedMap<QString, QHostAddress> addresses_;
};

}  // namespace quillo
