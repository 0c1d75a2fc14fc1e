/*
 * Runs the API client and the content store against a test cloud and checks what callers get, what
 * is logged and which requests arrived. CloudClient signs in one user and gathers the log;
 * Contents adds a store, a file of three parts and tickets for it. The tests change the cloud's
 * world or inject a fault for a path, make the call, then read the recorded requests. Calls start
 * as soon as their task is created, which the tests of overlapping work rely on.
 */
#include <QCoroTimer>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/cloud/client/api_path.h"
#include "app/cloud/client/content_store.h"
#include "app/cloud/client/signed_in_testing.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::Fault;
using test_cloud::World;
using testing::ElementsAre;

namespace {

const QString kUnreachable = "HTTP 0: Can't reach Quillo. Check your connection and try again.";

class CloudClient : public testing::Test {
protected:
    CloudClient() {
        cloud.with([](World& world) { world.addUser("mira"); });
        account.signIn(cloud, "mira");
        setLogSink([this](const QString& line) { log += line + '\n'; });
    }
    // The sink writes to `log` through `this`, so it has to go before the members do.
    ~CloudClient() override { setLogSink({}); }

    test_cloud::TestCloud cloud;
    PlainTokenStore account;
    QilApiClient api{account, QString::fromStdString(cloud.apiUrl())};
    QString log;
};

TEST_F(CloudClient, SpeaksJsonAndPutsFailuresIntoWords) {
    const Json project = valueOf(api.post("/projects", Json{{"name", "Gesicht ü"}}));
    EXPECT_EQ(project["name"], "Gesicht ü");
    EXPECT_EQ(valueOf(api.remove(apiPath("/projects/{}", project["id"].get<QString>()))), Json());
    const auto call = cloud.calls("/projects").front();
    EXPECT_EQ(call.headers.at("accept-language"), "en");
    EXPECT_EQ(call.headers.at("authorization"), "Bearer " + account.tokens()->accessToken.toStdString());

    EXPECT_EQ(failureOf(api.get("/projects/no/snapshots")), "HTTP 404: Not found.");
    // The body is parsed before the status is judged, so even a 200 fails here.
    cloud.inject({.path = "/groups", .status = 200, .body = "ok"});
    EXPECT_EQ(failureOf(api.get("/groups")),
              "HTTP 200: Not a JSON response from " + QString::fromStdString(cloud.apiUrl()) + "/groups.");
    // The body breaks off after the answer has begun, which the caller sees as no connection at
    // all.
    cloud.inject({.path = "/groups", .cutsBody = true});
    EXPECT_EQ(failureOf(api.get("/groups")), kUnreachable);
    cloud.inject({.path = "/groups", .delay = 300ms});
    api.requestTimeout = 50ms;
    // The answer takes 300 ms and the client waits 50. The query must be missing from the log line
    // below.
    EXPECT_EQ(failureOf(api.get("/groups?secret=1")), kUnreachable);
    EXPECT_TRUE(log.contains("QilApiClient: no answer from " + QString::fromStdString(cloud.apiUrl()) +
                             "/groups in 0:00:00.050000\n"));
    cloud.vanish();
    EXPECT_EQ(failureOf(api.get("/groups")), kUnreachable);
}

TEST_F(CloudClient, RenewsARefusedTokenOnceForAll) {
    cloud.with([](World& world) { world.refuseAccessTokens("mira"); });
    const auto all = [&]() -> Task<> {
        std::vector<Task<Json>> calls;
        // All four leave with the refused token before the first is awaited.
        for (const char* path : {"/groups", "/projects", "/mocap", "/organisations"}) calls.push_back(api.get(path));
        for (Task<Json>& call : calls) co_await std::move(call);
    };
    finish(all());
    EXPECT_EQ(cloud.callCount("POST", "/auth/token/refresh"), 1);
    EXPECT_EQ(cloud.callCount("GET", "/groups"), 2);
    EXPECT_FALSE(cloud.calls("/auth").front().headers.contains("authorization"));

    cloud.with([](World& world) { world.refuseAccessTokens("mira"); });
    // Only 400, 401 and 403 count as a refused refresh token, so a 503 keeps the tokens and the
    // caller gets the first 401.
    cloud.inject({.path = "/auth/token/refresh", .status = 503});
    EXPECT_EQ(failureOf(api.get("/groups")), "HTTP 401: The token is not valid.");
    EXPECT_TRUE(account.tokens()) << "a service that is down signs nobody out";

    // Now the refresh is refused too. The tokens go, and the call after that fails without being
    // sent.
    cloud.with([](World& world) { world.refuseAllTokens("mira"); });
    EXPECT_EQ(failureOf(api.get("/groups")), "HTTP 401: The token is not valid.");
    EXPECT_FALSE(account.tokens());
    EXPECT_EQ(failureOf(api.get("/groups")), "HTTP 401: Not signed in.");
}

TEST_F(CloudClient, DropsAnswersOfAnEarlierSignIn) {
    cloud.with([](World& world) { world.addUser("leon"); });
    cloud.inject({.path = "/users/me", .delay = 200ms});
    const auto late = [&]() -> Task<Json> {
        // Under way for mira when leon signs in, so its answer belongs to a sign-in number that is
        // past.
        Task<Json> call = api.get("/users/me");
        account.signIn(cloud, "leon");
        co_return co_await std::move(call);
    };
    EXPECT_EQ(failureOf(late()), "HTTP 401: Not signed in.");
    EXPECT_EQ(valueOf(api.get("/users/me"))["handle"], "leon");
}

TEST_F(CloudClient, IdsStayInTheirPlace) {
    EXPECT_EQ(apiPath("/a/{}/b/{}", QString("x/y?z#1%"), QString::number(7)), "/a/x%2Fy%3Fz%231%25/b/7");
    for (const char* bad : {"", ".", ".."}) EXPECT_EQ(apiPath("/a/{}/b", QString(bad)), "") << bad;
    // An empty path lacks the leading slash that request() demands, so nothing is sent.
    EXPECT_EQ(failureOf(api.remove(apiPath("/projects/{}", QString("..")))), "HTTP 0: That did not work.");
    EXPECT_TRUE(cloud.calls("/").empty());
}

class Contents : public CloudClient {
protected:
    Contents() {
        cloud.with([](World& world) { world.partSize = 1000; });
    }
    DownloadTicket ticketOf(const QString& name) const {
        // Keeps the scheme and host, the first three pieces between slashes, and drops the API's
        // path.
        const QString service = QString::fromStdString(cloud.apiUrl()).section('/', 0, 2);
        return {name, {{name, service + "/blobs/" + name + "?signature=secret"}}};
    }

