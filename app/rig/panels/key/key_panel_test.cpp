/*
 * Walks the key card through its main path in one session: a first package appears, a key is
 * captured, an expression is bound to the centre and the step count is raised. It then checks that
 * the input state accepts the key and that the list of pairs shows the result.
 */
#include "app/rig/panels/key/key_panel.h"

#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/rig/keys/rig_input_state.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/panels/key/key_pairs_panel.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

TEST(KeyPanel, bindsAKeyToAnExpression) {
    TestEditingSession session;
    useBuiltAssets();
    session.document.part<ExpressionList>().add({.id = "smile", .name = "Smile"});
    KeyPanel panel(session.context);
    ShownPanel shown(panel, {1100, 360});
    const auto package = [&]() -> const KeyPackage& { return session.document.part<KeyPackageList>().packages().front(); };
    EXPECT_EQ(session.document.part<KeyPackageList>().packages().size(), 1u) << "there is one to begin with";
    EXPECT_TRUE(session.commands.undoList().empty());

    shown.press("Add key");
    // Escape ends the capture without adding a key, so the button has to be pressed again below.
    QTest::keyClick(&panel, Qt::Key_Escape);
    shown.settle();
    EXPECT_TRUE(package().keys.empty());
    shown.press("Add key");
    EXPECT_TRUE(shown.says("Press a key"));
    QTest::keyClick(&panel, Qt::Key_Q);
    shown.settle();
    EXPECT_THAT(package().keys, ElementsAre("q"));
    EXPECT_TRUE(shown.says("Add key"));

    shown.press("Smile");
    // Smile was chosen just before, so the button points the slot at that expression and does not
    // capture the editor state.
    shown.press("Bind");  // of the first direction, the centre
    EXPECT_EQ(package().sampleForSlot({0, 0})->exprId, "smile");
    shown.press("Step");
    shown.press("+");
    // A new package starts at 5 steps, and one press of the button makes it 6.
    EXPECT_EQ(package().steps, 6);

    auto& input = session.context.part<RigInputState>();
    EXPECT_TRUE(input.keyDown("q", false));
    KeyPairsPanel pairs(session.context);
    ShownPanel list(pairs);
    // The key is stored as "q" but shown in upper case, followed by the lower-case name of the
    // gesture.
    EXPECT_TRUE(list.says("Q · step")) << list.texts().join(", ").toStdString();
}

}  // namespace
}  // namespace quillo
