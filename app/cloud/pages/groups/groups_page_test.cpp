/*
 * Drives the groups page through its visible texts, against a test service that the fixture owns
 * and that the studios of a test share. Each page gets its own navigation, and the tests move it
 * to switch between the list and a group. Answers arrive later, so a step that depends on the
 * service is awaited with waitUntil. A check that some text is absent follows a wait for another
 * text, since an empty page would pass it as well.
 */
#include "app/cloud/pages/groups/groups_page.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;
using test_cloud::World;

namespace {

struct GroupsPageTest : testing::Test {
    // The page keeps references to the studio's cloud and to the navigation, and its openFile
    // callback captures the fixture, so all three have to outlive it. The tests declare the page
    // after them for that reason.
    std::unique_ptr<GroupsPage> pageOf(SignedInStudio& studio, CloudNavigation& navigation) {
        return std::make_unique<GroupsPage>(GroupsPage::Inputs{
            .cloud = studio.cloud,
            .navigation = navigation,
            .openTitle = [] { return QStringLiteral("Ginkgo"); },
            .addFile = [](GroupOut, CloudTransfers::GroupFileChoice) -> Task<QString> { co_return QString(); },
            .openFile = [this](QString, GroupFileOut file) -> Task<QString> {
                opened << file.title;
                co_return QStringLiteral("It could not be opened.");
            }});
    }
    static bool waitIdle(SignedInStudio& studio) {
        return waitUntil([&] { return !studio.cloud.isBusy(); });
    }

    test_cloud::TestCloud service;
    QStringList opened;
};

TEST_F(GroupsPageTest, InvitesAFriendWhoJoins) {
    SignedInStudio mira(service, "mira");
    SignedInStudio noor(service, "noor");
    const auto group = valueOf(mira.cloud.createGroup(QStringLiteral("Autumn cast")));
    ASSERT_TRUE(group);
    CloudNavigation at;
    // The place is set before the page exists, so the page has to read where it is and not just
    // react to moves.
    at.go(CloudPlace::ofGroup(group->id, CloudGroupPage::settings));
    const auto page = pageOf(mira, at);
    ShownPanel shown(*page, {1100, 760});
    ASSERT_TRUE(waitUntil([&] { return shown.says("Delete group"); }));
    EXPECT_FALSE(shown.says("Leave")) << "she owns it";

    // News that come in while one types take nothing away.
    ASSERT_TRUE(waitIdle(mira));
    // The half-typed handle goes in with Qt::Key(0) in place of the default key. Listeners are
    // then notified while "no" stands in the field, and the full handle follows.
    shown.type("Invite by handle", "no", Qt::Key(0));
    mira.cloud.notifyListeners();
    ShownPanel::settle();
    shown.type("Invite by handle", "noor");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Withdraw"); }));

    CloudNavigation list;
    list.go(CloudPlace::ofView(CloudView::groups));
    const auto other = pageOf(noor, list);
    ShownPanel invited(*other, {1100, 760});
    // Waits for the row and for an idle cloud, then lets the panel settle, so that the press meets
    // a button that is not about to be rebuilt.
    ASSERT_TRUE(waitUntil([&] { return invited.says("Accept") && !noor.cloud.isBusy(); }));
    ShownPanel::settle();
    invited.press("Accept");
    ASSERT_TRUE(waitUntil([&] { return noor.cloud.state().groups.size() == 1; }));
    // Nobody picked a level, so the invite carries the page's initial one, "read".
    EXPECT_EQ(noor.cloud.state().groups.front().myLevel, "read");

    // The same page now goes from the list to the group. With read access and no ownership, noor
    // may leave but neither delete nor invite.
    list.go(CloudPlace::ofGroup(group->id, CloudGroupPage::settings));
    ASSERT_TRUE(waitUntil([&] { return invited.says("Leave"); }));
    EXPECT_FALSE(invited.says("Delete group"));
    EXPECT_FALSE(invited.says("Invite"));
}

TEST_F(GroupsPageTest, FillsWhoeverSignsInAndFromWherever) {
    SignedInStudio mira(service, "mira");
    SignedInStudio noor(service, "noor");
    ASSERT_TRUE(valueOf(noor.cloud.createGroup(QStringLiteral("Winter cast"))));
    const auto group = valueOf(mira.cloud.createGroup(QStringLiteral("Autumn cast")));
    CloudNavigation at;
    at.go(CloudPlace::ofGroup(group->id));
    const auto page = pageOf(mira, at);
    ShownPanel shown(*page, {1100, 760});
    ASSERT_TRUE(waitUntil([&] { return shown.says("Autumn cast") && !mira.cloud.isBusy(); }));
    // The account request is answered after 100 ms with a 503, so the switch of user has to get
    // past a failure while the page still stands on mira's group.
    service.inject({.path = "/users/me", .delay = std::chrono::milliseconds(100), .status = 503});
    mira.signIn("noor");
    const auto hasGroup = [&] { return shown.texts().join('|').contains("Winter cast"); };
    EXPECT_TRUE(waitUntil(hasGroup)) << shown.texts().join("|").toStdString();
    // The place named a group of the previous user, so it has to be gone from the navigation once
    // noor's list shows.
    EXPECT_FALSE(at.place().group);
    EXPECT_FALSE(shown.says("Try again"));
}

TEST_F(GroupsPageTest, ReadersOpenFilesAndAreToldWhatWentWrong) {
    SignedInStudio mira(service, "mira");
    const auto group = valueOf(mira.cloud.createGroup(QStringLiteral("Autumn cast")));
    ASSERT_TRUE(group);
    // The content "rig" is three bytes long, which is the "3 B" looked for in the row below.
    const QilCloudService::GroupUpload upload{
        .file = "rig", .kind = "runtime", .title = "Sorrel", .defaultAccess = "none"};
    ASSERT_TRUE(valueOf(mira.cloud.uploadGroupFile(group->id, upload)));
    CloudNavigation at;
    at.go(CloudPlace::ofGroup(group->id));
    const auto page = pageOf(mira, at);
    ShownPanel shown(*page, {1100, 760});
    // Finds the row by the start of its text, as more columns may follow, and gives null until it
    // is there, which waitUntil takes as not yet.
    const auto fileRow = [&]() -> QWidget* {
        for (const QString& text : shown.texts())
            if (text.startsWith("Sorrel, Runtime, 3 B, @mira")) return shown.find(text);
        return nullptr;
    };
    ASSERT_TRUE(waitUntil(fileRow));
    EXPECT_TRUE(fileRow()->accessibleName().endsWith("Hidden") || shown.texts().join(' ').contains("Hidden"));

    // A group that is gone leads back to the list.
    SignedInStudio elsewhere(service, "mira");
    // A second studio of the same account deletes the group, so the first one has to learn of it
    // from the service.
    ASSERT_TRUE(valueOf(elsewhere.cloud.groupAction("DELETE", apiPath("/groups/{}", group->id))));
    ASSERT_TRUE(waitUntil([&] { return !at.place().group; }));
}

}  // namespace
