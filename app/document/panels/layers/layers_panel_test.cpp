/*
 * Drives the layers panel through its widgets, with clicks, keys, drags and typed text, and checks
 * the visible rows, the selection and the undo list. Most tests share one small portrait whose
 * layers appear in more than one place, because pose layers and unified images list the layers
 * that belong to them. Expected rows are written as one string from top to bottom. A change made
 * in the model rather than through the panel needs a settle before the rows are read.
 */
#include "app/document/panels/layers/layers_panel.h"

#include <gmock/gmock.h>

#include "app/document/panels/layers/layer_menu.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editing_session_testing.h"
#include "app/rig/mesh/pictured_layer_testing.h"
#include "app/rig/mesh/remesh_service.h"
#include "app/rig/model/groups/layer_groups.h"
#include "app/rig/model/poses/pose_bindings.h"
#include "app/ui/kit/badges.h"
#include "app/ui/kit/commit_on_leave_field.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

using testing::ElementsAre;

/// Hair (1) holds Fringe (2) and Lock (3); above it lie the image Nose (4), the pose layer Head (5), which Nose
/// follows, and the unified image Face (6) of Nose and Lock.
struct Portrait : TestEditingSession {
    Portrait() {
        useBuiltAssets();
        auto hair = std::make_unique<GroupLayer>(LayerFields{.id = 1, .name = "Hair"});
        hair->children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 2, .name = "Fringe"}));
        hair->children.push_back(std::make_unique<ImageLayer>(LayerFields{.id = 3, .name = "Lock"}));
        add(std::move(hair));
        add(std::make_unique<ImageLayer>(LayerFields{.id = 4, .name = "Nose"}));
        add(std::make_unique<PoseLayerNode>(LayerFields{.id = 5, .name = "Head"}));
        // The unified image names Nose before Lock, and its rows come in that order when it is
        // unfolded.
        add(std::make_unique<UnifiedImageLayer>(LayerFields{.id = 6, .name = "Face"}, OrderedSet<int>{4, 3}));
        document.part<PoseBindings>().bind(4, 5);
    }

    std::vector<int> selected() const {
        const auto& ids = document.selection.selectedIds();
        return {ids.begin(), ids.end()};
    }
};

/// The rows in sight, each with its level.
QString rowsOf(const QWidget& panel) {
    std::vector<std::pair<int, QString>> rows;
    // findChildren does not return widgets by their place on the screen, so the height of each row
    // in the panel is taken along and sorted by.
    for (const KRow* row : panel.findChildren<KRow*>())
        if (row->isVisible()) rows.emplace_back(row->mapTo(&panel, QPoint()).y(), row->info().label);
    std::sort(rows.begin(), rows.end());
    QStringList names;
    for (const auto& [y, name] : rows) names << name;
    return names.join(' ');
}

TEST(LayersPanel, listsTheTreeAndSelectsInIt) {
    Portrait session;
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Fringe Lock");

    shown.press("Nose");
    shown.press("Fringe", Qt::ShiftModifier);
    // The range runs from Nose over Hair to Fringe, and the group in between is selected like any
    // other layer.
    EXPECT_THAT(session.selected(), ElementsAre(4, 1, 2));
    shown.press("Hair", Qt::ControlModifier);
    // Control takes Hair out again and leaves the rest in order.
    EXPECT_THAT(session.selected(), ElementsAre(4, 2));

    QTest::keyClick(shown.find("Hair"), Qt::Key_Left);
    for (const char* name : {"Face", "Head"}) QTest::keyClick(shown.find(name), Qt::Key_Right);
    shown.settle();
    // Nose now has three rows: in Face, in Head and its own. Lock is left with the one in Face, as
    // Hair is folded.
    EXPECT_EQ(rowsOf(panel), "Face Nose Lock Head Nose Nose Hair");

    session.document.selection.select(3);  // on the canvas
    shown.settle();
    // A selection from outside the panel opens the group above the layer; Face and Head stay as
    // they were.
    EXPECT_EQ(rowsOf(panel), "Face Nose Lock Head Nose Nose Hair Fringe Lock");

    // An empty document is not the same as none: the hint about groups belongs to the group view,
    // while a missing document is told in either view.
    session.document.layers.setDocument(LayerDocument{.width = 8, .height = 8});
    shown.settle();
    const QString noGroups = "No editor groups yet.\nSelect layers and use Group (G) to create one.";
    EXPECT_FALSE(shown.says(noGroups));
    shown.press("Editor Groups");
    EXPECT_TRUE(shown.says(noGroups));
    session.document.layers.setDocument(std::nullopt);
    shown.settle();
    EXPECT_TRUE(shown.says("No document open."));
}