    ContentStore store{api};
    // At 1000 bytes a part this makes 1000, 1000 and 500. The middle one holds both letters, so
    // parts in the wrong order would change the hash.
    const QByteArray bytes = QByteArray(1500, 'a') + QByteArray(1000, 'b');
    const QString name = sha256Hex(bytes);
    const DownloadTexts texts{"It is not there.", "It is damaged."};
};

TEST_F(Contents, GoUpInPartsOnceAndComeBackChecked) {
    const ContentStore::File file{bytes, "application/zip"};
    // The repeated file is sent once, and the empty one keeps its place in the names.
    const std::vector<ContentStore::File> files{file, {}, file};
    EXPECT_THAT(valueOf(store.uploadMissing(files)), ElementsAre(name, "", name));
    EXPECT_THAT(valueOf(store.uploadMissing(files)), ElementsAre(name, "", name));
    EXPECT_EQ(cloud.callCount("POST", "/storage/uploads"), 1);
    EXPECT_EQ(cloud.calls("/uploads/").size(), 3u);
    finish(store.contentUpload(sha256Hex(""), QByteArray(), "application/json"));

    const DownloadTicket ticket = ticketOf(name);
    EXPECT_EQ(valueOf(store.download(ticket, name, texts)), bytes);
    const QTemporaryDir folder;
    finish(store.downloadToFile(ticket, name, folder.filePath("part"), texts));
    EXPECT_EQ(readFile(folder.filePath("part")), bytes);

    EXPECT_EQ(failureOf(store.download({}, name, texts)), "HTTP 404: It is not there.");
    // The same address now yields other bytes, which only the hash reveals.
    cloud.with([&](World& world) { world.changeBlob(name.toStdString(), "other"); });
    EXPECT_EQ(failureOf(store.download(ticket, name, texts)), "HTTP 409: It is damaged.");
    EXPECT_EQ(failureOf(store.downloadToFile(ticket, name, folder.filePath("other"), texts)),
              "HTTP 409: It is damaged.");
}

TEST_F(Contents, TheNextFileIsAnnouncedWhileOneIsSent) {
    const std::vector<ContentStore::File> files{{"one", "text/plain"}, {"two", "text/plain"}};
    cloud.inject({.path = "/uploads/", .delay = 200ms});
    finish(store.uploadMissing(files));
    const auto calls = cloud.calls("/storage/uploads");
    // Two announcements and two completions. The second entry would be a completion if the files
    // didn't overlap.
    ASSERT_EQ(calls.size(), 4u);
    EXPECT_EQ(calls[1].path, "/storage/uploads");

    cloud.forgetCalls();
    const std::vector<ContentStore::File> others{{"three", "text/plain"}, {"four", "text/plain"}};
    // The second file is announced by the time the first one's part is refused. It is not sent,
    // and both uploads are taken back.
    cloud.inject({.path = "/uploads/", .delay = 200ms, .status = 403});
    EXPECT_EQ(failureOf(store.uploadMissing(others)), "HTTP 403: upload part rejected");
    EXPECT_EQ(cloud.calls("/uploads/").size(), 1u);
    EXPECT_EQ(cloud.with([](World& world) { return world.openUploads(); }), 0u);
}

TEST_F(Contents, AFailedUploadIsTakenBackAndKeepsItsReason) {
    cloud.inject({.path = "/uploads/", .status = 403});
    EXPECT_EQ(failureOf(store.contentUpload(name, bytes, "application/zip")), "HTTP 403: upload part rejected");
    EXPECT_EQ(cloud.with([](World& world) { return world.openUploads(); }), 0u);

    cloud.inject({.path = "/uploads/", .status = 200});
    // Taking the upload back fails as well, yet the missing ETag stays the reason given.
    cloud.inject({.path = "/storage/uploads/", .method = "DELETE", .status = 500});
    EXPECT_EQ(failureOf(store.contentUpload(name, bytes, "application/zip")), "HTTP 200: no ETag");
    EXPECT_FALSE(log.contains("secret"));

    // Without a part size in the answer there is no Place, so neither a completion nor a removal
    // follows.
    cloud.inject({.path = "/storage/uploads", .status = 200, .body = R"({"upload_id": 7})"});
    cloud.forgetCalls();
    EXPECT_NE(failureOf(store.contentUpload(name, bytes, "application/zip")), "");
    EXPECT_EQ(cloud.calls("/storage/uploads").size(), 1u) << "what wasn't sent isn't completed";

    auto ending = std::make_unique<QilApiClient>(account, QString::fromStdString(cloud.apiUrl()));
    ContentStore last(*ending);
    cloud.inject({.path = "/uploads/", .delay = 200ms});
    cloud.forgetCalls();
    Task<> upload = last.contentUpload(name, bytes, "application/zip");
    while (cloud.calls("/uploads/").empty()) finish(QCoro::sleepFor(1ms));
    // The upload now waits on a client that is gone, and has to notice that before it uses its
    // reference again.
    ending.reset();
    EXPECT_EQ(failureOf(std::move(upload)), "HTTP 401: Not signed in.") << "and nothing is taken back through it";
}

}  // namespace
