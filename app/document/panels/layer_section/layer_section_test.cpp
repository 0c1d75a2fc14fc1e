/*
 * Drives the facts and clip panels through a test session, by selecting layers, pressing buttons
 * and typing, and checks both the texts shown and the values in the document. A change made
 * outside the panel needs settle() before its texts are read.
 */
#include "app/document/panels/layer_section/layer_section.h"

#include <gmock/gmock.h>

#include "app/document/looks/clip_target_editor.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

// Two images at the root and a group without a size of its own. The group's images differ in x and
// y, so its area is neither one's own.
struct Face : TestEditingSession {
    Face() {
        useBuiltAssets();
        add(std::make_unique<ImageLayer>(
            LayerFields{.id = 1, .name = "Skin", .width = 40, .height = 30, .x = 5, .y = 6}));
        add(std::make_unique<ImageLayer>(LayerFields{.id = 2, .name = "Blush", .opacity = 0.5}));
        LayerList ears;
        ears.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 4, .width = 10, .height = 20, .x = 100, .y = 50}));
        ears.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 5, .width = 10, .height = 20, .x = 200, .y = 40}));
        add(std::make_unique<GroupLayer>(LayerFields{.id = 3, .name = "Ears"}, std::move(ears)));
    }
};

TEST(LayerFacts, tellOfTheChosenLayer) {
    Face session;
    LayerFactsPanel panel(session.context);
    ShownPanel shown(panel);
    EXPECT_THAT(shown.texts(), ElementsAre());
    session.document.selection.select(1);
    shown.settle();
    for (const char* text : {"Skin", "40 × 30 px", "(5, 6)", "Opacity"}) EXPECT_TRUE(shown.says(text)) << text;
    session.document.layers.looks().offsetOf(1).set({10, -20});
    shown.settle();
    EXPECT_TRUE(shown.says("(15, -14)"));

    // The second argument adds to the selection, so the opacity typed next has to reach both
    // images.
    session.document.selection.select(2, true);
    shown.settle();
    shown.type("Opacity", "20");
    const auto opacityOf = [&](int layer) { return session.document.layers.looks().opacityOf(layer, 1).value(); };
    EXPECT_EQ(opacityOf(1), 0.2);
    EXPECT_EQ(opacityOf(2), 0.2);
    // One undo takes the typed value back from layer 2, to the 0.5 it was built with.
    session.commands.undo();
    EXPECT_EQ(opacityOf(2), 0.5);

    session.document.selection.select(3);
    shown.settle();
    for (const char* text : {"Ears", "110 × 30 px", "(100, 40)"}) EXPECT_TRUE(shown.says(text)) << text;
    // Only a child moves, from y 40 to 30, yet the group's top edge must follow.
    session.document.layers.looks().offsetOf(5).set({0, -10});
    shown.settle();
    EXPECT_TRUE(shown.says("(100, 30)"));
    EXPECT_FALSE(shown.says("Opacity"));
}

TEST(LayerClip, isPickedOnTheCanvasAndCleared) {
    Face session;
    session.document.selection.select(2);
    LayerClipPanel panel(session.context);
    ShownPanel shown(panel);
    const auto targets = [&] { return session.document.layers.looks().clipTargetsOf(2).value(); };

    shown.press("Clear");  // nothing to clear
    shown.press("Set");
    session.document.selection.select(1);
    shown.settle();
    // The target is shown before it is committed; cancelling must then take it away again.
    EXPECT_TRUE(shown.says("Skin"));
    shown.press("Cancel");
    EXPECT_THAT(targets(), ElementsAre());

    shown.press("Set");
    session.document.selection.select(1);
    shown.settle();
    shown.press("Commit");
    EXPECT_THAT(targets(), ElementsAre(1));
    shown.press("Clear");
    EXPECT_THAT(targets(), ElementsAre());
    // The commit and the last clear. The disabled button and the cancelled pick leave nothing to
    // undo.
    EXPECT_EQ(session.commands.undoList().size(), 2u);
}

}  // namespace
}  // namespace quillo
