/*
 * Drives signed-in studios against a test cloud and checks what their cloud service then holds in
 * its state. The fixture keeps one cloud and the studio of mira; tests that need another person
 * open a second studio for leon on the same cloud. Tests change the cloud through service.with and
 * make calls fail or lag through service.inject. What a studio learns by its event stream comes
 * later, so such checks go through waitUntil, while the results of calls that were awaited are
 * checked at once.
 */
#include <gmock/gmock.h>

#include "app/base/capitalise.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/cloud/state/cloud_texts.h"
#include "app/cloud/state/signed_in_cloud_testing.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::World;
using testing::ElementsAre;
using testing::Field;
using testing::SizeIs;

namespace {

// Feeds one stream text in pieces of 1, 3 and 1000 bytes; the last size takes the whole text at
// once, and the first parts each \r from its \n. The events must come out the same every time.
TEST(EventStreamParser, ReadsEventsWhereverTheStreamIsCut) {
    // The text mixes the line ends \n, \r\n and \r, with and without a blank after the colon. The
    // poll has no id and takes over 7 from the event before; its two data lines together make one
    // JSON object. The event without a name is not reported. An id that is no number leaves 7 in
    // force, and the broken data of mocap still yields an event, just without a ref.
    const QByteArray text =
        ": hello\nretry: 5\nid: 7\nevent: project\ndata: {\"ref\": \"p1\"}\n\n"
        "event: poll\r\ndata: {\r\ndata: }\r\n\r\n"
        "data: {\"ref\": \"unnamed\"}\n\n"
        "id: no number\revent:mocap\rdata: [\r\r";
    for (const qsizetype step : {1, 3, 1000}) {
        EventStreamParser parser;
        std::vector<CloudEvent> events;
        for (qsizetype at = 0; at < text.size(); at += step)
            parser.read(text.mid(at, step), [&](const CloudEvent& event) { events.push_back(event); });
        EXPECT_THAT(events,
                    ElementsAre(CloudEvent{7, "project", "p1"}, CloudEvent{7, "poll", ""}, CloudEvent{7, "mocap", ""}))
            << step;
    }
    // The byte 0xff occurs in no valid UTF-8 text. The callback may be empty, because no blank
    // line ends the event and nothing is reported.
    EXPECT_THROW(EventStreamParser().read("event: \xff\n", {}), std::runtime_error);
}

TEST(CloudTexts, WriteSizesAndRoles) {
    EXPECT_EQ(formatByteSize(1023), "1023 B");
    // Units go by 1024: 1,572,864 is 1.5 times 1024 times 1024. Megabytes show one decimal here
    // and gigabytes two.
    EXPECT_EQ(formatByteSize(1024), "1 KB");
    EXPECT_EQ(formatByteSize(1'572'864), "1.5 MB");
    EXPECT_EQ(formatByteSize(1'073'741'824), "1.00 GB");
    EXPECT_EQ(capitalise("admin") + capitalise(""), "Admin");
}

class CloudServiceTest : public testing::Test {
protected:
    // The studio is signed in before the poll opens, as members are built before SetUp runs.
    // Waiting for both the stream and the poll gives each test a connected studio, and forgetting
    // the calls lets a test count only its own.
    void SetUp() override {
        service.with([](World& world) {
            world.openPoll(
                {{"question", "Which?"}, {"options", {{{"id", "a"}, {"label", "A"}}}}, {"allow_other", true}});
        });
        ASSERT_TRUE(waitUntil([&] { return mira.cloud.events().isConnected() && !mira.cloud.state().polls.empty(); }));
        service.forgetCalls();
    }

    test_cloud::TestCloud service;
    // Declared after the cloud, so that it is destroyed first: the studio keeps a reference to the
    // cloud.
    SignedInStudio mira{service, "mira"};
};

TEST_F(CloudServiceTest, FollowsTheServiceByItsEvents) {
    SignedInStudio leon(service, "leon");
    ASSERT_TRUE(waitUntil([&] { return leon.cloud.events().isConnected(); }));
    EXPECT_TRUE(valueOf(leon.cloud.requestConnection("mira")));
    // Nobody refreshes mira by hand; the request has to reach her through her events, and her
    // answer reaches leon the same way.
    EXPECT_TRUE(waitUntil([&] { return mira.cloud.state().pendingConnections.size() == 1; }));
    EXPECT_TRUE(valueOf(mira.cloud.acceptConnection(mira.cloud.state().pendingConnections[0].id)));
    EXPECT_TRUE(waitUntil([&] { return leon.cloud.state().acceptedConnections.size() == 1; }));
    EXPECT_EQ(leon.cloud.state().acceptedConnections[0].peer.handle, "mira");

    // A burst of events makes few refreshes, and a stream that broke goes on where it was.
    service.forgetCalls();
    service.with([](World& world) {
        for (int i = 0; i < 50; ++i) world.tell("mira", "group", "");
    });
    service.dropStreams();
    // The loss of the stream has to be seen first. Without this wait the next one could pass on
    // the old connection.
    ASSERT_TRUE(waitUntil([&] { return !mira.cloud.events().isConnected(); }));
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.events().isConnected(); }));
    // Fifty events and a reconnect may cost three fetches of the groups at most.
    EXPECT_LE(service.callCount("GET", "/groups"), 3);
    // The calls were forgotten while the old stream was open, so the first one listed is the
    // reconnect. It must name a later place than 0, or the service would tell everything again.
    EXPECT_NE(service.calls("/events").front().query, "since=0");
}

