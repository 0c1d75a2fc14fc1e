/*
 * Checks that copy, cut and paste fit into the undo history next to other edits. After every step
 * the whole document is written to Json and appended to kept; the test then walks the history back
 * and forth and compares the document with the snapshot of that step. This works only if each
 * undoable step adds exactly one snapshot.
 */
#include "app/document/clipboard/layer_edit_service.h"

#include <gmock/gmock.h>

#include "app/document/commands/closure_command.h"
#include "app/document/project/full_document_testing.h"
#include "app/document/project/layer_clipboard.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/model/live/pose_layer_registry.h"

using namespace quillo;
using namespace quillo::full_document;

namespace {

struct LayerEditServiceTest : testing::Test {
    LayerEditServiceTest() {
        addRecordSections(sections);
        addLayers(document);
        addPixels(session.pixels);
        addRig(document);
        for (const int layer : {kFace, kHead}) document.part<PoseLayerRegistry>().setResidual(layer, movedBy(12));
        kept.push_back(keep());
    }

    /// All that a file holds of the layers and their rig.
    Json keep() {
        Json all = sections.write(document);
        // Adds the ids of root layers with a residual; only its presence is compared, not its
        // values.
        for (const auto& layer : document.layers.document()->rootLayers)
            if (document.part<PoseLayerRegistry>().residualOf(layer->id)) all["sculpted"].push_back(layer->id);
        return all;
    }
    void paste() {
        ASSERT_TRUE(edits.pasteLayers());
        kept.push_back(keep());
    }
    void renameClips(const char* name) {
        auto& clips = document.part<ClipStore>();
        const ClipStore::ClipsByLayer before = clips.clipsByLayer();
        session.commands.push(std::make_unique<ClosureCommand>(
            [&clips, name] {
                // The id is passed as a copy of its own, so that it doesn't refer into the clip
                // being edited.
                for (const AnimationClip* clip : clips.allClips())
                    clips.update(QString(clip->id), [&](AnimationClip& edited) { edited.name = name; });
            },
            [&clips, before] { clips.restore(before); }));
        kept.push_back(keep());
    }

    TestEditingSession session;
    // Refers into session, which must therefore be declared first.
    DocumentState& document = session.document;
    ProjectSections sections;
    LayerClipboard clipboard;
    LayerEditService edits{session.context, clipboard};
    // kept[0] is the untouched document, so there is one snapshot more than there are undo steps:
    // 11 and 10 at the end of the edits.
    std::vector<Json> kept;  // after each step
};

TEST_F(LayerEditServiceTest, APasteIsOneStepAmongOthers) {
    renameClips("Before");
    ASSERT_TRUE(session.context.part<ExpressionController>().select("smile"));
    // Selecting an expression is an undo step as well and needs its snapshot.
    kept.push_back(keep());
    for (const int layer : {kEye, kGroup, kUnified, kHead}) {
        document.selection.select(layer);
        ASSERT_TRUE(edits.copyLayer());
        paste();
    }
    renameClips("After");
    document.selection.select(kGroup);
    ASSERT_TRUE(edits.cutLayer());
    kept.push_back(keep());
    paste();
    document.selection.select(kFace);
    paste();

    CommandStack& commands = session.commands;
    ASSERT_EQ(commands.undoList().size(), kept.size() - 1);
    // The second round starts from pasted layers that a redo brought back, which must be as good
    // as the first ones.
    for (int round = 0; round < 2; ++round) {
        // Counts down from 9 to 0; the test before the decrement keeps the unsigned index from
        // wrapping.
        for (std::size_t step = kept.size() - 1; step-- > 0;) {
            commands.undo();
            EXPECT_TRUE(keep() == kept[step]) << "undone to step " << step;
        }
        for (std::size_t step = 1; step < kept.size(); ++step) {
            commands.redo();
            EXPECT_TRUE(keep() == kept[step]) << "redone to step " << step;
        }
    }
    commands.undo();
    EXPECT_EQ(document.selection.primaryId(), kFace) << "or the next paste goes elsewhere";
    EXPECT_TRUE(document.selection.contains(kFace));
}

}  // namespace
