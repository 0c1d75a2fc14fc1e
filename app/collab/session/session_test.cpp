#include <QUdpSocket>
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/collab/session/collab_link_reporter.h"
#include "app/collab/session/collab_session_service.h"
#include "app/engine/session/live_drive_request.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::World;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

/// A stage of names. What is lent is a few bytes; what moves is one value, and a tail that wags since before. Faces tell
/// how often the rig had been lent.
class PlainStage final : public CollabStagePort {
public:
    explicit PlainStage(QilCloudService& cloud) : cloud_(cloud) {}

    // The count goes up before liveState() is called, so the first lending gives frames with face
    // "1" and the next with "2". A delivery that fails throws before that and leaves the count
    // alone.
    Task<Lent> lend(QString recipient) override {
        const QilCloudService::Delivery delivery{
            .runtime = "a rig", .recipientHandle = recipient, .title = "Rig", .kind = "collab"};
        const auto sent = co_await cloud_.sendDelivery(delivery);
        if (!sent) throw CollabError(cloud_.lastError());
        ++timesLent_;
        co_return Lent{.delivery = sent->id, .frames = liveState()};
    }
    RigFrameSource liveState() override {
        // The face is copied when the source is made, while the smile is read from the stage at
        // each call. So a source from an earlier lending keeps its old face but still follows the
        // present smile.
        return [this, face = QString::number(timesLent_), isFirst = true]() mutable {
            LiveDriveRequest drive{.kernelWeights = KernelWeightsRequest{.schemaId = face}};
            drive.parameters.set("smile", smile);
            // A source names the clip in its first frame and not again. A stage that has no model
            // yet at that moment depends on beginLoops() to hear of it.
            if (std::exchange(isFirst, false)) drive.clips = {{.clipId = "tail"}};
            return std::optional(drive);
        };
    }
    Task<qint64> show(QByteArray runtime, QString name) override {
        if (runtime != "a rig") throw CollabError("no rig");
        // Items count up from 1 and aren't used twice, so a number tells whether a model was
        // loaded anew: the second one shown is item 2.
        items[++last_] = name;
        co_return qint64(last_);
    }
    void remove(qint64 item) override { items.erase(item); }
    // Records go by the item's name, so they outlast remove(). Faces are kept by item as well,
    // since a model lent anew has the same name as the one it replaces.
    void drive(qint64 item, const LiveDriveRequest& request) override {
        moved[items[item]] = request.parameters.valueOr("smile", 0);
        if (request.kernelWeights) faces[items[item]][item].insert(request.kernelWeights->schemaId);
        beginLoops(item, request.clips);
    }
    void beginLoops(qint64 item, const std::vector<ClipRequest>& started) override {
        for (const ClipRequest& clip : started) playing[items[item]] = clip.clipId;
    }

    double smile = 0;
    std::map<qint64, QString> items;
    std::map<QString, double> moved;
    std::map<QString, QString> playing;
    std::map<QString, std::map<qint64, std::set<QString>>> faces;  // by name and item

private:
    QilCloudService& cloud_;
    qint64 last_ = 0;
    int timesLent_ = 0;
};

// The order of the members matters: the stage refers to the user's cloud, and the session to
// cloud, link, stage and database, so it is built after them and destroyed before them.
struct Studio {
    Studio(test_cloud::TestCloud& service, const std::string& handle, quint16 hostPort = 0)
        : user(service, handle), link(hostPort) {
        migrateAppDatabase(database);
        // The session is attached when the handle is known and the cloud's events are connected,
        // and after the migration has made the tables that it keeps its invites in.
        EXPECT_TRUE(waitUntil([&] { return !user.account.handle().isEmpty() && user.cloud.events().isConnected(); }));
        session.attach();
        reporter.start();
    }
    // Gives the first in the cloud's order. Where several invites are open, the tests look for the
    // one they mean by its handle.
    CollabInviteOut invitation() {
        EXPECT_TRUE(waitUntil([&] { return !session.incoming().empty(); }));
        return session.incoming().at(0);
    }

    SignedInStudio user;
    PlainStage stage{user.cloud};
    CollabService link;
    std::vector<QString> told;
    AppDatabase database{QStringLiteral(":memory:")};
    CollabSessionService session{{.cloud = user.cloud, .link = link, .stage = stage, .database = database,
                                  .tell = [this](const QString& text) { told.push_back(text); },
                                  .localAddress = [] { return QStringLiteral("127.0.0.1"); }}};
    CollabLinkReporter reporter{link, user.cloud.api()};
};