TEST_F(CloudServiceTest, KeepsWhatItHasWhenACallFails) {
    SignedInStudio leon(service, "leon");
    EXPECT_TRUE(valueOf(mira.cloud.createGroup("Faces")));
    finish(mira.cloud.refreshLibrary());
    // The project is written straight into the records of the cloud, so the refresh below has
    // something new to fetch while mocap fails.
    service.with([](World& world) {
        world.family("projects")["p"] = {{"id", "p"},
                                         {"name", "Face"},
                                         {"description", ""},
                                         {"owner", "mira"},
                                         {"members", test_cloud::Json::array()},
                                         {"versions", test_cloud::Json::array()},
                                         {"updated_at", test_cloud::now()}};
    });
    service.inject({.path = "/mocap", .times = -1, .status = 500, .body = R"({"detail": "Out of order."})"});
    std::vector<bool> busy;
    // Notes the busy state at each notification. The first must be true and the last false, so a
    // failed part may not leave the service busy.
    const Subscription listener = mira.cloud.listen([&] { busy.push_back(mira.cloud.isBusy()); });
    finish(mira.cloud.refreshLibrary());
    ASSERT_FALSE(busy.empty());
    EXPECT_TRUE(busy.front());
    EXPECT_FALSE(busy.back());
    // The project arrives although the mocap call of the same refresh failed, and the message of
    // that failure is kept.
    EXPECT_THAT(mira.cloud.state().projects, SizeIs(1));
    EXPECT_EQ(mira.cloud.lastError(), "Out of order.");
    // An id of two dots is no usable path segment. The action has to end with false and the
    // general message, and the group made above stays listed.
    EXPECT_FALSE(valueOf(mira.cloud.groupAction("DELETE", apiPath("/groups/{}", QString("..")))));
    EXPECT_EQ(mira.cloud.lastError(), "That did not work.");
    EXPECT_THAT(mira.cloud.state().groups, SizeIs(1));
    // A silent call leaves the last error alone even when it succeeds; the plain call after it
    // clears the error.
    EXPECT_TRUE(valueOf(mira.cloud.refreshGroups(CloudCall::silent)));
    EXPECT_EQ(mira.cloud.lastError(), "That did not work.") << "still to be read";
    EXPECT_TRUE(valueOf(mira.cloud.refreshGroups()));
    EXPECT_EQ(mira.cloud.lastError(), "");
}

