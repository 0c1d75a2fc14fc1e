/*
 * Drives the panel through its visible controls, first with a selection and then with canvas
 * picks, and checks the bindings and the active tool after each step.
 */
#include "app/rig/panels/binding/pose_binding_panel.h"

#include <gmock/gmock.h>

#include "app/rig/binding/pose_bind_pick_tool.h"
#include "app/rig/mesh/pictured_layer_testing.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

TEST(PoseBindingPanel, bindsWhatIsSelectedOrPicked) {
    PictureSession session;
    useBuiltAssets();
    session.add(std::make_unique<PoseLayerNode>(LayerFields{.id = 1, .name = "Head"}));
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 2, .name = "Hair"}));
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 3, .name = "Ear"}));
    const auto bound = [&] { return session.document.part<PoseBindings>().ownersOf(1); };
    PoseBindingPanel panel(session.context);
    ShownPanel shown(panel, {640, 240});
    EXPECT_TRUE(shown.says("Pick or select image layers to bind"));

    session.document.selection.setAll({1, 2});
    shown.settle();
    EXPECT_TRUE(shown.says("Hair"));
    EXPECT_FALSE(shown.says("Ear"));

    shown.press("Select layers");
    EXPECT_EQ(session.workspace.tool(), AppTool::poseBindPick);
    // Hair is still selected, but picking has begun with no picks, and the selection doesn't count
    // then.
    EXPECT_FALSE(shown.says("Hair"));
    session.context.part<PoseBindPicks>().set({3, 2});
    shown.settle();
    EXPECT_TRUE(shown.says("Ear"));
    KControl* bind = nullptr;  // not the heading, which says the same
    for (KControl* control : panel.findChildren<KControl*>())
        if (control->isVisible() && control->info().label == "Bind" && control->isTappable()) bind = control;
    bind->press();
    shown.settle();
    EXPECT_THAT(bound(), ElementsAre(2, 3));
    // Binding the picks also ends picking.
    EXPECT_EQ(session.workspace.tool(), AppTool::select);

    shown.press("Remove");
    EXPECT_THAT(bound(), ElementsAre(3));
    // The first undo brings back the removed binding, which makes two again; the second takes back
    // just one of the two binds. Were both bound in one step, none would be left.
    session.commands.undo();
    session.commands.undo();
    EXPECT_EQ(bound().size(), 1u) << "each layer is bound in a step of its own";
}

}  // namespace
}  // namespace quillo
