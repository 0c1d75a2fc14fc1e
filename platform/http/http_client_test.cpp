/*
 * Tests HttpClient against small local servers. A CannedServer lives in the test's own thread and
 * gets its turn while fetch() or QCoro::waitFor() runs an event loop there; FarServer has a
 * separate thread, so a blocked event loop doesn't hold it up. fetch() turns a whole exchange into
 * an Outcome, with an HttpError as flags, and the tests compare that or look at what the server
 * received.
 */
#include "platform/http/http_client.h"

#include <future>

#include <QCoreApplication>
#include <QTcpServer>
#include <QTcpSocket>
#include <QThread>
#include <QTimer>
#include <gmock/gmock.h>

using namespace quillo::platform;
using namespace std::chrono_literals;

namespace {

/// Answers each request with what was laid down for its path, word for word; nothing for other paths.
class CannedServer {
public:
    CannedServer() {
        server.listen(QHostAddress::LocalHost);
        QObject::connect(&server, &QTcpServer::newConnection, [this] {
            QTcpSocket* socket = server.nextPendingConnection();
            QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] {
                requests += socket->readAll();
                // The last " /" begins the newest request's path: "GET /good HTTP/1.1" gives
                // "/good".
                const QByteArray path = requests.mid(requests.lastIndexOf(" /") + 1).split(' ').first();
                if (!answers.contains(path)) return;
                socket->write(answers[path]);
                // Leaves /stuck connected, so that the client meets silence there instead of an
                // end.
                if (path != "/stuck") socket->disconnectFromHost();
            });
        });
    }
    QByteArray url(const char* path, const char* host = "127.0.0.1") const {
        return QByteArray("http://") + host + ':' + QByteArray::number(server.serverPort()) + path;
    }

    QTcpServer server;
    QMap<QByteArray, QByteArray> answers;
    QByteArray requests;
};

struct Outcome {
    int status = 0;
    QByteArray body{};
    bool failed = false;
    bool timedOut = false;
};

Outcome fetch(HttpRequest request) {
    HttpClient client;
    const auto run = [&]() -> QCoro::Task<Outcome> {
        // Lives outside the try, so that a failure in the body still shows the status, and 0 means
        // that no headers were handed out.
        int status = 0;
        try {
            const auto answer = co_await client.send(request);
            status = answer->status();
            const QByteArray body = co_await answer->readAll();
            const Outcome outcome{status, body};
            co_return outcome;
        } catch (const HttpError& error) {
            const Outcome outcome{.status = status, .failed = true, .timedOut = error.timedOut()};
            co_return outcome;
        }
    };
    // The coroutine refers to client and request, which live until waitFor() has returned.
    return QCoro::waitFor(run());
}

TEST(HttpClient, GivesWholeAnswersWhateverTheirStatus) {
    CannedServer server;
    server.answers["/good"] = "HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\ngood";
    server.answers["/bad"] = "HTTP/1.1 409 Conflict\r\nContent-Length: 3\r\n\r\nbad";
    server.answers["/none"] = "HTTP/1.1 204 No Content\r\n\r\n";
    EXPECT_EQ(fetch({.url = QUrl(server.url("/good"))}).body, "good");
    // A 409 must come back with its body, not as an HttpError.
    const Outcome bad = fetch({.method = "POST", .url = QUrl(server.url("/bad")), .headers = {{"Content-Type", "text/plain"}}, .body = "sent"});
    EXPECT_EQ(bad.status, 409);
    EXPECT_EQ(bad.body, "bad");
    EXPECT_TRUE(server.requests.endsWith("\r\n\r\nsent"));
    EXPECT_EQ(fetch({.method = "DELETE", .url = QUrl(server.url("/none"))}).status, 204);
}

TEST(HttpClient, TellsThatAnAnswerIsLateOrBroken) {
    CannedServer server;
    server.answers["/short"] = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    EXPECT_TRUE(fetch({.url = QUrl(server.url("/short"))}).failed);
    EXPECT_TRUE(fetch({.url = QUrl(server.url("/silent")), .patience = 50ms}).timedOut);
    server.answers["/moved"] = "HTTP/1.1 302 Found\r\nLocation: /silent\r\nContent-Length: 0\r\n\r\n";
    const Outcome moved = fetch({.url = QUrl(server.url("/moved")), .patience = 50ms});
    // Status 0 shows that the 302 wasn't handed out, and that the patience went on through the
    // redirection.
    EXPECT_TRUE(moved.timedOut && moved.status == 0);
    // The same 4 of 100 bytes, but the line stays open: here longestSilence must end the wait,
    // since the headers came in time.
    server.answers["/stuck"] = server.answers["/short"];
    EXPECT_TRUE(fetch({.url = QUrl(server.url("/stuck")), .longestSilence = 50ms}).timedOut);
    server.server.close();
    const Outcome refused = fetch({.url = QUrl(server.url("/good"))});
    EXPECT_TRUE(refused.failed && !refused.timedOut);
}

