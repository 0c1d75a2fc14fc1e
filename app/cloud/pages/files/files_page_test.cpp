/*
 * Drives the real page against the test cloud and reads the outcome from its visible texts and
 * from the records of the service. A test first fills the cloud, then shows the page and waits
 * until the rows are there and the cloud is idle, since a press during a running request could
 * meet disabled actions. Injected responses stand in for refusals and outages.
 */
#include <gmock/gmock.h>

#include "app/cloud/pages/files/files_page_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;
using namespace std::chrono_literals;
using test_cloud::Json;
using test_cloud::World;

namespace {

// The service comes before the studio that connects to it, so it is also destroyed after it.
class FilesPageTest : public testing::Test {
protected:
    FilesPageTest() { useBuiltAssets(); }

    /// The control whose name begins so: a row says all its cells.
    QWidget* row(const QString& start) {
        for (QWidget* widget : mira.page.findChildren<QWidget*>()) {
            const auto* control = qobject_cast<const KControl*>(widget);
            // The comma tells a row, "Rowan, …", from its tick box, whose label is just "Rowan".
            if (control && widget->isVisible() && control->info().label.startsWith(start + ", ")) return widget;
        }
        return nullptr;
    }
    // Clicks the first visible control with exactly this label. It searches the whole window, so
    // that the buttons of a question over the page are found too, and returns false when there is
    // none, which lets waitUntil repeat it until the control appears.
    bool press(const QString& text) {
        for (QWidget* widget : mira.page.window()->findChildren<QWidget*>()) {
            const auto* control = qobject_cast<const KControl*>(widget);
            if (!control || !widget->isVisible() || control->info().label != text) continue;
            QTest::mouseClick(widget, Qt::LeftButton, {}, widget->rect().center());
            ShownPanel::settle();
            return true;
        }
        return false;
    }

