#include <gmock/gmock.h>

#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"
#include "app/tracker/library/mocap_library.h"
#include "app/tracker/panels/keyframes/mocap_keyframe_list.h"
#include "app/tracker/playback/mocap_controller.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(MocapKeyframeList, ShowsFacesAndPoses) {
    useBuiltAssets();
    TestEditingSession session;
    auto& cages = session.document.part<MeshStore>();
    cages.putCage(Cage("cage", 1, {{0, 0}, {9, 0}}, {{0, 1}}, {}, {}, {{0, 0}, {0, 0}}));
    auto& library = session.document.part<MocapLibrary>();
    const auto keyframe = [](const char* id) {
        return TrackedKeyframe{.id = id,
                               .tracking = {.id = id, .name = QString("Face ") + id, .frame = {.time = id[0]}}};
    };
    TrackerDataSet data{.keyframes = {keyframe("a"), keyframe("b"), keyframe("c")},
                        .groups = {{.id = "g", .name = "Grins", .members = {"b", "gone"}}}};
    data.keyframes[1].cagePose = CagePoseSnapshot{.layerCageDeltas = {{1, {{1, 2}, {3, 4}}}, {7, {{1, 1}}}}};
    library.replaceAll(std::move(data));

    MocapKeyframeList list(session.context);
    ShownPanel shown(list);
    shown.press("Face b");
    EXPECT_EQ(session.context.part<MocapController>().currentFrame()->time, 'b');
    EXPECT_EQ(cages.firstCageOfLayer(1)->controlDeltas(), (std::vector<QPointF>{{1, 2}, {3, 4}}));
    shown.press("Face b");
    EXPECT_EQ(session.commands.undoList().size(), 1u) << "the rig stands in that pose already";

    shown.press("Grins");
    EXPECT_FALSE(shown.says("Face b"));
    EXPECT_TRUE(shown.says("Face c"));
    session.context.part<DeleteTargetService>().deleteTarget();
    EXPECT_EQ(library.data().keyframes.size(), 2u);
}

}  // namespace
