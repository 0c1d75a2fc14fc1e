/*
 * Checks physics from three sides: the tuning preview on a real engine body, the clipboard text of
 * the settings, and the editor with its undo steps. The preview tests build a hanging chain and
 * run it, while the curve measures get a short hand-made curve whose results can be worked out on
 * paper. The editor tests share a session with one image layer and one cage, and mostly check what
 * is left in the model and in the undo list.
 */
#include <gmock/gmock.h>

#include <chrono>

#include "app/animation/model/physics_model_store.h"
#include "app/animation/physics/physics_editor.h"
#include "app/animation/physics/physics_settings_block.h"
#include "app/animation/physics/physics_tune_preview.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr int kBraid = 4;

/// A braid of `count` nodes, hanging from the first one.
PhysicsModel braid(int count, bool isPinned = true) {
    PhysicsModel model;
    model.layerId = kBraid;
    for (int i = 0; i < count; ++i) {
        PhysicsNode node;
        node.point = {50, 20.0 * i};
        node.fixed = i == 0 && isPinned;
        model.addNode(node);
        // The first round passes -1, so linkNodes has to put up with an index that has no node.
        model.linkNodes(i - 1, i);
    }
    return model;
}

PhysicsTuneResult test(const PhysicsModel& model, int node, PreviewInput signal = PreviewInput::step) {
    // Amplitude and speed come from the model itself, so a longer or stiffer chain is driven
    // farther or faster.
    const TuneRanges ranges = tuneRanges(model, node);
    return physicsTunePreview(builtEngine().engine, model, node,
                              {.signal = signal, .amplitude = ranges.amplitude, .speed = ranges.speed});
}

TEST(PhysicsTunePreview, ABraidFollowsItsRootAndSettles) {
    const PhysicsModel model = braid(6);
    const PhysicsTuneResult result = test(model, 3);
    // The reach of 100 gives an amplitude of 50 and a ramp of 0.25 / frequency. From a frequency
    // of 1 upwards that stays within the shortest test: 2.5 seconds, or 150 frames.
    ASSERT_EQ(result.frames.size(), 150u);
    EXPECT_EQ(result.nodes, 6);
    EXPECT_THAT(result.driven, ElementsAre(0));
    EXPECT_EQ(result.links.size(), 5u);
    EXPECT_NEAR(result.input.back(), 50, 1e-9);
    EXPECT_NEAR(result.response.back(), 50, 5);
    EXPECT_GT(result.lag, 0);

    PhysicsModel stiff = model;
    // The stiffer chain is also driven faster, but lag counts from the input's own halfway point,
    // so the two can be compared.
    stiff.params = PhysicsParams{{.frequency = 12, .damping = 1}};
    EXPECT_LT(test(stiff, 3).lag, result.lag);
}

TEST(PhysicsTunePreview, SaysNothingWhereNothingMoves) {
    PhysicsModel pinned = braid(2);
    pinned.nodes[1].fixed = true;
    // Three ways to have no node to watch: a chain of one, an index past the end, and a group in
    // which every node is fixed.
    for (const PhysicsTuneResult& result : {test(braid(1), 0), test(braid(3), 7), test(pinned, 0)}) {
        EXPECT_THAT(result.frames, IsEmpty());
        EXPECT_TRUE(std::isnan(result.lag));
    }
}

TEST(PhysicsTunePreview, ReadsTheCurve) {
    // Half of the final input is 5, which the input reaches at frame 1 and the swing at frame 3.
    // The peak of 16 over the end of 10 is 1.6. Frame 4 is the last one more than 0.5 away from
    // 10, and the swing changes sides twice: below, above, below.
    const std::vector<double> input{0, 10, 10, 10, 10, 10}, swing{0, 0, 4, 16, 8, 10};
    EXPECT_DOUBLE_EQ(tuneLag(swing, input), 2.0 / 60);
    EXPECT_DOUBLE_EQ(tuneOvershoot(swing), 1.6);
    EXPECT_DOUBLE_EQ(tuneSettleTime(swing), 5.0 / 60);
    EXPECT_EQ(tuneOscillations(swing), 2);
}

