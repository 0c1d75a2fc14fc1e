/*
 * Tests the account service against a test cloud: services started on one account file stand for
 * the studios of one user. The fixture plays the browser, since openUrl leads to onPage(), which
 * answers the code as `answer` and `user` say at that moment. Tests therefore set these fields, or
 * inject replies, before the sign-in that needs them. Where one studio must notice what another
 * did to the file, the test waits in the event loop.
 */
#include <QCoroTimer>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/cloud/account/qil_account_service.h"
#include "app/cloud/account/web_links.h"
#include "app/cloud/client/signed_in_testing.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::World;

namespace {

class AccountTest : public testing::Test {
protected:
    AccountTest() {
        cloud.with([](World& world) { world.addUser("mira"); });
        setLogSink([this](const QString& line) { log += line + '\n'; });
    }
    ~AccountTest() override { setLogSink({}); }

    // Built from the current path, but with the same salt and key file, so that one service can
    // open what another wrote, even when the bytes were copied to another path.
    SecretFile file() const { return SecretFile(path, "salt", platform::DataProtection(folder.filePath("key"))); }
    std::unique_ptr<QilAccountService> start() {
        return std::make_unique<QilAccountService>(
            QilAccountService::Inputs{.file = file(),
                                      .openUrl = [this](const QUrl& url) { return onPage(url); },
                                      .baseUrl = QString::fromStdString(cloud.apiUrl())});
    }
    /// What the user does in the browser.
    bool onPage(const QUrl& url) {
        page = url;
        // Takes all that follows the first '=': "code=QUIL-1" gives "QUIL-1".
        const std::string code = url.query().section('=', 1).toStdString();
        if (answer != Answer::none)
            cloud.with([&](World& world) { world.answerSignIn(code, user, answer == Answer::approve); });
        return true;
    }

    enum class Answer { none, approve, deny } answer = Answer::approve;
    std::string user = "mira";  // in the browser
    test_cloud::TestCloud cloud;
    QTemporaryDir folder;
    // The folder "new" doesn't exist yet, so the first save has to make it. The line must stay
    // below `folder`, which it reads.
    QString path = folder.filePath("new/account.json");
    QString log;
    QUrl page;
};

TEST_F(AccountTest, SignsInWithACodeAndStaysSignedInUntilSignedOut) {
    auto account = start();
    EXPECT_TRUE(valueOf(account->signIn()));
    EXPECT_TRUE(page.query().startsWith("code=QUIL-"));
    EXPECT_EQ(account->handle(), "mira");
    EXPECT_FALSE(account->isSigningIn());
    EXPECT_FALSE(readFile(path).contains("access"));
    EXPECT_FALSE(valueOf(account->signIn())) << "signed in already";

    auto next = start();
    EXPECT_EQ(next->handle(), "mira");
    EXPECT_EQ(next->tokens(), account->tokens());
    int changes = 0;
    const Subscription listener = next->listen([&] { ++changes; });
    next->signOut();
    EXPECT_EQ(changes, 1);
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_FALSE(start()->isSignedIn());
    // Signing out again must not fail on the missing file.
    next->signOut();
}

TEST_F(AccountTest, TellsWhyASignInFailedAndStartsAnew) {
    auto account = start();
    answer = Answer::deny;
    EXPECT_FALSE(valueOf(account->signIn()));
    EXPECT_EQ(account->signInError(), "Sign-in was denied.");
    // The injected reply takes the place of the cloud's own when the service polls, and its status
    // 500 leads to the text with the detail in brackets.
    cloud.inject({.path = "/auth/device/token", .status = 500, .body = R"({"detail": "Out of order."})"});
    EXPECT_FALSE(valueOf(account->signIn()));
    EXPECT_EQ(account->signInError(), "Sign-in failed (Out of order.).");
    cloud.vanish();
    EXPECT_FALSE(valueOf(account->signIn()));
    EXPECT_EQ(account->signInError(), "Can't reach Quillo. Check your connection and try again.");
    cloud.comeBack();
    answer = Answer::none;
    // With expires_in at -1 the code has run out a second before it arrives, so polling ends
    // before its first request. There is no verification_uri_complete, so the plain address is
    // opened.
    cloud.inject({.path = "/auth/device/start", .status = 200, .body = R"({"user_code": "A", "verification_uri": "http://x/y", "device_code": "d", "interval": 0, "expires_in": -1})"});
    EXPECT_FALSE(valueOf(account->signIn()));
    EXPECT_EQ(account->signInError(), "The sign-in code expired.");
    EXPECT_EQ(page, QUrl("http://x/y"));
    answer = Answer::approve;
    EXPECT_TRUE(valueOf(account->signIn()));
    EXPECT_EQ(account->signInError(), "");
}

TEST_F(AccountTest, ACancelledSignInBringsNothing) {
    auto account = start();
    answer = Answer::none;
    const auto cancelled = [&]() -> Task<bool> {
        Task<bool> running = account->signIn();
        while (!account->pendingLogin()) co_await QCoro::sleepFor(5ms);
        // Copied before cancelSignIn(), which resets pendingLogin(). The approval then comes too
        // late: the poll under way may still be given tokens, but has to drop them.
        const std::string code = account->pendingLogin()->userCode.toStdString();
        account->cancelSignIn();
        cloud.with([&](World& world) { world.answerSignIn(code, "mira", true); });
        co_return co_await std::move(running);
    };
    EXPECT_FALSE(valueOf(cancelled()));
    EXPECT_FALSE(account->isSignedIn() || account->isSigningIn());
    EXPECT_EQ(account->signInError(), "");
}

TEST_F(AccountTest, SigningOutEndsASignInThatIsNotDoneYet) {
    auto account = start();
    // Tokens are set before the handle is asked for, so the delay holds the sign-in in between:
    // isSignedIn() is true while signIn() still runs.
    cloud.inject({.path = "/users/me", .delay = 300ms});
    const auto signedOut = [&]() -> Task<bool> {
        Task<bool> running = account->signIn();
        while (!account->isSignedIn()) co_await QCoro::sleepFor(5ms);
        account->signOut();
        co_return co_await std::move(running);
    };
    EXPECT_FALSE(valueOf(signedOut()));
    EXPECT_FALSE(account->isSignedIn() || account->isSigningIn());
    EXPECT_TRUE(valueOf(account->signIn()));
}

TEST_F(AccountTest, StudiosOfOneAccountShareItsNewTokens) {
    auto first = start();
    EXPECT_TRUE(valueOf(first->signIn()));
    auto second = start();
    const auto both = [&]() -> Task<> {
        Task<Json> one = first->api().get("/groups"), other = second->api().get("/groups");
        co_await std::move(one);
        co_await std::move(other);
    };
    // Both studios are refused in each round, yet the count grows by one: the one that comes
    // second has to use the other's tokens from the file.
    for (int renewals = 1; renewals <= 2; ++renewals) {
        cloud.with([](World& world) { world.refuseAccessTokens("mira"); });
        finish(both());
        EXPECT_EQ(cloud.callCount("POST", "/auth/token/refresh"), renewals);
        EXPECT_EQ(first->tokens(), second->tokens());
    }
    // One after the other now: the second renews, and the first has to take over those tokens
    // instead of refreshing again, so the count goes from 2 to 3.
    cloud.with([](World& world) { world.refuseAccessTokens("mira"); });
    valueOf(second->api().get("/groups"));
    valueOf(first->api().get("/groups"));
    EXPECT_EQ(cloud.callCount("POST", "/auth/token/refresh"), 3);
    EXPECT_EQ(start()->tokens(), first->tokens());
}

TEST_F(AccountTest, StudiosOfOneAccountAreSignedOutTogether) {
    auto first = start();
    EXPECT_TRUE(valueOf(first->signIn()));
    auto second = start();
    int told = 0;
    const Subscription listener = second->wasSignedOut().listen([&] { ++told; });
    cloud.with([](World& world) { world.refuseAccessTokens("mira"); });
    valueOf(first->api().get("/groups"));  // the file is another one from here on
    ASSERT_TRUE(QTest::qWaitFor([&] { return second->tokens() == first->tokens(); }));
    first->signOut();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !second->isSignedIn(); }));
    EXPECT_EQ(told, 1);
    EXPECT_FALSE(QFile::exists(path));
    EXPECT_TRUE(valueOf(second->signIn()));
}