/// In a thread of its own: answers one request with a body as long as the one that it got.
class FarServer {
public:
    explicit FarServer(qint64 size) {
        std::promise<quint16> listening;
        thread_.reset(QThread::create([size, &listening] {
            QTcpServer server;
            server.listen(QHostAddress::LocalHost);
            listening.set_value(server.serverPort());
            if (!server.waitForNewConnection(10000)) return;
            QTcpSocket& socket = *server.nextPendingConnection();
            QByteArray request;
            // Until the blank line has come, indexOf() gives -1 and the limit is size + 3, more
            // than the headers take here. With 200 bytes of headers it is then 200 + size.
            while (request.size() < request.indexOf("\r\n\r\n") + 4 + size && socket.waitForReadyRead(10000))
                request += socket.readAll();
            socket.write("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(size) + "\r\n\r\n" +
                         QByteArray(size, 'x'));
            while (socket.bytesToWrite() > 0 && socket.waitForBytesWritten(10000)) continue;
        }));
        thread_->start();
        // Blocks until the thread listens, so that the port is set before a test uses it.
        port = listening.get_future().get();
    }
    ~FarServer() { thread_->wait(); }
    quint16 port = 0;

private:
    std::unique_ptr<QThread> thread_;
};

TEST(HttpClient, DoesntWaitForAThreadThatIsBusy) {
    // 16 MiB, twice what the client buffers, so the answer can't be taken in one piece.
    constexpr qint64 kSize = 16 << 20;
    const FarServer server(kSize);
    int turns = 0;
    QTimer painting;
    // Fires whenever the event loop is free and sleeps 20 ms, like a window that paints without
    // end. Fewer than 100 turns leave the transfer about 2 s; a client that needed a turn for each
    // small read would take more.
    painting.callOnTimeout([&] {
        QThread::msleep(20);
        ++turns;
    });
    painting.start(0);
    const QUrl url(QStringLiteral("http://127.0.0.1:%1/").arg(server.port));
    EXPECT_EQ(fetch({.method = "PUT", .url = url, .body = QByteArray(kSize, 'x')}).body.size(), kSize);
    EXPECT_LT(turns, 100);
}

TEST(HttpClient, EndsWhatIsUnderWay) {
    CannedServer server;
    server.answers["/stuck"] = "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf";
    auto client = std::make_unique<HttpClient>();
    std::unique_ptr<HttpAnswer> answer = QCoro::waitFor(client->send({.url = QUrl(server.url("/stuck"))}));
    const auto isBrokenOff = [](QCoro::Task<QByteArray> piece) -> QCoro::Task<bool> {
        try {
            co_await piece;
        } catch (const HttpError& error) {
            co_return !error.timedOut();
        }
        co_return false;
    };
    EXPECT_EQ(QCoro::waitFor(answer->next()), "half");
    // Starts at once and is suspended inside next(), as the server sends nothing more.
    auto waiting = isBrokenOff(answer->next());
    answer.reset();
    EXPECT_TRUE(QCoro::waitFor(std::move(waiting)));

    const std::function<void()> ends[] = {[&] { client.reset(); },
                                          [] {  // of the program
                                              // Queued, because quit() has no effect before exec()
                                              // runs.
                                              QTimer::singleShot(0, qApp, &QCoreApplication::quit);
                                              QCoreApplication::exec();
                                          }};
    for (const auto& end : ends) {
        client = std::make_unique<HttpClient>();
        answer = QCoro::waitFor(client->send({.url = QUrl(server.url("/stuck"))}));
        EXPECT_EQ(QCoro::waitFor(answer->next()), "half");
        waiting = isBrokenOff(answer->next());
        // The answer outlives this end and still has to get a failure rather than wait for ever.
        end();
        EXPECT_TRUE(QCoro::waitFor(std::move(waiting)));
    }
}

TEST(HttpClient, KeepsCredentialsWithTheirHostAndOpensOnlyWebAddresses) {
    CannedServer server;
    server.answers["/there"] = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nthere";
    server.answers["/here"] = "HTTP/1.1 302 Found\r\nLocation: /there\r\nContent-Length: 0\r\n\r\n";
    server.answers["/away"] = "HTTP/1.1 302 Found\r\nLocation: " + server.url("/there", "localhost") + "\r\nContent-Length: 0\r\n\r\n";
    server.answers["/file"] = "HTTP/1.1 302 Found\r\nLocation: file:///etc/hostname\r\nContent-Length: 0\r\n\r\n";
    const HttpRequest secret{.url = QUrl(server.url("/here")), .headers = {{"Authorization", "Bearer token"}}, .hasCredentials = true};
    EXPECT_EQ(fetch(secret).body, "there");
    HttpRequest away = secret;
    away.url = QUrl(server.url("/away"));
    // Requests pile up over the test; after clearing, the count of 1 shows that /there wasn't
    // asked for.
    server.requests.clear();
    EXPECT_NE(fetch(away).body, "there");
    EXPECT_EQ(server.requests.count("GET"), 1);
    EXPECT_EQ(fetch({.url = away.url}).body, "there");
    EXPECT_TRUE(fetch({.url = QUrl(server.url("/file"))}).body.isEmpty());
    // Refused by send() itself, before a transfer begins.
    EXPECT_TRUE(fetch({.url = QUrl("file:///etc/hostname")}).failed);
}

}  // namespace
