#pragma once

#include <functional>

#include <QNetworkDatagram>
#include <QUdpSocket>

namespace quillo {

/// Receives datagrams on a free port of all IPv4 interfaces.
class UdpServer {
public:
    struct Handlers {
        std::function<void(const QNetworkDatagram&)> received;
        std::function<void()> emptied{};  // everything that lay there was handed out
    };
    explicit UdpServer(Handlers handlers);

    /// Nothing when it runs already. Failures are logged.
    void start();
    bool isRunning() const { return socket_.state() == QAbstractSocket::BoundState; }
    quint16 port() const { return socket_.localPort(); }

    void answer(const QNetworkDatagram& datagram, const QByteArray& bytes);

private:
    void readAll();

    const Handlers handlers_;
    QUdpSocket socket_;
};

}  // namespace quillo
