/*
 * Checks the ring geometry by itself and the quick menu with its host and picker in a real window.
 * Shown opens the menu in the middle of that window over a quiet port, whose state tells what was
 * applied. The tests then point or click by label and end with commit(), as letting the key go
 * would, or with a click in the hole.
 */
#include "app/shell/quick_menu/quick_menu.h"

#include <numbers>

#include <gmock/gmock.h>

#include "app/engine/context/editing_session_testing.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

TEST(RadialToolPicker, findsTheItemInADirection) {
    const PickerRings rings{{{"a"}, {"b"}, {"c"}, {"d"}}, {{"one"}}};
    // The hole has a radius of 1.5 * 28 = 42, as no labels ask for more. Ring 0 reaches from 42 to
    // 70, and 70 itself belongs to ring 1.
    const RingGeometry geometry(28, 24, {});
    EXPECT_EQ(geometry.inner(0), 42);
    const auto at = [&](double degrees, double distance) {
        const double angle = degrees * std::numbers::pi / 180;
        return geometry.hitTest(distance * QPointF(std::sin(angle), -std::cos(angle)), rings);
    };
    EXPECT_EQ(at(0, 41), std::nullopt);
    EXPECT_EQ(at(0, 50), (PickerHit{0, 0}));
    // Four items take 90 degrees each and the first is centred on the top, so it ends at 45.
    EXPECT_EQ(at(44, 50), (PickerHit{0, 0}));
    EXPECT_EQ(at(46, 50), (PickerHit{0, 1}));
    EXPECT_EQ(at(180, 50), (PickerHit{0, 2}));
    EXPECT_EQ(at(300, 50), (PickerHit{0, 3}));
    EXPECT_EQ(at(0, 70), (PickerHit{1, 0}));
    // The outermost ring has no outer limit.
    EXPECT_EQ(at(200, 4000), (PickerHit{1, 0}));
    // Eight labels of 100 need more room than the smallest ring has.
    EXPECT_NEAR(RingGeometry(28, 24, {{std::vector<double>(8, 100)}}).middle(0), 8 * 124 / (2 * std::numbers::pi),
                1e-9);
}

// The order of the members matters: host is a child of window and must be destroyed before it, or
// window would delete it as well.
struct Shown {
    QuietWorkspace port;
    QuickMenu menu{port};
    QWidget window;
    QuickMenuHost host{menu, port, window};
    std::optional<ShownPanel> shown;

    explicit Shown(AppMode workspace) {
        useBuiltAssets();
        port.shown = workspace;
        window.resize(800, 700);
        shown.emplace(window, window.size());
        menu.open(window.mapToGlobal(QPoint(400, 350)));
        ShownPanel::settle();
    }
    RadialToolPicker* picker() { return window.findChild<RadialToolPicker*>(); }
    /// The middle of an entry.
    QPoint at(const QString& label) {
        // Slots are children of the picker, so the result is in the picker's coordinates, as
        // point() and the clicks need.
        QWidget* slot = shown->find(label);
        EXPECT_NE(slot, nullptr) << label.toStdString();
        return slot ? slot->geometry().center() : QPoint();
    }
    void point(const QString& label) {
        const QPointF position = at(label);
        QMouseEvent move(QEvent::MouseMove, position, picker()->mapToGlobal(position), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(picker(), &move);
    }
};

TEST(QuickMenu, appliesWhatIsPointedAtWhenItsKeyIsLetGo) {
    Shown studio(AppMode::image);
    studio.port.chosen = AppTool::ffd;
    studio.point("Brush");
    if (const QByteArray file = qgetenv("QUILLO_PICTURE"); !file.isEmpty()) studio.window.grab().save(file);
    EXPECT_TRUE(studio.menu.commit());
    EXPECT_EQ(studio.port.tool(), AppTool::inverseBrush);
    ShownPanel::settle();
    EXPECT_FALSE(studio.host.isVisible());

    // A null point is still an anchor: the menu is open, with nothing pointed at.
    studio.menu.open({});
    EXPECT_FALSE(studio.menu.commit());  // only a tap of the key
}

TEST(QuickMenu, staysOpenForClicksAndAppliesNothingMore) {
    Shown studio(AppMode::rig);
    const auto click = [&](const QString& label) {
        QTest::mouseClick(studio.picker(), Qt::LeftButton, {}, studio.at(label));
        ShownPanel::settle();
    };
    click("Cage");
    EXPECT_EQ(studio.port.tool(), AppTool::ffd);
    // The second click on the tool in hand goes back to select.
    click("Cage");
    EXPECT_EQ(studio.port.tool(), AppTool::select);
    click("Pose");
    EXPECT_TRUE(studio.port.isRigPanelOpen(RigPanel::pose));
    const QPoint cloud = studio.at("Cloud");
    click("Stage");
    EXPECT_EQ(studio.port.workspace(), AppMode::stage);
    EXPECT_TRUE(studio.shown->says("Light"));
    EXPECT_FALSE(studio.shown->says("Cage"));
    EXPECT_NE(studio.at("Cloud"), cloud);  // one ring less, of the same size
    // Pointing after a click changes nothing: commit() reports a choice but leaves the workspace
    // at stage.
    studio.point("Cloud");
    EXPECT_TRUE(studio.menu.commit());
    EXPECT_EQ(studio.port.workspace(), AppMode::stage);
}

TEST(QuickMenu, closesWithAClickInTheMiddle) {
    Shown studio(AppMode::cloud);
    // The ring of workspaces is never empty, so it is the one that is left.
    EXPECT_EQ(studio.menu.groups().size(), 1u);
    // The place where the menu was opened: distance 0 lies in the hole, which cancels.
    QTest::mouseClick(studio.picker(), Qt::LeftButton, {}, {400, 350});
    EXPECT_FALSE(studio.menu.anchor());
}

}  // namespace
}  // namespace quillo
