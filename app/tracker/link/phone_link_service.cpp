/*
 * Runs the link as a set of flags and timers on top of a UDP server and client. link() sends a
 * handshake and repeats it until an answer or a frame establishes the link; too long a silence
 * resets it and starts a series of reconnections. Requests for the stream are repeated likewise
 * and end when frames come or cease. What arrives passes through onDatagram(), which sorts frames
 * from messages. state() is worked out from the flags and the reconnect timer, so code that
 * changes them has to notify the listeners itself.
 */
#include "app/tracker/link/phone_link_service.h"

#include <utility>

#include "app/base/json_record.h"
#include "app/base/log.h"
#include "app/tracker/link/tracker_messages.h"

namespace quillo {

namespace {

// The first try counts. With a retry of 2.5 s the six handshakes go out from 0 to 12.5 s, and the
// link gives up at 15 s.
constexpr int kMostHandshakes = 6;
constexpr int kMostStreamStarts = 6;
constexpr int kMostStreamStops = 3;

}  // namespace

PhoneLinkService::PhoneLinkService(PhoneLinkTiming timing, std::function<qint64()> clock)
    : timing_(timing),
      clock_(std::move(clock)),
      server_({.received = [this](const QNetworkDatagram& datagram) { onDatagram(datagram); },
               .emptied = [this] { publishFrame(); }}),
      handshakeTimer_("PhoneLinkService: handshake", [this] { retryHandshake(); }),
      heartbeatTimer_("PhoneLinkService: heartbeat", [this] { client_.sendHeartbeat(target_->host, target_->port); }),
      refreshTimer_("PhoneLinkService: refresh", [this] { notifyListeners(); }),
      staleTimer_("PhoneLinkService: stale", [this] { checkStale(); }),
      reconnectTimer_("PhoneLinkService: reconnect", [this] { reconnect(); }),
      streamTimer_("PhoneLinkService: stream control", [this] { retryStreamRequest(); }) {}

PhoneLinkService::State PhoneLinkService::state() const {
    if (!target_) return State::disconnected;
    // Comes before the handshake flags, as each reconnection is a handshake of its own that would
    // otherwise read as connecting or noResponse.
    if (reconnectTimer_.running()) return State::reconnecting;
    if (handshakeFailed_) return State::noResponse;
    if (handshaking_) return State::connecting;
    return isLinked_ ? State::connected : State::disconnected;
}

std::optional<std::chrono::milliseconds> PhoneLinkService::silence() const {
    if (isStopped_ || !lastData_) return std::nullopt;
    return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - *lastData_);
}

// Turns false by the mere passing of time, with no event; the refresh timer lets listeners notice.
bool PhoneLinkService::isStreaming() const { return lastFrame_ && Clock::now() - *lastFrame_ < timing_.streaming; }

// ---- The link ----

void PhoneLinkService::connect(const QString& host, quint16 port, const QString& name) {
    stopReconnecting();
    reset();
    target_ = {host, name, port};
    link();
}

void PhoneLinkService::disconnect() {
    stopReconnecting();
    target_.reset();
    reset();
    notifyListeners();
}

void PhoneLinkService::link() {
    if (!server_.isRunning()) {
        logLine("PhoneLinkService", "Restarting UDP Server...");
        server_.start();
    }
    // onDatagram() drops everything while this is false, so it is set for the handshake's answer
    // already, not only once the link stands.
    isLinked_ = true;
    refreshTimer_.start(timing_.refresh);
    heartbeatTimer_.start(timing_.heartbeat);

    handshaking_ = true;
    handshakeFailed_ = false;
    handshakeAttempts_ = 0;
    tryHandshake();
    handshakeTimer_.start(timing_.retry);
    notifyListeners();
}

