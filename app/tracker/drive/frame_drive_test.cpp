/*
 * Covers the way from a tracked frame to the rig: first the conversion of transforms and blend
 * shapes, then what applyLiveDrive lets through and what is undone at the end. The drive tests use
 * a rig that only records, so they compare the requests it was sent and not a picture.
 */
#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/tracker/drive/frame_drive.h"
#include "app/tracker/drive/live_drive.h"

using namespace quillo;
using testing::ElementsAre;

namespace {

constexpr double kNear = 1e-12;

/// A head turned about the vertical axis.
TrackerFrame::Transform turned(double degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    const double c = std::cos(angle);
    const double s = std::sin(angle);
    // Column by column: the third, s, 0, c, is where the face looks, so atan2(s, c) gives the
    // angle back. The last column is the position, which mustn't affect the result.
    return {c, 0, -s, 0, 0, 1, 0, 0, s, 0, c, 0, 0.1, 0.2, -0.4, 1};
}

TEST(FrameDrive, GivesTheHeadInUnitsOf60Degrees) {
    // 90 degrees give exactly the limit of 1.5; 180 would give 3 and are cut to it.
    for (const auto& [degrees, yaw] : {std::pair(0.0, 0.0), {30.0, 0.5}, {-30.0, -0.5}, {90.0, 1.5}, {180.0, 1.5}}) {
        EXPECT_NEAR(headYawPitchFromTransform(turned(degrees)).x(), yaw, kNear) << degrees;
        EXPECT_NEAR(headYawPitchFromTransform(turned(degrees)).y(), 0, kNear) << degrees;
    }
    TrackerFrame::Transform up = TrackerFrame::kIdentity;
    // Slightly more than 1, as rounding may leave it; unclamped, the pitch would be NaN. Straight
    // up is 90 degrees, so -1.5.
    up[9] = 1.0000001;
    up[10] = 0;
    EXPECT_NEAR(headYawPitchFromTransform(up).y(), -1.5, kNear);
    EXPECT_EQ(headRollFromTransform(TrackerFrame::kIdentity), 0);
    const double tilt = 0.3;
    const TrackerFrame::Transform tilted{
        std::cos(tilt), std::sin(tilt), 0, 0, -std::sin(tilt), std::cos(tilt), 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    EXPECT_NEAR(headRollFromTransform(tilted), tilt, kNear);
}

TEST(FrameDrive, GivesGazeAndFace) {
    EXPECT_EQ(gazeFromEyeLook({}), QPointF());
    // (1 + 1) / 2 = 1 to the right; in the next line (1 - 0.5) / 2 = 0.25 down.
    EXPECT_EQ(gazeFromEyeLook({{"eyeLookOutRight", 1}, {"eyeLookInLeft", 1}}), QPointF(1, 0));
    EXPECT_EQ(gazeFromEyeLook({{"eyeLookDownRight", 1}, {"eyeLookUpLeft", 0.5}}), QPointF(0, 0.25));

    const TrackerFrame frame{.blendShapes = {{"jawOpen", 0.5}, {"smile", 1}}, .points = {{1, 2, 3}, {4, 5, 6}}};
    EXPECT_FALSE(liveDriveFromFrame(frame).kernelSample);
    const auto sample =
        liveDriveFromFrame(frame, KernelSchema{.source = "x", .features = {"blink", "jawOpen"}}).kernelSample;
    ASSERT_TRUE(sample);
    // The source is that of the tracker, not the x of the given schema. blink, which the frame
    // lacks, becomes 0, and smile, which the schema lacks, is left out.
    EXPECT_EQ(sample->schema, (KernelSchema{.source = "arkit", .features = {"blink", "jawOpen"}, .cloudPoints = 2}));
    EXPECT_THAT(sample->features, ElementsAre(0, 0.5f));
    EXPECT_THAT(sample->cloudPoints, ElementsAre(1, 2, 3, 4, 5, 6));
}

// Notes each request and counts how often the tracked face is forgotten.
struct ListeningRig : StillLiveRig {
    std::vector<LiveDriveRequest> drives;
    int forgotten = 0;
    void forwardLiveDrive(const LiveDriveRequest& drive) override { drives.push_back(drive); }
    void forgetTrackedFace() override { ++forgotten; }
};

TEST(LiveDrive, LetsThroughWhatIsSwitchedOn) {
    TestEditingSession session;
    ListeningRig rig;
    EditorContext context{session.document, session.pixels,   session.images, session.commands, session.engine, rig,
                          session.viewport, session.workspace};
    // The empty schema is enough to give the request a kernel sample.
    const LiveDriveRequest face = liveDriveFromFrame({.headTransform = turned(30)}, KernelSchema{});

    // With head and gaze off and no predictor only the roll is left, and that alone isn't
    // forwarded.
    applyLiveDrive(context, face, {.head = false, .gaze = false});
    EXPECT_TRUE(rig.drives.empty()) << "nothing predicts expressions";
    context.part<LiveDriveTakers>().predict = [](const KernelSample&) { return KernelWeightsRequest{.schemaId = "k"}; };
    applyLiveDrive(context, face, {.head = false, .gaze = false});
    applyLiveDrive(context, face, {.expressions = false});
    ASSERT_EQ(rig.drives.size(), 2u);
    // The first request holds only the predicted weights, the second only the head and gaze: a raw
    // sample never reaches the rig.
    EXPECT_FALSE(rig.drives[0].headDirection);
    EXPECT_EQ(rig.drives[0].kernelWeights->schemaId, "k");
    EXPECT_NEAR(rig.drives[1].headDirection->x(), 0.5, kNear);
    EXPECT_FALSE(rig.drives[1].kernelWeights || rig.drives[1].kernelSample);
}

TEST(LiveDrive, GivesDrivenExpressionsBack) {
    TestEditingSession session;
    ListeningRig rig;
    EditorContext context{session.document, session.pixels,   session.images, session.commands, session.engine, rig,
                          session.viewport, session.workspace};
    applyLiveDrive(context, {.expressions = {{"a", 1}, {"b", 0.5}}});
    // At 0 a counts as given back, so the reset has only b to bring to rest.
    applyLiveDrive(context, {.expressions = {{"a", 0}}});
    resetTrackerDrivenExpressions(context);
    EXPECT_EQ(rig.drives.back().expressions, (OrderedMap<QString, double>{{"b", 0}}));
    resetTrackerDrivenExpressions(context);
    // Two drives and one reset make three requests; the second reset adds none and doesn't forget
    // the face again.
    EXPECT_EQ(rig.drives.size(), 3u) << "nothing left to reset";
    EXPECT_EQ(rig.forgotten, 1);
}

}  // namespace