TEST(LayersPanel, tellsTheRowsOfALayerApart) {
    Portrait session;
    // With Face bound to Head as well, Nose gets four rows: in Face, in Head, in the Face within
    // Head, and its own.
    session.document.part<PoseBindings>().bind(6, 5);
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    for (const char* name : {"Head", "Face"}) QTest::keyClick(shown.find(name), Qt::Key_Right);
    shown.settle();
    // Opening Face once opens both of its rows, since folding is remembered by layer and not by
    // row.
    ASSERT_EQ(rowsOf(panel), "Face Nose Lock Head Nose Face Nose Lock Nose Hair Fringe Lock");
    const auto row = [&](int index) {
        QList<KRow*> rows = panel.findChildren<KRow*>();
        std::ranges::sort(rows, {}, [&](const KRow* each) { return each->mapTo(&panel, QPoint()).y(); });
        return rows[index];
    };

    QTest::mouseClick(row(6), Qt::LeftButton);
    QTest::mouseClick(row(9), Qt::LeftButton, Qt::ShiftModifier);
    // Rows 6 to 9 are Nose, Lock, Nose and Hair, and the repeated Nose counts once. Had the range
    // started from the first row of Nose, row 1, Head and Face would be selected too.
    EXPECT_THAT(session.selected(), ElementsAre(4, 3, 1));

    QTest::mouseClick(row(6), Qt::LeftButton);
    QTest::keyClick(row(6), Qt::Key_F2);
    shown.settle();
    ASSERT_EQ(panel.findChildren<CommitOnLeaveField*>().size(), 1);
    // Just the row that had the key gets the field, though three others show the same layer; the
    // new name then appears in all four.
    EXPECT_EQ(panel.findChild<CommitOnLeaveField*>()->parentWidget(), row(6));
    shown.type("Nose", "Snout");
    EXPECT_EQ(rowsOf(panel), "Face Snout Lock Head Snout Face Snout Lock Snout Hair Fringe Lock");
}

TEST(LayersPanel, isAsItWasLeftWhenItComesBack) {
    Portrait session;
    // Nose lies outside Hair, so following this selection does not unfold Hair and the folding
    // under test is the artist's own.
    session.document.selection.select(4);
    {
        LayersPanel panel(session.context);
        ShownPanel shown(panel);
        QTest::keyClick(shown.find("Hair"), Qt::Key_Left);
        shown.settle();
    }
    // The selection changes while there is no panel to hear it. The second one must show none
    // selected and still find Hair folded, which works because the document's revision is the
    // same.
    session.document.selection.select({});
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair");
    EXPECT_FALSE(qobject_cast<KRow*>(shown.find("Nose"))->info().selected);
    EXPECT_EQ(qobject_cast<KRow*>(shown.find("Hair"))->info().expanded, false);
}

TEST(LayersPanel, showsWhatIsSelectedBesideAnotherOneInItsWindow) {
    Portrait session;
    // Both panels share one memory but redraw by their own record of the selection. With the
    // shared record alone, the second to hear of a change would take it for old and keep the wrong
    // row highlighted.
    LayersPanel poppedOut(session.context), panel(session.context);
    ShownPanel other(poppedOut), shown(panel);
    shown.press("Nose");
    other.settle();
    for (ShownPanel* const each : {&shown, &other}) {
        EXPECT_TRUE(static_cast<KRow*>(each->find("Nose"))->info().selected);
        EXPECT_FALSE(static_cast<KRow*>(each->find("Head"))->info().selected);
    }
}

