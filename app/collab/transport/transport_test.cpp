/*
 * Runs real CollabService objects against each other on loopback and checks what reaches the other
 * end. A test joins a guest to the fixture's host, then polls with until(), which also runs the
 * event loop that the sockets depend on. Frames are told apart by one parameter, "smile", whose
 * last value the handlers write into a variable. PoorLine stands between the two ends where loss
 * matters, and a local turnserver where the relay does; without one those tests are skipped.
 */
#include <gmock/gmock.h>

#include <QCoroTask>
#include <QDeadlineTimer>
#include <QNetworkDatagram>
#include <QTest>
#include <QUdpSocket>

#include "app/base/task_testing.h"
#include "app/collab/relay/local_relay_testing.h"
#include "app/collab/transport/collab_service.h"
#include "app/engine/session/live_drive_request.h"

using namespace quillo;
using testing::SizeIs;

namespace {

const QString kInvite = "00112233-4455-6677-8899-aabbccddeeff";
const QString kOther = "ffeeddcc-4455-6677-8899-aabbccddeeff";

// Polls every 2 ms; QTest::qWait runs events meanwhile, so the services make progress only inside
// this wait. Conditions are called many times and should have no side effects.
bool until(const std::function<bool()>& isSo, int milliseconds = 5000) {
    for (const QDeadlineTimer end(milliseconds); !end.hasExpired(); QTest::qWait(2))
        if (isSo()) return true;
    // One more look after the deadline, for what became true during the last wait.
    return isSo();
}

// The value is captured by copy, so the source may outlive the caller and gives the same frame at
// each call.
RigFrameSource smiling(double value) {
    return [value] {
        LiveDriveRequest drive;
        drive.parameters.set("smile", value);
        return std::optional(drive);
    };
}

// The guest is declared after the host and so is destroyed before it. The handler set in the
// constructor writes to heard through this.
class TransportTest : public testing::Test {
protected:
    TransportTest() {
        EXPECT_TRUE(host.startHost());
        host.setAllowedInvites({kInvite, kOther});
        host.setGuestHandler(kInvite,
                             [this](const LiveDriveRequest& drive) { heard = drive.parameters.valueOr("smile", 0); });
    }
    // The name has spaces around it on purpose: the first test expects the host to list it as
    // "mira".
    bool join(CollabService& guest, const QString& invite, double smile) {
        return valueOf(guest.joinDirect("127.0.0.1", host.localPort(),
                                        {.frames = smiling(smile), .invite = invite, .name = " mira "}));
    }

