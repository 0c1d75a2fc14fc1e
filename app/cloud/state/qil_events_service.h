#pragma once

#include <map>
#include <memory>

#include <QTimer>

#include "app/cloud/account/qil_account_service.h"
#include "app/cloud/state/event_stream_parser.h"

namespace quillo {

/// Hears from the cloud service what changes there, for as long as the studio is signed in. After a break it goes on
/// with the event after the last one. Listeners hear when the connection comes or goes.
class QilEventsService : public ChangeNotifier {
public:
    explicit QilEventsService(QilAccountService& account);

    void start();
    bool isConnected() const { return isConnected_; }

    /// Events of one kind, such as "project"; "*" stands for all.
    using Listener = std::function<void(const QString& kind, const QString& ref)>;
    Subscription on(const QString& kind, Listener listener);
    /// Each time that the connection comes back.
    Subscription onStreamConnected(std::function<void()> listener) {
        return streamConnected_.listen(std::move(listener));
    }

private:
    void resume();
    Task<> connectStream();
    Task<> readStream();
    void onEvent(const CloudEvent& event);
    void scheduleReconnect();
    void stop();
    void setConnected(bool isConnected);

    QilAccountService& account_;
    bool isStarted_ = false;
    bool isConnected_ = false;
    bool isOpening_ = false;
    int signIn_ = -1;  // whose events these are
    qint64 since_ = 0;
    std::chrono::milliseconds backOff_{0};
    std::unique_ptr<platform::HttpAnswer> stream_;
    int streamNumber_ = 0;
    QTimer reconnectTimer_;
    std::map<QString, Signal<QString, QString>> listeners_;
    Signal<> streamConnected_;
    LifetimeGuard guard_;
    ListenerScope scope_;
};

}  // namespace quillo