class SessionTest : public testing::Test {
protected:
    // Returns when the guest's model stands on the host's stage and has had a frame. The invite is
    // in capitals although the guest signed in as "leon": case doesn't matter in a handle.
    void meet() {
        EXPECT_TRUE(valueOf(host.session.invite("LEON"))) << host.session.errorText().toStdString();
        EXPECT_TRUE(valueOf(guest.session.accept(guest.invitation()))) << guest.session.errorText().toStdString();
        EXPECT_TRUE(waitUntil([&] { return host.stage.moved.contains("@leon"); }));
    }
    std::vector<std::string> callsThatEnd(const std::string& pathEnd) {
        std::vector<std::string> bodies;
        for (const auto& call : service.calls("/collab/invites"))
            if (call.path.ends_with(pathEnd)) bodies.push_back(call.body);
        return bodies;
    }
    std::vector<std::string> linkEvents() { return callsThatEnd("/link"); }
    /// In another studio on the same machine, as after a restart.
    void guestJoinsAnother() {
        // It shares the first studio's account, stage and database but has a link of its own, so
        // what it knows of the earlier join comes from the database.
        CollabService link{0};
        CollabSessionService session{
            {.cloud = guest.user.cloud, .link = link, .stage = guest.stage, .database = guest.database}};
        Studio other(service, "ada");
        EXPECT_TRUE(valueOf(other.session.invite("leon")));
        session.attach();
        ASSERT_TRUE(waitUntil([&] { return session.incoming().size() == 2; }));
        // Attaching ends nothing by itself: the host keeps the model until the other invite is
        // accepted.
        EXPECT_THAT(host.stage.items, SizeIs(1));
        for (const CollabInviteOut& invite : session.incoming())
            if (invite.host.handle == "ada") EXPECT_TRUE(valueOf(session.accept(invite)));
        EXPECT_TRUE(waitUntil([&] { return !other.stage.items.empty(); }));
    }

    // Both studios hold on to the cloud, so it is declared first and goes last.
    test_cloud::TestCloud service;
    Studio host{service, "mira"};
    Studio guest{service, "leon"};
};

TEST_F(SessionTest, TwoStudiosMeetCohostAndPart) {
    meet();
    EXPECT_THAT(guest.told, SizeIs(1));
    guest.stage.smile = 1;
    EXPECT_TRUE(waitUntil([&] { return host.stage.moved["@leon"] == 1; }));

    const CollabInviteOut invite = host.session.outgoing().at(0);
    host.stage.smile = 1;
    EXPECT_TRUE(valueOf(host.session.makeCohost(invite)));
    // A cohost gets the host's model in return, already with the smile that was set before.
    EXPECT_TRUE(waitUntil([&] { return guest.stage.moved["@mira"] == 1; }));
    EXPECT_TRUE(valueOf(host.session.dropCohost(invite.id)));
    EXPECT_TRUE(waitUntil([&] { return guest.stage.items.empty(); }));

    EXPECT_TRUE(valueOf(guest.session.lendAgain(guest.session.incoming().at(0))));
    // Item 2 standing alone means that the new model came and item 1 was taken away.
    EXPECT_TRUE(waitUntil([&] { return host.stage.items.size() == 1 && host.stage.items.begin()->first == 2; }));

    guest.link.reset();  // as when the line was down for a while
    guest.stage.smile = 0;
    // The link is gone by now, so lending has to join anew before the changed smile can arrive.
    EXPECT_TRUE(valueOf(guest.session.lendAgain(guest.session.incoming().at(0))));
    EXPECT_TRUE(waitUntil([&] { return host.stage.moved["@leon"] == 0; }));

    EXPECT_TRUE(valueOf(host.session.end(invite.id)));
    EXPECT_TRUE(waitUntil([&] { return guest.link.role() == CollabRole::idle && guest.session.joined().isEmpty(); }));
    // Checked without waiting: the host's own side is cleared by the time end() is done.
    EXPECT_THAT(host.stage.items, IsEmpty());
    EXPECT_THAT(host.session.outgoing(), IsEmpty());
    // There were two links, one before the reset and one after, and both studios report each: 2 x
    // 2 starts and as many ends make 8, with no room for other events.
    EXPECT_TRUE(waitUntil([&] { return linkEvents().size() == 8; }));
    EXPECT_THAT(linkEvents(), Contains(R"({"event":"start","path":"lan"})").Times(4));
    EXPECT_THAT(linkEvents(), Contains(R"({"event":"end","path":"lan"})").Times(4));
}

