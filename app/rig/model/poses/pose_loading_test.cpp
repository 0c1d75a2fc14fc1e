/*
 * Checks that bindings, cage shapes and keyframes agree with the layer tree once a project is
 * read: what may be bound, what an older file's data turns into, and what goes when layers are
 * missing. The fixture builds one small tree and records the layer ids that the bindings report as
 * changed; tests empty that record with takeChanged() before the step they look at.
 */
#include "app/rig/model/poses/pose_loading.h"

#include <gmock/gmock.h>

#include "app/base/json.h"
#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"
#include "app/rig/model/poses/authored_offsets.h"
#include "app/rig/model/poses/eye_keyframe_store.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/rig/model/poses/pose_keyframe_store.h"
#include "app/rig/model/poses/special_layers.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

/// Image layers 1 to 3, the group 4, the pose layers 5 and 6, and 7, made of the images 1 and 2.
struct PoseLoadingTest : testing::Test {
    PoseLoadingTest() {
        LayerDocument tree{.width = 9, .height = 9};
        for (const int id : {1, 2, 3}) tree.rootLayers.push_back(std::make_unique<ImageLayer>(LayerFields{.id = id}));
        tree.rootLayers.push_back(std::make_unique<GroupLayer>(LayerFields{.id = 4}));
        for (const int id : {5, 6}) tree.rootLayers.push_back(std::make_unique<PoseLayerNode>(LayerFields{.id = id}));
        tree.rootLayers.push_back(std::make_unique<UnifiedImageLayer>(LayerFields{.id = 7}, OrderedSet<int>{1, 2}));
        document.layers.setDocument(std::move(tree));
        document.part<MeshStore>().putCage(Cage("cage_1", 1, {{0, 0}, {1, 1}}, {}, {}, {}, {{5, 5}, {6, 6}}));
        watch = bindings.changed().listen([this](int child) { changed.push_back(child); });
    }
    std::vector<int> takeChanged() { return std::exchange(changed, {}); }

    // Declared first, since the references below are initialized from its parts.
    DocumentState document;
    PoseBindings& bindings = document.part<PoseBindings>();
    MeshStore& cages = document.part<MeshStore>();
    PoseKeyframeStore& keyframes = document.part<PoseKeyframeStore>();
    Subscription watch;
    std::vector<int> changed;
};

TEST_F(PoseLoadingTest, binds_images_to_pose_layers_only) {
    // 98 and 99 aren't in the tree, yet binding them is accepted: an unknown id isn't refused as a
    // layer of the wrong kind.
    const struct {
        int child, pose;
        bool allowed;
    } cases[] = {
        {1, 1, false}, {5, 6, false}, {4, 5, false}, {1, 4, false},  {1, 3, false},
        {1, 5, true},  {2, 7, true},  {7, 5, true},  {98, 99, true},
    };
    for (const auto [child, pose, allowed] : cases) {
        // Emptied for each case, so that a refusal comes from the two layers and not from an
        // earlier binding.
        bindings.clear();
        EXPECT_EQ(bindings.bind(child, pose), allowed) << child << " to " << pose;
    }
    bindings.clear();
    EXPECT_TRUE(bindings.bind(7, 5));
    EXPECT_FALSE(bindings.bind(1, 5));  // 7 carries it already
    EXPECT_TRUE(bindings.bind(3, 5));
    EXPECT_THAT(bindings.ownersOf(5), ElementsAre(3, 7));
    EXPECT_EQ(jsonText(bindings.toJson()), R"([{"child":7,"pose":5},{"child":3,"pose":5}])");
    EXPECT_TRUE(bindings.unbind(3, 5));
    EXPECT_FALSE(bindings.unbind(3, 5));
    EXPECT_FALSE(bindings.isBound(3));
}

TEST_F(PoseLoadingTest, a_unified_image_takes_its_members_along) {
    EXPECT_TRUE(bindChild(document, 1, 5));
    cages.followRig("cage_1", {{9, 9}, {9, 9}});  // the head turns
    takeChanged();
    EXPECT_TRUE(bindChild(document, 7, 5));
    // 7 takes over from its member 1, so both are reported, and the cage leaves the turned shape
    // (9, 9) for the deltas it had before.
    EXPECT_THAT(takeChanged(), ElementsAre(7, 1));
    EXPECT_FALSE(bindings.isBound(1));
    EXPECT_THAT(cages.cageById("cage_1")->controlDeltas(), ElementsAre(QPointF(5, 5), QPointF(6, 6)));
    EXPECT_FALSE(bindChild(document, 1, 5));
}