// Leaves target_, the reconnect timer and steadyStart_ alone: checkStale() still needs the phone
// to return to, and frame times go on across links.
void PhoneLinkService::reset() {
    for (IntervalTimer* timer : {&handshakeTimer_, &streamTimer_, &refreshTimer_, &heartbeatTimer_, &staleTimer_})
        timer->stop();
    isLinked_ = false;
    handshaking_ = false;
    handshakeFailed_ = false;
    streamRequest_.reset();
    streamRequestFailed_ = false;
    isStopped_ = false;
    lastFrame_.reset();
    lastData_.reset();
    newest_.reset();
    decoder_.reset();
}

void PhoneLinkService::tryHandshake() {
    // The count goes up inside the log's arguments; without this statement retryHandshake() would
    // never reach its limit.
    logLine("PhoneLinkService", QStringLiteral("Handshake attempt %1: Telling %2:%3 to reply to local port %4")
                                    .arg(++handshakeAttempts_)
                                    .arg(target_->host)
                                    .arg(target_->port)
                                    .arg(server_.port()));
    client_.sendHandshake(server_.port(), target_->host, target_->port);
}

/// Frames alone make a link, but can't be read until the phone has told its names, too.
void PhoneLinkService::retryHandshake() {
    const bool isComplete = !handshaking_ && decoder_.hasSchema();
    if (!isComplete && handshakeAttempts_ < kMostHandshakes) return tryHandshake();
    handshakeTimer_.stop();
    // An established link ends here: it has its names or ran out of tries, and neither is a failed
    // handshake.
    if (!std::exchange(handshaking_, false)) return;
    handshakeFailed_ = true;
    logLine("PhoneLinkService", QStringLiteral("Handshake: no response from %1:%2 after %3 attempts, giving up.")
                                    .arg(target_->host)
                                    .arg(target_->port)
                                    .arg(handshakeAttempts_));
    notifyListeners();
}

void PhoneLinkService::establish() {
    // Each chunk of a frame leads here, but only the first sign of life after link() has an
    // effect.
    if (!std::exchange(handshaking_, false)) return;
    stopReconnecting();
    staleTimer_.start(timing_.staleCheck);
    notifyListeners();
}

void PhoneLinkService::checkStale() {
    // Checked every 3 s against a limit of 12 s, a break shows after 12 to 15 s. A phone that was
    // told to be silent isn't missed.
    if (isStopped_ || !lastData_ || Clock::now() - *lastData_ < timing_.stale) return;
    logLine("PhoneLinkService",
            QStringLiteral("connection to %1 went stale (no data for %2s) — resetting to a clean disconnected state.")
                .arg(target_->name)
                .arg(std::chrono::duration_cast<std::chrono::seconds>(timing_.stale).count()));
    reset();
    reconnectUntil_ = Clock::now() + timing_.reconnectFor;
    reconnectTimer_.start(timing_.reconnect);
    notifyListeners();
}

// With a tick each 5 s and handshakes of up to 15 s, ticks during a handshake are passed over, or
// each would set the count of tries back. reconnectUntil_ is set whenever the timer runs.
void PhoneLinkService::reconnect() {
    if (Clock::now() > *reconnectUntil_) {
        stopReconnecting();
        notifyListeners();
    } else if (!handshaking_) {
        link();
    }
}

void PhoneLinkService::stopReconnecting() {
    reconnectTimer_.stop();
    reconnectUntil_.reset();
}

// ---- The stream ----

void PhoneLinkService::requestStream(bool start) {
    if (!isLinked_ || start == isStreaming()) return;
    streamRequest_ = start;
    streamRequestFailed_ = false;
    streamAttempts_ = 0;
    // After a minute's stop lastData_ may be a minute old, and the next checkStale() would break
    // the link before the phone could answer.
    if (start && std::exchange(isStopped_, false)) lastData_ = Clock::now();  // from now on it is expected to be heard
    tryStreamRequest();
    streamTimer_.start(timing_.retry);
    notifyListeners();
}

void PhoneLinkService::tryStreamRequest() {
    logLine("PhoneLinkService", QStringLiteral("Stream control attempt %1: requesting start=%2 at %3:%4")
                                    .arg(++streamAttempts_)
                                    .arg(QLatin1StringView(*streamRequest_ ? "true" : "false"), target_->host)
                                    .arg(target_->port));
    client_.sendStreamControl(*streamRequest_, target_->host, target_->port);
}

