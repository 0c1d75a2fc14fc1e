/*
 * Tests the TURN client in two ways: against a real server over loopback sockets, and against
 * answers written by the test without any network. In both, the client gets its send function and
 * its clock from outside, so time moves only when a counter is changed, and datagrams are handed
 * in through onDatagram(). The scripted tests look at the requests sent, at the events returned
 * and at whether relayed() still holds an address.
 */
#include <gmock/gmock.h>

#include <QDeadlineTimer>
#include <QNetworkDatagram>
#include <QTest>

#include "app/collab/relay/local_relay_testing.h"
#include "app/collab/relay/turn_client.h"

using namespace quillo;
using testing::SizeIs;

namespace {

/// A client with a socket and a clock of its own.
struct Side {
    explicit Side(quint16 relayPort, QString credential = "secret") : port(relayPort), password(std::move(credential)) {
        socket.bind(QHostAddress::LocalHost, 0);
    }

    /// Until `isDone`, or for three seconds.
    template <class Test>
    bool run(Test isDone) {
        // A round takes in what has arrived, moves the client's clock on by 10 ms (it counts
        // microseconds) and ticks, then asks the condition. So at least one tick comes before
        // success. The wait between rounds lets the event loop run.
        for (const QDeadlineTimer end(3000); !end.hasExpired(); QTest::qWait(5)) {
            while (socket.hasPendingDatagrams()) take(turn.onDatagram(socket.receiveDatagram().data()));
            clock += 10'000;
            turn.tick();
            if (isDone()) return true;
        }
        return false;
    }
    void take(TurnClient::Event event) {
        if (const auto* data = std::get_if<TurnClient::FromPeer>(&event)) received.push_back(*data);
        if (const auto* refusal = std::get_if<TurnClient::Refused>(&event)) refused.push_back(*refusal);
    }

    quint16 port;
    QString password;
    QUdpSocket socket;
    qint64 clock = 0;
    std::vector<TurnClient::FromPeer> received;
    std::vector<TurnClient::Refused> refused;
    // Declared last, as it takes the password when it is built and its callbacks use the socket,
    // port and clock above.
    TurnClient turn{
        {.username = "mira",
         .credential = password,
         .send = [this](const QByteArray& bytes) { socket.writeDatagram(bytes, QHostAddress::LocalHost, port); },
         .now = [this] { return clock; }}};
};

TEST(TurnClient, MeetsAnotherByARealServer) {
    const LocalRelay relay;
    if (!relay.isRunning) GTEST_SKIP() << "turnserver is not installed";
    Side mira(relay.port), leon(relay.port);
    mira.turn.allocate();
    leon.turn.allocate();
    ASSERT_TRUE(mira.run([&] { return mira.turn.relayed().has_value(); }));
    ASSERT_TRUE(leon.run([&] { return leon.turn.relayed().has_value(); }));
    // The mapped address is the sender as the server saw it. Nothing translates addresses on
    // loopback, so it equals the socket's own.
    EXPECT_EQ(mira.turn.mapped(), (Endpoint{QHostAddress("127.0.0.1"), mira.socket.localPort()}));

    // A TURN server drops data from a peer without a permission, so both sides have to permit the
    // other.
    mira.turn.permit({*leon.turn.relayed()});
    leon.turn.permit({*mira.turn.relayed()});
    const quint16 channel = mira.turn.bindChannel(*leon.turn.relayed());
    // The inner run has a condition that holds at once, so it gives mira one round to take in
    // answers to her requests. Sending again in every round makes up for data sent before the
    // channel was bound.
    EXPECT_TRUE(leon.run([&] {
        mira.run([] { return true; });
        mira.turn.sendByChannel(channel, "by channel");
        return !leon.received.empty();
    }));
    EXPECT_EQ(leon.received.at(0).data, "by channel");
    EXPECT_EQ(leon.received.at(0).peer, mira.turn.relayed());

    leon.turn.sendIndication(*mira.turn.relayed(), "the long way");
    EXPECT_TRUE(mira.run([&] { return !mira.received.empty(); }));
    EXPECT_EQ(mira.received.at(0).data, "the long way");
    // Leon sent an indication, but the server delivers data from a peer over the channel bound to
    // it, if there is one.
    EXPECT_EQ(mira.received.at(0).channel, channel);

    // Another password makes another key, so the server can't confirm the signature and refuses
    // with 401.
    Side stranger(relay.port, "guess");
    stranger.turn.allocate();
    ASSERT_TRUE(stranger.run([&] { return !stranger.refused.empty(); }));
    EXPECT_EQ(stranger.refused[0].code, 401);
    EXPECT_FALSE(stranger.turn.relayed());
}

/// A server that answers as the test says.
struct Script {
    StunMessage last() const { return *parseStunMessage(sent.back()); }
    // Copies the transaction id of the latest request, as an answer is matched to its request by
    // that id. So at least one message must have been sent, and older requests can't be answered
    // this way. An empty key leaves the answer unsigned.
    TurnClient::Event answer(quint16 type, std::vector<std::pair<StunAttribute, QByteArray>> attributes,
                             QByteArray key = {}) {
        StunMessage message;
        message.type = type;
        message.transactionId = last().transactionId;
        message.attributes = std::move(attributes);
        return turn.onDatagram(encodeStunMessage(message, key));
    }
    TurnClient::Event refuse(int code, QByteArray nonce = {}) {
        // The value is two zero bytes, the hundreds, the rest and a phrase: 438 gives 4 and 38.
        // The explicit length keeps the zero bytes, at which the literal would otherwise end.
        const QByteArray error{"\0\0", 2};
        std::vector<std::pair<StunAttribute, QByteArray>> attributes{
            {StunAttribute::errorCode, error + char(code / 100) + char(code % 100) + "No"}};
        if (!nonce.isEmpty())
            attributes.insert(attributes.end(), {{StunAttribute::realm, "quillo"}, {StunAttribute::nonce, nonce}});
        // Sets the two class bits that mark an error: the allocate request 0x0003 becomes 0x0113.
        return answer(last().type | 0x0110, attributes);
    }
    // Takes the client through the whole exchange: a first request, a 401 with realm and nonce,
    // the repeated request, and a signed success with the address.
    void allocate() {
        turn.allocate();
        refuse(401, "n1");
        StunMessage address;
        address.addAddress(StunAttribute::xorRelayedAddress, *parseEndpoint("192.0.2.9:5000"));
        answer(0x0103, address.attributes, key);
    }
    int countOf(StunType type) const {
        return int(std::ranges::count_if(
            sent, [&](const QByteArray& bytes) { return parseStunMessage(bytes)->type == quint16(type); }));
    }