TEST_F(PoseLoadingTest, corrections_of_older_projects_go_into_the_keyframes) {
    // The keyframe's direction (0.32, 0.12) is about 0.028 from the correction at (0.3, 0.1) and
    // about 0.082 from the one at (0.4, 0.1); the residual of the nearer one becomes the override
    // for layer 1. Pose 6 has no keyframe to take its correction, and none is made.
    keyframes.setKeyframes(5, {{.id = "a", .dir = {0.32, 0.12}}});
    applyLegacyCorrections(keyframes, parseJson(R"([{"pose":5,"child":1,"corrections":[
        {"dir":[0.3,0.1],"residual":[[1,2]]},{"dir":[0.4,0.1],"residual":[[8,8]]}]},
        {"pose":6,"child":1,"corrections":[{"dir":[0,0],"residual":[]}]}])"));
    EXPECT_EQ(keyframes.keyframesOf(5)[0].overrides, (LayerDeltas{{1, {{1, 2}}}}));
    EXPECT_THAT(keyframes.keyframesOf(6), IsEmpty());
}

TEST_F(PoseLoadingTest, files_hold_the_shape_of_bound_layers_apart) {
    bindings.bind(1, 5);
    auto& offsets = document.part<AuthoredOffsets>();
    EXPECT_EQ(jsonText(AuthoredOffsets::of(document).toJson()), R"({"1":[[5.0,5.0],[6.0,6.0]]})");
    offsets.replaceFromJson(parseJson(R"({"7a":[[1,1]],"1":[[1,2],[3,4]]})"));
    offsets.giveToCages(document);
    EXPECT_THAT(cages.cageById("cage_1")->ownDeltas(), ElementsAre(QPointF(1, 2), QPointF(3, 4)));
    // The offsets from the file count for one call only: after this second one the cage of the
    // bound layer 1 is at rest.
    offsets.giveToCages(document);
    EXPECT_TRUE(cages.cageById("cage_1")->isAtRest()) << "the rest was the pose's";
}

TEST_F(PoseLoadingTest, prunes_everything_together) {
    bindings.bind(1, 5);
    bindings.bind(2, 5);
    bindings.bind(2, 6);
    bindings.bind(3, 6);
    keyframes.setKeyframes(5, {{.id = "a"}});
    keyframes.setKeyframes(6, {{.id = "b", .overrides = {{2, {}}, {3, {}}}}});
    document.part<EyeKeyframeStore>().setKeyframes(1, {{}});
    takeChanged();

    // The kept ids lack 3 and 5. With pose 5 go its keyframes and the bindings of 1 and 2 to it,
    // with layer 3 its binding to 6 and its override there, so that only 2 to 6 remains.
    prunePoseRecords(document, {1, 2, 6});
    EXPECT_THAT(takeChanged(), ElementsAre(1, 2, 3));
    EXPECT_EQ(bindings.posesByChild(), (PoseBindings::PosesByChild{{2, {6}}}));
    EXPECT_EQ(keyframes.lists().size(), 1u);
    EXPECT_EQ(keyframes.keyframesOf(6)[0].overrides, (LayerDeltas{{2, {}}}));
    EXPECT_EQ(document.part<EyeKeyframeStore>().lists().size(), 1u);
    prunePoseRecords(document, {1, 2, 6});
    EXPECT_THAT(takeChanged(), IsEmpty());
}

TEST_F(PoseLoadingTest, layers_that_a_project_lacks_leave_the_tree) {
    document.layers.insertLayer(std::make_unique<ImageLayer>(LayerFields{.id = 8}), 4, 0);
    document.layers.insertLayer(std::make_unique<PoseLayerNode>(LayerFields{.id = 9}), 4, 0);
    const LayerList& roots = document.layers.document()->rootLayers;
    const SpecialLayerIds special = collectSpecialLayerIds(roots);
    EXPECT_THAT(special.poseLayers, ElementsAre(9, 5, 6));
    EXPECT_THAT(special.unifiedImages, ElementsAre(7));

    pruneMissingLayers(document.layers, {2, 5});
    std::vector<int> left;
    forEachLayer(roots, [&](const LayerNode& layer) { left.push_back(layer.id); });
    EXPECT_THAT(left, ElementsAre(2, 4, 5));
    EXPECT_FALSE(document.layers.layerNodeById(8));
    // Removed ids aren't given out again: 9 was the highest, so the next is 10.
    EXPECT_EQ(document.layers.newLayerId(), 10);
}

}  // namespace
}  // namespace quillo
