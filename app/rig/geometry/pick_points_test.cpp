/*
 * Checks the positions of cage points and what the pointer picks, on a session with one layer, one
 * cage and one mesh. Tests start from the same fixture and then change the live deltas, the
 * viewport or the selection before they ask again.
 */
#include "app/rig/geometry/pick_points.h"

#include <gtest/gtest.h>

#include "app/rig/geometry/cage_points.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

namespace {

constexpr int kLayer = 3;

// A layer at (100, 50) with two cage points 10 pixels apart and a mesh, seen at twice its size.
struct PickingSession : TestEditingSession {
    PickingSession() {
        add(std::make_unique<ImageLayer>(LayerFields{.id = kLayer, .width = 40, .height = 40, .x = 100, .y = 50}));
        // In the document the cage points stand at (100, 50) and (110, 52), the second moved down
        // by 2, and the vertices below at (100, 50), (106, 50) and (100, 70).
        document.part<MeshStore>().putCage(Cage("cage", kLayer, {{0, 0}, {10, 0}}, {{0, 1}}, {}, {}, {{0, 0}, {0, 2}}));
        const std::vector<float> vertices{0, 0, 6, 0, 0, 20};
        document.meshes.create(kLayer, 40, 40).setVertices(vertices, vertices, {0, 1, 2});
        viewport.setTransform(QTransform::fromScale(2, 2));
    }

    const Cage& cage() { return *document.part<MeshStore>().cageById("cage"); }
    // Goes from the document to the screen, the opposite of what the press tests do with the
    // pointer.
    QPointF pointerOver(QPointF document) const {
        return viewport.transform().map(document);
    }
};

}  // namespace

TEST(CagePoints, StandWhereTheLivePreviewShowsThem) {
    PickingSession session;
    EXPECT_EQ(cagePointPosition(session.liveRig, session.cage(), 1), QPointF(10, 2));
    session.liveRig.cageDeltas = {1, 1, 5, 5};
    // (10, 0) + (5, 5): the stored shift of 2 down plays no part while deltas are live.
    EXPECT_EQ(cagePointPosition(session.liveRig, session.cage(), 1), QPointF(15, 5));
    EXPECT_EQ(cagePointPositions(session.liveRig, session.cage()), (std::vector<QPointF>{{1, 1}, {15, 5}}));
    session.liveRig.cageDeltas = {1, 1, 5, 5, 7, 7};  // of a cage with another point
    // Six floats don't fit two points, so the stored shape shows again.
    EXPECT_EQ(cagePointPosition(session.liveRig, session.cage(), 1), QPointF(10, 2));
}

TEST(PickPoints, AreAsEasyToHitAtAnyZoom) {
    PickingSession session;
    const auto cagePointAt = [&](QPointF document) {
        const auto picked = pickCagePoint(session.context, kLayer, document, 8);
        return picked ? picked->index : -1;
    };
    EXPECT_EQ(cagePointAt({110, 52}), 1);
    // 3.9 from the first point, just inside the reach of 4.
    EXPECT_EQ(cagePointAt({103.9, 50}), 0);
    EXPECT_EQ(cagePointAt({104, 50}), -1) << "8 screen pixels are 4 in the document";
    session.viewport.setTransform(QTransform::fromScale(0.5, 0.5));
    // At half size 8 screen pixels reach 16 in the document.
    EXPECT_EQ(cagePointAt({104, 50}), 0);
    // The second point is right under the pointer, but the first is about 10.2 away and is looked
    // at earlier.
    EXPECT_EQ(cagePointAt({110, 52}), 0) << "the first of two in reach";

    session.viewport.setTransform(QTransform::fromScale(2, 2));
    // Vertex 1 is 2 away, vertex 0 is 4 away.
    EXPECT_EQ(pickMeshVertex(session.context, kLayer, {104, 50}), 1) << "the nearest";
    EXPECT_EQ(pickMeshVertex(session.context, kLayer, {103, 50}), 0) << "the lower of two as near";
    // 7 from vertex 1, exactly the reach of 14 / 2, which no longer counts.
    EXPECT_EQ(pickMeshVertex(session.context, kLayer, {113, 50}), std::nullopt);
    EXPECT_EQ(pickMeshVertex(session.context, 99, {104, 50}), std::nullopt);
}

TEST(PickPoints, LetTheCanvasHaveWhatTheToolMisses) {
    PickingSession session;
    const QPointF onPoint = session.pointerOver({100, 50});
    const QPointF beside = session.pointerOver({180, 50});
    EXPECT_TRUE(pressMissesCagePoints(session.context, onPoint, 8)) << "nothing is selected";
    session.document.selection.select(kLayer);
    EXPECT_FALSE(pressMissesCagePoints(session.context, onPoint, 8));
    EXPECT_FALSE(pressMissesMeshVertices(session.context, onPoint));
    EXPECT_TRUE(pressMissesCagePoints(session.context, beside, 8));
    EXPECT_TRUE(pressMissesMeshVertices(session.context, beside));

    // A view scaled to 0 has no inverse, so no document point can be found.
    session.viewport.setTransform(QTransform::fromScale(0, 0));
    EXPECT_FALSE(documentPointUnder(session.viewport, beside));
    EXPECT_FALSE(pressMissesCagePoints(session.context, beside, 8)) << "the gesture is ignored";
}

}  // namespace quillo