TEST(PhysicsSettingsBlock, ReadsOnlyItsOwn) {
    PhysicsParams params{{.sag = 3}};
    params.settle = 0.5;
    EXPECT_EQ(parsePhysicsSettingsBlock(physicsSettingsBlockText(params)), params);
    // Fields that the text leaves out keep their defaults.
    EXPECT_EQ(parsePhysicsSettingsBlock(R"({"vantorPhysicsSettings":{"sag":3}})"), PhysicsParams{{.sag = 3}});
    for (const char* other : {"", "words", "[1]", "{}", R"({"vantorPhysicsSettings":3})",
                              R"({"vantorPhysicsSettings":{"sag":"x"}})"})
        EXPECT_EQ(parsePhysicsSettingsBlock(other), std::nullopt) << other;
}

struct Studio : TestEditingSession {
    PhysicsEditor& editor = context.part<PhysicsEditor>();

    Studio() {
        add(std::make_unique<ImageLayer>(LayerFields{.id = kBraid, .width = 100, .height = 100}, true));
        document.part<MeshStore>().putCage(Cage("cage", kBraid, {{0, 0}, {40, 0}, {40, 40}}, {{0, 1}, {1, 2}}, {}, {}));
        document.selection.select(kBraid);
    }
    const std::vector<PhysicsNode>& nodes() { return editor.model()->nodes; }
    CageHandleRef handle(int point) { return *editor.handleRefAt({kBraid, point}); }
};

// Each new node is linked to the one before it, and only the first is fixed.
TEST(PhysicsEditor, ABraidIsPlacedNodeByNode) {
    Studio studio;
    for (const QPointF point : {QPointF(0, 10), QPointF(0, 30), QPointF(0, 50)}) studio.editor.addNode(point);
    EXPECT_TRUE(studio.nodes()[0].fixed);
    EXPECT_FALSE(studio.nodes()[1].fixed);
    EXPECT_THAT(studio.nodes()[1].links, ElementsAre(0, 2));
    double weight = 0;
    for (const PhysicsAnchor& anchor : studio.nodes()[2].anchors) weight += anchor.weight;
    EXPECT_NEAR(weight, 1, 1e-9);

    EXPECT_TRUE(studio.editor.removeSelectedNodes());
    EXPECT_EQ(studio.editor.focusedNodeIndex(), 1);
    studio.commands.undo();
    EXPECT_EQ(studio.nodes().size(), 3u);
}

TEST(PhysicsEditor, CagePointsCarryNodes) {
    Studio studio;
    // The middle point is picked first on purpose: links made in the order of picking would give
    // it one link, those along the cage's edges give it two.
    for (const int point : {1, 0, 2}) studio.editor.select(studio.handle(point), true);
    studio.editor.setPhysicsOnHandles(true);
    ASSERT_EQ(studio.nodes().size(), 3u);
    EXPECT_EQ(std::ranges::count(studio.nodes(), true, &PhysicsNode::fixed), 1);
    const int middle = *studio.editor.model()->indexOfNodeBoundTo(studio.handle(1));
    EXPECT_EQ(studio.nodes()[std::size_t(middle)].links.size(), 2u);
    studio.editor.setPhysicsOnHandles(false);
    EXPECT_THAT(studio.nodes(), IsEmpty());
    EXPECT_EQ(studio.commands.undoList().size(), 2u);
}

TEST(PhysicsEditor, ADragIsOneStepOrNone) {
    Studio studio;
    studio.editor.addNode({0, 10});
    const std::size_t before = studio.commands.undoList().size();
    // These two changes stand for a drag in progress; the whole change after them closes it as a
    // single undo step, and repeating it with equal values adds none.
    for (const double sag : {20.0, 30.0}) studio.editor.applyParams({{.sag = sag}});
    studio.editor.applyParams(studio.editor.params(), PhysicsEditor::Change::whole);
    EXPECT_EQ(studio.commands.undoList().size(), before + 1);
    studio.editor.applyParams(studio.editor.params(), PhysicsEditor::Change::whole);
    EXPECT_EQ(studio.commands.undoList().size(), before + 1);

    studio.editor.applyParams({{.sag = 5}});
    studio.editor.revertEdit();
    // Reverting goes back to the last recorded value, 30, not to the state before the first
    // change.
    EXPECT_EQ(studio.editor.params().sag, 30);
    studio.commands.undo();
    EXPECT_EQ(studio.editor.model()->params, std::nullopt);

    studio.editor.setOwnSettings(true);
    EXPECT_EQ(studio.nodes()[0].mass, 1);
}

}  // namespace
}  // namespace quillo
