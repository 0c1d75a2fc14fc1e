/*
 * Runs the service on a local port and talks to it with a real HTTP client. The fixture plays the
 * document side: it collects the takes, or refuses them while `hasDocument` is false. Requests go
 * out from a helper thread, since the service needs the event loop of the test's own thread to
 * hand a take over.
 */
#include <future>

#include <httplib.h>

#include <QTest>
#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/tracker/clip_receiver/clip_receiver_service.h"

using namespace quillo;

namespace {

// Not the default port, so that a running app doesn't get in the way.
constexpr int kTestPort = 16987;

struct ClipReceiver : testing::Test {
    std::vector<Recording> takes;
    bool hasDocument = true;
    std::unique_ptr<ClipReceiverService> service = std::make_unique<ClipReceiverService>(
        [this](Recording take) {
            if (hasDocument) takes.push_back(std::move(take));
            return hasDocument;
        },
        kTestPort);

    /// Asks from another thread, while this one runs its event loop.
    std::pair<int, std::string> ask(const std::function<httplib::Result(httplib::Client&)>& request) {
        // A request sent from this thread would block the event loop in which the service calls
        // `accept`, and would wait for its own answer.
        auto answer = std::async(std::launch::async, [&] {
            httplib::Client client("127.0.0.1", kTestPort);
            client.set_read_timeout(20);  // seconds; long clips take theirs on a busy machine
            const httplib::Result result = request(client);
            // Status 0 stands for no answer at all, with the client's error as the text.
            return result ? std::pair(result->status, result->body) : std::pair(0, httplib::to_string(result.error()));
        });
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return answer.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }, 20000));
        return answer.get();
    }
    std::pair<int, std::string> post(const std::string& body) {
        return ask([&](httplib::Client& client) { return client.Post("/clips", body, "application/json"); });
    }
};

TEST_F(ClipReceiver, TakesClips) {
    EXPECT_EQ(post(R"({"name":"Hi \"ü\"","frames":[{"t":100},{"t":140,"bs":{"a":1}}]})"),
              std::pair(200, std::string(R"({"status":"ok","frames":2})")));
    ASSERT_EQ(takes.size(), 1u);
    EXPECT_EQ(takes[0].name(), "Hi \"ü\"");
    EXPECT_EQ(takes[0].duration(), 40);
    EXPECT_EQ(post(R"({"frames":[{"t":1}]})").first, 200);
    EXPECT_TRUE(takes[1].name().startsWith("Phone "));
}

// The long text at the end is larger than the 8 MiB that a pipe holds, so it would get stuck if
// the reader didn't abandon the pipe on failing.
TEST_F(ClipReceiver, RefusesTheRest) {
    // The first body is well formed but has no frames, which is refused as well; the fifth breaks
    // off before its brackets close.
    for (const char* body : {R"({"name":"a","frames":[]})", R"({})", "[]", "", "{\"frames\":[{\"t\":1}",
                             R"({"frames":[{"t":"x"}]})", R"({"frames":5})"})
        EXPECT_EQ(post(body), std::pair(400, std::string())) << body;
    const auto get = [](httplib::Client& client) { return client.Get("/clips"); };
    // The body is one that would be taken otherwise: Origin alone makes it 403.
    const auto postFromWebPage = [](httplib::Client& client) {
        return client.Post("/clips", {{"Origin", "https://elsewhere.example"}}, R"({"frames":[{"t":1}]})", "text/plain");
    };
    const auto postElsewhere = [](httplib::Client& client) { return client.Post("/", "{}", "application/json"); };
    EXPECT_EQ(ask(get), std::pair(404, std::string()));
    EXPECT_EQ(ask(postElsewhere), std::pair(404, std::string()));
    EXPECT_EQ(ask(postFromWebPage), std::pair(403, std::string()));
    hasDocument = false;
    EXPECT_EQ(post(R"({"frames":[{"t":1}]})").first, 409);
    EXPECT_TRUE(takes.empty());

    // A long text that is wrong from the start is still received, so that the phone hears the answer.
    EXPECT_EQ(post("{\"frames\":[5," + std::string(30'000'000, ' ')).first, 400);
}

// One frame with 5000 shapes makes each frame take about 10 KB, also those that name no shape. So
// 11,000 short frames come to some 110 MB, over the 100,000,000 bytes allowed, and 9000 to some 90
// MB, which passes. The text stays far below 1 MB, so it doesn't raise the limit. The wide frame
// counts the same at either end.
TEST_F(ClipReceiver, RefusesFramesThatTakeFarMoreThanTheirText) {
    std::string names = R"("":1)";
    for (int i = 1; i < 5000; ++i) names += ",\"" + std::to_string(i) + "\":1";
    const std::string wide = R"({"t":1,"bs":{)" + names + "}}";
    const auto withFramesOf10KB = [](int count) {
        std::string frames;
        for (int i = 0; i < count; ++i) frames += R"({"t":1})" + std::string(i + 1 < count ? "," : "");
        return frames;
    };
    EXPECT_EQ(post(R"({"frames":[)" + withFramesOf10KB(11'000) + "," + wide + "]}").first, 400);
    EXPECT_EQ(post(R"({"frames":[)" + wide + "," + withFramesOf10KB(11'000) + "]}").first, 400);
    EXPECT_EQ(post(R"({"frames":[)" + withFramesOf10KB(9000) + "," + wide + "]}").first, 200);
}

TEST_F(ClipReceiver, EndsWhileAClipArrives) {
    std::atomic<bool> hasBegun = false;
    auto upload = std::async(std::launch::async, [&] {
        httplib::Client client("127.0.0.1", kTestPort);
        // The provider never says that it is done, so this upload has no end of its own and stops
        // only because the service closes.
        return client.Post(
            "/clips",
            [&](std::size_t, httplib::DataSink& sink) {
                hasBegun = true;
                return sink.write(" ", 1);
            },
            "application/json");
    });
    ASSERT_TRUE(QTest::qWaitFor([&] { return hasBegun.load(); }));
    // Returns only once the upload under way has been given up; a hang here means that something
    // still waits for the client.
    service.reset();
    upload.wait();
    EXPECT_TRUE(takes.empty());
}

}  // namespace
