/*
 * Drives the browser through a shown panel and reads back the texts on it. One test searches over
 * several kinds of entries and then within one kind; the other taps a row, has the delete service
 * remove it, and undoes that. Each test builds its own session, so edits do not carry over.
 */
#include "app/rig/panels/browser/rig_browser.h"

#include <gmock/gmock.h>

#include "app/animation/model/clips/clip_store.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/model/expressions/expression_list.h"
#include "app/rig/model/expressions/key_package_list.h"
#include "app/tracker/library/mocap_library.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

// The entry names overlap on purpose: "Smile" and "Smiling nod" are of different kinds but share
// the letters that are searched for.
struct Rig : TestEditingSession {
    Rig() {
        useBuiltAssets();
        document.part<ExpressionList>().add({.id = "smile", .name = "Smile"});
        document.part<ExpressionList>().add({.id = "pout", .name = "Pout"});
        document.part<KeyPackageList>().add({.id = "k"});
        document.part<MocapLibrary>().update([](TrackerDataSet& data) { data.snapshots.push_back({.time = 5}); });
        document.part<ClipStore>().add({.id = "nod", .name = "Smiling nod", .layerId = 1});
    }
};

TEST(RigBrowser, findsWhateverItsKind) {
    Rig session;
    RigBrowser panel(session.context);
    ShownPanel shown(panel, {360, 700});
    for (const char* name : {"Smile", "Pout", "(unbound)", "Frame 0", "Smiling nod"}) EXPECT_TRUE(shown.says(name)) << name;

    // Spaces and capitals in the query must not matter for matching, yet the message below quotes
    // it trimmed and still in capitals.
    shown.type("Search keyframes", " SMIL ");
    EXPECT_TRUE(shown.says("Smile") && shown.says("Smiling nod"));
    EXPECT_FALSE(shown.says("Pout") || shown.says("Frame 0"));
    shown.press("Key");
    EXPECT_TRUE(shown.says("No keyframes match \"SMIL\"."));
    shown.type("Search keyframes", "frame 0");
    shown.press("Mocap");
    EXPECT_TRUE(shown.says("Frame 0"));
}

// Undo restores the row before the next name is tapped, as the loop stays in one session.
TEST(RigBrowser, letsTheDeleteKeyTakeWhatWasTapped) {
    Rig session;
    RigBrowser panel(session.context);
    ShownPanel shown(panel, {360, 700});
    auto& remove = session.context.part<DeleteTargetService>();
    for (const char* name : {"Pout", "Frame 0", "Smiling nod"}) {
        shown.press(name);
        EXPECT_TRUE(remove.deleteTarget());
        shown.settle();
        EXPECT_FALSE(shown.says(name)) << name;
        session.commands.undo();
        shown.settle();
        EXPECT_TRUE(shown.says(name)) << name;
    }
}

}  // namespace
}  // namespace quillo