    test_cloud::TestCloud service;
    StudioWithFiles mira{service, "mira"};
};

TEST_F(FilesPageTest, DeletesOnlyTheArtistsOwnOfTheTickedProjects) {
    service.with([](World& world) {
        world.addUser("noor");
        addProject(world, "p1", "Rowan", "mira");
        addProject(world, "p2", "Juniper", "noor");
        addProject(world, "p3", "Tansy", "mira");
        // Membership brings the project of another user into this library, where it can be ticked
        // but not deleted.
        world.family("projects")["p2"]["members"].push_back(
            {{"handle", "mira"}, {"role", "editor"}, {"created_at", "2026-11-10T22:41:00Z"}});
    });
    ShownPanel shown(mira.page, {1300, 900});
    ASSERT_TRUE(waitUntil([&] { return row("Rowan") && row("Tansy") && !mira.cloud.isBusy(); }))
        << shown.texts().join("|").toStdString();
    ASSERT_TRUE(press("Juniper"));  // their boxes
    // Only a project of another user is ticked here, so the action is disabled and its tooltip
    // says why.
    const QWidget* const remove = shown.find("Delete selected");
    EXPECT_TRUE(qobject_cast<const KControl*>(remove)->info().disabled);
    EXPECT_TRUE(waitUntil([&] { return remove->toolTip() == "Only your own items can be deleted"; }));
    // Now one own project is ticked as well. Juniper stays ticked, yet the question names Rowan
    // alone.
    ASSERT_TRUE(press("Rowan"));
    ASSERT_TRUE(press("Delete selected"));
    EXPECT_TRUE(waitUntil(
        [&] { return shown.says("Delete \"Rowan\" and its 0 versions from the cloud? Shared access ends."); }));
    EXPECT_TRUE(press("Delete"));
    ASSERT_TRUE(waitUntil([&] { return !row("Rowan"); }));
    service.with([](World& world) {
        EXPECT_FALSE(world.family("projects").contains("p1"));
        EXPECT_TRUE(world.family("projects").contains("p2") && world.family("projects").contains("p3"));
    });
}

TEST_F(FilesPageTest, SearchLeavesTheMatchesAndARefusalIsReadWhileTheListStays) {
    service.with([](World& world) {
        addProject(world, "p1", "Rowan", "mira");
        addProject(world, "p2", "Tansy", "mira");
    });
    ShownPanel shown(mira.page, {1300, 900});
    ASSERT_TRUE(waitUntil([&] { return row("Rowan") && row("Tansy") && !mira.cloud.isBusy(); }));
    // Capitals find "Rowan", as the search ignores case.
    shown.type("Search projects, mocap and runtimes", "ROW");
    EXPECT_TRUE(row("Rowan"));
    EXPECT_FALSE(row("Tansy"));

    // Refuses one deletion; the detail in the body is the text that the page has to show.
    service.inject({.path = "/projects", .method = "DELETE", .times = 1, .status = 409, .body = R"({"detail": "It is being restored."})"});
    ASSERT_TRUE(press("Rowan"));
    ASSERT_TRUE(press("Delete selected"));
    // The question comes after the versions were counted, so the press is repeated until its
    // button exists.
    ASSERT_TRUE(waitUntil([&] { return press("Delete"); }));
    EXPECT_TRUE(waitUntil([&] { return shown.says("It is being restored."); }))
        << shown.texts().join("|").toStdString();
    EXPECT_TRUE(row("Rowan"));
    mira.page.resize(1100, 400);  // the list scrolls, the error stays in view
    ShownPanel::settle();
    const QWidget* const error = shown.find("It is being restored.");
    EXPECT_TRUE(mira.page.rect().contains(QRect(error->mapTo(&mira.page, QPoint()), error->size())));
    // Signing out has to clear the error along with the library.
    mira.account.signOut();
    EXPECT_TRUE(waitUntil([&] { return shown.says("Sign in…"); }));
    EXPECT_FALSE(shown.says("It is being restored."));
}

TEST_F(FilesPageTest, AFailureIsANoticeWhereThePageIsNotSeen) {
    service.with([](World& world) { addProject(world, "p1", "Rowan", "mira"); });
    ShownPanel shown(mira.page, {1300, 900});
    ASSERT_TRUE(waitUntil([&] { return row("Rowan") && !mira.cloud.isBusy(); }));
    // The delay leaves time to hide the page before the refusal arrives.
    service.inject({.path = "/projects", .method = "DELETE", .delay = 200ms, .status = 409, .body = R"({"detail": "It is being restored."})"});
    ASSERT_TRUE(press("Rowan"));
    ASSERT_TRUE(press("Delete selected"));
    ASSERT_TRUE(waitUntil([&] { return press("Delete"); }));
    mira.page.hide();
    ASSERT_TRUE(waitUntil([&] { return !mira.notices.notices().empty(); }));
    EXPECT_EQ(mira.notices.notices()[0].message, "It is being restored.");
}

TEST_F(FilesPageTest, VersionsThatCouldNotBeLoadedAreNotCalledNone) {
    service.with([](World& world) { addProject(world, "p1", "Rowan", "mira"); });
    ShownPanel shown(mira.page, {1300, 900});
    ASSERT_TRUE(waitUntil([&] { return row("Rowan") && !mira.cloud.isBusy(); }));
    // Two failures cover the first load and the first retry; the second retry gets the real, empty
    // list.
    service.inject({.path = "/projects/p1/snapshots", .times = 2, .status = 503, .body = R"({"detail": "Back in a minute."})"});
    QTest::mouseClick(row("Rowan"), Qt::LeftButton);
    ASSERT_TRUE(waitUntil([&] { return shown.says("Back in a minute."); })) << shown.texts().join("|").toStdString();
    EXPECT_FALSE(shown.says("No versions."));
    shown.press("Try again");
    // Waiting for the second call as well keeps the button of the first failure from being taken
    // for that of the second.
    ASSERT_TRUE(waitUntil([&] { return service.calls("/projects/p1/snapshots").size() == 2 && shown.says("Try again"); }));
    shown.press("Try again");
    EXPECT_TRUE(waitUntil([&] { return shown.says("No versions."); })) << shown.texts().join("|").toStdString();
}

TEST_F(FilesPageTest, AnotherUserDoesNotSeeWhatWasChosen) {
    service.with([](World& world) {
        world.addUser("noor");
        addProject(world, "p1", "Rowan", "mira");
    });
    ShownPanel shown(mira.page, {1300, 900});
    ASSERT_TRUE(waitUntil([&] { return row("Rowan") && !mira.cloud.isBusy(); }));
    QTest::mouseClick(row("Rowan"), Qt::LeftButton);
    ASSERT_TRUE(waitUntil([&] { return shown.says("Version history"); })) << shown.texts().join("|").toStdString();
    // Changes the user without signing out first, while a project is still chosen.
    mira.signIn("noor");
    ASSERT_TRUE(waitUntil([&] { return shown.says("No projects."); })) << shown.texts().join("|").toStdString();
    EXPECT_FALSE(shown.says("Rowan") || shown.says("Version history")) << shown.texts().join("|").toStdString();
}

TEST_F(FilesPageTest, SignedOutItOffersTheSignIn) {
    // The sign-out comes before the page is shown, so it has no library to clear away on screen.
    mira.account.signOut();
    ShownPanel shown(mira.page, {1300, 900});
    EXPECT_TRUE(shown.says("Your files"));
    EXPECT_TRUE(shown.says("Sign in…"));
    EXPECT_FALSE(shown.says("Projects"));
}

}  // namespace
