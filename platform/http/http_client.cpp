#include "platform/http/http_client.h"

#include <QCoroFuture>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>
#include <QPromise>
#include <QTimer>

namespace quillo::platform {

namespace {

constexpr qint64 kBufferSize = 1 << 20;  // of a body that nobody reads yet; the rest waits on the line

bool isRedirection(int status) { return status >= 301 && status <= 308 && status != 304 && status != 305 && status != 306; }

/// The service answered, however it did; all other errors are those of the line.
bool isAnswerOfService(QNetworkReply::NetworkError error) {
    return error == QNetworkReply::NoError || (error > 200 && error < 300) || error > 400;
}

}  // namespace

/// The transfer under way, and who waits for news of it.
struct HttpAnswer::Wire {
    QPointer<QNetworkReply> reply;
    std::shared_ptr<QPromise<void>> waiting;
    std::chrono::milliseconds longestSilence{0};
    qint64 received = 0;
    bool timedOut = false;

    void tell() {
        if (const auto promise = std::exchange(waiting, nullptr)) promise->finish();
    }
    QFuture<void> news() {
        if (!waiting) {
            waiting = std::make_shared<QPromise<void>>();
            waiting->start();
        }
        return waiting->future();
    }
    bool isOver() const { return !reply || reply->isFinished(); }
    void giveUp() {
        timedOut = true;
        if (reply) reply->abort();
    }

    [[noreturn]] void fail() const {
        if (timedOut) throw HttpError(QStringLiteral("no answer in time"), true);
        // What the toolkit says of a refusal names the whole address, which may hold a signature.
        const bool isKnown = reply && !isAnswerOfService(reply->error());
        throw HttpError(isKnown ? reply->errorString() : QStringLiteral("the connection was closed"), false);
    }
};

// ---- The answer ----

HttpAnswer::HttpAnswer(std::shared_ptr<Wire> wire) : wire_(std::move(wire)) {}

HttpAnswer::~HttpAnswer() {
    if (QNetworkReply* reply = wire_->reply) {
        if (!reply->isFinished()) reply->abort();
        reply->deleteLater();
    }
    wire_->tell();
}

QByteArray HttpAnswer::header(const QByteArray& name) const {
    return wire_->reply ? wire_->reply->rawHeader(name) : QByteArray();
}

bool HttpAnswer::hasHeader(const QByteArray& name) const { return wire_->reply && wire_->reply->hasRawHeader(name); }

QCoro::Task<QByteArray> HttpAnswer::next() {
    const std::shared_ptr<Wire> wire = wire_;
    const std::optional<qint64> size = size_;
    while (true) {
        if (wire->reply && wire->reply->bytesAvailable() > 0) {
            const QByteArray piece = wire->reply->read(kBufferSize);
            wire->received += piece.size();
            co_return piece;
        }
        if (wire->isOver()) break;
        QTimer silence;
        silence.setSingleShot(true);
        QObject::connect(&silence, &QTimer::timeout, wire->reply, [wire] { wire->giveUp(); });
        silence.start(wire->longestSilence);
        const QFuture<void> news = wire->news();
        co_await news;
    }
    if (!wire->reply || !isAnswerOfService(wire->reply->error()) || (size && wire->received < *size)) wire->fail();
    co_return QByteArray();
}

QCoro::Task<QByteArray> HttpAnswer::readAll() {
    QByteArray whole;
    while (true) {
        const QByteArray piece = co_await next();
        if (piece.isEmpty()) co_return whole;
        whole += piece;
    }
}

// ---- The client ----

HttpClient::HttpClient() : manager_(std::make_unique<QNetworkAccessManager>()) {}
HttpClient::~HttpClient() = default;

QCoro::Task<std::unique_ptr<HttpAnswer>> HttpClient::send(HttpRequest request) {
    const QString scheme = request.url.scheme();
    if (!request.url.isValid() || (scheme != QLatin1String("http") && scheme != QLatin1String("https")))
        throw HttpError(QStringLiteral("not a web address"), false);

    const bool isGet = request.method == "GET";
    QNetworkRequest wireRequest(request.url);
    // A packed answer doesn't tell its real size, by which a broken one is known.
    wireRequest.setRawHeader("Accept-Encoding", "identity");
    for (const auto& [name, value] : request.headers) wireRequest.setRawHeader(name, value);
    wireRequest.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    wireRequest.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    wireRequest.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                             !isGet                   ? QNetworkRequest::ManualRedirectPolicy
                             : request.hasCredentials ? QNetworkRequest::SameOriginRedirectPolicy
                                                      : QNetworkRequest::NoLessSafeRedirectPolicy);

    const auto wire = std::make_shared<HttpAnswer::Wire>();
    QNetworkReply* const reply =
        isGet ? manager_->get(wireRequest) : manager_->sendCustomRequest(wireRequest, request.method, request.body);
    reply->setReadBufferSize(kBufferSize);
    wire->reply = reply;
    wire->longestSilence = request.longestSilence;
    std::unique_ptr<HttpAnswer> answer(new HttpAnswer(wire));

    QTimer patience;
    patience.setSingleShot(true);
    QObject::connect(&patience, &QTimer::timeout, reply, [wire] { wire->giveUp(); });
    const auto restart = [&patience](qint64, qint64) { patience.start(); };
    QObject::connect(reply, &QNetworkReply::uploadProgress, &patience, restart);
    const auto tell = [wire] { wire->tell(); };
    QObject::connect(reply, &QNetworkReply::metaDataChanged, reply, tell);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, tell);
    QObject::connect(reply, &QNetworkReply::finished, reply, tell);
    QObject::connect(reply, &QObject::destroyed, tell);
    patience.start(request.patience);

    const auto statusOf = [&] { return wire->reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(); };
    while (!wire->isOver() && (statusOf() < 200 || (isGet && isRedirection(statusOf())))) {
        const QFuture<void> news = wire->news();
        co_await news;
    }
    if (!wire->reply || statusOf() < 200 || wire->timedOut) wire->fail();
    answer->status_ = statusOf();
    bool isNumber = false;
    const qint64 size = reply->rawHeader("Content-Length").toLongLong(&isNumber);
    if (isNumber && !reply->hasRawHeader("Content-Encoding")) answer->size_ = size;
    co_return answer;
}

}  // namespace quillo::platform
