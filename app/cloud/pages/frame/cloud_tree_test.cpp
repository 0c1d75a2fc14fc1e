/*
 * Runs the cloud tree against a test service with a signed-in user, and checks that it follows the
 * navigation and steers it in turn. Both tests wait until the user is loaded and the cloud is
 * idle, create their records, and only then show the tree. What they look at is the text on the
 * panel and the navigation's place.
 */
#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(CloudTree, UnfoldsWhereOneGoesAndItsRowsLeadThere) {
    useBuiltAssets();
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.state().me && !mira.cloud.isBusy(); }));
    const std::optional<GroupOut> group = valueOf(mira.cloud.createGroup("Choir"));
    ASSERT_TRUE(group);

    CloudNavigation navigation;
    CloudTree tree(mira.cloud, navigation);
    ShownPanel shown(tree);
    EXPECT_FALSE(shown.says("Choir"));
    // Nothing in the tree is pressed here, so going to the group must by itself unfold its rows.
    navigation.go(CloudPlace::ofGroup(group->id));
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Choir"));
    shown.press("Settings");
    EXPECT_EQ(navigation.place(), CloudPlace::ofGroup(group->id, CloudGroupPage::settings));
    shown.press("Business");
    EXPECT_EQ(navigation.place(), CloudPlace::ofCompany(CloudBusinessPage::info));
    EXPECT_TRUE(shown.says("Info"));
    EXPECT_FALSE(shown.says("Members"));  // of no business
}

TEST(CloudTree, FillsWhatIsUnfoldedWhateverPageIsShown) {
    useBuiltAssets();
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.state().me && !mira.cloud.isBusy(); }));
    ASSERT_TRUE(valueOf(mira.cloud.createGroup("Choir")));
    ASSERT_TRUE(valueOf(mira.cloud.createOrganisation("Two Kettles")));

    CloudNavigation navigation;
    CloudTree tree(mira.cloud, navigation);
    ShownPanel shown(tree);
    // Ends on the files, so that neither section holding the awaited rows is the page shown when
    // the user signs in again.
    for (const CloudView view : {CloudView::groups, CloudView::company, CloudView::files})
        navigation.go(CloudPlace::ofView(view));
    mira.signIn("mira");
    EXPECT_TRUE(waitUntil([&] { return shown.says("Choir") && shown.says("Members"); }));
}

}  // namespace
