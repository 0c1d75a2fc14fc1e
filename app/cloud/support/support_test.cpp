/*
 * Exercises error reports, feedback, support notices, announcements and heartbeats against a test
 * cloud. The fixture holds one signed-in studio, a database, a notice centre and a crash folder,
 * and each test builds the service it needs over them. A test then causes something, such as a
 * crash file, a failing task or a staff reply, and looks at the notices or at what the cloud
 * received. Much of the work runs in tasks, so results that come by themselves are polled with
 * waitUntil, while valueOf and finish see a single task through.
 */
#include <QDir>
#include <gmock/gmock.h>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/cloud/support/announcement_service.h"
#include "app/cloud/support/heartbeat_service.h"
#include "app/cloud/support/support_service.h"
#include "app/notices/notice_centre.h"
#include "app/settings/database/app_database.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::World;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The order of the members matters: the studio is built on the test cloud, and the crash folder
// and database lie in the studio's folder. A service held by a test's local variable is destroyed
// before all of them.
class SupportTest : public testing::Test {
protected:
    SupportTest() { QDir().mkpath(crashes); }

    std::unique_ptr<SupportService> startSupport() {
        auto support = std::make_unique<SupportService>(
            SupportService::Inputs{.cloud = mira.cloud,
                                   .database = database,
                                   .notices = notices,
                                   .facts = facts,
                                   .crashFolder = crashes,
                                   .logTail = [] { return QString("the log"); },
                                   .openSupportPage = [this](const QString& id) { opened = id; }});
        support->start();
        return support;
    }
    // An empty dump writes no .dmp file, which stands for a crash that left text alone.
    void writeCrash(const char* name, const QByteArray& text, const QByteArray& dump = {}) {
        writeFileReplacing(crashes + "/crash-" + name + ".txt", text);
        if (!dump.isEmpty()) writeFileReplacing(crashes + "/crash-" + name + ".dmp", dump);
    }
    std::vector<QString> noticeKeys() const {
        std::vector<QString> keys;
        for (const Notice& notice : notices.notices()) keys.push_back(notice.key);
        return keys;
    }
    const Notice& notice(const QString& key) const {
        for (const Notice& notice : notices.notices())
            if (notice.key == key) return notice;
        // Throwing makes the test fail at the missing key, which is clearer than a failure further
        // on.
        throw std::runtime_error("no such notice");
    }
    std::vector<test_cloud::Json> reports() {
        // Copies the reports out while inside the world, so the test compares a snapshot that
        // later requests can't change.
        return service.with([](World& world) {
            std::vector<test_cloud::Json> all;
            for (const auto& [id, report] : world.family("reports")) all.push_back(report);
            return all;
        });
    }

    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
    QString crashes = mira.folder.filePath("crashes");
    AppDatabase database{mira.folder.filePath("app.db")};
    NoticeCentre notices;
    const ClientFacts facts{"studio", "1.0.4", "windows test"};
    QString opened;
};

TEST_F(SupportTest, ReportsCrashesWhenTheUserAgrees) {
    // The first line becomes the error and the text after the blank line the stack, without the
    // line ends around them.
    writeCrash("1", "Segmentation fault\r\n\r\nframe one\nframe two\n", "dump");
    // A text of nothing but white space gives no report, and its file is removed all the same.
    writeCrash("2", " \n\n");
    writeFileReplacing(crashes + "/orphan.dmp", "x");
    writeFileReplacing(crashes + "/other.txt", "x");
    const auto support = startSupport();
    // The text files are used up by the start, and the dump without a text is deleted. The dump of
    // crash 1 has to stay until its report is sent, and other.txt is left because it isn't named
    // like a crash.
    EXPECT_THAT(QDir(crashes).entryList(QDir::Files), ElementsAre("crash-1.dmp", "other.txt"));
    EXPECT_THAT(noticeKeys(), ElementsAre("error-report"));
    EXPECT_THAT(reports(), IsEmpty());

    support->consentAndSend("  I drew.  ");
    EXPECT_THAT(noticeKeys(), IsEmpty());
    ASSERT_TRUE(waitUntil([&] { return reports().size() == 1; }));
    const test_cloud::Json report = reports()[0];
    EXPECT_EQ(report["error"], "Segmentation fault");
    EXPECT_EQ(report["stack"], "frame one\nframe two");
    EXPECT_EQ(report["note"], "I drew.");
    EXPECT_EQ(report["minidump"], QByteArray("dump").toBase64().toStdString());
    // The dump may go a little after the cloud has the report, hence the wait.
    EXPECT_TRUE(waitUntil([&] { return !QFile::exists(crashes + "/crash-1.dmp"); }));
}

