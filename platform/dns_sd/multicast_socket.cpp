/*
 * Sends and receives multicast DNS through one UDP socket that has joined the group on each usable
 * network. Outgoing messages are encoded once and repeated per network. Incoming ones are decoded
 * and given to the handler with their datagram, which answer() needs to reply to the sender alone.
 * Receiving depends on a running event loop.
 */
#include "platform/dns_sd/multicast_socket.h"

#include <stdexcept>

#include <QVariant>

namespace quillo::platform {

namespace {

const QHostAddress& group() {
    static const QHostAddress address(QStringLiteral("224.0.0.251"));
    return address;
}
constexpr quint16 kPort = 5353;
constexpr int kMostAtOnce = 64;  // the rest of a flood is lost

bool hasIPv4(const QNetworkInterface& interface) {
    const QList<QNetworkAddressEntry> entries = interface.addressEntries();
    return std::any_of(entries.begin(), entries.end(), [](const QNetworkAddressEntry& entry) {
        return entry.ip().protocol() == QAbstractSocket::IPv4Protocol;
    });
}

}  // namespace

MulticastSocket::MulticastSocket(Handler handler) : handler_(std::move(handler)) {
    // The port is shared with whoever else speaks multicast DNS here.
    const bool isBound =
        socket_.bind(QHostAddress::AnyIPv4, kPort, QUdpSocket::ShareAddress | QUdpSocket::ReuseAddressHint);
    if (!isBound) throw std::runtime_error(socket_.errorString().toStdString());
    // Multicast DNS packets are sent with the highest hop limit, 255; the usual default for
    // multicast is 1.
    socket_.setSocketOption(QAbstractSocket::MulticastTtlOption, 255);
    for (const QNetworkInterface& interface : QNetworkInterface::allInterfaces()) {
        const auto flags = interface.flags();
        const bool isUsable =
            flags.testFlags(QNetworkInterface::IsUp | QNetworkInterface::IsRunning | QNetworkInterface::CanMulticast);
        // Only networks that were really joined are kept for send(). One that refuses is passed
        // over, and the constructor fails only if none is left.
        if (isUsable && hasIPv4(interface) && socket_.joinMulticastGroup(group(), interface)) interfaces_ += interface;
    }
    if (interfaces_.isEmpty()) throw std::runtime_error("no network to search");
    // The signal comes from the event loop, so the handler is not called while its owner is still
    // being constructed.
    QObject::connect(&socket_, &QUdpSocket::readyRead, &socket_, [this] { readAll(); });
}

void MulticastSocket::send(const DnsMessage& message) {
    const QByteArray bytes = encodeDns(message);
    for (const QNetworkInterface& interface : interfaces_) {
        // The outgoing network is a setting of the whole socket and has to be chosen before each
        // write.
        socket_.setMulticastInterface(interface);
        socket_.writeDatagram(bytes, group(), kPort);
    }
}

void MulticastSocket::answer(const QNetworkDatagram& question, const DnsMessage& message) {
    socket_.writeDatagram(question.makeReply(encodeDns(message)));
}

void MulticastSocket::readAll() {
    for (int i = 0; socket_.hasPendingDatagrams(); ++i) {
        const QNetworkDatagram datagram = socket_.receiveDatagram();
        // From the 65th datagram on they are still received but dropped undecoded. Leaving them
        // pending would hold up the next readyRead.
        if (i >= kMostAtOnce) continue;
        // Bytes that do not decode are dropped silently, as anyone on the network can send to this
        // port.
        if (const auto message = decodeDns(datagram.data())) handler_(*message, datagram);
    }
}

}  // namespace quillo::platform
