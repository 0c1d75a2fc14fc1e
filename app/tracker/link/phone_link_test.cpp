/*
 * Tests of the path from a phone's datagrams to a kept recording. The first two feed the decoder
 * directly with datagrams from frameChunks and need no network. The others link a real
 * PhoneLinkService to a SimulatedPhone over the local network, with shortened times, and some put
 * a TrackerService on top to look at the takes it stores. Since everything there runs on the event
 * loop, they wait with QTest::qWaitFor or qWait rather than expect a result right after a send.
 */
#include <random>

#include <QTest>
#include <gmock/gmock.h>

#include "app/tracker/link/phone_link_service.h"
#include "app/tracker/link/tracker_service.h"
#include "app/tracker/phone_testing/simulated_phone.h"

using namespace quillo;
using namespace std::chrono_literals;
using State = PhoneLinkService::State;

namespace {

const std::vector<QString> kSchema{"jawOpen", "eyeBlinkLeft"};

// The values are whole steps of the wire format, so that they can be compared exactly after the
// journey: 51 / 255.0 is the byte 51, 1.0 the byte 255, and 0.05 m is 500 steps of 0.1 mm. The
// default of 1220 points is enough to need several datagrams.
TrackerFrame sampleFrame(std::size_t points = 1220) {
    TrackerFrame frame{.blendShapes = {{"jawOpen", 51 / 255.0}, {"eyeBlinkLeft", 1.0}}};
    for (std::size_t i = 0; i < points; ++i) frame.points.push_back({double(i) / 10000, -0.0001, 0.05});
    // Turned so that x points to where y was, y to where z was, and z to where x was.
    frame.headTransform = {0, 1, 0, 0, 0, 0, 1, 0, 1, 0, 0, 0, 0.1, 0, -0.4, 1};
    // The quaternion of this turn has four equal parts of 0.5. If all four are rounded alike on
    // the way, normalising brings back 0.5, which is why a tolerance of 1e-9 is enough for the
    // matrix.
    return frame;
}

// Null when no datagram completes a frame; when several do, the last one counts. Each datagram is
// received at time 5.
TrackerFramePtr decodeAll(TrackerFrameDecoder& decoder, const std::vector<QByteArray>& chunks) {
    TrackerFramePtr frame;
    for (const QByteArray& chunk : chunks)
        if (TrackerFramePtr complete = decoder.decode(chunk, 5)) frame = complete;
    return frame;
}

TEST(TrackerFrameDecoder, PutsFramesTogether) {
    TrackerFrameDecoder decoder;
    const TrackerFrame sent = sampleFrame();
    std::vector<QByteArray> chunks = frameChunks(sent, kSchema, 7, false);
    // The swaps below need datagrams 1 and 2 to exist, with at least one more behind them.
    ASSERT_GT(chunks.size(), 3u);
    // Without a schema decode() returns before it stores anything, so the same datagrams can be
    // sent again once the names are known.
    EXPECT_FALSE(decodeAll(decoder, chunks)) << "the phone told no names yet";
    decoder.setSchema(kSchema);
    const TrackerFramePtr frame = decodeAll(decoder, chunks);
    ASSERT_TRUE(frame);
    EXPECT_EQ(frame->time, 5);
    EXPECT_EQ(frame->blendShapes, sent.blendShapes);
    EXPECT_EQ(frame->points, sent.points);
    for (std::size_t i = 0; i < 16; ++i) EXPECT_NEAR(frame->headTransform[i], sent.headTransform[i], 1e-9) << i;

    // Completing a frame resets the sequence number, so a straggler of that frame matches nothing.
    EXPECT_FALSE(decoder.decode(chunks.back(), 5)) << "the frame is over";
    std::vector<QByteArray> repeated = chunks;
    // Datagram 1 comes twice in a row. Its index is already there the second time, so its points
    // are not added again.
    repeated.insert(repeated.begin() + 1, chunks[1]);
    EXPECT_EQ(decodeAll(decoder, repeated)->points.size(), sent.points.size());
    std::vector<QByteArray> mixed = chunks;
    // The points are gathered by index, not by arrival, hence their order survives the swap.
    std::swap(mixed[1], mixed[2]);
    EXPECT_EQ(decodeAll(decoder, mixed)->points, sent.points) << "one datagram has overtaken another";
    std::vector<QByteArray> broken = chunks;
    broken.pop_back();
    EXPECT_FALSE(decodeAll(decoder, broken));
    // Datagram 1 now comes first, and datagram 0 clears whatever was gathered before it. The frame
    // therefore ends one datagram short.
    std::swap(chunks[0], chunks[1]);
    EXPECT_FALSE(decodeAll(decoder, chunks)) << "what comes before the first datagram is lost";
}

TEST(TrackerFrameDecoder, KeepsWithinTheDatagram) {
    TrackerFrameDecoder decoder;
    decoder.setSchema(kSchema);
    const QByteArray chunk = frameChunks(sampleFrame(2), kSchema, 1, false).front();
    // With two names the points' area begins at byte 22: two bytes of count, then six for each
    // point. One byte less than two points leaves 11 bytes behind the count, which hold one whole
    // point.
    EXPECT_EQ(decoder.decode(chunk.chopped(1), 0)->points.size(), 1u);
    EXPECT_FALSE(decoder.decode(chunk.first(22), 0)) << "no number of points";
    // 20 bytes of header and head, two blend shapes and two bytes of count make 24, the least that
    // can be a frame.
    for (qsizetype size = 0; size < 24; ++size) EXPECT_FALSE(decoder.decode(chunk.first(size), 0));
    // The fixed seed makes a failing round repeatable.
    std::mt19937 random(1);
    const std::vector<QByteArray> chunks = frameChunks(sampleFrame(300), kSchema, 1, false);
    for (int round = 0; round < 100000; ++round) {
        QByteArray damaged = chunks[random() % chunks.size()];
        // The first 24 bytes of an opening datagram hold its header, head, blend shapes and number
        // of points, so the damage hits what steers the reading. No result is expected: the
        // decoder only has to get through it.
        for (int i = 0; i < 3; ++i) damaged[qsizetype(random() % 24)] = char(random());
        // The + 1 lets the full length come up as well as an empty datagram.
        damaged.truncate(qsizetype(random() % quint64(damaged.size() + 1)));
        decoder.decode(damaged, 0);
    }
}

/// Everything happens fifty times as fast.
constexpr PhoneLinkTiming kImpatient{.retry = 50ms,
                                     .heartbeat = 80ms,
                                     .refresh = 20ms,
                                     .staleCheck = 60ms,
                                     .stale = 240ms,
                                     .reconnect = 100ms,
                                     .reconnectFor = 2s,
                                     .streaming = 60ms};

struct PhoneLink : testing::Test {
    // In milliseconds. It stands still unless a test moves it, while the timers of kImpatient run
    // in real time. It is declared before the link, whose lambda reads it.
    qint64 clock = 1'800'000'000'000;
    PhoneLinkService link{kImpatient, [this] { return clock; }};
    std::unique_ptr<SimulatedPhone> phone = std::make_unique<SimulatedPhone>(kSchema);