TEST_F(SupportTest, CatchesWhatNothingElseHandled) {
    const auto support = startSupport();
    const auto fail = [](const char* text) -> Task<> {
        // Suspends once, so that the failure comes out of a resumed task and not out of the first
        // call.
        co_await QCoro::sleepFor(0ms);
        throw std::runtime_error(text);
    };
    // The same failure twice must end as one report.
    for (int i = 0; i < 2; ++i) spawn(fail("lost a layer"), "LayerPanel");
    const auto refuse = []() -> Task<> {
        co_await QCoro::sleepFor(0ms);
        throw ApiError(500, "the cloud's own fault");
    };
    spawn(refuse(), "Cloud");
    ASSERT_TRUE(waitUntil([&] { return !support->pendingReports().empty(); }));
    // Gives the second failure and the ApiError time to arrive. Without this pause the count of
    // one could be checked before they had a chance to spoil it.
    finish(QCoro::sleepFor(20ms));
    ASSERT_EQ(support->pendingReports().size(), 1u);
    EXPECT_EQ(support->pendingReports()[0].error, "LayerPanel: lost a layer");
    EXPECT_EQ(support->pendingReports()[0].logTail, "the log");

    // With the lost layer these make 26 different errors, of which 20 are kept.
    for (int i = 0; i < 25; ++i) support->captureError(QString::number(i), {});
    EXPECT_EQ(support->pendingReports().size(), 20u);
    // Dismissing the notice is a refusal: it discards the pending reports.
    notices.dismiss(notice("error-report").id);
    EXPECT_THAT(support->pendingReports(), IsEmpty());
}

TEST_F(SupportTest, ReportsWaitForTheSignInAndARefusedOneBlocksNone) {
    const auto support = startSupport();
    mira.account.signOut();
    for (const char* error : {"first", "second", "third"}) support->captureError(error, {});
    support->consentAndSend({});
    // Answers the first two calls. The 413 drops its report for good, while the 503 ends the flush
    // and keeps the rest, so two calls are made and the third report isn't tried yet.
    service.inject({.path = "/support/reports", .status = 413});
    service.inject({.path = "/support/reports", .status = 503});
    mira.signIn("mira");
    ASSERT_TRUE(waitUntil([&] { return service.callCount("POST", "/support/reports") == 2; }));
    // A flush gives no number while another runs, so this repeats until one sends the two that
    // were kept. The next flush then finds 0.
    EXPECT_TRUE(waitUntil([&] { return valueOf(support->flushReports()) == 2; })) << "those after the failure";
    EXPECT_EQ(valueOf(support->flushReports()), 0);
    EXPECT_EQ(reports().size(), 2u);
}

TEST_F(SupportTest, TellsOfAnswersAndPolls) {
    const auto support = startSupport();
    const std::string poll = service.with([](World& world) {
        return world.openPoll({{"question", "Which?"}, {"allow_other", true}});
    });
    const QString thread = valueOf(mira.cloud.createSupportThread("Help", "It hangs."))->id;
    service.with([&](World& world) { world.replyAsStaff(thread.toStdString(), "Let go."); });
    // For a poll, the key of the notice is also the selection that the support page is opened
    // with.
    const QString pollKey = "poll:" + QString::fromStdString(poll);
    ASSERT_TRUE(waitUntil([&] { return notices.notices().size() == 2; }));
    notice("support-reply").action->run();
    EXPECT_EQ(opened, thread);
    notice(pollKey).action->run();
    EXPECT_EQ(opened, pollKey);

    // Reading the thread takes back the notice of the reply but not that of the poll.
    finish(mira.cloud.markSupportThreadRead(thread));
    EXPECT_THAT(noticeKeys(), ElementsAre(pollKey));
    notices.dismiss(notice(pollKey).id);
    // A poll that is still open must not be announced again after its notice was dismissed.
    finish(mira.cloud.refreshPolls());
    EXPECT_THAT(noticeKeys(), IsEmpty());
    finish(support->sendFeedback(FeedbackInKindEnum::idea, " More colours ", "PNG"));
    // The message is trimmed, and the three bytes "PNG" are UE5H in Base64.
    EXPECT_NE(service.calls("/support/feedback")[0].body.find(R"("kind":"idea","message":"More colours","screenshot_png":"UE5H")"), std::string::npos);
}