TEST_F(SessionTest, EverybodySeesWhatRanBeforeTheyCame) {
    // Holds the model back for 300 ms, so the frame that names the clip arrives while there is no
    // item to play it.
    service.inject({.path = "/deliveries/", .method = "GET", .delay = 300ms});
    meet();
    EXPECT_EQ(host.stage.playing["@leon"], "tail") << "the first frame came before the model";

    Studio ada(service, "ada");
    EXPECT_TRUE(valueOf(host.session.invite("ada")));
    EXPECT_TRUE(valueOf(ada.session.accept(ada.invitation())));
    for (const CollabInviteOut& invite : host.session.outgoing())
        if (invite.guest.handle == "ada") EXPECT_TRUE(valueOf(host.session.makeCohost(invite)));
    auto& seen = ada.stage.playing;
    // Leon's source named its clip before ada came, so she can know of it only if it was kept for
    // those who come later.
    EXPECT_TRUE(waitUntil([&] { return seen["@leon"] == "tail" && seen["@mira"] == "tail"; }));
}

TEST_F(SessionTest, AModelIsNeverGivenTheFacesOfTheOneThatIsLentNext) {
    meet();
    Studio ada(service, "ada");
    EXPECT_TRUE(valueOf(host.session.invite("ada")));
    EXPECT_TRUE(valueOf(ada.session.accept(ada.invitation())));
    const std::vector<CollabInviteOut> invites = host.session.outgoing();
    EXPECT_TRUE(valueOf(host.session.makeCohost(
        *std::ranges::find(invites, "ada", [](const CollabInviteOut& invite) { return invite.guest.handle; }))));
    ASSERT_TRUE(waitUntil([&] { return ada.stage.faces["@leon"].size() == 1; }));

    // With slow lists, frames with face "2" can arrive before a studio learns that another model
    // was lent. Those frames must not reach the model that still stands there.
    service.inject({.path = "/collab/invites", .method = "GET", .times = 9, .delay = 300ms});
    EXPECT_TRUE(valueOf(guest.session.lendAgain(guest.session.incoming().at(0))));
    for (PlainStage* stage : {&host.stage, &ada.stage}) {
        auto& faces = stage->faces["@leon"];
        EXPECT_TRUE(waitUntil([&] { return faces.size() == 2; })) << "nobody but the host hears of it from the cloud";
        // The map is ordered by item, so its begin is the older model and its rbegin the newer.
        // Had a frame of the second lending reached the older one, its set would be "1" and "2".
        EXPECT_THAT(faces.begin()->second, ElementsAre("1"));
        EXPECT_TRUE(waitUntil([&] { return faces.rbegin()->second.contains("2"); }));
    }
}

TEST_F(SessionTest, TellsWhatWentWrongAndLeavesNothingBehind) {
    // The cloud's own words become the error text, and the next action that succeeds clears it.
    service.inject({.path = "/collab/invites", .method = "POST", .status = 409, .body = R"({"detail": "They are busy."})"});
    EXPECT_FALSE(valueOf(host.session.invite("leon")));
    EXPECT_EQ(host.session.errorText(), "They are busy.");
    EXPECT_TRUE(valueOf(host.session.invite("leon")));
    EXPECT_EQ(host.session.errorText(), "");

    // The guest's model is still on its way when the session ends.
    service.inject({.path = "/deliveries/", .method = "GET", .delay = 400ms});
    EXPECT_TRUE(valueOf(guest.session.accept(guest.invitation())));
    EXPECT_TRUE(valueOf(guest.session.end(guest.session.joined())));
    EXPECT_TRUE(waitUntil([&] { return host.session.outgoing().empty() && host.link.peers().empty(); }));
    // Longer than the delay of 400 ms, so a model that came too late would be on the stage by now.
    finish(QCoro::sleepFor(600ms));
    EXPECT_THAT(host.stage.items, IsEmpty());
}

TEST_F(SessionTest, SigningOutAndClosingEndTheSession) {
    meet();
    // The call that ends the session takes 300 ms, which fits into the three seconds that closing
    // may last.
    service.inject({.path = "/collab/invites", .method = "POST", .delay = 300ms});
    finish(host.session.endAllOnExit());
    EXPECT_TRUE(waitUntil([&] { return guest.link.role() == CollabRole::idle; }));
    EXPECT_TRUE(waitUntil([&] { return guest.session.incoming().empty(); }));
    host.user.account.signOut();
    // Nothing is awaited after signOut(), so stage and link have to be clear when it returns.
    EXPECT_THAT(host.stage.items, IsEmpty());
    EXPECT_EQ(host.link.role(), CollabRole::idle);
}

