/*
 * Carries a live session over one UDP socket, as its host or as a guest of one. A datagram goes
 * from readDatagrams() to receive(), which unwraps what came by the TURN relay or by the direct
 * way of a link, and on to dispatch(), which tells binary rig frames from JSON messages. Timers
 * drive the sending: hellos, frames, pings and probes, and a check for silence. On the host,
 * guests' frames go to their handlers and on to the co-hosts. Each role begins with reset(), which
 * also renews session_, so that a coroutine still waiting for an earlier session sees its guard
 * dead and stops.
 */
#include "app/collab/transport/collab_service.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include <QCoroFuture>
#include <QDateTime>
#include <QHostInfo>
#include <QNetworkDatagram>
#include <QPromise>
#include <QUdpSocket>

#include "app/base/guarded.h"
#include "app/base/log.h"
#include "app/collab/messages/rig_frame.h"
#include "app/l10n/collab_messages.h"

namespace quillo {

namespace {

using namespace std::chrono_literals;

// An open direct way is probed each third second, and whatever else arrives by it counts too, so
// this runs out only after a real gap.
constexpr qint64 kAliveFor = 6'000'000;  // microseconds

// Gives IPv4 only, because the sockets here are bound to AnyIPv4. Throws when a name has no such
// address.
Task<QHostAddress> lookUpHost(QString name) {
    // A look-up would ask for the name of a numeric address, and wait for it where nobody answers.
    if (const QHostAddress numeric(name); numeric.protocol() == QAbstractSocket::IPv4Protocol) co_return numeric;
    // Shared with the callback, so that the promise lives until the look-up has answered, whatever
    // became of the coroutine.
    const auto answer = std::make_shared<QPromise<QHostInfo>>();
    answer->start();
    const QFuture<QHostInfo> found = answer->future();
    QHostInfo::lookupHost(name, [answer](const QHostInfo& info) {
        answer->addResult(info);
        answer->finish();
    });
    const QHostInfo info = co_await found;
    // The first IPv4 address wins. A failed look-up brings an empty list and so ends at the throw
    // as well.
    for (const QHostAddress& address : info.addresses())
        if (address.protocol() == QAbstractSocket::IPv4Protocol) co_return address;
    throw std::runtime_error("could not resolve " + name.toStdString());
}

}  // namespace

CollabService::CollabService(quint16 hostPort)
    : now([] {
          // The steady clock doesn't jump when the system time is set; a jump would make peers
          // look silent or alive by mistake.
          return qint64(
              std::chrono::duration_cast<std::chrono::microseconds>(std::chrono::steady_clock::now().time_since_epoch())
                  .count());
      }),
      hostPort_(hostPort),
      helloTimer_("CollabService: hello", [this] { sayHello(); }),
      frameTimer_("CollabService: frames", [this] { sendFrame(); }),
      pingTimer_("CollabService: ping", [this] { ping(); }),
      silenceTimer_("CollabService: silence", [this] { checkSilence(); }),
      relayTimer_("CollabService: relay", [this] {
          // turn_ isn't checked: openRelay() starts this timer only once the client exists, and
          // stopRelay() stops it before the client goes.
          turn_->tick();
          probeLinks();
      }) {}

// Defined here because the header only declares ClipRequest, and destroying started_ needs the
// complete type.
CollabService::~CollabService() = default;

void CollabService::DeleteSocket::operator()(QUdpSocket* socket) const {
    // Disconnected first, so that no readyRead of a socket that was given up reaches the service.
    socket->disconnect();
    socket->close();
    socket->deleteLater();  // it may be telling of a datagram
}

// ---- Beginning and ending ----

bool CollabService::fail(const QString& why) {
    // Set before listeners are told, since they read it through statusText(). The false lets
    // callers end with `return fail(...)`.
    status_ = why;
    notifyListeners();
    return false;
}

void CollabService::giveUp(const QString& why) {
    // In this order, because reset() clears status_ and would wipe the reason.
    reset();
    fail(why);
}

/// Null when it can't be had.
CollabService::Socket CollabService::boundSocket(quint16 port, QString& error) {
    Socket socket(new QUdpSocket);
    // Not sharing the address makes the bind fail when the port is taken, instead of splitting the
    // datagrams between two programs.
    if (!socket->bind(QHostAddress::AnyIPv4, port, QAbstractSocket::DontShareAddress)) {
        error = socket->errorString();
        return nullptr;
    }
    // The socket is also the context object, so the connection ends with it.
    QObject::connect(socket.get(), &QUdpSocket::readyRead, socket.get(),
                     guarded("CollabService", [this] { readDatagrams(); }));
    return socket;
}

bool CollabService::bindGuestSocket() {
    QString error;
    // Port 0 lets the system choose a free one; localPort() tells which.
    socket_ = boundSocket(0, error);
    return socket_ || fail(collabMessages().joinFailedError(error));
}

bool CollabService::isPortFree(quint16 port) {
    // The temporary socket lets go of the port at once, so the answer holds for this moment only;
    // startHost() still has to cope with a bind that fails.
    return QUdpSocket().bind(QHostAddress::AnyIPv4, port, QAbstractSocket::DontShareAddress);
}

bool CollabService::startHost() {
    QString error;
    // Bound before reset(), so that a port that can't be had leaves the running session as it was.
    Socket socket = boundSocket(hostPort_, error);
    if (!socket) return fail(collabMessages().couldNotBindPort(hostPort_, error));
    reset();
    socket_ = std::move(socket);
    role_ = CollabRole::host;
    pingTimer_.start(2s);
    silenceTimer_.start(3s);
    // About 30 frames a second.
    frameTimer_.start(33ms);
    notifyListeners();
    return true;
}

Task<bool> CollabService::joinDirect(QString host, quint16 port, Guest guest) {
    reset();
    // Watched after reset(), which renews session_: a guard taken before it would be dead at once.
    const WeakGuard alive = session_.watch();
    QString error;
    try {
        const QHostAddress address = co_await lookUpHost(host);
        // Another session began or ended this one during the look-up. The state belongs to that
        // one now, so nothing is touched, not even the status.
        if (!alive) co_return false;
        if (!bindGuestSocket()) co_return false;
        // An address without a link: send() writes straight to the endpoint.
        startGuest({.endpoint = {address, port}}, std::move(guest));
        co_return true;
    } catch (...) {
        error = currentErrorText();
    }
    co_return alive && fail(collabMessages().joinFailedError(error));
}

Task<bool> CollabService::joinRelayed(RelayAccess relay, QString reflexive, QString relayed, Guest guest) {
    reset();
    const WeakGuard alive = session_.watch();
    if (!bindGuestSocket()) co_return false;
    // Needs the bound socket, since the TURN client writes through it.
    const bool isOpen = co_await openRelay(relay);
    if (!alive) co_return false;
    // openRelay() has set the status already where there is a reason to tell.
    if (!isOpen) {
        socket_.reset();
        co_return false;
    }
    // Has to follow openRelay(), which adds the link; for an unknown link this would do nothing.
    updateLink(relay.link, reflexive, relayed);
    startGuest({*turnServer_, relay.link}, std::move(guest));
    co_return true;
}

void CollabService::startGuest(PeerAddress host, Guest guest) {
    guest_ = std::move(guest);
    guest_.name = guest_.name.trimmed();
    if (guest_.name.isEmpty()) guest_.name = QStringLiteral("guest");
    // Set before the role and before sayHello(), because both onMessage() and sayHello() read
    // host_ without checking it.
    host_ = std::move(host);
    isWelcomed_ = false;
    hellos_ = 0;
    framesSent_ = 0;
    sendMeter_ = {};
    hostHeard_.reset();
    hostRoundTrip_.reset();
    status_.clear();
    role_ = CollabRole::guest;
    sayHello();
    helloTimer_.start(2500ms);
    frameTimer_.start(33ms);
    pingTimer_.start(2s);
    silenceTimer_.start(3s);
    notifyListeners();
}

// Ends whatever runs and returns to idle. startHost() and the joins pass through here, so allowed
// invites, co-hosts, handlers and host frames have to be set after them.
void CollabService::reset() {
    // Goes first: the goodbye still needs the socket, the links and the relay.
    if (isWelcomed_) send(Json{{"vt", "bye"}}, *host_);
    // From here on, coroutines that wait for a look-up find their guard dead.
    session_.renew();
    // Before the socket goes, because the TURN client writes through it when it has something to
    // send.
    stopRelay();
    links_.clear();
    for (IntervalTimer* timer : {&helloTimer_, &frameTimer_, &pingTimer_, &silenceTimer_}) timer->stop();
    socket_.reset();
    peers_.clear();
    guestHandlers_.clear();
    sourceHandlers_.clear();
    started_.clear();
    cohosts_.clear();
    allowed_.clear();
    hostFrames_.clear();
    host_.reset();
    guest_ = {};
    nextFrames_ = {};
    hostHeard_.reset();
    isWelcomed_ = false;
    status_.clear();
    // Listeners hear of it only when a role ended, and only after the rest of the state is
    // cleared.
    if (std::exchange(role_, CollabRole::idle) != CollabRole::idle) notifyListeners();
}

quint16 CollabService::localPort() const { return socket_ ? socket_->localPort() : 0; }

// ---- The socket ----

void CollabService::readDatagrams() {
    QUdpSocket* const socket = socket_.get();
    // Handling a datagram can end the session, as a "bye" does, and so drop or replace socket_.
    // The comparison stops the loop then; the old socket can still be compared and left, since its
    // deletion is deferred.
    while (socket_.get() == socket && socket->hasPendingDatagrams()) {
        const QNetworkDatagram datagram = socket->receiveDatagram();
        if (datagram.isValid()) receive(datagram.data(), {datagram.senderAddress(), quint16(datagram.senderPort())});
    }
}

void CollabService::receive(const QByteArray& bytes, const Endpoint& from) {
    // Whatever the relay server sends is for the TURN client, which unwraps it; this must come
    // before the look at the first byte.
    if (turn_ && from == turnServer_) return onTurnEvent(turn_->onDatagram(bytes));
    // 18 is the least size of a frame with content: 1 byte of kind, 16 of link id and at least 1
    // of payload.
    if (bytes.startsWith(kRelayFrameByte) && bytes.size() >= 18) return onRelayFrame(bytes, from);
    dispatch(bytes, {from});
}

void CollabService::onTurnEvent(const TurnClient::Event& event) {
    if (const auto* data = std::get_if<TurnClient::FromPeer>(&event)) {
        // Data may come by a bound channel or name the peer's relayed address, so either one
        // identifies the link.
        const auto link = std::ranges::find_if(links_, [&](const RelayLink& each) {
            return (data->channel && each.channel == data->channel) || (data->peer && each.relayed == data->peer);
        });
        const QByteArray& frame = data->data;
        // The link id inside the frame must agree with the link found by its address; otherwise
        // the datagram is dropped.
        if (link == links_.end() || frame.size() < 18 || !frame.startsWith(kRelayFrameByte) ||
            frame.mid(1, 16) != link->id)
            return;
        dispatch(frame.mid(17), addressOf(*link));
    } else if (std::holds_alternative<TurnClient::Allocated>(event)) {
        status_.clear();  // of a refusal before
        // Links that were updated before the allocation could not get permissions or channels
        // then, so they get them now.
        for (RelayLink& link : links_) linkPeer(link);
        notifyListeners();
    } else if (const auto* refused = std::get_if<TurnClient::Refused>(&event)) {
        fail(collabMessages().theRelayRefusedReason(
            QStringList{refused->request, QString::number(refused->code), refused->reason}.join(QLatin1Char(' '))));
    }
}

/// By the direct way of a link.
void CollabService::onRelayFrame(const QByteArray& bytes, const Endpoint& from) {
    RelayLink* const link = findLink(bytes.mid(1, 16));
    // The link id alone isn't enough: the datagram has to come from the address that was announced
    // for the link.
    if (!link || link->reflexive != from) return;
    // Asked before lastHeard changes, to notice that the way has just switched from relay to
    // direct.
    const bool isNews = !isAlive(*link);
    link->lastHeard = now();
    // Copied out before listeners run, because they may change links_ and leave `link` dangling.
    const PeerAddress sender = addressOf(*link);
    if (isNews) notifyListeners();
    dispatch(bytes.mid(17), sender);
}

void CollabService::write(const QByteArray& bytes, const Endpoint& to, const char* what) {
    if (!socket_) return;
    QString failure;
    if (socket_->writeDatagram(bytes, to.address, to.port) < 0)
        failure = QStringLiteral("%1 failed (%2)").arg(QLatin1String(what), socket_->errorString());
    // The same failure in a row is logged once, or 30 frames a second would flood the log. A
    // datagram that gets out clears the memory, so a later failure is logged again.
    if (std::exchange(loggedFailure_, failure) != failure && !failure.isEmpty()) logLine("CollabService", failure);
}

void CollabService::send(const QByteArray& bytes, const PeerAddress& to) {
    if (to.link.isEmpty()) return write(bytes, to.endpoint, "send");
    const RelayLink* const link = findLink(to.link);
    // A link that was forgotten meanwhile: the message is dropped.
    if (!link) return;
    const QByteArray frame = kRelayFrameByte + link->id + bytes;
    // The direct way is preferred while it is alive, then the channel, then an indication to the
    // relayed address. With none of them the datagram is dropped; hellos, pings and frames are
    // repeated by their timers anyway.
    if (isAlive(*link)) write(frame, *link->reflexive, "send");
    else if (link->channel && turn_) turn_->sendByChannel(*link->channel, frame);
    else if (link->relayed && turn_) turn_->sendIndication(*link->relayed, frame);
}

void CollabService::send(const Json& message, const PeerAddress& to) { send(jsonText(message), to); }

// ---- Links ----

Task<bool> CollabService::openRelay(RelayAccess relay) {
    if (!socket_) co_return false;
    const WeakGuard alive = session_.watch();
    // Looked up for the first link only; the address stays until stopRelay().
    if (!turnServer_) {
        QString error;
        try {
            const QHostAddress address = co_await lookUpHost(relay.host);
            if (!alive) co_return false;
            turnServer_ = Endpoint{address, relay.port};
        } catch (...) {
            error = currentErrorText();
        }
        // The status is left alone when the session changed during the look-up.
        if (!error.isEmpty()) co_return alive && fail(collabMessages().relayUnreachableError(error));
    }
    // One client serves the links together, made with the credentials of the first.
    if (!turn_)
        turn_ = std::make_unique<TurnClient>(TurnClient::Inputs{
            .username = relay.username,
            .credential = relay.credential,
            .send = [this](const QByteArray& bytes) { write(bytes, *turnServer_, "TURN send"); },
            .now = [this] { return now(); }});
    turn_->allocate();
    if (!relayTimer_.running()) relayTimer_.start(1s);
    // Opening the relay again for a known link keeps what is known of it.
    if (!findLink(relay.link)) links_.push_back({.id = relay.link});
    co_return true;
}

void CollabService::updateLink(const LinkId& id, const QString& reflexive, const QString& relayed) {
    RelayLink* const link = findLink(id);
    if (!link) return;
    bool isChanged = false;
    if (const auto address = parseEndpoint(relayed); address && address != link->relayed) {
        // The permission for the old address is given up while that address is still known.
        if (link->relayed && turn_) turn_->forget(*link->relayed);
        link->relayed = address;
        // The channel was bound to the old address; keeping it would send to the wrong place.
        link->channel.reset();
        isChanged = true;
    }
    if (const auto address = parseEndpoint(reflexive); address && address != link->reflexive) {
        link->reflexive = address;
        // The new address hasn't been heard from yet, so traffic takes the relay until something
        // arrives from there.
        link->lastHeard.reset();
        isChanged = true;
    }
    if (!isChanged) return;
    linkPeer(*link);
    notifyListeners();
}

// Can be repeated: it runs when an address changes and again when the allocation comes. Before the
// allocation it only probes.
void CollabService::linkPeer(RelayLink& link) {
    if (turn_ && turn_->relayed()) {
        std::vector<Endpoint> peers;
        for (const auto& address : {link.relayed, link.reflexive})
            if (address) peers.push_back(*address);
        turn_->permit(peers);
        if (link.relayed) link.channel = turn_->bindChannel(*link.relayed);
    }
    probe(link);
}

void CollabService::probe(const RelayLink& link) {
    // Written directly, because send() would choose the relay as long as the direct way isn't
    // alive. The outgoing datagram can also open this side's NAT for the other one. The receiver
    // takes it as a sign of life in onRelayFrame(), and onMessage() ignores its kind.
    if (link.reflexive) write(kRelayFrameByte + link.id + jsonText(Json{{"vt", "probe"}}), *link.reflexive, "probe");
}

/// A way that is open needs less to stay so.
void CollabService::probeLinks() {
    ++probeTicks_;
    // With a tick each second, a closed way is probed every second and an open one every third.
    for (const RelayLink& link : links_)
        if (!isAlive(link) || probeTicks_ % 3 == 0) probe(link);
}

void CollabService::forgetLink(const LinkId& id) {
    const RelayLink* const link = findLink(id);
    if (!link) return;
    for (const auto& address : {link->relayed, link->reflexive})
        if (address && turn_) turn_->forget(*address);
    // `link` points into links_ and is not to be used after this.
    std::erase_if(links_, [&](const RelayLink& each) { return each.id == id; });
    if (links_.empty()) stopRelay();
    notifyListeners();
}

void CollabService::stopRelay() {
    relayTimer_.stop();
    // The client's send function reads turnServer_, so the client has to go before that address
    // does.
    if (turn_) turn_->release();
    turn_.reset();
    turnServer_.reset();
}

// The pointer goes into a vector: it holds only until a link is added or erased.
CollabService::RelayLink* CollabService::findLink(const LinkId& id) {
    const auto found = std::ranges::find(links_, id, &RelayLink::id);
    return found == links_.end() ? nullptr : &*found;
}

const CollabService::RelayLink* CollabService::findLink(const LinkId& id) const {
    return const_cast<CollabService*>(this)->findLink(id);
}

bool CollabService::isAlive(const RelayLink& link) const {
    // Heard at 10,000,000, a link is alive up to 15,999,999 and no longer at 16,000,000.
    return link.reflexive && link.lastHeard && now() - *link.lastHeard < kAliveFor;
}

PeerAddress CollabService::addressOf(const RelayLink& link) const {
    // For a link, send() goes by the id and doesn't look at the endpoint.
    return {turnServer_.value_or(Endpoint{}), link.id};
}

std::optional<Endpoint> CollabService::relayedAddress() const { return turn_ ? turn_->relayed() : std::nullopt; }

std::optional<Endpoint> CollabService::mappedAddress() const { return turn_ ? turn_->mapped() : std::nullopt; }

CollabPath CollabService::linkPath(const LinkId& id) const {
    const RelayLink* const link = findLink(id);
    return link && isAlive(*link) ? CollabPath::direct : CollabPath::relay;
}

CollabPath CollabService::pathTo(const PeerAddress& peer) const {
    // A peer without a link counts as lan, wherever its address is.
    return peer.link.isEmpty() ? CollabPath::lan : linkPath(peer.link);
}

bool CollabService::isLinkReady(const LinkId& id) const {
    const RelayLink* const link = findLink(id);
    // relayedAddress() has no value without a client, so turn_ may be used after it.
    return link && relayedAddress() && (link->channel || (link->relayed && turn_->isPermitted(*link->relayed)));
}

// ---- Messages ----

void CollabService::dispatch(const QByteArray& bytes, const PeerAddress& from) {
    if (bytes.startsWith(kRigFrameByte)) return onGuestFrame(bytes, from);
    if (bytes.startsWith(kForwardedFrameByte) && bytes.size() >= 18) {
        // Only the guest's own host may speak for other rigs.
        if (host_ && peerIdOf(from) == peerIdOf(*host_)) onForwardedFrame(bytes);
        return;
    }
    Json message;
    try {
        message = parseJson(bytes);
    } catch (const std::exception&) {
        return;  // anybody can send anything
    }
    if (message.is_object()) onMessage(message, from);
}

void CollabService::onMessage(const Json& message, const PeerAddress& from) {
    const auto found = message.find("vt");
    const std::string kind = found != message.end() && found->is_string() ? found->get<std::string>() : std::string();
    // Comes before the check below, as whoever says hello for the first time isn't a peer yet.
    if (role_ == CollabRole::host && kind == "hello") return onHello(message, from);

    // Everything else counts from those only whom one is in touch with.
    CollabPeer* const peer = role_ == CollabRole::host ? findPeer(from) : nullptr;
    // host_ has a value whenever the role is guest: startGuest() sets it first and reset() clears
    // both.
    const bool isHost = role_ == CollabRole::guest && peerIdOf(from) == peerIdOf(*host_);
    if (!peer && !isHost) return;
    if (kind == "bye") {
        if (isHost) return endAsGuest();
        // The id is copied, since `peer` points into the vector that is being changed.
        std::erase_if(peers_, [id = peer->id](const CollabPeer& each) { return each.id == id; });
        return notifyListeners();
    }
    // Unknown kinds don't count as a sign of life.
    if (kind != "welcome" && kind != "hb" && kind != "ping" && kind != "pong") return;
    if (peer) peer->lastHeard = now();
    else hostHeard_ = now();
    if (kind == "welcome" && isHost) {
        helloTimer_.stop();
        // The new source takes over only now, so frames of the new model don't reach the host
        // before it has answered the greeting.
        if (nextFrames_) guest_.frames = std::exchange(nextFrames_, {});
        // The first welcome is the joining itself; each later one means that the host's side may
        // have something new, and is told as a greeting.
        if (std::exchange(isWelcomed_, true)) greeted.notify(guest_.invite);
        else notifyListeners();
    } else if (kind == "ping") {
        // The time goes back untouched, so the sender measures with its own clock only.
        send(Json{{"vt", "pong"}, {"t", message.value("t", Json())}}, from);
    } else if (kind == "pong") {
        onPong(message, peer);
    }
}

void CollabService::onHello(const Json& message, const PeerAddress& from) {
    const auto text = [&](const char* key) {
        const auto found = message.find(key);
        return found != message.end() && found->is_string() ? found->get<QString>().trimmed() : QString();
    };
    const QString invite = text("invite");
    // No answer at all, so the sender can't tell a wrong invite from a host that isn't there.
    if (invite.isEmpty() || !allowed_.contains(invite)) return;
    CollabPeer* peer = findPeer(from);
    const bool isNew = !peer;
    if (isNew) {
        const QString id = peerIdOf(from);
        // May move the other peers in memory; pointers to them don't outlive this.
        peer = &peers_.emplace_back(CollabPeer{.id = id, .name = id});
    }
    peer->lastHeard = now();
    peer->address = from;
    peer->invite = invite;
    if (const QString name = text("name"); !name.isEmpty()) peer->name = name;
    // Co-hosts are welcomed again as well, which on their side comes out as `greeted`.
    for (const CollabPeer& each : peers_)
        if (&each == peer || cohosts_.contains(each.invite)) send(Json{{"vt", "welcome"}}, each.address);
    if (isNew && isUuid(invite)) forgetClips(uuidBytes(invite));  // its first frame tells anew
    if (isNew && cohosts_.contains(invite)) sendStartedClips(*peer);
    notifyListeners();
    greeted.notify(invite);
}

// Needs a session as guest, because sayHello() reads host_. The old source goes on until the
// welcome, and the count starts anew for ten more tries.
void CollabService::setGuestFrames(RigFrameSource frames) {
    nextFrames_ = std::move(frames);
    hellos_ = 0;
    sayHello();
    helloTimer_.start(2500ms);
}

void CollabService::endAsGuest() {
    if (role_ == CollabRole::guest) giveUp(collabMessages().hostEndedTheSession());
}

// With a ping every 2 s, missing those at 2 s and 4 s leads to false at 5 s. hostHeard_ is set by
// the time isWelcomed_ is, so it can be read here.
bool CollabService::isHostThere() const { return isWelcomed_ && now() - *hostHeard_ < 5'000'000; }

/// `peer` is null for the host.
void CollabService::onPong(const Json& message, CollabPeer* peer) {
    const auto sent = message.find("t");
    if (sent == message.end() || !sent->is_number()) return;
    const double roundTrip = double(QDateTime::currentMSecsSinceEpoch()) - sent->get<double>();
    // Sent at 1,000 and back at 1,042 gives 42 ms. Negative or very long times, as after a change
    // of the system clock, are not kept.
    if (roundTrip >= 0 && roundTrip <= 60'000) (peer ? peer->roundTrip : hostRoundTrip_) = qint64(roundTrip);
    notifyListeners();
}

void CollabService::onGuestFrame(const QByteArray& frame, const PeerAddress& from) {
    CollabPeer* const peer = role_ == CollabRole::host ? findPeer(from) : nullptr;
    if (!peer) return;
    const std::optional<LiveDriveRequest> drive = decodeRigFrame(frame);
    // Bytes that can't be decoded don't keep a guest alive.
    if (!drive) return;
    peer->lastHeard = now();
    peer->lastFrame = peer->lastHeard;
    ++peer->frames;
    peer->meter.count(peer->lastHeard);

    const QString invite = peer->invite;
    if (isUuid(invite)) {
        noteClips(uuidBytes(invite), drive->clips);
        // Passed on as the bytes that came, without encoding them again.
        sendToCohosts(uuidBytes(invite), frame, invite);
    }
    // A copy of the handler is called, because it may replace or remove itself in the map while it
    // runs.
    if (const auto handler = guestHandlers_.find(invite); handler != guestHandlers_.end())
        RigFrameHandler(handler->second)(*drive);
}

void CollabService::onForwardedFrame(const QByteArray& bytes) {
    hostHeard_ = now();
    // Skips the kind byte and the 16 bytes of the source's link id; the rest is an ordinary rig
    // frame.
    const std::optional<LiveDriveRequest> drive = decodeRigFrame(bytes.mid(17));
    if (!drive) return;
    const LinkId source = bytes.mid(1, 16);
    noteClips(source, drive->clips);
    if (const auto handler = sourceHandlers_.find(bytesToHex(source)); handler != sourceHandlers_.end())
        RigFrameHandler(handler->second)(*drive);
}

void CollabService::sendToCohosts(const LinkId& source, const QByteArray& frame, const QString& except) {
    if (cohosts_.empty()) return;
    const QByteArray forwarded = kForwardedFrameByte + source + frame;
    for (const CollabPeer& peer : peers_)
        if (peer.invite != except && cohosts_.contains(peer.invite)) send(forwarded, peer.address);
}

// ---- Clips ----

void CollabService::noteClips(const LinkId& link, const std::vector<ClipRequest>& clips) {
    for (const ClipRequest& clip : clips) {
        std::vector<ClipRequest>& started = started_[link];
        // Keeps one entry for a clip, at its latest start: play A, play B, play A leaves B, A. Any
        // other kind than play just removes it.
        std::erase_if(started, [&](const ClipRequest& each) { return each.clipId == clip.clipId; });
        if (clip.kind == ClipEventKind::play) started.push_back(clip);
    }
}

std::vector<ClipRequest> CollabService::startedClips(const LinkId& link) const {
    const auto found = started_.find(link);
    return found == started_.end() ? std::vector<ClipRequest>() : found->second;
}

void CollabService::forgetClips(const LinkId& link) { started_.erase(link); }

/// Who becomes a co-host hasn't heard of them.
void CollabService::sendStartedClips(const CollabPeer& cohost) {
    // One frame for each source, without the co-host's own clips. sequence_ is shared by all
    // frames sent from here and wraps to 0 after 65,535.
    for (const auto& [link, clips] : started_)
        if (!clips.empty() && link != uuidBytes(cohost.invite))
            send(kForwardedFrameByte + link + encodeRigFrame({.clips = clips}, ++sequence_), cohost.address);
}

CollabPeer* CollabService::findPeer(const PeerAddress& address) {
    const auto found = std::ranges::find(peers_, peerIdOf(address), &CollabPeer::id);
    return found == peers_.end() ? nullptr : &*found;
}

void CollabService::setCohostInvites(std::set<QString> invites) {
    if (cohosts_ == invites) return;
    // The new set is in place before anything is sent; the old one tells who is new. Invites whose
    // guest isn't here yet get their clips in onHello().
    const std::set<QString> before = std::exchange(cohosts_, std::move(invites));
    for (const CollabPeer& peer : peers_)
        if (cohosts_.contains(peer.invite) && !before.contains(peer.invite)) sendStartedClips(peer);
    // Who is no longer a co-host loses its source, so becoming one again needs another
    // setHostFrames().
    for (const QString& invite : before)
        if (!cohosts_.contains(invite)) hostFrames_.erase(invite);
    notifyListeners();
}

bool CollabService::hasHostFrames(const QString& invite) const { return hostFrames_.contains(invite); }

void CollabService::setHostFrames(const QString& invite, RigFrameSource frames) {
    if (frames) hostFrames_[invite] = std::move(frames);
    else hostFrames_.erase(invite);
    forgetClips(hostLinkId());  // the first frame tells anew
    for (const CollabPeer& peer : peers_)
        if (peer.invite == invite) send(Json{{"vt", "welcome"}}, peer.address);
}

void CollabService::setGuestHandler(const QString& invite, RigFrameHandler handler) {
    if (handler) guestHandlers_[invite] = std::move(handler);
    else guestHandlers_.erase(invite);
}

void CollabService::setSourceHandler(const QString& source, RigFrameHandler handler) {
    if (handler) sourceHandlers_[source] = std::move(handler);
    else sourceHandlers_.erase(source);
}

void CollabService::endPeers(const QString& invite) {
    // Said while the addresses are still known, before the peers are erased.
    for (const CollabPeer& peer : peers_)
        if (peer.invite == invite) send(Json{{"vt", "bye"}}, peer.address);
    if (isUuid(invite)) forgetClips(uuidBytes(invite));
    if (std::erase_if(peers_, [&](const CollabPeer& peer) { return peer.invite == invite; }) > 0) notifyListeners();
}

// ---- What is sent by the clock ----

void CollabService::sayHello() {
    constexpr int kMostHellos = 10;
    // The first hello goes out at once and one more every 2.5 s, so the tenth leaves after 22.5 s
    // and the session is given up at 25 s. A welcome stops the timer before that.
    if (hellos_ == kMostHellos) {
        // Worked out before giveUp(), whose reset() clears host_ and the links.
        const CollabPath path = pathTo(*host_);
        const CollabMessages say = collabMessages();
        return giveUp(say.noResponseFromPeer(path == CollabPath::lan      ? host_->endpoint.text()
                                             : path == CollabPath::direct ? say.directLower()
                                                                          : say.relay()));
    }
    ++hellos_;
    send(Json{{"vt", "hello"}, {"name", guest_.name}, {"invite", guest_.invite}}, *host_);
}

void CollabService::sendFrame() {
    if (role_ == CollabRole::host) {
        // Goes through a copy, since a source is foreign code that may change peers_ while it
        // runs.
        for (const CollabPeer& peer : std::vector(peers_)) {
            const auto frames = hostFrames_.find(peer.invite);
            // Looked up anew for each peer, because an earlier source may have changed the maps
            // too.
            if (frames == hostFrames_.end() || !cohosts_.contains(peer.invite)) continue;
            const std::optional<LiveDriveRequest> drive = RigFrameSource(frames->second)();
            if (!drive) continue;
            // Noted under the host's own link, so that who becomes a co-host later gets these
            // clips as well.
            noteClips(hostLinkId(), drive->clips);
            send(kForwardedFrameByte + hostLinkId() + encodeRigFrame(*drive, ++sequence_), peer.address);
        }
        return;
    }
    if (!isWelcomed_) return;
    const std::optional<LiveDriveRequest> drive = guest_.frames ? RigFrameSource(guest_.frames)() : std::nullopt;
    if (!host_) return;  // the source ended the session
    // Without live state a heartbeat goes out instead, which renews lastHeard at the host.
    if (!drive) return send(Json{{"vt", "hb"}}, *host_);
    ++framesSent_;
    sendMeter_.count(now());
    send(encodeRigFrame(*drive, ++sequence_), *host_);
}

void CollabService::ping() {
    // The time travels with the ping and comes back in the pong, so nothing has to be remembered
    // for those that get lost.
    const Json message{{"vt", "ping"}, {"t", QDateTime::currentMSecsSinceEpoch()}};
    for (const CollabPeer& peer : peers_) send(message, peer.address);
    if (isWelcomed_) send(message, *host_);
}

void CollabService::checkSilence() {
    // 10 s, looked at every 3 s: who falls silent is dropped after 10 to 13 s.
    constexpr qint64 kLongest = 10'000'000;
    if (std::erase_if(peers_, [&](const CollabPeer& peer) { return now() - peer.lastHeard > kLongest; }) > 0)
        notifyListeners();
    // Last, because giveUp() resets everything that is used above.
    if (isWelcomed_ && now() - *hostHeard_ > kLongest) giveUp(collabMessages().lostConnectionToHost());
}

}  // namespace quillo
