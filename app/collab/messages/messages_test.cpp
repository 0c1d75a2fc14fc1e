/*
 * Checks that rig frames survive the way through bytes, that damaged or oversized input is
 * handled, and that peer addresses and frame rates come out as expected. The rig tests share
 * everything(), a request that fills each part of a frame and goes past several limits on purpose.
 * What they expect back is therefore the limited value, not the one put in.
 */
#include <gmock/gmock.h>

#include "app/collab/messages/frame_rate_meter.h"
#include "app/collab/messages/peer_address.h"
#include "app/collab/messages/rig_frame.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

LiveDriveRequest everything() {
    // The gaze of -2 lies outside -1 to 1, the smile of 1.7 above 1, the name of 300 letters above
    // 255 bytes, and the second row of weights is shorter than the first.
    LiveDriveRequest drive{.headDirection = QPointF(0.5, -1.25), .headRoll = 0.25, .gaze = QPointF(-2, 1)};
    drive.kernelWeights = {.schemaId = "face", .features = {0, 1}, .regionWeights = {{1, 0}, {0}}};
    drive.expressions.set("smile", 1.7);
    drive.parameters.set(QString(300, 'x'), 0.5);
    drive.parameterDirections.set("hand", {1, -1});
    drive.clips = {{.kind = ClipEventKind::play, .clipId = "wave"}, {.kind = ClipEventKind::stop, .clipId = "nod"}};
    return drive;
}

TEST(RigFrame, CarriesTheWholeRequest) {
    const QByteArray frame = encodeRigFrame(everything(), 0x0201);
    // Marker c0, version 01, 7f for all seven parts, then the sequence 0x0201 with its low byte
    // first.
    EXPECT_EQ(frame.left(5).toHex(), "c0017f0102");
    const auto read = decodeRigFrame(frame);
    ASSERT_TRUE(read);
    EXPECT_EQ(read->headDirection, QPointF(0.5, -1.25));
    EXPECT_EQ(read->headRoll, 0.25);
    EXPECT_EQ(read->gaze, QPointF(-1, 1));
    EXPECT_EQ(read->kernelWeights->schemaId, "face");
    EXPECT_THAT(read->kernelWeights->features, ElementsAre(0, 1));
    EXPECT_THAT(read->kernelWeights->regionWeights, ElementsAre(ElementsAre(1, 0), ElementsAre(0, 0)));
    EXPECT_EQ(read->expressions.valueOr("smile", 0), 1);
    EXPECT_NEAR(read->parameters.valueOr(QString(255, 'x'), 0), 0.5, 1e-4);
    EXPECT_EQ(read->parameterDirections.valueOr("hand", {}), QPointF(1, -1));
    ASSERT_EQ(read->clips.size(), 2u);
    EXPECT_EQ(read->clips[1].kind, ClipEventKind::stop);
    EXPECT_EQ(read->clips[1].clipId, "nod");
}

TEST(RigFrame, RefusesWhatIsDamaged) {
    const QByteArray frame = encodeRigFrame(everything(), 1);
    // Parts carry no end mark, so each shorter length has to fail by running out of bytes.
    for (qsizetype size = 0; size < frame.size(); ++size) EXPECT_FALSE(decodeRigFrame(frame.left(size))) << size;
    EXPECT_FALSE(decodeRigFrame(QByteArray::fromHex("c002000000")));
    EXPECT_TRUE(decodeRigFrame(QByteArray::fromHex("c001000000")));
    // Long enough for a whole head, but 0000c07f is a float NaN, so only that can be the reason to
    // refuse.
    EXPECT_FALSE(decodeRigFrame(QByteArray::fromHex("c0010100000000c07f0000000000000000"))) << "no number";
}

TEST(RigFrame, LeavesOutAKernelThatDoesNotFit) {
    LiveDriveRequest drive{.gaze = QPointF(0, 0)};
    // 256 rows exceed the one-byte count; 250 rows of 200 can be counted, but take 100,000 bytes,
    // more than a datagram holds.
    for (const auto& [rows, length] : {std::pair(256, 1), std::pair(250, 200)}) {
        drive.kernelWeights = {.schemaId = "face", .regionWeights = std::vector(rows, std::vector<float>(length))};
        const auto read = decodeRigFrame(encodeRigFrame(drive, 1));
        ASSERT_TRUE(read);
        EXPECT_FALSE(read->kernelWeights);
        EXPECT_TRUE(read->gaze);
    }
}

TEST(PeerAddress, KnowsAPeerByItsLink) {
    const LinkId link = uuidBytes("00112233-4455-6677-8899-AABBCCDDEEFF");
    const Endpoint endpoint = *parseEndpoint("192.0.2.1:80");
    EXPECT_EQ(peerIdOf({endpoint}), "192.0.2.1:80");
    EXPECT_EQ(peerIdOf({endpoint, link}), "relay:00112233445566778899aabbccddeeff");
    EXPECT_THROW(uuidBytes("00112233-4455-6677-8899-AABBCCDDEEF"), std::invalid_argument);
    EXPECT_THROW(uuidBytes(QString(32, 'g')), std::invalid_argument);
    for (const char* text : {"", "192.0.2.1", "192.0.2.1:0", "192.0.2.1:65536", "[::1]:80", "name:80"})
        EXPECT_FALSE(parseEndpoint(text)) << text;
}

TEST(FrameRateMeter, MeasuresWholeWindows) {
    FrameRateMeter meter;
    // Calls at 0 to 986,000 make 30 frames; the one at 1,020,000 closes the window: 30 frames in
    // 1,020 ms round to 29. At 3,100,000 the new window began over two seconds ago, which gives 0.
    for (qint64 time = 0; time <= 1'020'000; time += 34'000) meter.count(time);
    EXPECT_EQ(meter.rate(1'100'000), 29);
    EXPECT_EQ(meter.rate(3'100'000), 0);
}

}  // namespace
