/*
 * Copies layers out of the full test document, pastes them into the same or another document, and
 * compares the results with the originals. The cases follow the ties between layers: those inside
 * the copy must lead to the new ids, those to layers outside it must go. Cutting is checked
 * through the saved form of the document, before the edit and after its undo.
 */
#include "app/document/project/layer_clipboard.h"

#include <gmock/gmock.h>

#include "app/document/commands/command_stack.h"
#include "app/document/project/full_document_testing.h"
#include "app/rig/model/poses/pose_bindings.h"

using namespace quillo;
using namespace quillo::full_document;
using testing::ElementsAre;
using testing::Pair;
using testing::UnorderedElementsAre;

namespace {

struct LayerClipboardTest : testing::Test {
    LayerClipboardTest() { fillDocument(editor); }

    // Relies on a paste selecting its first new layer. Call it after pasting a group: the
    // selection and the cast are dereferenced without a check.
    const GroupLayer& pastedGroup(TestEditor& from) {
        return *layerAs<GroupLayer>(from.document.layers.layerNodeById(*from.document.selection.primaryId()));
    }
    LayerClipboard copy(int layer) { return copyLayer(editor.document, editor.pixels, layer); }

    TestEditor editor;
    DocumentState& document = editor.document;
};

TEST_F(LayerClipboardTest, AGroupPastedTwiceHasItsOwnRig) {
    const LayerClipboard clipboard = copy(kGroup);
    // The face lies outside the group, yet the eye clips to it, "smile" moves it and the editor
    // group holds it. The order of the list is checked, too.
    EXPECT_THAT(clipboard.skipped, ElementsAre("Clip", "Unified layer", "Editor Groups", "Eye Keyframe", "Expression Smile"))
        << "ties to others, and what no copy holds";

    std::vector<int> eyes;
    // The same clipboard is used for both rounds, so a paste that altered it or reused its ids
    // would show in the second.
    for (int round = 0; round < 2; ++round) {
        pasteLayerClipboard(document, editor.pixels, clipboard);
        const GroupLayer& group = pastedGroup(editor);
        EXPECT_EQ(group.name, "Features (copy)");
        ASSERT_EQ(group.children.size(), 2u);
        const LayerNode &eye = *group.children[0], &mouth = *group.children[1];
        EXPECT_EQ(mouth.name, "Mouth");
        eyes.push_back(eye.id);

        auto& looks = document.layers.looks();
        // The original offset is (3.5, -1), and a paste beside the original shifts it by 20 both
        // ways.
        EXPECT_EQ(looks.offsetOf(eye.id).value(), QPointF(23.5, 19));
        EXPECT_EQ(looks.blendModeOf(eye.id).value(), LayerBlendMode::screen);
        // The original clips to the face and the mouth. The face wasn't copied, so just the mouth
        // is left, under its new id.
        EXPECT_THAT(looks.clipTargetsOf(eye.id).value(), ElementsAre(mouth.id));
        // Compares the records themselves, not their bytes: both layers share one.
        EXPECT_EQ(editor.pixels.get(eye.id), editor.pixels.get(kEye));
        EXPECT_EQ(document.meshes.of(eye.id)->vertices(), document.meshes.of(kEye)->vertices());

        const Cage* cage = document.part<MeshStore>().firstCageOfLayer(eye.id);
        ASSERT_TRUE(cage);
        EXPECT_EQ(cage->id(), QStringLiteral("cage_%1").arg(eye.id));
        EXPECT_EQ(cage->controlDeltas(), movedBy(kEye));

        const auto& expressions = document.part<ExpressionList>().expressions();
        // "smile" is first in the list and said nothing of the new eye before the paste, which has
        // to add this entry.
        EXPECT_TRUE(expressions.front().appearance.visibility.get(eye.id)) << "or hiding it lasts";
        const ExpressionKeyframe& wink = expressions.back();
        EXPECT_EQ(wink.name, "Wink");
        EXPECT_THAT(wink.deltas, ElementsAre(Pair(eye.id, movedBy(7))));
        EXPECT_THAT(wink.clipTargets, ElementsAre(Pair(eye.id, ElementsAre(mouth.id))));

        const auto& clips = document.part<ClipStore>().clipsOfLayer(eye.id);
        ASSERT_EQ(clips.size(), 1u);
        EXPECT_NE(clips[0].id, "blink");
        EXPECT_EQ(clips[0].triggerSettings.exprId, wink.id);
        EXPECT_THAT(clips[0].keys[1].deltas, ElementsAre(Pair(eye.id, movedBy(9))));
    }
    EXPECT_NE(eyes[0], eyes[1]);
    // "smile" and "wink" from the start, and one copy of "wink" for each round.
    EXPECT_EQ(document.part<ExpressionList>().expressions().size(), 4u);

    // Changes the cage of the first copy to prove that the second doesn't share its offsets.
    document.part<MeshStore>().setCageDeltas(QStringLiteral("cage_%1").arg(eyes[0]), movedBy(99));
    EXPECT_EQ(*document.part<MeshStore>().firstCageDeltasOfLayer(eyes[1]), movedBy(kEye));
    EXPECT_TRUE(document.part<DocumentFileState>().isModified());
}

TEST_F(LayerClipboardTest, APoseLayerComesWithWhatFollowsIt) {
    const LayerClipboard clipboard = copy(kHead);
    TestEditor other;
    // Has to pass without an open document and add nothing.
    pasteLayerClipboard(other.document, other.pixels, clipboard);  // no document is open
    other.document.layers.setDocument(LayerDocument{.width = 10, .height = 10});
    pasteLayerClipboard(other.document, other.pixels, clipboard);

    std::map<QString, int> ids;
    std::vector<QString> names;
    for (const auto& layer : other.document.layers.document()->rootLayers)
        ids[layer->name] = layer->id, names.push_back(layer->name);
    // The eye and the mouth come without their group, as layers side by side, and no name gets the
    // "(copy)" that a pasted group has.
    EXPECT_THAT(names, ElementsAre("Head", "目 \"left\"", "Mouth", "Both", "Face"));

    const auto& bindings = other.document.part<PoseBindings>();
    EXPECT_THAT(bindings.ownersOf(ids["Head"]), UnorderedElementsAre(ids["Face"], ids["Both"]));
    const auto* both = layerAs<UnifiedImageLayer>(other.document.layers.layerNodeById(ids["Both"]));
    EXPECT_EQ(both->memberLayerIds, (OrderedSet<int>{ids["Mouth"], ids["目 \"left\""]}));
    const auto& keyframes = other.document.part<PoseKeyframeStore>().keyframesOf(ids["Head"]);
    ASSERT_EQ(keyframes.size(), 2u);
    EXPECT_THAT(keyframes[1].overrides, ElementsAre(Pair(ids["Face"], movedBy(3))));
    // The cage's own offsets are compared, without what the pose layer adds to them.
    EXPECT_EQ(other.document.part<MeshStore>().firstCageOfLayer(ids["Face"])->ownDeltas(), movedBy(kFace));
    EXPECT_EQ(other.document.layers.looks().offsetOf(ids["Face"]).value(), QPointF());
}

TEST_F(LayerClipboardTest, ALayerWithoutWhatItRidesOnHasItsShape) {
    pasteLayerClipboard(document, editor.pixels, copy(kFace));
    const int face = *document.selection.primaryId();
    ASSERT_FALSE(document.part<PoseBindings>().isBound(face));
    // The copy isn't bound to the head, so its shape has to be in its own cage. Four zero offsets
    // would mean a cage at rest.
    EXPECT_NE(*document.part<MeshStore>().firstCageDeltasOfLayer(face), std::vector<QPointF>(4));
}

TEST_F(LayerClipboardTest, WhatATriggerNamesButWasNotCopiedIsForgotten) {
    const LayerClipboard clipboard = copy(kEye);  // "Wink" also names the mouth
    pasteLayerClipboard(document, editor.pixels, clipboard);
    EXPECT_EQ(document.part<ClipStore>().clipsOfLayer(*document.selection.primaryId()).at(0).triggerSettings.exprId,
              "");
}

TEST_F(LayerClipboardTest, CutIsOneUndoStep) {
    CommandStack commands;
    LayerClipboard clipboard;
    // Nothing is selected yet, so there is nothing to cut.
    EXPECT_FALSE(cutSelectedLayer(document, editor.pixels, commands, clipboard));
    // Canonical JSON gives equal documents equal bytes, so one comparison covers what the sections
    // save. Pixels aren't part of it.
    const auto state = [&] { return encodeCanonicalJson(editor.sections.write(document)); };
    const QByteArray before = state();

    document.selection.select(kGroup);
    EXPECT_TRUE(cutSelectedLayer(document, editor.pixels, commands, clipboard));
    EXPECT_EQ(clipboard.layers.size(), 3u);
    EXPECT_FALSE(document.layers.layerNodeById(kEye));
    commands.undo();
    EXPECT_EQ(state(), before);
    EXPECT_EQ(document.selection.primaryId(), kGroup);
}

}  // namespace