TEST(LayersPanel, hidesRenamesAndMovesAsUndoableEdits) {
    Portrait session;
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    const auto lock = [&] { return shown.find("Lock"); };
    const auto visible = [&] { return session.document.layers.looks().flagOf(3, true).value(); };

    QTest::mouseClick(lock()->findChild<KIconButton*>(), Qt::LeftButton);
    EXPECT_FALSE(visible());
    session.commands.undo();
    EXPECT_TRUE(visible());

    QTest::keyClick(lock(), Qt::Key_F2);
    shown.settle();
    shown.type("Lock", "Side lock");
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Fringe Side lock");
    session.commands.undo();
    shown.settle();
    QTest::keyClick(lock(), Qt::Key_F2);
    shown.settle();
    shown.type("Lock", "Lock");
    // The first rename was undone and the second left the name as it was, so no command is on the
    // list.
    EXPECT_EQ(session.commands.undoList().size(), 0u);

    const auto drag = [&](const char* name, const char* above) {
        QWidget* row = shown.find(name);
        QTest::mousePress(row, Qt::LeftButton, {}, {90, 10});
        // The moves are sent to the dragged row, so the point over the target is mapped into that
        // row's coordinates. A height of 2 lies near the target's upper edge, which makes the drop
        // land before it.
        for (const int x : {90, 91}) {
            const QPointF at = row->mapFromGlobal(shown.find(above)->mapToGlobal(QPointF(x, 2)));
            QMouseEvent move(QEvent::MouseMove, at, row->mapToGlobal(at), Qt::NoButton, Qt::LeftButton, {});
            QCoreApplication::sendEvent(row, &move);
        }
        QTest::mouseRelease(row, Qt::LeftButton, {}, {90, 10});
        shown.settle();
    };
    drag("Lock", "Fringe");
    // Lock goes from index 1 to before Fringe at index 0, so the command moves it from 1 to 0.
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Lock Fringe");
    drag("Lock", "Nose");  // a layer never leaves its group
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Lock Fringe");
    // One undo restores the first order, which also shows that the refused drop pushed nothing.
    session.commands.undo();
    shown.settle();
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Fringe Lock");
}

TEST(LayersPanel, searchUnfoldsWhatItFindsAndNothingElse) {
    Portrait session;
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    QTest::keyClick(shown.find("Hair"), Qt::Key_Left);
    shown.type("Search layers", "lock", {});
    // Hair is listed as the way to Lock although it is folded; the search does not change what is
    // remembered as open.
    EXPECT_EQ(rowsOf(panel), "Hair Lock");
    shown.type("Search layers", "xyz", {});
    EXPECT_TRUE(shown.says("No layers match \"xyz\"."));
    shown.type("Search layers", "", Qt::Key_Escape);
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair");
    shown.type("Search layers", "frin");
    // This search is submitted, which selects the match and opens Hair for good, so Fringe is
    // still in sight after the field is cleared.
    EXPECT_THAT(session.selected(), ElementsAre(2));
    shown.type("Search layers", "", Qt::Key_Escape);
    EXPECT_EQ(rowsOf(panel), "Face Head Nose Hair Fringe Lock");

    shown.type("Search layers", "n", {});
    shown.press("Nose");
    // A click on a found row must select by the rows the search has left, and Control adds to that
    // as in the full list.
    shown.press("Fringe", Qt::ControlModifier);
    EXPECT_THAT(session.selected(), ElementsAre(4, 2));
}

TEST(LayersPanel, listsTheGroupsThatTheArtistKeeps) {
    Portrait session;
    auto& groups = session.document.part<LayerGroups>();
    // The keys are put in with 10 before 2 and would also sort that way as text; the rows must
    // come in the order of the numbers, after the named group.
    groups.put("eg_10", {2});
    groups.put("eg_2", {5, 3});
    groups.put("eyes", {6});
    groups.setName("eyes", "Eyes");
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    shown.press("Editor Groups");
    EXPECT_EQ(rowsOf(panel), "Eyes Group 2 Group 10 Nose");  // the last one is in no group

    shown.press("Group 2");
    // The members are selected in the order in which they were put into the group, not in that of
    // the tree.
    EXPECT_THAT(session.selected(), ElementsAre(5, 3));
    QTest::keyClick(shown.find("Group 2"), Qt::Key_Right);
    shown.settle();
    EXPECT_EQ(rowsOf(panel), "Eyes Group 2 Head Lock Group 10 Nose");

    QTest::keyClick(shown.find("Eyes"), Qt::Key_F2);
    shown.settle();
    shown.type("Eyes", " ");
    // A blank name removes the given one, so the title falls back to one made from the key, and
    // the undo brings "Eyes" back.
    EXPECT_EQ(rowsOf(panel), "Group eyes Group 2 Head Lock Group 10 Nose");
    session.commands.undo();
    EXPECT_EQ(groups.nameOf("eyes"), "Eyes");
}

