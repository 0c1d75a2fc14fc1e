/*
 * Runs transfers in a thread of its own and reports them through HttpWire. Calls from outside are
 * queued to that thread by run(), in their order, so the manager and the map of transfers need no
 * lock. A Transfer listens to its reply and to a timer for silence; follow() moves headers and
 * body onto the wire, and tell() wakes the caller. When 8 MiB lie there untaken, reading pauses
 * until goOn() calls follow() again.
 */
#include "platform/http/http_network.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QTimer>

namespace quillo::platform {

namespace {

constexpr qint64 kBufferSize = 8 << 20;  // of a body that nobody takes yet; the rest waits on the line

bool isRedirection(int status) { return status >= 301 && status <= 308 && status != 304 && status != 305 && status != 306; }

/// The service answered, however it did; all other errors are those of the line.
bool isAnswerOfService(QNetworkReply::NetworkError error) {
    // Qt numbers errors by kind: a 404 comes as 203 and a 500 as 401, both answers, while a
    // refused connection is 1.
    return error == QNetworkReply::NoError || (error > 200 && error < 300) || error > 400;
}

QNetworkRequest wireRequestOf(const HttpRequest& request) {
    QNetworkRequest wireRequest(request.url);
    // A packed answer doesn't tell its real size, by which a broken one is known.
    wireRequest.setRawHeader("Accept-Encoding", "identity");
    for (const auto& [name, value] : request.headers) wireRequest.setRawHeader(name, value);
    wireRequest.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    wireRequest.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    wireRequest.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                             request.method != "GET"  ? QNetworkRequest::ManualRedirectPolicy
                             : request.hasCredentials ? QNetworkRequest::SameOriginRedirectPolicy
                                                      : QNetworkRequest::NoLessSafeRedirectPolicy);
    return wireRequest;
}

}  // namespace

QFuture<void> HttpWire::news() {
    // Callers that wait at the same time share one promise. tell() takes it away, so the next call
    // makes a new one.
    if (!waiting) {
        waiting = std::make_shared<QPromise<void>>();
        waiting->start();
    }
    return waiting->future();
}

// ---- One transfer ----

class HttpNetwork::Transfer {
public:
    Transfer(QNetworkAccessManager& manager, const HttpRequest& request, std::shared_ptr<HttpWire> wire)
        : isGet_(request.method == "GET"),
          longestSilence_(request.longestSilence),
          wire_(std::move(wire)),
          reply_(isGet_ ? manager.get(wireRequestOf(request))
                        : manager.sendCustomRequest(wireRequestOf(request), request.method, request.body)) {
        reply_->setReadBufferSize(kBufferSize);
        silence_.setSingleShot(true);
        silence_.callOnTimeout([this] {
            if (reply_->isFinished()) return;
            // Set before abort(), which emits finished() and so leads to follow() and failure().
            timedOut_ = true;
            reply_->abort();
        });
        silence_.start(request.patience);
        const auto follow = [this] { this->follow(); };
        // Without an argument start() keeps the interval, at first the patience, so a long upload
        // doesn't use it up.
        QObject::connect(reply_.get(), &QNetworkReply::uploadProgress, &silence_, [this] { silence_.start(); });
        QObject::connect(reply_.get(), &QNetworkReply::metaDataChanged, &silence_, follow);
        QObject::connect(reply_.get(), &QNetworkReply::readyRead, &silence_, follow);
        QObject::connect(reply_.get(), &QNetworkReply::finished, &silence_, follow);
    }
    ~Transfer() {
        // Whoever still waits is woken with a failure, unless follow() has already ended the wire.
        wire_->tell([this] {
            if (!std::exchange(wire_->isOver, true)) wire_->failure = failure();
        });
    }