    // The long-term key, MD5 of user, realm and password. The realm has to be the one refuse()
    // sends and the rest has to match the client's own settings, or the signatures won't agree.
    const QByteArray key = QCryptographicHash::hash("mira:quillo:secret", QCryptographicHash::Md5);
    std::vector<QByteArray> sent;
    qint64 clock = 0;
    TurnClient turn{{.username = "mira",
                     .credential = "secret",
                     .send = [this](const QByteArray& bytes) { sent.push_back(bytes); },
                     .now = [this] { return clock; }}};
};

TEST(TurnClient, IgnoresAnswersOfOthersAndTakesNewWords) {
    Script server;
    server.turn.allocate();
    // There is nothing to sign with yet: the realm and nonce come with the first 401.
    EXPECT_FALSE(isSignedWith(server.sent[0], server.key));
    server.refuse(401, "n1");
    ASSERT_THAT(server.sent, SizeIs(2));
    EXPECT_TRUE(isSignedWith(server.sent[1], server.key));
    // 438 means that the nonce is stale. The client repeats the request with the new one instead
    // of giving up.
    server.refuse(438, "n2");
    ASSERT_THAT(server.sent, SizeIs(3));
    EXPECT_EQ(server.last().text(StunAttribute::nonce), "n2");

    StunMessage address;
    address.addAddress(StunAttribute::xorRelayedAddress, *parseEndpoint("192.0.2.9:5000"));
    // A success under a wrong key must change nothing. The request stays open, so the same answer
    // with the right key is still accepted below.
    server.answer(0x0103, address.attributes, "another key");
    EXPECT_FALSE(server.turn.relayed());
    EXPECT_TRUE(std::holds_alternative<TurnClient::Allocated>(server.answer(0x0103, address.attributes, server.key)));
    EXPECT_EQ(server.turn.relayed()->text(), "192.0.2.9:5000");
}

TEST(TurnClient, KeepsItsAddressAlive) {
    Script server;
    server.allocate();
    server.turn.bindChannel(*parseEndpoint("192.0.2.1:1"));
    server.turn.permit({*parseEndpoint("192.0.2.1:1")});
    server.sent.clear();
    // Ticks at seconds 0 to 9 without an answer. The first channelBind was cleared away above, so
    // six of the seven sendings are left to count.
    for (int second = 0; second < 10; ++second, server.clock += 1'000'000) server.turn.tick();
    EXPECT_EQ(server.countOf(StunType::channelBind), 6) << "unanswered: seven times in all";
    server.sent.clear();
    // A TURN permission lasts 300 seconds, so its renewal has to be out by 250.
    server.clock = 250'000'000;
    server.turn.tick();
    EXPECT_EQ(server.countOf(StunType::createPermission), 1);
    server.clock = 300'000'000;
    server.turn.tick();
    EXPECT_EQ(server.countOf(StunType::refresh), 1);
    // refuse() answers the latest message, so the refresh has to be the last one sent. 437 says
    // the server has no such allocation, and the address is dropped.
    const auto refusal = std::get<TurnClient::Refused>(server.refuse(437));
    EXPECT_EQ(refusal.request, "refresh");
    EXPECT_FALSE(server.turn.relayed());
}

TEST(TurnClient, LetsGoOfAnAddressThatTheServerDoesNotKnowAnyMore) {
    const Endpoint peer = *parseEndpoint("192.0.2.1:1");
    // Both codes are tried on both requests that name a peer, a channel binding and a permission,
    // which makes four cases.
    for (const auto& [code, isKept] : {std::pair(400, false), {403, true}}) {  // the latter concerns this peer alone
        for (const bool binds : {false, true}) {
            Script server;
            server.allocate();
            if (binds) server.turn.bindChannel(peer);
            else server.turn.permit({peer});
            server.refuse(code);
            EXPECT_EQ(server.turn.relayed().has_value(), isKept) << code << binds;
            server.sent.clear();
            // Moves past any pause before a new attempt: a client that lost its address has sent
            // one allocate by now, and one that kept it none.
            server.clock += 5'000'000;
            server.turn.tick();
            EXPECT_EQ(server.countOf(StunType::allocate), isKept ? 0 : 1) << "it asks for another";
        }
    }
}

}  // namespace
