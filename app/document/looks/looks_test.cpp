/*
 * Runs the two editors of layer looks against a small session and checks what the layers show,
 * what the undo list holds and whether the file counts as modified. Each test is one long story: a
 * step starts from the targets, selection and undo steps that the earlier ones left, so moving or
 * dropping a step changes what the later ones expect. Picks for clipping arrive through the
 * session's selection, whereas opacity and blend mode are set on the editor directly.
 */
#include <gmock/gmock.h>

#include "app/document/looks/clip_target_editor.h"
#include "app/document/looks/layer_looks_editor.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/editing_session_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

/// Images 1, 2 and 3, of which 3 lies in group 4, and the unified image 5 of 1 and 2.
struct Layers : TestEditingSession {
    Layers() {
        for (const int id : {1, 2}) add(std::make_unique<ImageLayer>(LayerFields{.id = id}));
        auto group = std::make_unique<GroupLayer>(LayerFields{.id = 4});
        group->children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 3}));
        add(std::move(group));
        add(std::make_unique<UnifiedImageLayer>(LayerFields{.id = 5}, OrderedSet<int>{1, 2}));
    }
    std::vector<int> targets() { return document.layers.looks().clipTargetsOf(1).value(); }
};

TEST(ClipTargetEditor, clipsToWhatIsSelectedUntilItEnds) {
    Layers session;
    auto& editor = session.context.part<ClipTargetEditor>();
    LayerSelection& selection = session.document.selection;
    selection.select(1);
    editor.start(1);
    EXPECT_THAT(session.targets(), ElementsAre());  // not to itself
    selection.select(4);
    // Group 4 stands for image 3, and the unified image 5 for images 1 and 2. Image 1 can't be
    // clipped to itself, so 3 and 2 are left, in the order of the picks.
    selection.select(5, true);
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));
    editor.finish();
    EXPECT_EQ(editor.layer(), std::nullopt);
    // The picks had moved the selection to 4 and 5; finishing brings it back to the clipped layer.
    EXPECT_EQ(selection.firstId(), 1);
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));

    auto& files = session.document.part<DocumentFileState>();
    files.markSaved();
    // Starting again changes nothing by itself: the targets stay until the first pick, and the
    // saved file stays unmodified.
    editor.start(1);
    EXPECT_THAT(session.targets(), ElementsAre(3, 2)) << "an autosave holds what is seen";
    EXPECT_FALSE(files.isModified());
    editor.finish();  // nothing was picked
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));
    editor.start(1);
    selection.select(2);
    EXPECT_TRUE(files.isModified());
    editor.cancel();
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));
    // The one step is that of the first finish. Neither the finish without a pick nor the
    // cancelled round added another.
    EXPECT_EQ(session.commands.undoList().size(), 1u);

    editor.start(5);  // clips what it is made of
    selection.select(3);
    editor.finish();
    EXPECT_THAT(session.targets(), ElementsAre(3));
    EXPECT_THAT(session.document.layers.looks().clipTargetsOf(2).value(), ElementsAre(3));
    // Images 1 and 2 were clipped in one step, so a single undo is enough.
    session.commands.undo();
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));

    editor.clear(1);
    EXPECT_THAT(session.targets(), ElementsAre());
    session.commands.undo();
    EXPECT_THAT(session.targets(), ElementsAre(3, 2));
    // This undo reaches the very first finish, before which image 1 had no targets.
    session.commands.undo();
    EXPECT_THAT(session.targets(), ElementsAre());

    editor.start(1);
    selection.select(3);
    session.workspace.chooseTool(AppTool::ffd);
    EXPECT_EQ(editor.layer(), 1);
    // Another tool leaves the picking active, but this workspace ends it and keeps the pick as an
    // undo step. The selection of 2 below therefore no longer reaches the targets.
    session.workspace.enterWorkspace(AppMode::rig);  // where no pick is seen
    selection.select(2);
    EXPECT_THAT(session.targets(), ElementsAre(3));
    EXPECT_EQ(session.commands.undoList().size(), 1u);
}

TEST(LayerLooksEditor, changesSeveralLayersInOneStep) {
    Layers session;
    auto& editor = session.context.part<LayerLooksEditor>();
    const std::vector<int> all{1, 2, 3};
    const auto opacityOf = [&](int layer) { return session.document.layers.looks().opacityOf(layer, 1).value(); };
    // The opacities 0.2, 0.5 and 0.5 add up to 1.2, which gives the mean of 0.4 for three images.
    for (const int layer : all) session.document.layers.looks().opacityOf(layer, 1).set(layer == 1 ? 0.2 : 0.5);
    EXPECT_DOUBLE_EQ(editor.averageOpacity(all), 0.4);
    EXPECT_THAT(editor.imagesOf(5), ElementsAre(1, 2));

    editor.beginOpacity(all);
    editor.setOpacity(0.7);
    editor.setOpacity(0.5);
    editor.commitOpacity();
    EXPECT_DOUBLE_EQ(editor.averageOpacity(all), 0.5);
    // A drag that sets no value leaves no undo step, so the count below stays at one.
    editor.beginOpacity(all);
    editor.commitOpacity();
    EXPECT_EQ(session.commands.undoList().size(), 1u);
    session.commands.undo();
    // The undo skips the 0.7 seen during the drag and gives the image its own value from before
    // it, not the mean.
    EXPECT_EQ(opacityOf(1), 0.2);

    editor.setBlendMode({1}, LayerBlendMode::multiply);
    EXPECT_EQ(editor.commonBlendMode(all), std::nullopt);
    editor.setBlendMode(all, LayerBlendMode::multiply);
    EXPECT_EQ(editor.commonBlendMode(all), LayerBlendMode::multiply);
    session.commands.undo();
    // Only the second change is undone. Image 1 was set to multiply by the first one and still is,
    // so just 2 and 3 are asked.
    EXPECT_EQ(editor.commonBlendMode({2, 3}), LayerBlendMode::normal);
}

}  // namespace
}  // namespace quillo