void PhoneLinkService::retryStreamRequest() {
    // Silence confirms a stop. If the last frame came with the request, it still counts as
    // streaming 2.5 s later and the stop is sent again; at 5 s the limit of 3 s is over and the
    // request ends.
    if (*streamRequest_ == isStreaming()) {
        isStopped_ = !*streamRequest_;
        return endStreamRequest(false);
    }
    if (streamAttempts_ < (*streamRequest_ ? kMostStreamStarts : kMostStreamStops)) return tryStreamRequest();
    logLine("PhoneLinkService",
            QStringLiteral("Stream control: no confirmation after %1 attempts, giving up.").arg(streamAttempts_));
    endStreamRequest(true);
}

void PhoneLinkService::endStreamRequest(bool failed) {
    streamTimer_.stop();
    streamRequest_.reset();
    streamRequestFailed_ = failed;
    notifyListeners();
}

// ---- What arrives ----

void PhoneLinkService::onDatagram(const QNetworkDatagram& datagram) {
    if (!isLinked_ || client_.addressOf(target_->host) != datagram.senderAddress()) return;
    // Whatever comes from the phone's address is a sign of life, readable or not. frameTime()
    // relies on this being set.
    lastData_ = Clock::now();
    datagrams.notify(datagram);
    const QByteArray bytes = datagram.data();
    if (!isFrameChunk(bytes)) return onMessage(bytes);

    establish();
    const TrackerFramePtr frame = decoder_.decode(bytes, frameTime());
    if (!frame) return;
    // Read before lastFrame_ is renewed, or the beginning of a stream would go unnoticed.
    const bool wasStreaming = isStreaming();
    isStopped_ = false;
    lastFrame_ = lastData_;
    newest_ = frame;
    allFrames.notify(frame);
    if (streamRequest_ == true) return endStreamRequest(false);
    if (!wasStreaming) notifyListeners();
}

/// The system's clock may be set while a take is recorded: it is asked once, and the steady one goes on from there.
qint64 PhoneLinkService::frameTime() {
    const qint64 steady = std::chrono::duration_cast<std::chrono::milliseconds>(lastData_->time_since_epoch()).count();
    // If the clock says 1000000 when the steady one is at 5000, steadyStart_ becomes 995000, and a
    // frame at 5016 gets 1000016.
    if (!steadyStart_) steadyStart_ = clock_() - steady;
    return *steadyStart_ + steady;
}

void PhoneLinkService::onMessage(QByteArrayView text) {
    Json json;
    try {
        json = parseJson(text);
    } catch (const JsonError&) {
        return;  // not from a tracker that we know
    }
    const Json* const type = json.is_object() ? JsonRecord(json).value("type") : nullptr;
    if (!type) return;
    if (*type == "handshake_ack") {
        establish();
    } else if (*type == "schema") {
        const Json* const names = JsonRecord(json).value("blendShapeOrder");
        if (!names || !names->is_array()) return;
        std::vector<QString> schema;
        for (const Json& name : *names)
            schema.push_back(name.is_string() ? name.get<QString>() : QString::fromUtf8(jsonText(name)));
        decoder_.setSchema(std::move(schema));
    } else if (*type == "stream_stopped") {
        // Makes isStreaming() false at once instead of 3 s after the last frame.
        lastFrame_.reset();
        isStopped_ = true;
        // The phone's "stopped" also answers a start that it refuses.
        if (streamRequest_) return endStreamRequest(false);
        notifyListeners();
    }
}

void PhoneLinkService::publishFrame() {
    // Taken out before it is told, so a frame is published once at most. Of three frames that
    // complete before the server calls this, allFrames gets three and frames the last.
    if (const TrackerFramePtr frame = std::exchange(newest_, nullptr)) frames.notify(frame);
}

}  // namespace quillo