    void connect() { link.connect("127.0.0.1", phone->port(), "Phone"); }
    // Runs the event loop until the state is reached; false after qWaitFor's default limit of five
    // seconds.
    bool becomes(State state) {
        return QTest::qWaitFor([&] { return link.state() == state; });
    }
};

TEST_F(PhoneLink, LinksStreamsAndComesBack) {
    std::vector<TrackerFramePtr> shown;
    const Subscription viewer = link.frames.listen([&](const TrackerFramePtr& frame) { shown.push_back(frame); });
    connect();
    // The state changes within the call, before the event loop has run.
    EXPECT_EQ(link.state(), State::connecting);
    ASSERT_TRUE(becomes(State::connected));
    EXPECT_EQ(link.name(), "Phone");
    phone->send(sampleFrame());
    ASSERT_TRUE(QTest::qWaitFor([&] { return !shown.empty(); }));
    EXPECT_TRUE(link.isStreaming());

    link.requestStream(false);
    EXPECT_TRUE(link.isStreamRequestPending());
    ASSERT_TRUE(QTest::qWaitFor([&] { return !link.isStreamRequestPending(); }));
    EXPECT_FALSE(link.isStreaming() || link.hasStreamRequestFailed());
    // Longer than the 240 ms of silence plus one check of 60 ms, after which a link that expects a
    // stream would no longer be connected.
    QTest::qWait(400);
    EXPECT_EQ(link.state(), State::connected) << "it is silent because it was told to stop";
    EXPECT_FALSE(link.silence());
    phone->obeysStreamControl = false;
    link.requestStream(true);
    ASSERT_TRUE(QTest::qWaitFor([&] {
        // The condition is evaluated again and again, so the phone keeps sending while the request
        // waits. That keeps the link itself from going stale before the request has failed.
        phone->send("{}");  // it is there, but doesn't care
        return link.hasStreamRequestFailed();
    }));

    // Nothing calls send any more, so the silence now lasts long enough.
    ASSERT_TRUE(becomes(State::reconnecting)) << "the phone is silent";
    ASSERT_TRUE(becomes(State::connected)) << "and answers the next handshake";
    link.disconnect();
    EXPECT_EQ(link.state(), State::disconnected);
    EXPECT_EQ(link.name(), "");
}

TEST_F(PhoneLink, GivesUpOnAPhoneThatDoesNotAnswer) {
    phone->answersHandshakes = false;
    connect();
    ASSERT_TRUE(becomes(State::noResponse));
    // Connecting takes six unanswered handshakes before it gives up.
    EXPECT_EQ(phone->handshakes(), 6);
    phone->answersHandshakes = true;
    connect();
    EXPECT_TRUE(becomes(State::connected));
}

TEST_F(PhoneLink, RecordsOnAfterABreak) {
    MocapLibrary library;
    MocapStoreService stores([&] { return &library; });
    TrackerService tracker(link, stores);
    const auto framesArrive = [&] {
        // Holding the old frame keeps its address from being used again, so comparing the pointers
        // reliably tells a new frame.
        const TrackerFramePtr before = tracker.currentFrame();
        return QTest::qWaitFor([&] {
            phone->send(sampleFrame(10));
            return tracker.currentFrame() != before;
        });
    };
    connect();
    // The phone isn't linked yet. The take is open but has no frames, and its time starts with the
    // first one.
    tracker.startRecording();
    ASSERT_TRUE(framesArrive());
    // Only the minute is compared, as some milliseconds of real time may have passed. The clock
    // starts on a full minute: 1'800'000'000'000 / 60'000 is 30'000'000 without remainder.
    EXPECT_EQ(tracker.currentFrame()->time / 60'000, clock / 60'000);

    phone->answersHandshakes = false;
    ASSERT_TRUE(becomes(State::reconnecting));
    clock += 3'600'000;  // the system's clock was set meanwhile
    const int greetings = phone->handshakes();
    // At least one handshake has to go out after the clock was moved, before the phone may answer
    // again.
    ASSERT_TRUE(QTest::qWaitFor([&] { return phone->handshakes() > greetings; }));
    phone->answersHandshakes = true;
    phone->send(sampleFrame(10));  // comes before the phone is greeted again
    ASSERT_TRUE(becomes(State::connected));
    EXPECT_TRUE(framesArrive());

    tracker.stopRecording("With a gap");
    const qint64 length = library.data().recordings.at(0).duration();
    // The gap is part of the take, so it lasts at least the 240 ms of silence. The hour by which
    // the clock jumped must not show up in it.
    EXPECT_GE(length, kImpatient.stale.count());
    EXPECT_LT(length, 60'000);
    // The first wait of 150 ms lets handshakes that are still under way run out; during the second
    // no more may come.
    QTest::qWait(3 * int(kImpatient.retry.count()));
    const int all = phone->handshakes();
    QTest::qWait(3 * int(kImpatient.retry.count()));
    EXPECT_EQ(phone->handshakes(), all) << "the phone has told all";
}

TEST_F(PhoneLink, StaysLinkedToAPhoneThatOnlySendsFrames) {
    connect();
    ASSERT_TRUE(becomes(State::connected));
    phone->answersHandshakes = false;
    const int greetings = phone->handshakes();
    // Connects again to the phone that is already linked, which now ignores handshakes but goes on
    // sending.
    connect();
    // At least 500 ms, about twice the time after which a silent phone counts as stale.
    for (int i = 0; i < 50; ++i) {
        phone->send(sampleFrame(10));
        QTest::qWait(10);
    }
    EXPECT_EQ(link.state(), State::connected);
    // The same six handshakes as for a phone that doesn't answer, yet the frames keep the link up.
    EXPECT_EQ(phone->handshakes(), greetings + 6);
}

TEST_F(PhoneLink, HearsOnlyTheLinkedPhone) {
    link.start();
    phone->answersHandshakes = false;
    connect();
    ASSERT_TRUE(QTest::qWaitFor([&] { return phone->handshakes() > 0; }));
    // A stranger on another address tells what a phone would.
    QUdpSocket stranger;
    ASSERT_TRUE(stranger.bind(QHostAddress("127.0.0.2"), 0));
    const QNetworkDatagram answer("{\"type\":\"handshake_ack\"}", QHostAddress::LocalHost, link.port());
    stranger.writeDatagram(answer);
    // Gives the event loop time to receive the stranger's datagram, so that the state is checked
    // after it and not before.
    QTest::qWait(30);
    EXPECT_EQ(link.state(), State::connecting);
    EXPECT_FALSE(link.silence());
}

TEST_F(PhoneLink, RecordsTakesForTheStudioAndThePhone) {
    auto library = std::make_unique<MocapLibrary>();
    MocapStoreService stores([&] { return library.get(); });
    // This limit is the tracker's own and separate from the link's 240 ms: it ends a take of the
    // phone while the link is still up.
    TrackerService tracker(link, stores, 100ms);
    connect();
    ASSERT_TRUE(becomes(State::connected));
    // The return type is spelled out because a plain lambda would return a copy. It asks for the
    // library at each call and so follows the exchange further down.
    const auto takes = [&]() -> const std::vector<Recording>& { return library->data().recordings; };
    const auto sendFrames = [&](int count) {
        for (int i = 0; i < count; ++i) {
            phone->send(sampleFrame(10));
            QTest::qWait(5);
        }
    };

    tracker.startRecording();
    sendFrames(3);
    EXPECT_EQ(phone->studioRecords(), true);
    tracker.stopRecording("Mine");
    ASSERT_EQ(takes().size(), 1u);
    EXPECT_EQ(takes()[0].name(), "Mine");
    // Times in a take count from its first frame.
    EXPECT_EQ(takes()[0].frames()[0].time, 0);
    EXPECT_EQ(takes()[0].frameCount(), 3);

    phone->isRecording = true;
    sendFrames(2);
    EXPECT_TRUE(tracker.isRecording());
    phone->isRecording = false;
    // A single frame without the recording flag is enough to end the phone's take.
    sendFrames(1);
    ASSERT_EQ(takes().size(), 2u);
    phone->isRecording = true;
    sendFrames(2);
    ASSERT_TRUE(QTest::qWaitFor([&] { return takes().size() == 3; })) << "the phone fell silent";
    // Both takes were started by the phone, and each needs an id of its own.
    EXPECT_NE(takes()[1].id(), takes()[2].id());

    // No frame arrives between start and stop, so there is nothing to keep.
    tracker.startRecording();
    tracker.stopRecording("Empty");
    EXPECT_EQ(takes().size(), 3u);

    phone->isRecording = false;
    sendFrames(1);
    tracker.startRecording();
    sendFrames(1);
    library = std::make_unique<MocapLibrary>();  // the document was closed, another is in front
    tracker.stopRecording("Saved");
    // The take's own library is gone, so it went to the new one, which was empty until then.
    EXPECT_EQ(takes().size(), 1u);
    library.reset();
    // Without a library startRecording returns before it opens a take.
    tracker.startRecording();
    EXPECT_FALSE(tracker.isRecording());
}

}  // namespace
