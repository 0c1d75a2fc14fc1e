#pragma once

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "app/base/change_notifier.h"
#include "app/base/cloud_enums.h"
#include "app/base/json_fwd.h"
#include "app/base/lifetime_guard.h"
#include "app/base/signal.h"
#include "app/base/task.h"
#include "app/base/timers.h"
#include "app/collab/messages/frame_rate_meter.h"
#include "app/collab/messages/peer_address.h"
#include "app/collab/relay/turn_client.h"

class QUdpSocket;

namespace quillo {

struct ClipRequest;
struct LiveDriveRequest;

/// Gives the live state of what this studio brings; none while there is nothing to tell.
using RigFrameSource = std::function<std::optional<LiveDriveRequest>()>;
using RigFrameHandler = std::function<void(const LiveDriveRequest&)>;

/// A guest, as the host knows it. Times are microseconds.
struct CollabPeer {
    QString id{};
    QString name{};
    QString invite{};
    PeerAddress address{};
    qint64 lastHeard = 0;
    std::optional<qint64> lastFrame{};
    qint64 frames = 0;
    FrameRateMeter meter{};
    std::optional<qint64> roundTrip{};  // ms
};

/// The relay of an invite, as the service gave it.
struct RelayAccess {
    LinkId link{};
    QString host{};
    quint16 port = 0;
    QString username{};
    QString credential{};
};

/// Carries live sessions between studios: as their host, or as the guest of one. Listeners hear when somebody comes or
/// goes, when a way changes and when a measurement came.
class CollabService final : public ChangeNotifier {
public:
    static constexpr quint16 kPort = 47100;
    explicit CollabService(quint16 hostPort = kPort);
    ~CollabService();

    // ---- Beginning and ending. False when it didn't work; statusText() tells why. ----

    /// What runs goes on when it fails.
    bool startHost();
    /// False while another program has the port, such as a second studio that is a host.
    bool canHost() const { return isPortFree(hostPort_); }
    static bool isPortFree(quint16 port);
    struct Guest {
        RigFrameSource frames{};
        QString invite{};
        QString name{};
    };
    Task<bool> joinDirect(QString host, quint16 port, Guest guest);
    /// The texts are the host's candidates.
    Task<bool> joinRelayed(RelayAccess relay, QString reflexive, QString relayed, Guest guest);
    void reset();

    // ---- Links: peers that no direct address is known for ----

    Task<bool> openRelay(RelayAccess relay);
    /// Where the other side of a link can be reached; what can't be read changes nothing.
    void updateLink(const LinkId& link, const QString& reflexive, const QString& relayed);
    void forgetLink(const LinkId& link);

    // ---- The host ----

    /// Only who names one of these is let in.
    void setAllowedInvites(std::set<QString> invites) { allowed_ = std::move(invites); }
    /// Those guests also get the live state of everybody else.
    void setCohostInvites(std::set<QString> invites);
    /// The live state of the host's own rig for one co-host: each may have been lent another model of it.
    void setHostFrames(const QString& invite, RigFrameSource frames);
    bool hasHostFrames(const QString& invite) const;
    /// Takes what the guest of an invite sends; empty: nobody.
    void setGuestHandler(const QString& invite, RigFrameHandler handler);
    /// Says goodbye to the guests of an invite.
    void endPeers(const QString& invite);

    // ---- The guest ----

    /// The session is over, as somebody else than the host said.
    void endAsGuest();
    /// For a model that was lent since: told as soon as the host has answered another greeting.
    void setGuestFrames(RigFrameSource frames);
    /// Takes what a rig on the host's stage does, by the hexadecimal name of its link.
    void setSourceHandler(const QString& source, RigFrameHandler handler);

    /// The other side of an invite greets, also once more: what it lent may be another model from now on.
    Signal<QString> greeted;

    // ---- Clips: frames tell only once of each that begins or stops ----

    /// What the frames of a link have started and not stopped, in this order.
    std::vector<ClipRequest> startedClips(const LinkId& link) const;
    void forgetClips(const LinkId& link);

    // ---- What there is to see ----

    CollabRole role() const { return role_; }
    const QString& statusText() const { return status_; }
    quint16 localPort() const;  // 0 without a socket
    const std::vector<CollabPeer>& peers() const { return peers_; }
    const QString& guestInvite() const { return guest_.invite; }
    bool isWelcomed() const { return isWelcomed_; }
    /// Welcomed, and the host missed no two pings since.
    bool isHostThere() const;
    qint64 framesSent() const { return framesSent_; }
    const FrameRateMeter& sendMeter() const { return sendMeter_; }
    std::optional<qint64> hostRoundTrip() const { return hostRoundTrip_; }
    const std::optional<PeerAddress>& host() const { return host_; }