    /// Hands over what has come, as far as there is room for it.
    void follow() {
        const int status = reply_->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        const bool isOver = reply_->isFinished();
        // A GET that is being redirected is no answer yet: its 302 is passed over, and the
        // patience runs on. A 302 to a POST is handed out at once, as is one at which a GET ended.
        const bool isAnswer = status >= 200 && !timedOut_ && (isOver || !isGet_ || !isRedirection(status));
        if (!isAnswer && !isOver) return;
        wire_->tell([&] {
            if (isAnswer && !std::exchange(wire_->status, status)) takeHeaders();
            if (reply_->bytesAvailable() > 0) {
                // With 6 MiB untaken on the wire, at most 2 MiB more are read.
                const QByteArray piece = reply_->read(kBufferSize - wire_->body.size());
                wire_->body += piece;
                received_ += piece.size();
            }
            // A full buffer stops the clock, as the silence is then the caller's and not the
            // line's.
            if (isOver || wire_->body.size() >= kBufferSize) silence_.stop();
            else silence_.start(longestSilence_);
            // A finished reply can still hold bytes that found no room; the wire isn't over until
            // goOn() has fetched them.
            if (!isOver || reply_->bytesAvailable() > 0 || wire_->isOver) return;
            wire_->isOver = true;
            const bool isCutOff = wire_->size && received_ < *wire_->size;
            if (!isAnswer || isCutOff || !isAnswerOfService(reply_->error())) wire_->failure = failure();
        });
    }

private:
    void takeHeaders() {
        const auto headers = reply_->rawHeaderPairs();
        wire_->headers.assign(headers.begin(), headers.end());
        bool isNumber = false;
        const qint64 size = reply_->rawHeader("Content-Length").toLongLong(&isNumber);
        if (isNumber && !reply_->hasRawHeader("Content-Encoding")) wire_->size = size;
    }

    HttpError failure() const {
        if (timedOut_) return HttpError(QStringLiteral("no answer in time"), true);
        // What the toolkit says of a refusal names the whole address, which may hold a signature.
        const bool isOfLine = !isAnswerOfService(reply_->error());
        return HttpError(isOfLine ? reply_->errorString() : QStringLiteral("the connection was closed"), false);
    }

    const bool isGet_;
    const std::chrono::milliseconds longestSilence_;
    const std::shared_ptr<HttpWire> wire_;
    const std::unique_ptr<QNetworkReply> reply_;
    // Destroyed before reply_, and with it the connections, so that a reply which ends while being
    // deleted can't call follow().
    QTimer silence_;
    qint64 received_ = 0;
    bool timedOut_ = false;
};

// ---- The thread ----

HttpNetwork::HttpNetwork() {
    inThread_.moveToThread(&thread_);
    thread_.start();
    // What is under way when the program quits would run on while its globals go.
    if (auto* program = QCoreApplication::instance())
        QObject::connect(program, &QCoreApplication::aboutToQuit, &atEnd_, [this] { stop(); });
}

HttpNetwork::~HttpNetwork() { stop(); }

template <class Action>
void HttpNetwork::run(Action action) {
    QMetaObject::invokeMethod(&inThread_, std::move(action), Qt::QueuedConnection);
}

void HttpNetwork::begin(std::shared_ptr<HttpWire> wire, HttpRequest request) {
    run([this, wire = std::move(wire), request = std::move(request)] {
        if (!manager_) manager_ = std::make_unique<QNetworkAccessManager>();
        transfers_[wire] = std::make_unique<Transfer>(*manager_, request, wire);
    });
}

void HttpNetwork::goOn(std::shared_ptr<HttpWire> wire) {
    run([this, wire = std::move(wire)] {
        if (const auto found = transfers_.find(wire); found != transfers_.end()) found->second->follow();
    });
}

void HttpNetwork::end(std::shared_ptr<HttpWire> wire) {
    run([this, wire = std::move(wire)] { transfers_.erase(wire); });
}

void HttpNetwork::stop() {
    run([this] {
        // Replies are children of the manager, so they go first; otherwise they would be deleted
        // twice.
        transfers_.clear();
        manager_.reset();
        thread_.quit();
    });
    // A second stop() returns here at once: the thread has ended and its queued action no longer
    // runs.
    thread_.wait();
}

}  // namespace quillo::platform
