#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <stdexcept>
#include <utility>
#include <vector>

#include <QByteArray>
#include <QCoroTask>
#include <QUrl>

namespace quillo::platform {

class HttpNetwork;
struct HttpWire;

using HttpHeaders = std::vector<std::pair<QByteArray, QByteArray>>;

/// No answer came, or it ended before it was whole.
class HttpError : public std::runtime_error {
public:
    HttpError(const QString& reason, bool timedOut) : std::runtime_error(reason.toStdString()), timedOut_(timedOut) {}
    bool timedOut() const { return timedOut_; }

private:
    bool timedOut_;
};

struct HttpRequest {
    QByteArray method = "GET";
    QUrl url{};
    HttpHeaders headers{};
    QByteArray body{};
    /// From the last sign of life until the headers of the answer.
    std::chrono::milliseconds patience = std::chrono::seconds(20);
    /// The body may take as long as it needs, but not be silent for so long: the line is dead then, though nobody told.
    std::chrono::milliseconds longestSilence = std::chrono::seconds(60);
    /// Redirections are only followed for GET: with credentials within the same origin, without them to any host, but
    /// never from https to http.
    bool hasCredentials = false;
};

/// An answer whose headers are there and whose body is on its way. The transfer ends with it; who still waits for a piece
/// then gets an HttpError.
class HttpAnswer {
public:
    ~HttpAnswer();
    HttpAnswer(const HttpAnswer&) = delete;
    HttpAnswer& operator=(const HttpAnswer&) = delete;

    int status() const { return status_; }
    bool isSuccess() const { return status_ >= 200 && status_ <= 299; }
    /// Empty when absent; names match in any case.
    QByteArray header(const QByteArray& name) const;
    bool hasHeader(const QByteArray& name) const { return find(name); }
    /// Of the whole body, when the service told it.
    std::optional<qint64> size() const { return size_; }

    /// The next piece of the body, as soon as there is one; empty at its end. Throws HttpError when it breaks off, as far
    /// as the service told its size.
    QCoro::Task<QByteArray> next();
    QCoro::Task<QByteArray> readAll();

private:
    friend class HttpClient;
    HttpAnswer(std::shared_ptr<HttpNetwork> network, std::shared_ptr<HttpWire> wire);
    const QByteArray* find(const QByteArray& header) const;

    const std::shared_ptr<HttpNetwork> network_;
    const std::shared_ptr<HttpWire> wire_;
    int status_ = 0;
    HttpHeaders headers_;
    std::optional<qint64> size_;
};

/// Sends requests side by side, a few at a time to each host; what waits long for its answer gets a client of its own.
/// It works in a thread of its own, and hands over in the one that asks: a busy window doesn't slow it down.
class HttpClient {
public:
    HttpClient();
    ~HttpClient();

    /// Gives the answer as soon as its headers are there, whatever its status. Throws HttpError.
    QCoro::Task<std::unique_ptr<HttpAnswer>> send(HttpRequest request);

private:
    const std::shared_ptr<HttpNetwork> network_;
};

}  // namespace quillo::platform