TEST_F(AccountTest, ARenamedAccountIsKnownByItsNewNameInEveryStudio) {
    auto first = start();
    EXPECT_TRUE(valueOf(first->signIn()));
    cloud.with([](World& world) { world.addUser("mira", {{"handle", "miranda"}}); });
    auto second = start();
    cloud.with([](World& world) { world.refuseAccessTokens("mira"); });  // the first has no tokens to ask with
    finish(second->refreshHandle());
    EXPECT_EQ(second->handle(), "miranda");
    valueOf(first->api().get("/groups"));
    EXPECT_EQ(first->handle(), "miranda");
    EXPECT_EQ(first->tokens(), second->tokens());
    EXPECT_EQ(start()->handle(), "miranda");

    cloud.with([](World& world) { world.addUser("theo"); });
    user = "theo";
    // The services started so far keep the old path in their own SecretFile; only the next start()
    // uses theo.json.
    const QString shared = std::exchange(path, folder.filePath("theo.json"));
    EXPECT_TRUE(valueOf(start()->signIn()));
    writeFileReplacing(shared, readFile(path));  // somebody else signs in
    EXPECT_TRUE(QTest::qWaitFor([&] { return !first->isSignedIn() && !second->isSignedIn(); }));
    // Being signed out by another account's file must leave that file in place, unlike signOut().
    EXPECT_TRUE(QFile::exists(shared));
}

TEST_F(AccountTest, ReadsFilesOfOlderReleasesAndSurvivesDamagedOnes) {
    const QByteArray plain = R"({"tokens": {"access_token": "a", "refresh_token": "r", "expires_at": "2025-01-01T10:00:00.000", "device_id": "d"}, "handle": null})";
    QDir().mkpath(folder.filePath("new"));
    writeFileReplacing(path, plain);
    EXPECT_TRUE(start()->isSignedIn());
    EXPECT_TRUE(readFile(path).startsWith("QILDPAP1"));
    // The null handle is loaded as an empty one and written as null again, and no former_handle is
    // added, so sealing keeps the content equal.
    EXPECT_EQ(jsonText(*file().read()), jsonText(parseJson(plain)));

    // The list is built before the loop runs, so its first entry is the sealed file less its last
    // byte. "{}" parses but lacks the tokens, which the service logs; "[1" doesn't parse, which
    // SecretFile logs.
    for (const QByteArray& damaged : {readFile(path).chopped(1), QByteArray("{}"), QByteArray("[1")}) {
        writeFileReplacing(path, damaged);
        log.clear();
        EXPECT_FALSE(start()->isSignedIn());
        EXPECT_TRUE(log.contains("unreadable (")) << damaged.constData();
    }
}

TEST(WebLinks, OpenOnlyWebAddresses) {
    // Other schemes, a web address without a host and a relative one are all to be turned down.
    for (const char* url : {"file:///etc/passwd", "javascript:alert(1)", "https:///", "x", ""})
        EXPECT_FALSE(openUrlInBrowser(QUrl(url))) << url;
}

}  // namespace