TEST_F(SessionTest, WhoChangesOverLeavesTheSessionBefore) {
    meet();
    Studio other(service, "ada");
    EXPECT_TRUE(valueOf(other.session.invite("leon")));
    EXPECT_TRUE(waitUntil([&] { return guest.session.incoming().size() == 2; }));
    // incoming() gives a new vector at each call, so the list needs a name to keep the iterator
    // into it valid.
    const std::vector<CollabInviteOut> invites = guest.session.incoming();
    const auto next =
        std::ranges::find(invites, "ada", [](const CollabInviteOut& invite) { return invite.host.handle; });

    // The session before has to end before the next is joined. When the cloud refuses that,
    // accept() gives false and leaves the running one as it was; the same call then succeeds once
    // the cloud answers again.
    service.inject(
        {.path = "/collab/invites/" + guest.session.joined().toStdString() + "/end", .method = "POST", .status = 503});
    EXPECT_FALSE(valueOf(guest.session.accept(*next)));
    EXPECT_EQ(guest.link.role(), CollabRole::guest);  // the first session goes on
    EXPECT_TRUE(valueOf(guest.session.accept(*next))) << guest.session.errorText().toStdString();
    EXPECT_TRUE(waitUntil(
        [&] { return host.stage.items.empty() && host.link.peers().empty() && other.stage.moved.contains("@leon"); }));

    // Inviting as a guest ends the joined session too. The roles then turn round: leon hosts mira,
    // and by accepting ada's invite he ends the session that he hosts.
    EXPECT_TRUE(valueOf(guest.session.invite("mira")));
    EXPECT_TRUE(waitUntil([&] { return other.stage.items.empty(); }));
    EXPECT_TRUE(valueOf(host.session.accept(host.invitation())));
    EXPECT_TRUE(waitUntil([&] { return guest.stage.moved.contains("@mira"); }));

    EXPECT_TRUE(valueOf(other.session.invite("leon")));
    EXPECT_TRUE(valueOf(guest.session.accept(guest.invitation())));
    EXPECT_TRUE(waitUntil([&] { return host.link.role() == CollabRole::idle && guest.stage.items.empty(); }));
    EXPECT_EQ(host.link.statusText(), "Host ended the session");
}

// Ada's studio is given a port that a socket holds already, so she can't start to host. The invite
// has to fail before her running session is given up. The socket is declared first and keeps the
// port until she is gone.
TEST_F(SessionTest, AGuestWhoCannotBeAHostStaysAGuest) {
    QUdpSocket other;  // of another program
    ASSERT_TRUE(other.bind(QHostAddress::AnyIPv4, 0));
    Studio ada(service, "ada", other.localPort());
    EXPECT_TRUE(valueOf(host.session.invite("ada")));
    EXPECT_TRUE(valueOf(ada.session.accept(ada.invitation())));
    EXPECT_FALSE(valueOf(ada.session.invite("leon")));
    EXPECT_NE(ada.session.errorText(), "");
    EXPECT_EQ(ada.link.role(), CollabRole::guest);
    EXPECT_TRUE(waitUntil([&] { return host.stage.moved.contains("@ada"); }));
    EXPECT_TRUE(valueOf(ada.session.end(ada.session.joined())));
    // Leaving by one's own choice gives no status text, unlike a session that the host ended.
    EXPECT_EQ(ada.link.statusText(), "");
}

// The second studio finds the earlier join in the shared database. The crashed one no longer holds
// the port noted with it, so accepting another invite also ends the invite that was left open.
TEST_F(SessionTest, ACrashedGuestLeavesItsHostWhenItJoinsAnother) {
    meet();
    guest.link.reset();  // says nothing to the cloud
    guestJoinsAnother();
    EXPECT_TRUE(waitUntil([&] { return host.stage.items.empty(); }));
}

// The counterpart of the test before: the first studio still runs and holds its port, so its
// session isn't taken for a leftover and no call ends it.
TEST_F(SessionTest, AGuestStaysWhenASecondStudioJoinsAnother) {
    meet();
    guestJoinsAnother();
    EXPECT_THAT(callsThatEnd("/end"), IsEmpty());
    EXPECT_EQ(guest.link.role(), CollabRole::guest);
}

TEST_F(SessionTest, WhoSignsOutWhileAcceptingJoinsNobody) {
    EXPECT_TRUE(valueOf(host.session.invite("leon")));
    const CollabInviteOut invite = guest.invitation();
    service.inject({.path = "/collab/invites", .method = "GET", .times = 9, .delay = 300ms});
    // Started but not awaited, so that signing out can fall in the middle of it.
    Task<bool> accepting = guest.session.accept(invite);
    EXPECT_TRUE(waitUntil([&] { return !callsThatEnd("/accept").empty(); }));
    // 100 ms is enough for the answer and well short of the 300 ms that the list takes.
    finish(QCoro::sleepFor(100ms));  // the answer is there, the list isn't
    guest.user.account.signOut();
    EXPECT_FALSE(valueOf(std::move(accepting)));
    EXPECT_EQ(guest.link.role(), CollabRole::idle);
}

