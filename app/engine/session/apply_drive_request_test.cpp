/*
 * Sends drive requests to a session with the sample model and measures how far the first vertex of
 * a layer moves from its rest. Most checks use a new session, so that no driver lingers from an
 * earlier one; the clip test keeps its session to follow one clip from start to stop.
 */
#include <gmock/gmock.h>

#include "app/document/model/live_mesh.h"
#include "app/engine/session/live_drive_request.h"
#include "app/engine/session/live_model_session.h"
#include "app/engine/session/sample_model_testing.h"

namespace quillo {

namespace {

struct Driven {
    LiveModelSession session{builtEngine().core, loadModel()};

    // How far a request moves the layer's first vertex in a quarter of a second.
    QPointF after(const LiveDriveRequest& request, int layer = kFace) {
        session.applyDriveRequest(request);
        for (int frame = 0; frame < 10; ++frame) session.updateNow(0.025f);
        // Vertices are a flat list of x, y, so places 0 and 1 are the first vertex.
        const auto& rest = session.mesh(layer)->restVertices();
        return {session.vertices(layer)[0] - rest[0], session.vertices(layer)[1] - rest[1]};
    }
};

const KernelSchema kTracker{.source = "tracker", .features = {"jawOpen", "smile"}, .cloudPoints = 2};
// Features follow the order of the schema: jawOpen 0, smile 1. The two cloud points take three
// numbers each.
const KernelSample kSmile{kTracker, {0, 1}, {0, 0, 0, 1, 1, 0}};

}  // namespace

TEST(DriveRequest, ReachesEveryDriver) {
    struct Case {
        const char* what;
        LiveDriveRequest request;
        QPointF shift;
        int layer = kFace;
    };
    // The same expression moves the hair by 1 when set alone and by 0 for the whole face, which
    // tells the two engine calls apart. Unknown names must neither throw nor move anything.
    const Case cases[] = {
        {"nothing", {}, {0, 0}},
        {"head", {.headDirection = QPointF(1, 0)}, {2, 0}, kHead},
        {"gaze", {.gaze = QPointF(1, 0)}, {0.5, 0}},
        {"expression", {.expressions = {{"smile", 1.0}}}, {0, -2}},
        {"expression elsewhere", {.expressions = {{"smile", 1.0}}}, {0, 1}, kHair},
        {"whole face", {.expressions = {{"smile", 1.0}}, .isWholeFace = true}, {0, 0}, kHair},
        {"parameter", {.parameters = {{"mouth", 1.0}}, .parameterDirections = {{"mouth", QPointF(1, 0)}}}, {0, -2}},
        {"unknown names",
         {.expressions = {{"none", 1.0}}, .parameters = {{"none", 1.0}}, .clips = {{ClipEventKind::play, "none"}}},
         {0, 0}},
    };
    for (const Case& c : cases) {
        // The layer to measure differs by case, since the head's turn is read from the head and
        // most others from the face.
        const QPointF shift = Driven().after(c.request, c.layer);
        EXPECT_NEAR(shift.x(), c.shift.x(), 0.05) << c.what;
        EXPECT_NEAR(shift.y(), c.shift.y(), 0.05) << c.what;
    }
}

TEST(DriveRequest, PlaysAndStopsClipsInOrder) {
    const auto isPlaying = builtEngine().library.function<decltype(Core_ClipIsPlaying)>("Core_ClipIsPlaying");
    Driven driven;
    driven.after({.clips = {{ClipEventKind::play, "nod"}}});
    EXPECT_TRUE(isPlaying(driven.session.model(), "nod"));
    // An empty request changes no driver, so the clip plays on and moves the face further down.
    EXPECT_GT(driven.after({}).y(), 0.5);
    driven.after({.clips = {{ClipEventKind::stop, "nod"}}});
    EXPECT_FALSE(isPlaying(driven.session.model(), "nod"));
}

TEST(DriveRequest, GivesTheKernelOnlyWhatFitsIt) {
    const auto moves = [](const LiveDriveRequest& request) { return Driven().after(request).manhattanLength() > 0.01; };
    EXPECT_TRUE(moves({.kernelSample = kSmile}));
    KernelSample other = kSmile;
    // Source and counts stay the same; one other feature name is enough for the sample to be left
    // out.
    other.schema.features[1] = "frown";
    EXPECT_FALSE(moves({.kernelSample = other}));

    // Two regions with two keyframes each, under the id of the model's schema.
    const KernelWeightsRequest weights{"tracker-2/2", {0, 1}, {{0, 1}, {0, 1}}};
    EXPECT_TRUE(moves({.kernelWeights = weights}));
    EXPECT_FALSE(moves({.kernelWeights = KernelWeightsRequest{"arkit-2/2", weights.features, weights.regionWeights}}));
    // The second region is one weight short, which is an error of the caller and throws, unlike a
    // foreign schema, which is passed over in silence.
    EXPECT_THROW(moves({.kernelWeights = KernelWeightsRequest{"tracker-2/2", {0, 1}, {{0, 1}, {0}}}}),
                 std::invalid_argument);
}

}  // namespace quillo
