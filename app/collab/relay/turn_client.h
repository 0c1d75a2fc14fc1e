#pragma once

#include <functional>
#include <map>
#include <variant>

#include "app/collab/relay/stun_message.h"

namespace quillo {

/// Borrows an address from a TURN server and sends and receives by it. The owner has the socket: it hands over what the
/// server sends, and calls tick() once a second.
class TurnClient {
public:
    struct Inputs {
        QString username{};
        QString credential{};
        std::function<void(const QByteArray&)> send{};  // to the server
        std::function<qint64()> now{};                  // microseconds
    };
    explicit TurnClient(Inputs inputs) : with_(std::move(inputs)) {}

    /// Asks for an address, unless there is one or it is asked for already.
    void allocate();
    /// Gives it back: the server keeps it otherwise, and has no other for the same socket.
    void release();
    /// Lets datagrams from there through.
    void permit(const std::vector<Endpoint>& peers);
    /// The short way to a peer: the number to send by. The same peer keeps it.
    quint16 bindChannel(const Endpoint& peer);
    /// The long way. Nothing without an address.
    void sendIndication(const Endpoint& peer, const QByteArray& data);
    void sendByChannel(quint16 channel, const QByteArray& data);
    /// No longer kept alive.
    void forget(const Endpoint& peer) { peers_.erase(peer); }

    const std::optional<Endpoint>& relayed() const { return relayed_; }  // where peers reach this studio
    const std::optional<Endpoint>& mapped() const { return mapped_; }    // where the server sees it
    bool isPermitted(const Endpoint& peer) const { return peers_.contains(peer); }

    struct FromPeer {
        QByteArray data{};
        std::optional<quint16> channel{};
        std::optional<Endpoint> peer{};
    };
    struct Allocated {};
    struct Refused {
        QString request{};
        int code = 0;
        QString reason{};
    };
    using Event = std::variant<std::monostate, FromPeer, Allocated, Refused>;
    /// What a datagram of the server means to the owner.
    Event onDatagram(const QByteArray& datagram);

    void tick();

private:
    struct Pending {
        StunMessage message;  // without what tells who asks
        QByteArray bytes;
        qint64 sentAt = 0;
        int repeats = 0;
        int renewals = 0;  // asked anew, since the server wanted other words
    };
    struct Peer {
        std::optional<quint16> channel{};
        std::optional<qint64> permittedAt{};
        std::optional<qint64> boundAt{};
    };

    void request(StunMessage message, int renewals = 0);
    QByteArray signedBytes(StunMessage message) const;
    Event onRefusal(const Pending& asked, const StunMessage& answer);
    Event onSuccess(const Pending& asked, const StunMessage& answer);
    void endAllocate(const Pending& asked);
    void sendBind(const Endpoint& peer, Peer& entry);
    bool isAsked(StunType type) const;

    const Inputs with_;
    QString realm_;
    QString nonce_;
    QByteArray key_;  // empty until the server told its realm
    bool isAllocating_ = false;
    std::optional<qint64> allocateAt_;  // once the server has taken back what it still kept
    int releases_ = 0;
    std::optional<Endpoint> relayed_;
    std::optional<Endpoint> mapped_;
    qint64 lifetime_ = 600;  // seconds
    std::optional<qint64> refreshedAt_;
    quint16 nextChannel_ = 0x4000;
    std::map<QByteArray, Pending> pending_;  // by transaction
    std::map<Endpoint, Peer> peers_;
};

}  // namespace quillo
