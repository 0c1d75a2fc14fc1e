/*
 * Checks that the pad's mapping can be reversed, and drives the whole panel through its visible
 * labels to see that edits reach the shared parameters or the focused node as they should.
 */
#include <gmock/gmock.h>

#include "app/animation/panels/physics/physics_panel.h"
#include "app/animation/panels/physics/physics_tune_view.h"
#include "app/animation/physics/physics_editor.h"
#include "app/engine/bindings/engine_worker_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

// A position must give back its frequency and damping, or points would creep at each rebuild. The
// left strip is the exception: all of it means a frequency of 0, so 0.05 does not come back as a
// small one.
TEST(PhysicsPad, HoldsFrequencyAndDamping) {
    for (const double frequency : {0.25, 1.4, 60.0}) {
        const FrequencyDamping back = padToFrequencyDamping({frequencyToPadX(frequency), dampingToPadY(0.5)});
        EXPECT_NEAR(back.frequency, frequency, 1e-9);
        EXPECT_NEAR(back.damping, 0.5, 1e-9);
    }
    EXPECT_EQ(frequencyToPadX(0), 0);
    EXPECT_EQ(padToFrequencyDamping({0.05, 1}).frequency, 0);
}

TEST(PhysicsPanel, TunesTheBodyAndSingleNodes) {
    TestEditingSession studio;
    EngineWorkerService workers(builtEnginePath());
    studio.context.parts.lend(workers);
    studio.add(std::make_unique<ImageLayer>(LayerFields{.id = 4, .width = 100, .height = 100}, true));
    studio.document.selection.select(4);
    auto& editor = studio.context.part<PhysicsEditor>();
    for (const double y : {0.0, 30.0, 60.0}) editor.addNode({50, y});

    PhysicsPanel panel(studio.context);
    ShownPanel shown(panel, {1400, 300});
    // The test of the motion is answered by a worker, so the figure appears only some time after
    // the panel is shown.
    EXPECT_TRUE(QTest::qWaitFor([&] { return shown.says("3"); }));  // nodes that answered the test
    EXPECT_TRUE(shown.says("Select a layer that has a cage first")) << "they carry nothing";
    shown.type("Sag", "40");
    EXPECT_EQ(editor.params().sag, 40);
    shown.press("Own values");
    shown.type("Sag", "5");
    // The same slider now writes 5 to the node, and the shared sag must still be 40.
    EXPECT_EQ(editor.params().sag, 40);
    EXPECT_EQ(editor.focusedNode()->sag, 5);
    shown.press("Pinned");
    EXPECT_TRUE(editor.focusedNode()->fixed);
    // Three added nodes, the shared sag, the switch to own values, the own sag and the pin make
    // seven, so each edit is exactly one step.
    EXPECT_EQ(studio.commands.undoList().size(), 7u);

    panel.resize(1100, 150);  // as low as the dock is beside its scroll bar
    ShownPanel::settle();
    const QWidget* const length = shown.find("Length");
    ASSERT_TRUE(length);
    // The lower edge of the slider, measured in the panel, must not fall below the panel's height
    // of 150.
    EXPECT_LE(length->mapTo(&panel, QPoint(0, length->height())).y(), 150);
    const int open = panel.sizeHint().width();
    shown.press("Response");
    EXPECT_LT(panel.sizeHint().width(), open - 400) << "a closed section leaves its room to others";
}

}  // namespace
}  // namespace quillo