    /// Where other studios can reach this one by the relay; none while it has no place there.
    std::optional<Endpoint> relayedAddress() const;
    std::optional<Endpoint> mappedAddress() const;
    CollabPath pathTo(const PeerAddress& peer) const;
    bool isLinkReady(const LinkId& link) const;
    CollabPath linkPath(const LinkId& link) const;

    /// Microseconds; tests turn it on.
    std::function<qint64()> now;

private:
    struct RelayLink {
        LinkId id;
        std::optional<Endpoint> relayed{};
        std::optional<Endpoint> reflexive{};
        std::optional<quint16> channel{};
        std::optional<qint64> lastHeard{};  // by the direct way
    };
    struct DeleteSocket {
        void operator()(QUdpSocket* socket) const;
    };
    using Socket = std::unique_ptr<QUdpSocket, DeleteSocket>;

    // The socket
    Socket boundSocket(quint16 port, QString& error);
    bool bindGuestSocket();
    void readDatagrams();
    void receive(const QByteArray& bytes, const Endpoint& from);
    void onTurnEvent(const TurnClient::Event& event);
    void onRelayFrame(const QByteArray& bytes, const Endpoint& from);
    void write(const QByteArray& bytes, const Endpoint& to, const char* what);
    void send(const QByteArray& bytes, const PeerAddress& to);
    void send(const Json& message, const PeerAddress& to);

    // Links
    RelayLink* findLink(const LinkId& id);
    const RelayLink* findLink(const LinkId& id) const;
    bool isAlive(const RelayLink& link) const;
    PeerAddress addressOf(const RelayLink& link) const;
    void linkPeer(RelayLink& link);
    void probe(const RelayLink& link);
    void probeLinks();
    void stopRelay();

    // Messages
    void dispatch(const QByteArray& bytes, const PeerAddress& from);
    void onMessage(const Json& message, const PeerAddress& from);
    void onHello(const Json& message, const PeerAddress& from);
    void onPong(const Json& message, CollabPeer* peer);
    void onGuestFrame(const QByteArray& frame, const PeerAddress& from);
    void onForwardedFrame(const QByteArray& bytes);
    void sendToCohosts(const LinkId& source, const QByteArray& frame, const QString& except);
    void noteClips(const LinkId& link, const std::vector<ClipRequest>& clips);
    void sendStartedClips(const CollabPeer& cohost);
    CollabPeer* findPeer(const PeerAddress& address);

    // The role
    void startGuest(PeerAddress host, Guest guest);
    void sayHello();
    void sendFrame();
    void ping();
    void checkSilence();
    void giveUp(const QString& why);
    bool fail(const QString& why);

    const quint16 hostPort_;
    CollabRole role_ = CollabRole::idle;
    QString status_;
    QString loggedFailure_;  // of the latest datagram that could not be sent
    Socket socket_;
    quint16 sequence_ = 0;

    std::vector<CollabPeer> peers_;  // in the order in which they came
    std::set<QString> allowed_;
    std::set<QString> cohosts_;
    std::map<QString, RigFrameSource> hostFrames_;  // by the invite of the co-host
    std::map<QString, RigFrameHandler> guestHandlers_;
    std::map<QString, RigFrameHandler> sourceHandlers_;
    std::map<LinkId, std::vector<ClipRequest>> started_;

    Guest guest_;
    RigFrameSource nextFrames_;  // from the next welcome on
    std::optional<PeerAddress> host_;
    bool isWelcomed_ = false;
    int hellos_ = 0;
    qint64 framesSent_ = 0;
    FrameRateMeter sendMeter_;
    std::optional<qint64> hostHeard_;
    std::optional<qint64> hostRoundTrip_;

    std::vector<RelayLink> links_;
    std::optional<Endpoint> turnServer_;
    std::unique_ptr<TurnClient> turn_;
    int probeTicks_ = 0;

    IntervalTimer helloTimer_;
    IntervalTimer frameTimer_;
    IntervalTimer pingTimer_;
    IntervalTimer silenceTimer_;
    IntervalTimer relayTimer_;
    LifetimeGuard session_;  // renewed with each role
};

}  // namespace quillo
