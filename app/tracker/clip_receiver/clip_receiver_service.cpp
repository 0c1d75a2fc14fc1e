/*
 * Serves POST /clips over HTTP and turns each uploaded body into a Recording while it still
 * arrives. An HTTP worker pushes the pieces of the body into a PiecePipe, and a second thread, one
 * for each upload, parses them from there into a frame file. The finished take then goes to the
 * thread that made the service, and the verdict from there decides the status that the client
 * gets. On destruction a shared flag makes uploads under way give up, so that the server's thread
 * can be joined.
 */
#include "app/tracker/clip_receiver/clip_receiver_service.h"

#include <atomic>
#include <future>
#include <thread>

#include <httplib.h>

#include <QObject>

#include "app/base/guarded.h"
#include "app/base/json.h"
#include "app/base/log.h"
#include "app/files/tracker/clip_json.h"
#include "app/files/tracker/frame_file.h"
#include "app/tracker/clip_receiver/piece_pipe.h"

namespace quillo {

namespace {

using namespace std::chrono_literals;

constexpr std::size_t kLongestUpload = std::size_t(2) << 30;
constexpr int kMostUploads = 4;
constexpr qint64 kMostFromLittle = 100'000'000;  // bytes of frames that may come from a shorter text

constexpr int kOk = 200;
constexpr int kBadRequest = 400;
constexpr int kForbidden = 403;
constexpr int kNotFound = 404;
constexpr int kNoDocument = 409;
constexpr int kTooLong = 413;

void log(const QString& text) { logLine("ClipReceiverService", text); }

struct Upload {
    QString name{};
    QByteArray frameFile{};
    quint32 frameCount = 0;
};

Upload readUpload(PiecePipe& pipe) {
    // Runs on every way out, also when the parser throws. Without it the receiving thread would
    // wait for room in a full pipe that nobody empties any more.
    const auto stopReading = qScopeGuard([&] { pipe.abandon(); });
    QByteArray piece;
    qint64 length = 0;  // of the text so far
    FrameFileWriter frames;
    // The view points into `piece`, which therefore lives outside the lambda and stays unchanged
    // until the next call. An empty view means that the text is over.
    const auto more = [&]() -> QByteArrayView {
        piece = pipe.next();
        length += piece.size();
        return piece;
    };
    // Checked after each frame against the larger of 100,000,000 bytes and the text so far: after
    // 5 MB of text the frames may take 100 MB, after 300 MB of text 300 MB.
    const std::optional<QString> name = readClipJson(ClipForm::record, more, [&](const TrackerFrame& frame) {
        frames.append(frame);
        if (frames.fileSize() > std::max(kMostFromLittle, length))
            throw FrameFileError("the frames have too many blend shapes");
    });
    const quint32 count = frames.frameCount();
    return {name.value_or(QStringLiteral("Phone %1").arg(QDateTime::currentMSecsSinceEpoch())), frames.finish(), count};
}

void setSocketOptions(socket_t socket) {
    // Not SO_REUSEPORT: a second studio would get every other upload.
    const int yes = 1;
    setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
}

}  // namespace

class ClipReceiverService::Server {
public:
    // Binds right here, so that a taken port shows at once. In that case `thread_` is never
    // started, which is why the destructor asks whether it can be joined.
    Server(std::function<bool(Recording)> accept, int port) : accept_(std::move(accept)) {
        http_.set_socket_options(setSocketOptions);
        http_.set_payload_max_length(kLongestUpload);
        // One request for each connection, so that an idle client doesn't keep one of the few
        // workers.
        http_.set_keep_alive_max_count(1);
        http_.new_task_queue = [] { return new httplib::ThreadPool(kMostUploads); };
        // Before anything of a body is read.
        http_.set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
            // Browsers add Origin to a page's cross-origin POST. Such a request gets 403 whatever
            // its path; of the others, all but POST /clips get 404.
            const bool isFromWebPage = request.has_header("Origin");
            if (request.method == "POST" && request.path == "/clips" && !isFromWebPage)
                return httplib::Server::HandlerResponse::Unhandled;
            response.status = isFromWebPage ? kForbidden : kNotFound;
            return httplib::Server::HandlerResponse::Handled;
        });
        http_.Post("/clips", [this](const httplib::Request&, httplib::Response& response,
                                    const httplib::ContentReader& read) { receive(response, read); });
        if (!http_.bind_to_port("0.0.0.0", port)) {
            log(QStringLiteral("failed to bind port %1 — %2")
                    .arg(port)
                    .arg(QString::fromLocal8Bit(std::strerror(errno))));
            return;
        }
        log(QStringLiteral("listening on port %1").arg(port));
        thread_ = std::thread([this] { http_.listen_after_bind(); });
    }
    ~Server() {
        // Comes first, as the join waits for the uploads under way, and they end early only when
        // they see the flag.
        isClosing_ = true;
        http_.stop();
        if (thread_.joinable()) thread_.join();
    }