TEST(LayerMenu, offersWhatTheLayersAllow) {
    useBuiltAssets();
    PictureSession session;
    RemeshService remesh(session.context, session.workers);
    session.context.parts.lend(remesh);
    session.addDisc(1, 8);
    session.addDisc(2, 8);
    session.add(std::make_unique<ImageLayer>(LayerFields{.id = 3}));  // without pixels
    session.add(std::make_unique<PoseLayerNode>(LayerFields{.id = 4}));
    // Each call selects the layers and opens the menu on one of them. An entry with an empty label
    // separates sections and shows up as two bars in a row.
    const auto entries = [&](const OrderedSet<int>& selected, int clicked) {
        session.document.selection.setAll(selected);
        QStringList labels;
        for (const KMenuItem& entry : layerMenu(session.context, clicked, {})) labels << entry.label;
        return labels.join('|');
    };
    EXPECT_EQ(layerMenu(session.context, 1, {}).front().shortcut, "F2");
    session.workspace.enterWorkspace(AppMode::rig);  // where the key opens a panel
    EXPECT_EQ(layerMenu(session.context, 1, {}).front().shortcut, "");
    const QString always = "Rename|Copy|Delete layer";
    EXPECT_EQ(entries({1}, 1), always + "||Remesh (Custom)...|Remesh (Adaptive Default)");
    // Layer 3 is clicked without being selected and has no pixels, so just the basic entries are
    // left although 1 and 2 could be remeshed.
    EXPECT_EQ(entries({1, 2}, 3), always);
    // An image without pixels cannot be remeshed but can go into a pose layer together with an
    // existing one.
    EXPECT_EQ(entries({3, 4}, 3), always + "||Create Pose Layer");
    EXPECT_EQ(
        entries({1, 2, 3}, 1),
        always + "||Remesh All (Custom)...|Remesh All (Adaptive Default)||Create Pose Layer|Create Unified Layer");
}

TEST(LayersPanel, badgesFollowMeshesAndClipping) {
    Portrait session;
    DocumentState& document = session.document;
    LiveMeshRecord& mesh = document.meshes.create(3, 8, 8);
    LayersPanel panel(session.context);
    ShownPanel shown(panel);
    const auto badges = [&](const char* layer) {
        // Settling first lets the rebuild asked for by a change in the mesh or the clipping happen
        // before the badges are read.
        shown.settle();
        QStringList said;
        for (const auto* badge : shown.find(layer)->findChildren<KLetterBadge*>()) said << badge->info().label;
        return said.join('|');
    };
    const QString plain = "Default mesh (4-point rectangle) — right-click to remesh";
    // Eight floats are four points, and six indices are two triangles, which count as the default
    // mesh.
    mesh.setVertices(std::vector<float>(8), {}, {0, 1, 2, 0, 2, 3});  // the rectangle of every layer
    EXPECT_EQ(badges("Lock"), "Image layer|" + plain + "|Not clipped");
    // A fifth point and nine indices make three triangles, so the badge has to change while the
    // panel stays open.
    mesh.setVertices(std::vector<float>(10), {}, {0, 1, 2, 0, 2, 3, 0, 3, 4});
    EXPECT_EQ(badges("Lock"), "Image layer|Adaptive mesh (3 tris)|Not clipped");
    // Layer 42 does not exist, so it is listed by its number instead of a name.
    document.layers.looks().clipTargetsOf(3).set({4, 42});
    EXPECT_EQ(badges("Lock"), "Image layer|Adaptive mesh (3 tris)|Clipped to: Nose, #42");
    document.layers.looks().clipTargetsOf(5).set({4});  // only images are clipped
    EXPECT_EQ(badges("Head"), "Pose layer|" + plain + "|Not clipped");
}

}  // namespace
}  // namespace quillo