TEST_F(CloudServiceTest, ForgetsEverythingAtSignOutAndShowsTheNextUserNothingOfIt) {
    service.with([](World& world) { world.addUser("leon"); });
    EXPECT_TRUE(valueOf(mira.cloud.createGroup("Faces")));
    // Holds the answer back for 150 ms, so that it arrives when another user is signed in.
    service.inject({.path = "/groups", .method = "GET", .delay = 150ms});
    const auto late = [&]() -> Task<> {
        // The task is kept and awaited only after the change of user; awaiting it here would
        // finish the refresh while mira is still signed in.
        Task<bool> refresh = mira.cloud.refreshGroups();
        mira.signIn("leon");
        co_await std::move(refresh);
    };
    finish(late());
    // The late answer belongs to mira and must not put her group into the state of leon, nor may
    // the abandoned call show up as an error.
    EXPECT_THAT(mira.cloud.state().groups, SizeIs(0));
    EXPECT_EQ(mira.cloud.lastError(), "");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.state().me && mira.account.handle() == "leon"; }));

    int changes = 0;
    const Subscription listener = mira.cloud.listen([&] { ++changes; });
    ASSERT_TRUE(waitUntil([&] { return !mira.cloud.isBusy() && mira.cloud.events().isConnected(); }));
    // Lets the notifications that still follow the sign-in pass, so that the count below holds
    // those of the sign-out alone.
    finish(QCoro::sleepFor(100ms));
    changes = 0;
    mira.account.signOut();
    // Listeners hear of the sign-out once, not once for each list that is emptied.
    EXPECT_EQ(changes, 1);
    EXPECT_FALSE(mira.cloud.state().me);
    EXPECT_TRUE(waitUntil([&] { return service.openStreams() == 0; }));
}

TEST_F(CloudServiceTest, AsksAgainWhoItIsThoughTheStreamIsOpen) {
    service.with([](World& world) { world.addUser("leon"); });
    // The question who the user is fails after 200 ms, which gives the stream time to open first.
    // The open stream alone must not count as a complete sign-in: the service has to ask again
    // until it knows the user and the library.
    service.inject({.path = "/users/me", .delay = 200ms, .status = 500});
    mira.signIn("leon");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.events().isConnected() && !mira.cloud.lastError().isEmpty(); }));
    EXPECT_FALSE(mira.cloud.state().me);
    EXPECT_TRUE(waitUntil([&] { return mira.account.handle() == "leon" && mira.cloud.state().isLibraryKnown; }));
    EXPECT_EQ(mira.cloud.lastError(), "");
}

TEST_F(CloudServiceTest, WaitsLongerAfterEachRefusedStream) {
    service.inject({.path = "/events", .times = -1, .status = 401});
    service.dropStreams();
    QElapsedTimer clock;
    clock.start();
    // After one and after two seconds more, each with one new token and a second try.
    EXPECT_TRUE(waitUntil([&] { return service.callCount("POST", "/auth/token/refresh") == 2; }));
    // The waits of one and two seconds make about 3000 ms; the bound of 2700 leaves room for
    // timers that fire early.
    EXPECT_GE(clock.elapsed(), 2700);
    // Two rounds with two tries each make four calls.
    EXPECT_TRUE(waitUntil([&] { return service.callCount("GET", "/events") >= 4; }));
    // A refused stream doesn't end the sign-in.
    EXPECT_TRUE(mira.account.isSignedIn());
}