private:
    void receive(httplib::Response& response, const httplib::ContentReader& read) {
        PiecePipe pipe;
        std::future<Upload> upload = std::async(std::launch::async, [&pipe] { return readUpload(pipe); });
        // Counted here too, so that the limit also holds for a body that doesn't state its length.
        std::size_t size = 0;
        const bool isWhole = read([&](const char* data, std::size_t length) {
            size += length;
            pipe.push(QByteArray(data, qsizetype(length)));
            // False makes the server stop reading. A parser that has failed isn't asked here: its
            // pipe drops the pieces, and the body is received to its end.
            return size <= kLongestUpload && !isClosing_;
        });
        // Must come before the waits below, or the reader would wait for a next piece forever.
        // Both ways on wait for it before the pipe, which it borrows, goes out of scope.
        pipe.end();
        if (!isWhole) {
            upload.wait();
            response.status = size > kLongestUpload ? kTooLong : kBadRequest;
            return log(QStringLiteral("an upload broke off after %1 bytes").arg(size));
        }
        // get() rethrows here what readUpload threw on its own thread.
        try {
            answer(response, upload.get());
        } catch (...) {
            log(QStringLiteral("failed to decode upload — ") + currentErrorText());
            response.status = kBadRequest;
        }
    }

    void answer(httplib::Response& response, Upload upload) {
        if (upload.frameCount == 0) {
            response.status = kBadRequest;
            return;
        }
        // Put together before the name is moved away.
        const QString received = QStringLiteral("\"%1\", %2 frames").arg(upload.name).arg(upload.frameCount);
        if (!handOver(Recording(std::move(upload.name), std::move(upload.frameFile)))) {
            response.status = kNoDocument;
            return log(QStringLiteral("no document is open for ") + received);
        }
        log(QStringLiteral("received ") + received);
        response.status = kOk;
        const QByteArray text = jsonText({{"status", "ok"}, {"frames", upload.frameCount}});
        response.set_content(text.constData(), std::size_t(text.size()), "application/json");
    }

    /// To the thread of the documents, unless that is ending.
    bool handOver(Recording recording) {
        // Shared, because the posted call may still lie in the queue, holding the promise, when
        // the wait below has given up.
        const auto answer = std::make_shared<std::promise<bool>>();
        std::future<bool> accepted = answer->get_future();
        QMetaObject::invokeMethod(&home_, [this, answer, recording = std::move(recording)] {
            bool isAccepted = false;
            runGuarded("ClipReceiverService", [&] { isAccepted = accept_(recording); });
            answer->set_value(isAccepted);
        });
        // A plain wait could hang: the destructor runs on the thread that should answer, and joins
        // this one. So the flag is looked at every 20 ms.
        while (accepted.wait_for(20ms) != std::future_status::ready)
            if (isClosing_) return false;
        return accepted.get();
    }

    const std::function<bool(Recording)> accept_;
    // Made on the service's thread, so that calls invoked on it run in the event loop there.
    QObject home_;
    std::atomic<bool> isClosing_ = false;
    httplib::Server http_;
    std::thread thread_;
};

ClipReceiverService::ClipReceiverService(std::function<bool(Recording)> accept, int port)
    : server_(std::make_unique<Server>(std::move(accept), port)) {}

ClipReceiverService::~ClipReceiverService() = default;

}  // namespace quillo