    CollabService host{0};
    CollabService guest{0};
    double heard = 0;
};

TEST_F(TransportTest, GuestsMoveTheHostsStageAndCohostsSeeAll) {
    ASSERT_TRUE(join(guest, kInvite, 1));
    ASSERT_TRUE(until([&] { return heard == 1; }));
    ASSERT_THAT(host.peers(), SizeIs(1));
    EXPECT_EQ(host.peers()[0].name, "mira");
    EXPECT_EQ(host.pathTo(host.peers()[0].address), CollabPath::lan);

    CollabService cohost(0);
    ASSERT_TRUE(join(cohost, kOther, 0));
    // The start values differ from what is waited for, so a match proves that a frame came.
    // ofItself must keep its -1: a co-host is not sent its own frames.
    double ofGuest = 0, ofHost = 0, ofItself = -1;
    // A source is named by its invite without the hyphens, here kInvite.
    cohost.setSourceHandler("00112233445566778899aabbccddeeff",
                            [&](const LiveDriveRequest& drive) { ofGuest = drive.parameters.valueOr("smile", 0); });
    cohost.setSourceHandler(QString(32, '0'),
                            [&](const LiveDriveRequest& drive) { ofHost = drive.parameters.valueOr("smile", 0); });
    cohost.setSourceHandler("ffeeddcc445566778899aabbccddeeff", [&](const LiveDriveRequest&) { ofItself = 1; });
    host.setHostFrames(kOther, smiling(1));
    host.setCohostInvites({kOther});
    // The co-host itself sends 0, so a 1 in either variable can't be its own frame.
    EXPECT_TRUE(until([&] { return ofGuest == 1 && ofHost == 1; }));
    EXPECT_EQ(ofItself, -1);
    EXPECT_TRUE(until([&] { return guest.hostRoundTrip() && host.peers()[0].roundTrip; }));

    // The two ways to leave: the host ends one guest by its invite, and the co-host goes by
    // itself. Only after both is the list of peers empty.
    host.endPeers(kInvite);
    EXPECT_TRUE(until([&] { return guest.role() == CollabRole::idle; }));
    EXPECT_EQ(guest.statusText(), "Host ended the session");
    cohost.reset();
    EXPECT_TRUE(until([&] { return host.peers().empty(); }));
}

// Both co-hosts listen to the same source key but must get different frames, 1 and 0. Both
// variables start at -1, since a start of 0 would let the second check pass before anything had
// arrived.
TEST_F(TransportTest, TellsEachCohostWhatBelongsToTheModelThatItWasLent) {
    CollabService cohost(0);
    ASSERT_TRUE(join(guest, kInvite, 0) && join(cohost, kOther, 0));
    double first = -1, second = -1;
    guest.setSourceHandler(QString(32, '0'), [&](const LiveDriveRequest& drive) { first = drive.parameters.valueOr("smile", 0); });
    cohost.setSourceHandler(QString(32, '0'), [&](const LiveDriveRequest& drive) { second = drive.parameters.valueOr("smile", 0); });
    host.setHostFrames(kInvite, smiling(1));
    host.setHostFrames(kOther, smiling(0));
    host.setCohostInvites({kInvite, kOther});
    EXPECT_TRUE(until([&] { return first == 1 && second == 0; }));
}

TEST_F(TransportTest, ListensOnlyToThoseItKnows) {
    ASSERT_TRUE(join(guest, kInvite, 1));
    ASSERT_TRUE(until([&] { return guest.isWelcomed(); }));
    QUdpSocket stranger;
    stranger.bind(QHostAddress::LocalHost, 0);
    const auto say = [&](const QByteArray& bytes, quint16 port) {
        stranger.writeDatagram(bytes, QHostAddress::LocalHost, port);
    };
    // A goodbye counts only when it comes from the host's address; this one comes from the
    // stranger's port and must not end the guest's session.
    say(R"({"vt": "bye"})", guest.localPort());
    for (const char* bytes : {R"({"vt": "hello", "invite": "unknown"})", R"({"vt": "hello"})", R"({"vt": 1})", "[]", "{", "\xff", "\xc0", "\xc1", "\xc2"})
        say(bytes, host.localPort());
    // That nothing happens can't be polled for, so the test gives the datagrams a fixed time to
    // arrive before it looks.
    QTest::qWait(100);
    EXPECT_EQ(guest.role(), CollabRole::guest);
    EXPECT_THAT(host.peers(), SizeIs(1));
    EXPECT_FALSE(stranger.hasPendingDatagrams()) << "nobody answers";
}

TEST_F(TransportTest, LooksUpNoNumericAddress) {
    // The task is kept but not waited for, and no events run before the next line. The role must
    // thus be set within the call itself, which a host lookup would delay.
    const Task<bool> joining = guest.joinDirect("127.0.0.1", host.localPort(), {.frames = smiling(1), .invite = kInvite, .name = "a"});
    EXPECT_EQ(guest.role(), CollabRole::guest) << "without waiting for anybody";
}

/// Between a guest and its host: loses every third datagram, doubles every fourth, and lets every fifth come late.
class PoorLine {
public:
    explicit PoorLine(quint16 host) : host_(host) {
        for (QUdpSocket* socket : {&outer_, &inner_}) {
            socket->bind(QHostAddress::LocalHost, 0);
            QObject::connect(socket, &QUdpSocket::readyRead, socket, [this, socket] { pass(*socket); });
        }
    }
    quint16 port() const { return outer_.localPort(); }

private:
    // One count runs over both directions. Of the first twelve datagrams 3, 6, 9 and 12 are lost,
    // 4 and 8 go twice, and 5 and 10 go 80 ms late. The loss is decided first, so 12 is not
    // doubled; 20 goes once at once and once late.
    void pass(QUdpSocket& from) {
        while (from.hasPendingDatagrams()) {
            const QNetworkDatagram datagram = from.receiveDatagram();
            const bool isOutward = &from == &outer_;
            // The guest's port is learned from what it sends, so answers find their way only after
            // its first datagram.
            if (isOutward) guest_ = quint16(datagram.senderPort());
            const auto send = [this, isOutward, data = datagram.data()] {
                (isOutward ? inner_ : outer_).writeDatagram(data, QHostAddress::LocalHost, isOutward ? host_ : guest_);
            };
            const int number = ++count_;
            if (number % 3 == 0) continue;
            // With outer_ as its context, the timer is dropped if the line is destroyed before the
            // 80 ms are over.
            if (number % 5 == 0) QTimer::singleShot(80, &outer_, send);
            else send();
            if (number % 4 == 0) send();
        }
    }

