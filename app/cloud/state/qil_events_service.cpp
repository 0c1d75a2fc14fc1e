/*
 * Holds one event stream open while the account is signed in and passes its events to listeners by
 * kind. connectStream() opens it, readStream() feeds the pieces to a parser, and onEvent() notes
 * the last id before it tells the listeners. When opening fails or a stream ends,
 * scheduleReconnect() waits longer each time and then asks for what came after that id. Listeners
 * may end the service or the stream, so the code checks for that after calling them.
 */
#include "app/cloud/state/qil_events_service.h"

#include <algorithm>

#include "app/base/guarded.h"
#include "app/cloud/state/back_off.h"

namespace quillo {

using namespace std::chrono_literals;

QilEventsService::QilEventsService(QilAccountService& account) : account_(account) {
    reconnectTimer_.setSingleShot(true);
    QObject::connect(&reconnectTimer_, &QTimer::timeout, [this] { spawn(connectStream(), "QilEventsService"); });
}

void QilEventsService::start() {
    if (std::exchange(isStarted_, true)) return;
    scope_.listen(account_, [this] { resume(); });
    resume();
}

Subscription QilEventsService::on(const QString& kind, Listener listener) {
    return listeners_[kind].listen(std::move(listener));
}

/// Only another sign-in matters here: newer tokens must not hurry on a connection that waits after a refusal.
void QilEventsService::resume() {
    if (signIn_ == account_.signInNumber()) return;
    signIn_ = account_.signInNumber();
    // Event ids of the previous sign-in don't carry over.
    since_ = 0;
    backOff_ = 0ms;
    stop();
    // If an earlier attempt is still opening, this one returns at once, and the earlier one starts
    // over when it sees the new number.
    if (account_.isSignedIn()) spawn(connectStream(), "QilEventsService");
}

Task<> QilEventsService::connectStream() {
    // Allows one stream and one attempt at a time, whether the timer or a sign-in asks.
    if (!account_.isSignedIn() || stream_ || isOpening_) co_return;
    const WeakGuard alive = guard_.watch();
    const int signIn = signIn_;
    isOpening_ = true;
    reconnectTimer_.stop();
    std::unique_ptr<platform::HttpAnswer> stream;
    try {
        const QString path = QStringLiteral("/events?since=%1").arg(since_);
        stream = co_await account_.api().openEventStream(path);
    } catch (const SignInEndedError&) {
    } catch (...) {
        logCurrentError("QilEventsService");
    }
    if (!alive) co_return;
    isOpening_ = false;
    if (signIn != signIn_) {  // the user changed meanwhile
        stream.reset();
        co_await connectStream();
        co_return;
    }
    // Also reached when the sign-in ended during the request; scheduleReconnect() then sets no
    // timer if nobody is signed in.
    if (!stream) co_return scheduleReconnect();
    stream_ = std::move(stream);
    backOff_ = 0ms;
    setConnected(true);
    // setConnected() calls listeners, which may have ended the service or closed the stream.
    if (alive && stream_) co_await readStream();
}

Task<> QilEventsService::readStream() {
    const WeakGuard alive = guard_.watch();
    const int mine = ++streamNumber_;
    // Both checks are needed: stop() empties stream_ but leaves the number, while a newer stream
    // fills stream_ again under a higher number. Without the number, reader 1 would go on with
    // stream 2 or close it through scheduleReconnect().
    const auto isMine = [this, alive, mine] { return alive && stream_ && streamNumber_ == mine; };
    // A new parser for each stream, so half a line from a broken one doesn't run into the next.
    const auto parser = std::make_shared<EventStreamParser>();
    const auto tell = [this, isMine](const CloudEvent& event) {
        if (isMine()) onEvent(event);
    };
    try {
        while (true) {
            const QByteArray piece = co_await stream_->next();
            if (!isMine()) co_return;
            // An empty piece means that the stream has ended.
            if (piece.isEmpty()) break;
            parser->read(piece, tell);
            if (!isMine()) co_return;
        }
    } catch (...) {
        if (!isMine()) co_return;
        logCurrentError("QilEventsService");
    }
    scheduleReconnect();
}

void QilEventsService::onEvent(const CloudEvent& event) {
    // The parser gives 0 until its stream names an id; since_ then keeps the place reached before
    // the break.
    if (event.id > 0) since_ = event.id;
    const WeakGuard alive = guard_.watch();
    for (const QString& kind : {event.kind, QStringLiteral("*")}) {
        if (!alive) return;
        if (const auto found = listeners_.find(kind); found != listeners_.end())
            found->second.notify(event.kind, event.ref);
    }
}

void QilEventsService::scheduleReconnect() {
    stop();
    if (!isStarted_ || !account_.isSignedIn()) return;
    // Grows with each failure in a row and goes back to 0 once a stream opens.
    backOff_ = longerPause(backOff_);
    reconnectTimer_.start(backOff_);
}

void QilEventsService::stop() {
    reconnectTimer_.stop();
    stream_.reset();
    setConnected(false);
}

void QilEventsService::setConnected(bool isConnected) {
    if (std::exchange(isConnected_, isConnected) == isConnected) return;
    const WeakGuard alive = guard_.watch();
    notifyListeners();
    // Checked again because a listener told just before may have ended the service or the
    // connection.
    if (alive && isConnected && isConnected_) streamConnected_.notify();
}

}  // namespace quillo
