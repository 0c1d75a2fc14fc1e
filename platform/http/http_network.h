#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <unordered_map>

#include <QFuture>
#include <QPromise>
#include <QThread>

#include "platform/http/http_client.h"

class QNetworkAccessManager;

namespace quillo::platform {

/// What a transfer has brought so far. The network's thread writes it, the caller's takes it; both under the lock.
struct HttpWire {
    std::mutex lock;
    int status = 0;  // once the headers are there
    HttpHeaders headers{};
    std::optional<qint64> size{};  // of the whole body, when the service told it
    QByteArray body{};  // that nobody has taken yet
    bool isOver = false;
    std::optional<HttpError> failure{};
    std::shared_ptr<QPromise<void>> waiting{};

    /// Changes something, and wakes who waits for it.
    template <class Change>
    void tell(Change change) {
        std::unique_lock held(lock);
        change();
        const auto woken = std::exchange(waiting, nullptr);
        held.unlock();
        if (woken) woken->finish();
    }
    /// Done with the next change. The lock is held.
    QFuture<void> news();
};

/// The thread in which one client sends and receives, so that nothing on the line waits for a window that paints.
class HttpNetwork {
public:
    HttpNetwork();
    ~HttpNetwork();

    void begin(std::shared_ptr<HttpWire> wire, HttpRequest request);
    /// There is room for more of the body.
    void goOn(std::shared_ptr<HttpWire> wire);
    void end(std::shared_ptr<HttpWire> wire);
    /// Ends all transfers, and the thread.
    void stop();

private:
    class Transfer;
    template <class Action>
    void run(Action action);

    QThread thread_;
    QObject inThread_;
    QObject atEnd_;
    // Of the thread alone.
    std::unique_ptr<QNetworkAccessManager> manager_;
    std::unordered_map<std::shared_ptr<HttpWire>, std::unique_ptr<Transfer>> transfers_;
};

}  // namespace quillo::platform