TEST_F(SupportTest, AnnouncementsStayUntilDismissedOrWithdrawn) {
    service.with([](World& world) {
        world.announce(
            {{"id", "a"}, {"body", "Maintenance"}, {"level", "warning"}, {"link_url", "https://quillo.example/news"}});
        world.announce({{"id", "b"}, {"body", "New release"}});
    });
    // Services made here share the database and the notice centre, so a second one shows what
    // outlives the first.
    const auto start = [&] {
        return std::make_unique<AnnouncementService>(AnnouncementService::Inputs{.api = mira.cloud.api(),
                                                                                 .events = mira.cloud.events(),
                                                                                 .database = database,
                                                                                 .notices = notices,
                                                                                 .facts = facts,
                                                                                 .openUrl = [this](const QUrl& url) {
                                                                                     opened = url.toString();
                                                                                     return true;
                                                                                 }});
    };
    auto news = start();
    EXPECT_TRUE(valueOf(news->fetch()));
    EXPECT_EQ(notice("announcement:a").level, AppNoticeKind::warning);
    notice("announcement:a").action->run();
    EXPECT_EQ(opened, "https://quillo.example/news");
    // Without a link there is nothing to open, so the notice has no action.
    EXPECT_FALSE(notice("announcement:b").action);

    notices.dismiss(notice("announcement:a").id);
    // The new service is built before the assignment destroys the old one.
    news = start();
    EXPECT_TRUE(valueOf(news->fetch()));
    EXPECT_THAT(noticeKeys(), ElementsAre("announcement:b"));
    service.inject({.path = "/support/announcements", .status = 500});
    EXPECT_FALSE(valueOf(news->fetch()));
    // A failed fetch keeps the earlier list. It still holds both, since dismissing removes the
    // notice and not the announcement.
    EXPECT_EQ(news->announcements().size(), 2u);
    service.with([](World& world) { world.family("announcements").clear(); });
    EXPECT_TRUE(valueOf(news->fetch()));
    EXPECT_THAT(noticeKeys(), IsEmpty());
}

TEST_F(SupportTest, BeatsWaitUntilTheyCanBeSentInBatches) {
    mira.account.signOut();
    HeartbeatService beats({mira.account, database});
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    // The LL is needed: 31 days are 2,678,400,000 ms, more than a 32-bit int holds.
    database.execute("insert into heartbeats(at) values(?)", {now - 31LL * 24 * 60 * 60 * 1000});
    for (int i = 0; i < 1199; ++i) database.execute("insert into heartbeats(at) values(?)", {now - i});
    beats.start();
    service.inject({.path = "/devices/heartbeat", .status = 500});
    // Counting begins here, so that the calls below are those made from the sign-in on.
    service.forgetCalls();
    mira.signIn("mira");
    ASSERT_TRUE(waitUntil([&] { return service.callCount("POST", "/devices/heartbeat") == 1; }));
    EXPECT_TRUE(waitUntil([&] { return valueOf(beats.flush()) == 1200; }));
    // The refused call and three that carry the 1200 beats.
    EXPECT_EQ(service.callCount("POST", "/devices/heartbeat"), 4);
    EXPECT_EQ(service.calls("/devices/heartbeat")[1].body.find("utc_offset_min"), std::string::npos);
    EXPECT_NE(service.calls("/devices/heartbeat")[3].body.find("utc_offset_min"), std::string::npos);
}

}  // namespace
