#pragma once

#include <chrono>
#include <functional>
#include <optional>

#include <QDateTime>
#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/timers.h"
#include "app/tracker/link/tracker_frame_decoder.h"
#include "app/tracker/link/udp_client_service.h"
#include "app/tracker/link/udp_server.h"

namespace quillo {

/// How long the link waits for what. Tests are more impatient.
struct PhoneLinkTiming {
    using Duration = std::chrono::milliseconds;
    Duration retry{2500};  // of an unanswered request
    Duration heartbeat{4000};
    Duration refresh{1000};  // of the times that are shown
    Duration staleCheck{3000};
    Duration stale{12000};  // without any data the link is broken
    Duration reconnect{5000};
    Duration reconnectFor{std::chrono::minutes(10)};
    Duration streaming{3000};  // since the latest frame
};

/// Keeps the link to one tracker phone, and takes it up again for a while when it breaks. Only what the linked phone
/// sends counts. Listeners hear when what they show of the link may be another, not of each frame.
class PhoneLinkService : public ChangeNotifier {
public:
    enum class State { disconnected, connecting, connected, noResponse, reconnecting };

    /// `clock` tells the milliseconds since 1970.
    explicit PhoneLinkService(PhoneLinkTiming timing = {},
                              std::function<qint64()> clock = &QDateTime::currentMSecsSinceEpoch);

    /// Begins to listen; connect() does it too.
    void start() { server_.start(); }
    quint16 port() const { return server_.port(); }
    void connect(const QString& host, quint16 port, const QString& name);
    /// Forgets the phone.
    void disconnect();

    State state() const;
    /// Of the phone that the state is about; empty while disconnected.
    QString name() const { return state() == State::disconnected ? QString() : target_->name; }
    /// Since the phone was heard last; none before it was, and while it is to be silent.
    std::optional<std::chrono::milliseconds> silence() const;

    /// Asks the phone to begin or to stop sending frames.
    void requestStream(bool start);
    bool isStreaming() const;
    bool isStreamRequestPending() const { return streamRequest_.has_value(); }
    /// The phone didn't do what it was asked for last.
    bool hasStreamRequestFailed() const { return streamRequestFailed_; }

    /// Each datagram of the phone, before it is looked at.
    Signal<QNetworkDatagram> datagrams;
    void answer(const QNetworkDatagram& datagram, const QByteArray& bytes) { server_.answer(datagram, bytes); }
    /// Every frame, for who keeps them all.
    Signal<TrackerFramePtr> allFrames;
    /// The newest frame at each moment, for who shows them.
    Signal<TrackerFramePtr> frames;

private:
    using Clock = std::chrono::steady_clock;
    struct Target {
        QString host;
        QString name;
        quint16 port;
    };

    void link();
    void reset();
    void stopReconnecting();
    void tryHandshake();
    void retryHandshake();
    void tryStreamRequest();
    void retryStreamRequest();
    void endStreamRequest(bool failed);
    void checkStale();
    void reconnect();

    void onDatagram(const QNetworkDatagram& datagram);
    void onMessage(QByteArrayView text);
    void establish();
    qint64 frameTime();
    void publishFrame();

    const PhoneLinkTiming timing_;
    const std::function<qint64()> clock_;
    std::optional<Target> target_;  // stays when the link breaks
    bool isLinked_ = false;         // or tries to be
    bool handshaking_ = false;
    bool handshakeFailed_ = false;
    int handshakeAttempts_ = 0;
    std::optional<bool> streamRequest_;
    int streamAttempts_ = 0;
    bool streamRequestFailed_ = false;
    bool isStopped_ = false;  // the phone sends no frames because it was told so
    std::optional<Clock::time_point> lastData_;
    std::optional<Clock::time_point> lastFrame_;
    std::optional<qint64> steadyStart_;  // milliseconds since 1970 when the steady clock stood at 0
    std::optional<Clock::time_point> reconnectUntil_;

    TrackerFrameDecoder decoder_;
    TrackerFramePtr newest_;  // null when it was published
    UdpServer server_;
    UdpClientService client_;
    IntervalTimer handshakeTimer_;
    IntervalTimer heartbeatTimer_;
    IntervalTimer refreshTimer_;
    IntervalTimer staleTimer_;
    IntervalTimer reconnectTimer_;
    IntervalTimer streamTimer_;
};

}  // namespace quillo
