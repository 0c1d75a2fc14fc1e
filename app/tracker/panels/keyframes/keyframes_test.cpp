/*
 * Follows one captured keyframe through the list: it is looked at, put aside for saving, dropped
 * by a change of workspace, folded away and finally lost with its library. The cages of two layers
 * show whether the pose is applied, and the undo list shows that looking is no edit. The steps
 * build on each other, so their order matters.
 */
#include <gmock/gmock.h>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/engine/context/looked_at.h"
#include "app/rig/model/mesh_store.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/keyframes/mocap_keyframe_list.h"
#include "app/tracker/panels/keyframes/shown_mocap_keyframe.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(MocapKeyframeList, ShowsFacesAndPoses) {
    useBuiltAssets();
    TestEditingSession session;
    for (const int layer : {1, 2}) session.add(std::make_unique<ImageLayer>(LayerFields{.id = layer}, true));
    auto& cages = session.document.part<MeshStore>();
    cages.putCage(Cage("cage", 1, {{0, 0}, {9, 0}}, {{0, 1}}, {}, {}, {{0, 0}, {0, 0}}));
    cages.putCage(Cage("other", 2, {{0, 0}, {9, 0}}, {{0, 1}}, {}, {}, {{0, 0}, {0, 0}}));
    auto& library = session.document.part<MocapLibrary>();
    // The time is the character code of the id, so a frame's time tells which keyframe it came
    // from.
    const auto keyframe = [](const char* id) {
        return TrackedKeyframe{.id = id,
                               .tracking = {.id = id, .name = QString("Face ") + id, .frame = {.time = id[0]}}};
    };
    // No keyframe has the id "gone", so the list must cope with a member that it cannot find.
    TrackerDataSet data{.keyframes = {keyframe("a"), keyframe("b"), keyframe("c")},
                        .groups = {{.id = "g", .name = "Grins", .members = {"b", "gone"}}}};
    // Both cages have two points. Layer 1 gets two deltas and takes them, layer 2 gets one and
    // stays at rest, and layer 7 does not exist.
    data.keyframes[1].cagePose = CagePoseSnapshot{.layerCageDeltas = {{1, {{1, 2}, {3, 4}}}, {2, {{1, 1}}}, {7, {{1, 1}}}}};
    library.replaceAll(std::move(data));

    MocapKeyframeList list(session.context);
    ShownPanel shown(list);
    shown.press("Face b");
    EXPECT_EQ(session.context.part<MocapController>().currentFrame()->time, 'b');
    EXPECT_EQ(cages.firstCageOfLayer(1)->controlDeltas(), (std::vector<QPointF>{{1, 2}, {3, 4}}));
    EXPECT_TRUE(cages.firstCageOfLayer(2)->isAtRest()) << "its cage has other points now";
    EXPECT_TRUE(session.commands.undoList().empty()) << "it is only looked at";
    {
        // The pose is away for as long as this object lives and comes back at the end of the
        // block.
        const auto saving = session.context.part<LookedAt>().putAside();
        EXPECT_TRUE(cages.firstCageOfLayer(1)->isAtRest());
    }
    EXPECT_FALSE(cages.firstCageOfLayer(1)->isAtRest());
    session.workspace.enterWorkspace(AppMode::stage);
    EXPECT_TRUE(cages.firstCageOfLayer(1)->isAtRest());
    EXPECT_TRUE(session.context.part<ShownMocapKeyframe>().id.value().isEmpty());

    shown.press("Grins");
    EXPECT_FALSE(shown.says("Face b"));
    EXPECT_TRUE(shown.says("Face c"));
    // Face b was the last one chosen, but its row is folded and id is empty by now, so its
    // isHighlighted gives false.
    session.context.part<DeleteTargetService>().deleteTarget();
    EXPECT_EQ(library.data().keyframes.size(), 3u) << "what is chosen is folded away";
    shown.press("Face c");
    session.context.part<DeleteTargetService>().deleteTarget();
    EXPECT_EQ(library.data().keyframes.size(), 2u);

    // Face c was the last in the library, so index 1 is still Face b, the one with a pose.
    session.context.part<ShownMocapKeyframe>().show(TrackedKeyframe(library.data().keyframes[1]));
    EXPECT_FALSE(cages.firstCageOfLayer(1)->isAtRest());
    library.replaceAll({});
    EXPECT_TRUE(cages.firstCageOfLayer(1)->isAtRest()) << "it is gone";
}

}  // namespace