TEST_F(CloudServiceTest, FindsPeopleByExactTextsFirst) {
    service.with([](World& world) {
        world.addUser("Leon", {{"connect_code", "x"}});
        world.addUser("napoleon");
    });
    // The blanks around the text and the case of the letters don't matter. Both handles contain
    // "leon", but the one that equals it comes first.
    EXPECT_THAT(valueOf(mira.cloud.searchUsers(" leon ")),
                ElementsAre(Field(&PublicUserOut::handle, "Leon"), Field(&PublicUserOut::handle, "napoleon")));
    EXPECT_THAT(valueOf(mira.cloud.searchUsers("x")), SizeIs(1)) << "too short to search by, but a connect code";
    EXPECT_THAT(valueOf(mira.cloud.searchUsers("y")), SizeIs(0));
    EXPECT_EQ(mira.cloud.lastError(), "Type at least two letters.");
    service.forgetCalls();
    // A blank text is answered without a call to the service.
    EXPECT_THAT(valueOf(mira.cloud.searchUsers("  ")), SizeIs(0));
    EXPECT_THAT(service.calls("/users"), SizeIs(0));
}

TEST_F(CloudServiceTest, SendsARuntimeThatTheOtherAccepts) {
    SignedInStudio leon(service, "leon");
    QilCloudService::Delivery delivery{
        .runtime = "QILRT runtime", .recipientHandle = "leon", .title = "Face", .cover = "PNG"};
    EXPECT_TRUE(valueOf(mira.cloud.sendDelivery(delivery)));
    EXPECT_THAT(mira.cloud.state().deliveriesOutbox, SizeIs(1));
    ASSERT_TRUE(waitUntil([&] { return leon.cloud.state().deliveriesInbox.size() == 1; }));
    // A copy, because accepting changes the list that it comes from.
    const DeliveryOut received = leon.cloud.state().deliveriesInbox[0];
    EXPECT_TRUE(valueOf(leon.cloud.acceptDelivery(received.id)));
    EXPECT_TRUE(leon.cloud.state().deliveriesInbox[0].acceptedAt);
    EXPECT_EQ(valueOf(leon.cloud.downloadDeliveredRuntime(received.id)), "QILRT runtime");
    // Asks twice for the same key before the first picture is there; this must make one download.
    // With the runtime fetched above, the blobs are called twice in all.
    leon.cloud.loadThumbnail("d:1", *received.thumbnailUrl);
    leon.cloud.loadThumbnail("d:1", *received.thumbnailUrl);
    EXPECT_TRUE(waitUntil([&] { return leon.cloud.state().thumbnails.contains("d:1"); }));
    EXPECT_EQ(service.calls("/blobs").size(), 2u);

    // Blobs are found by the hash of their content, so dropping this one leaves the delivery
    // listed but without its bytes.
    service.with([&](World& world) { world.dropBlob(test_cloud::sha256Of("QILRT runtime")); });
    EXPECT_FALSE(valueOf(leon.cloud.downloadDeliveredRuntime(received.id)));
    EXPECT_EQ(leon.cloud.lastError(), "The runtime is not in the download.");
}

TEST_F(CloudServiceTest, SharesMocapAndGroupFiles) {
    SignedInStudio leon(service, "leon");
    const auto set = valueOf(mira.cloud.uploadMocap("Takes", "zip", 1234));
    ASSERT_TRUE(set);
    EXPECT_EQ(valueOf(mira.cloud.downloadMocapSet(set->id)), std::vector<QByteArray>{"zip"});
    // Leon can't fetch the set by its id alone. Once the link is on, the token from it opens the
    // set for him.
    EXPECT_FALSE(valueOf(leon.cloud.downloadMocapSet(set->id)));
    EXPECT_TRUE(valueOf(mira.cloud.setMocapLink(set->id, QilCloudService::MocapLink::on)));
    // The token is the last segment of the shared address.
    const QString token = mira.cloud.state().mocapSets[0].shareUrl->section('/', -1);
    EXPECT_EQ(valueOf(leon.cloud.getSharedMocapSet(token))->name, "Takes");
    EXPECT_EQ(valueOf(leon.cloud.downloadMocapSet(set->id, token)), std::vector<QByteArray>{"zip"});

    const auto group = valueOf(mira.cloud.createGroup("Faces"));
    const Json invite = writeApiRecord(InviteIn{"leon", "read"});
    EXPECT_TRUE(valueOf(mira.cloud.groupAction("POST", apiPath("/groups/{}/invites", group->id), invite)));
    ASSERT_TRUE(waitUntil([&] { return leon.cloud.state().groupInvites.size() == 1; }));
    EXPECT_TRUE(valueOf(
        leon.cloud.groupAction("POST", apiPath("/groups/invites/{}/accept", leon.cloud.state().groupInvites[0].id))));
    EXPECT_THAT(leon.cloud.state().groups, SizeIs(1));
    // The first upload of these bytes must not be counted below.
    service.forgetCalls();
    const auto file = valueOf(mira.cloud.uploadGroupFile(
        group->id, {.file = "zip", .kind = "mocap", .title = "Takes", .defaultAccess = "inherit"}));
    ASSERT_TRUE(file);
    EXPECT_EQ(service.callCount("POST", "/storage/uploads"), 0) << "the cloud has these bytes";
    // The file inherits its access from the group, where leon was invited to read.
    EXPECT_EQ(valueOf(leon.cloud.downloadGroupFile(group->id, file->id)), "zip");
}