    const quint16 host_;
    quint16 guest_ = 0;
    int count_ = 0;
    QUdpSocket outer_, inner_;
};

TEST_F(TransportTest, MeetsOverAPoorLine) {
    PoorLine line(host.localPort());
    ASSERT_TRUE(valueOf(
        guest.joinDirect("127.0.0.1", line.port(), {.frames = smiling(1), .invite = kInvite, .name = "mira"})));
    EXPECT_TRUE(until([&] { return heard == 1 && guest.framesSent() > 60 && guest.hostRoundTrip(); }, 9000));
    ASSERT_THAT(host.peers(), SizeIs(1));
    // About a third is lost, so some 40 of 60 frames would arrive; 30 leaves room for an uneven
    // share.
    EXPECT_GT(host.peers()[0].frames, 30);
    // The line is a local and ends before the fixture's guest does, so the guest leaves while
    // there is still a line.
    guest.reset();
}

TEST_F(TransportTest, NoticesSilence) {
    qint64 time = 1'000'000'000;
    // Both clocks are replaced before the join, so no time stamp comes from the real one. Time
    // then stands still, however long until() waits, and moves only by the additions below.
    guest.now = host.now = [&] { return time; };
    ASSERT_TRUE(join(guest, kInvite, 1));
    ASSERT_TRUE(until([&] { return guest.isWelcomed(); }));
    EXPECT_TRUE(guest.isHostThere());
    host.reset();
    // No events run before the next check, so isHostThere() has to judge by the clock. After
    // 6,000,000 the host counts as absent, but the session ends only in the second step, at
    // 11,000,000 in all.
    time += 6'000'000;
    EXPECT_FALSE(guest.isHostThere());
    time += 5'000'000;
    EXPECT_TRUE(until([&] { return guest.role() == CollabRole::idle; }));
    EXPECT_EQ(guest.statusText(), "Lost connection to host");
}

TEST_F(TransportTest, MeetsByTheRelayAndFindsTheDirectWay) {
    const LocalRelay relay;
    if (!relay.isRunning) GTEST_SKIP() << "turnserver is not installed";
    const LinkId link = uuidBytes(kInvite);
    const RelayAccess access{
        .link = link, .host = "127.0.0.1", .port = relay.port, .username = "mira", .credential = "secret"};
    ASSERT_TRUE(valueOf(host.openRelay(access)));
    ASSERT_TRUE(until([&] { return host.relayedAddress().has_value(); }));
    // The place for a direct address stays empty, so the two can meet only by the relay at first.
    ASSERT_TRUE(valueOf(
        guest.joinRelayed(access, {}, host.relayedAddress()->text(), {.frames = smiling(1), .invite = kInvite})));
    ASSERT_TRUE(until([&] { return guest.relayedAddress().has_value(); }));
    host.updateLink(link, {}, guest.relayedAddress()->text());
    ASSERT_TRUE(until([&] { return heard == 1; }));
    EXPECT_TRUE(host.isLinkReady(link));
    EXPECT_EQ(host.pathTo(host.peers().at(0).address), CollabPath::relay);

    // Now each side learns the other's mapped address, and the relay's place stays empty. The
    // relay must remain usable all the same, as the fallback below shows.
    host.updateLink(link, guest.mappedAddress()->text(), {});
    guest.updateLink(link, host.mappedAddress()->text(), {});
    EXPECT_TRUE(
        until([&] { return host.linkPath(link) == CollabPath::direct && guest.linkPath(link) == CollabPath::direct; }));
    EXPECT_THAT(host.peers(), SizeIs(1)) << "the same peer on every way";

    // The direct way breaks: its other end is somewhere else now.
    host.updateLink(link, "127.0.0.1:9", {});
    guest.updateLink(link, "127.0.0.1:9", {});
    // Cleared so that the 1 waited for has to come from a frame sent after the break.
    heard = 0;
    EXPECT_TRUE(until([&] { return heard == 1; }));
    EXPECT_EQ(host.linkPath(link), CollabPath::relay);
    guest.reset();
    EXPECT_TRUE(until([&] { return host.peers().empty(); })) << "the goodbye came by the relay";

    host.forgetLink(link);
    ASSERT_TRUE(valueOf(host.openRelay(access)));
    EXPECT_TRUE(until([&] { return host.relayedAddress().has_value(); })) << "the next session has its relay, too";
    EXPECT_EQ(host.statusText(), "");
}

TEST_F(TransportTest, TakesUpTheRelayAfterACrash) {
    const LocalRelay relay;
    if (!relay.isRunning) GTEST_SKIP() << "turnserver is not installed";
    const RelayAccess access{.link = uuidBytes(kInvite),
                             .host = "127.0.0.1",
                             .port = relay.port,
                             .username = "mira",
                             .credential = "secret"};
    quint16 port = 0;
    // The first run takes any free port and the second takes the same one again. TURN ties an
    // allocation to the client's address and port, so the second run meets what the first left at
    // the relay; hence the longer wait of 12 seconds.
    for (int run = 0; run < 2; ++run) {
        CollabService studio(port);  // ends without a word to the relay
        ASSERT_TRUE(studio.startHost());
        port = studio.localPort();
        ASSERT_TRUE(valueOf(studio.openRelay(access)));
        EXPECT_TRUE(until([&] { return studio.relayedAddress().has_value(); }, 12000)) << run;
        EXPECT_EQ(studio.statusText(), "");
    }
}

}  // namespace
