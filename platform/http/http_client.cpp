/*
 * Lets coroutines wait for what another thread receives. send() hands a request to the HttpNetwork
 * together with a fresh HttpWire, and both it and next() then loop: they look at the wire under
 * its lock, take what is there, or wait for news() and look again. The future is fetched under the
 * same lock as the look, so no change can slip in between and leave the caller asleep.
 */
#include "platform/http/http_client.h"

#include <QCoroFuture>

#include "platform/http/http_network.h"

namespace quillo::platform {

// ---- The answer ----

HttpAnswer::HttpAnswer(std::shared_ptr<HttpNetwork> network, std::shared_ptr<HttpWire> wire)
    : network_(std::move(network)), wire_(std::move(wire)) {}

HttpAnswer::~HttpAnswer() { network_->end(wire_); }

const QByteArray* HttpAnswer::find(const QByteArray& header) const {
    for (const auto& [name, value] : headers_)
        if (name.compare(header, Qt::CaseInsensitive) == 0) return &value;
    return nullptr;
}

QByteArray HttpAnswer::header(const QByteArray& name) const {
    const QByteArray* const value = find(name);
    return value ? *value : QByteArray();
}

QCoro::Task<QByteArray> HttpAnswer::next() {
    // The answer may be destroyed while this coroutine is suspended; the copies keep the network
    // and the wire alive, and members aren't touched after the first wait.
    const std::shared_ptr<HttpNetwork> network = network_;
    const std::shared_ptr<HttpWire> wire = wire_;
    while (true) {
        QFuture<void> news;
        {
            const std::scoped_lock held(wire->lock);
            // The body goes before the failure, so that pieces which came before a break are still
            // handed out.
            if (QByteArray piece = std::exchange(wire->body, {}); !piece.isEmpty()) {
                network->goOn(wire);
                co_return piece;
            }
            if (wire->failure) throw HttpError(*wire->failure);
            if (wire->isOver) co_return QByteArray();
            news = wire->news();
        }
        co_await news;
    }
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

HttpClient::HttpClient() : network_(std::make_shared<HttpNetwork>()) {}
HttpClient::~HttpClient() { network_->stop(); }

QCoro::Task<std::unique_ptr<HttpAnswer>> HttpClient::send(HttpRequest request) {
    const QString scheme = request.url.scheme();
    if (!request.url.isValid() || (scheme != QLatin1String("http") && scheme != QLatin1String("https")))
        throw HttpError(QStringLiteral("not a web address"), false);

    const auto wire = std::make_shared<HttpWire>();
    // Made before begin(), so that a throw below destroys it and thereby ends the transfer.
    std::unique_ptr<HttpAnswer> answer(new HttpAnswer(network_, wire));
    network_->begin(wire, std::move(request));
    while (true) {
        QFuture<void> news;
        {
            const std::scoped_lock held(wire->lock);
            answer->status_ = wire->status;
            answer->headers_ = wire->headers;
            answer->size_ = wire->size;
            if (answer->status_) co_return answer;
            if (wire->failure) throw HttpError(*wire->failure);
            news = wire->news();
        }
        co_await news;
    }
}

}  // namespace quillo::platform