TEST_F(CloudServiceTest, TalksWithSupportAndAnswersPolls) {
    const auto thread = valueOf(mira.cloud.createSupportThread(" Help ", "It hangs. "));
    ASSERT_TRUE(thread);
    // Subject and text are sent without the blanks around them.
    EXPECT_EQ(thread->subject + thread->messages[0].body, "HelpIt hangs.");
    service.with([&](World& world) { world.replyAsStaff(thread->id.toStdString(), "Let go."); });
    // The reply must show in both places: in the count of unread threads and in the open thread,
    // which then holds two messages.
    ASSERT_TRUE(waitUntil([&] {
        return mira.cloud.unreadSupportCount() == 1 &&
               mira.cloud.state().openThreads.at(thread->id).messages.size() == 2;
    }));
    finish(mira.cloud.markSupportThreadRead(thread->id));
    EXPECT_EQ(mira.cloud.unreadSupportCount(), 0);
    EXPECT_TRUE(valueOf(mira.cloud.sendSupportReply(thread->id, "Thanks")));
    // The question, the reply of the staff and this answer make three.
    EXPECT_THAT(mira.cloud.state().openThreads.at(thread->id).messages, SizeIs(3));

    const QString poll = mira.cloud.state().polls[0].id;
    EXPECT_EQ(mira.cloud.openPollCount(), 1);
    EXPECT_TRUE(valueOf(mira.cloud.sendPollVote(poll, {"a"}, "not chosen")));
    EXPECT_EQ(mira.cloud.state().polls[0].myVote->otherText, "");
    // Voting again replaces the first vote, and " Neither " is kept without its blanks. SetUp
    // opened the poll with allow_other, so a text of one's own is possible.
    EXPECT_TRUE(valueOf(mira.cloud.sendPollVote(poll, {""}, " Neither ")));
    EXPECT_EQ(mira.cloud.state().polls[0].myVote->otherText, "Neither");
    EXPECT_EQ(mira.cloud.openPollCount(), 0);
}

TEST_F(CloudServiceTest, ChangesAndClosesTheAccount) {
    EXPECT_TRUE(valueOf(mira.cloud.updateProfile({.acceptsDeliveriesFrom = "nobody"})));
    EXPECT_EQ(mira.cloud.state().me->acceptsDeliveriesFrom, "nobody");
    // The handle has to be typed as a confirmation. A wrong one changes nothing, while "Mira"
    // passes for mira, as case doesn't count.
    EXPECT_FALSE(valueOf(mira.cloud.deleteAccount("leon")));
    EXPECT_EQ(mira.cloud.lastError(), "That is not your handle.");
    EXPECT_TRUE(mira.account.isSignedIn());
    EXPECT_TRUE(valueOf(mira.cloud.deleteAccount("Mira")));
    EXPECT_FALSE(mira.account.isSignedIn());
}

}  // namespace