TEST_F(SessionTest, LendingAgainFindsBackFromWhereverTheStudioIs) {
    meet();
    guest.link.reset();  // the artist goes on at another machine
    CollabService link{0};
    // Another machine has another database, so unlike in guestJoinsAnother() nothing here tells of
    // the earlier join. The session is known from the cloud's list alone.
    AppDatabase database{QStringLiteral(":memory:")};
    migrateAppDatabase(database);
    CollabSessionService restarted{
        {.cloud = guest.user.cloud, .link = link, .stage = guest.stage, .database = database}};
    restarted.attach();
    ASSERT_TRUE(waitUntil([&] { return restarted.incoming().size() == 1; }));
    // Taken while there is a single invite, so it is surely the host's and not ada's.
    const CollabInviteOut first = restarted.incoming().front();

    Studio other(service, "ada");
    EXPECT_TRUE(valueOf(other.session.invite("leon")));
    ASSERT_TRUE(waitUntil([&] { return restarted.incoming().size() == 2; }));
    const std::vector<CollabInviteOut> invites = restarted.incoming();
    EXPECT_TRUE(valueOf(
        restarted.accept(*std::ranges::find_if(invites, [&](const auto& invite) { return invite.id != first.id; }))));
    EXPECT_TRUE(waitUntil([&] { return !other.stage.items.empty(); }));
    // From a session with another host, lending again leaves that one and returns to the first.
    EXPECT_TRUE(valueOf(restarted.lendAgain(first)));
    EXPECT_TRUE(waitUntil([&] { return other.stage.items.empty() && link.isWelcomed(); }));

    // The link now hosts with nobody in it, and lending again has to turn it back into a guest's.
    EXPECT_TRUE(link.startHost());  // whose guests have all gone
    EXPECT_TRUE(valueOf(restarted.lendAgain(first)));
    EXPECT_EQ(link.guestInvite(), first.id);
}

TEST_F(SessionTest, ACrashedHostEndsItsSessionsAtTheNextStart) {
    meet();
    Studio asked(service, "ada");
    EXPECT_TRUE(valueOf(host.session.invite("ada")));
    // Called for its wait: the invite has to be pending, so that the restart finds one that was
    // accepted and one that wasn't.
    asked.invitation();
    host.link.reset();  // says nothing to guests
    CollabService link{0};
    // It gets the database of the studio before, where the hosted invites are noted. After
    // attaching it ends them and says so in its error text.
    CollabSessionService restarted{
        {.cloud = host.user.cloud, .link = link, .stage = host.stage, .database = host.database}};
    restarted.attach();
    EXPECT_TRUE(waitUntil([&] { return guest.link.role() == CollabRole::idle && restarted.errorText() != ""; }));
    EXPECT_EQ(guest.link.statusText(), "Host ended the session");
    EXPECT_TRUE(waitUntil([&] { return restarted.outgoing().empty() && asked.session.incoming().empty(); }));
}

TEST_F(SessionTest, EachComputerOfAHostHasItsOwnGuests) {
    meet();
    Studio second(service, "mira");
    Studio other(service, "ada");
    EXPECT_TRUE(valueOf(second.session.invite("ada")));
    // The cloud lists the invites of the user, so the one from the first computer shows up here as
    // well. The stages are what tells the two apart: each has its own guest and not the other's.
    EXPECT_THAT(second.session.outgoing(), SizeIs(2));
    EXPECT_TRUE(valueOf(other.session.accept(other.invitation())));
    EXPECT_TRUE(waitUntil([&] { return second.stage.moved.contains("@ada"); }));
    EXPECT_THAT(second.stage.items, SizeIs(1));
    EXPECT_THAT(host.stage.items, SizeIs(1));
}

TEST_F(SessionTest, GuestsHearOfAHostWhoSignsOut) {
    meet();
    host.user.account.signOut();
    EXPECT_TRUE(waitUntil([&] { return guest.link.role() == CollabRole::idle; }));
    EXPECT_EQ(guest.link.statusText(), "Host ended the session");
    // The link tells the guest at once, but the invite stays open in the cloud while its host is
    // signed out. It ends with the next sign-in, and the guest's list is empty after that.
    host.user.signIn("mira");
    EXPECT_TRUE(waitUntil([&] { return guest.session.incoming().empty(); }));
    EXPECT_THAT(host.told, IsEmpty()) << "the studio did not crash";
}

}  // namespace
