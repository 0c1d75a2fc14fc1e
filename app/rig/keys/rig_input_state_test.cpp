/*
 * Drives RigInputState by key presses, arrows, mouse moves and time steps, and checks what the
 * packages are asked for and how far they have come. A press changes the target in KeyValues at
 * once, so most checks read `asked` right after the call. The eased value behind `keys.valueOf()`
 * moves in `step()`, which the steering test has to call itself. The last test works on the
 * packages and their expressions through undo steps. Each test builds a session of its own, so no
 * held key or package passes from one to the next.
 */
#include "app/rig/keys/rig_input_state.h"

#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/expressions/expression_controller.h"
#include "app/rig/keys/chords.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/rig/model/live/key_values.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

using testing::ElementsAre;

namespace {

// A session with the three parts that the tests touch. The references are bound after the base
// class is built, so `document` and `context` exist by then. `asked` holds targets and `keys` the
// way towards them, so the two may differ until enough steps have run.
struct Keyboard : TestEditingSession {
    KeyPackageList& packages = document.part<KeyPackageList>();
    KeyValues& asked = document.part<KeyValues>();
    RigInputState& keys = context.part<RigInputState>();

    // Replaces the whole list in the document's part directly, not through the editing methods of
    // RigInputState. A second call in a test therefore drops the packages of the first.
    void put(std::vector<KeyPackage> list) { packages.replaceAll(std::move(list)); }
};

TEST(RigInputState, PressesMoveValuesByTheirGesture) {
    Keyboard board;
    board.put({{.id = "hold", .keys = {"a"}},
               {.id = "toggle", .keys = {"b"}, .gesture = KeyGesture::toggle},
               {.id = "step", .keys = {"c"}, .gesture = KeyGesture::step, .steps = 2},
               {.id = "one", .keys = {"d"}, .gesture = KeyGesture::step, .steps = 0}});
    // Each row has the target after every press in turn, then the target once the last press is
    // let go. With two steps a press adds 1/2: 0.5, 1, then round to 0 and 0.5 again. Zero steps
    // act like one, so presses switch between 1 and 0.
    const struct {
        const char* key;
        const char* package;
        std::vector<double> presses;
        double released;
    } cases[] = {{"a", "hold", {1, 1}, 0}, {"b", "toggle", {1, 0}, 0}, {"c", "step", {0.5, 1, 0, 0.5}, 0.5},
                 {"d", "one", {1, 0}, 0}};
    for (const auto& each : cases) {
        for (const double value : each.presses) {
            EXPECT_TRUE(board.keys.keyDown(each.key, false));
            EXPECT_EQ(board.asked.valueOf(each.package), value) << each.package;
            EXPECT_TRUE(board.keys.keyUp(each.key));
        }
        // Only the hold gesture falls to 0 by the release. The toggle is at 0 because its second
        // press switched it off, and the step keeps the 0.5 of its fourth press.
        EXPECT_EQ(board.asked.valueOf(each.package), each.released);
    }
    // Reverse takes a step back from the 0.5 left by the table, which gives 0. The second call
    // comes while "c" is still down and must leave it at 0, not wrap round to 1.
    for (const double value : {0.0, 0.0}) {
        board.keys.keyDown(QStringLiteral("c"), true);
        EXPECT_EQ(board.asked.valueOf("step"), value);
    }
    EXPECT_FALSE(board.keys.keyDown(QStringLiteral("z"), false));
    EXPECT_FALSE(board.keys.keyUp(QStringLiteral("z")));
}

// A chord counts as held whatever the order of its keys, so "ab" and "ba" both answer to b then a.
// They are equally long and share the answer, while the shorter "a" stays at 0.
TEST(RigInputState, TheLongestChordAnswers) {
    Keyboard board;
    board.put({{.id = "a", .keys = {"a"}}, {.id = "ab", .keys = {"a", "b"}}, {.id = "ba", .keys = {"b", "a"}}});
    EXPECT_TRUE(board.keys.keyDown(QStringLiteral("b"), false)) << "it may become a chord";
    board.keys.keyDown(QStringLiteral("a"), false);
    EXPECT_EQ(board.asked.valueOf("a"), 0);
    EXPECT_EQ(board.asked.valueOf("ab"), 1);
    EXPECT_EQ(board.asked.valueOf("ba"), 1);
    // One key let go is enough to end a chord, though "a" is still down.
    board.keys.keyUp(QStringLiteral("b"));
    EXPECT_EQ(board.asked.valueOf("ab"), 0);
    board.keys.releaseAll();

    // Pressing b must not count as another press of the toggle on a, which would switch it back to
    // 0. Letting go of everything ends the hold but leaves the toggle on.
    board.put({{.id = "t", .keys = {"a"}, .gesture = KeyGesture::toggle}, {.id = "h", .keys = {"b"}}});
    board.keys.keyDown(QStringLiteral("a"), false);
    board.keys.keyDown(QStringLiteral("b"), false);
    EXPECT_EQ(board.asked.valueOf("t"), 1) << "it was held, not pressed again";
    EXPECT_EQ(board.asked.valueOf("h"), 1);
    board.keys.releaseAll();
    EXPECT_EQ(board.asked.valueOf("t"), 1) << "it stays on";
    EXPECT_EQ(board.asked.valueOf("h"), 0);

    // Clips follow the same rule of the longest chord. The second argument is the key just
    // pressed, the third those already down.
    const auto clip = [](const char* id, const char* hotkey, bool enabled = true) {
        return AnimationClip{.id = id, .keys = {{}}, .triggerSettings = {.type = AnimTrigger::hotkey, .hotkey = hotkey},
                             .enabled = enabled};
    };
    ClipStore clips;
    for (const auto& each : {clip("f", "f"), clip("fg", "f + g"), clip("off", "f+g", false), clip("h", "h"), clip("plus", "plus")})
        clips.add(each);
    // "h" is down but was not pressed just now, so its clip does not start again.
    EXPECT_THAT(clipsForHotkey(clips, "f", {"h"}), ElementsAre("f"));
    // With g down, f completes "f + g", which wins over "f" alone. Spaces round the plus sign
    // don't matter, and the disabled clip with the same chord stays out.
    EXPECT_THAT(clipsForHotkey(clips, "f", {"g"}), ElementsAre("fg"));
    EXPECT_THAT(clipsForHotkey(clips, "x", {"f"}), ElementsAre());
    // Since "+" separates the keys of a chord, a clip names that key by the word "plus".
    EXPECT_THAT(clipsForHotkey(clips, "+", {}), ElementsAre("plus"));
}

TEST(RigInputState, ArrowsAndTheMouseSteerWhatIsHeld) {
    Keyboard board;
    board.put({{.id = "p", .keys = {"a"}, .easeMs = 100, .useDirection = true, .mouseSensitivity = 0}});
    // The package has directions but its key is not down yet, so neither input is taken.
    EXPECT_FALSE(board.keys.arrowDown(DirectionKey::right));
    EXPECT_FALSE(board.keys.applyMouseDelta({30, 0}));
    board.keys.keyDown(QStringLiteral("a"), false);
    EXPECT_TRUE(board.keys.applyMouseDelta({30, -600}));
    // 30 pixels give 0.1, so 300 make a full unit at this sensitivity. -600 would be -2 and stops
    // at -1, each axis on its own. Negative y is up.
    EXPECT_EQ(board.keys.directionOf("p"), QPointF(0.1, -1));
    EXPECT_EQ(board.keys.nearestSlot(board.packages.packages()[0]), DirectionSlot::up);
    EXPECT_TRUE(board.keys.arrowDown(DirectionKey::right));
    EXPECT_TRUE(board.keys.step(100));
    // The held arrow adds 0.2 in these 100 ms to the 0.1 that came from the mouse.
    EXPECT_NEAR(board.keys.directionOf("p").x(), 0.3, 1e-9);
    EXPECT_EQ(board.keys.valueOf("p"), 0.5) << "half the way after the time constant";
    board.keys.keyUp(QStringLiteral("a"));
    // The direction returns to the middle at once, while the value still has to ease out.
    EXPECT_EQ(board.keys.directionOf("p"), QPointF());
    // Steps until nothing moves; the limit of 100 keeps the test from hanging if that never comes.
    // The exact 0 afterwards means that easing ends on its target, not merely close to it.
    for (int i = 0; i < 100 && board.keys.step(100); ++i) continue;
    EXPECT_EQ(board.keys.valueOf("p"), 0);
    EXPECT_FALSE(board.keys.step(100));

    EXPECT_TRUE(board.keys.acceptsKeyChords(AppMode::rig));
    board.keys.keyDown(QStringLiteral("a"), false);
    // Going off live lets go of what is held, so the target drops without a keyUp. It shuts out
    // the keys in the rig workspace only; the stage still takes them.
    board.keys.setLive(false);
    EXPECT_EQ(board.asked.valueOf("p"), 0);
    EXPECT_FALSE(board.keys.acceptsKeyChords(AppMode::rig));
    EXPECT_TRUE(board.keys.acceptsKeyChords(AppMode::stage));
}

TEST(RigInputState, CapturesTheRigIntoASlotInOneStep) {
    Keyboard board;
    board.add(std::make_unique<ImageLayer>(LayerFields{.id = 1}));
    auto& cages = board.document.part<MeshStore>();
    // One cage point on layer 1, moved by (5, 0). That offset is what a capture should store under
    // the layer's id.
    cages.putCage(Cage("c", 1, {{0, 0}}, {}, {}, {}, {{5, 0}}));
    const auto& expressions = board.document.part<ExpressionList>();
    const QString id = board.keys.addPackage();
    EXPECT_TRUE(board.keys.captureSlot(id, DirectionSlot::left));
    ASSERT_EQ(expressions.expressions().size(), 1u);
    // This goes straight to the store and is no undo step, so the undo below takes back the second
    // capture and brings the expression back to (5, 0).
    cages.setCageDeltas("c", {{7, 0}});
    board.keys.captureSlot(id, DirectionSlot::left);
    ASSERT_EQ(expressions.expressions().size(), 1u) << "nothing else uses it: it is taken anew";
    EXPECT_EQ(expressions.expressions()[0].deltas.get(1)->front(), QPointF(7, 0));
    board.commands.undo();
    EXPECT_EQ(expressions.expressions()[0].deltas.get(1)->front(), QPointF(5, 0));

    // Now the up slot shows the same expression, so capturing left may no longer overwrite it.
    // Undo removes the new expression and points left at the old one in one step, which leaves two
    // samples.
    board.keys.setSlotTarget(id, DirectionSlot::up, expressions.expressions()[0].id);
    board.keys.captureSlot(id, DirectionSlot::left);
    EXPECT_EQ(expressions.expressions().size(), 2u) << "another slot shows the old one";
    board.commands.undo();
    EXPECT_EQ(expressions.expressions().size(), 1u);
    EXPECT_EQ(board.keys.selectedPackage()->samples.size(), 2u);
    EXPECT_TRUE(board.keys.clearSlot(id, DirectionSlot::up));
    // The slot is already empty, so there is nothing to clear and the answer is false.
    EXPECT_FALSE(board.keys.clearSlot(id, DirectionSlot::up));

    // Sets a target without any key, to show that removing the package also forgets its value. The
    // id then finds nothing to edit.
    board.asked.setValue(id, 1);
    board.keys.removePackage(id);
    EXPECT_FALSE(board.keys.selectedPackage());
    EXPECT_EQ(board.asked.valueOf(id), 0);
    EXPECT_FALSE(board.keys.editPackage(id, [](KeyPackage&) {}));
}

}  // namespace
}  // namespace quillo
