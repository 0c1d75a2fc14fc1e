/*
 * Plays two signed-in users against one test service to check which actions a business page shows
 * to each role. Mira creates the business and invites Noor, Noor accepts on a page of her own, and
 * then both pages are checked for what they offer and what they hold back.
 */
#include "app/cloud/pages/business/business_page.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

// Waits for an idle service as well as for the text, then settles the panel, so that the next
// press or keystroke meets a finished layout. The result tells whether the wait succeeded.
bool waitFor(ShownPanel& shown, QilCloudService& cloud, const QString& text) {
    const bool isThere = waitUntil([&] { return !cloud.isBusy() && shown.says(text); });
    ShownPanel::settle();
    return isThere;
}

TEST(BusinessPage, EachRoleIsOfferedWhatItMayDo) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    SignedInStudio noor(service, "noor");
    const auto business = valueOf(mira.cloud.createOrganisation(QStringLiteral("Two Kettles")));
    ASSERT_TRUE(business);

    CloudNavigation at;
    at.go(CloudPlace::ofCompany(CloudBusinessPage::members));
    BusinessPage page(mira.cloud, at);
    ShownPanel shown(page, {1100, 760});
    ASSERT_TRUE(waitFor(shown, mira.cloud, "Invite"));
    // A blank handle goes first; the real one typed afterwards must still lead to an invite that
    // can be withdrawn.
    shown.type("Invite by handle", "  ");
    const Task<bool> meanwhile = mira.cloud.refreshOrganisations();  // what goes on meanwhile refuses no invite
    shown.type("Invite by handle", "noor");
    ASSERT_TRUE(waitFor(shown, mira.cloud, "Withdraw"));

    CloudNavigation info;
    info.go(CloudPlace::ofCompany(CloudBusinessPage::info));
    BusinessPage other(noor.cloud, info);
    ShownPanel invited(other, {1100, 760});
    ASSERT_TRUE(waitFor(invited, noor.cloud, "Accept"));
    EXPECT_TRUE(invited.says("No business account yet."));
    invited.press("Accept");
    ASSERT_TRUE(waitFor(invited, noor.cloud, "Leave"));
    EXPECT_FALSE(invited.says("Close business"));
    EXPECT_FALSE(invited.says("Edit details"));

    // Only the navigation moves here: the page already shown has to follow it from members to
    // info.
    at.go(CloudPlace::ofCompany(CloudBusinessPage::info));
    ASSERT_TRUE(waitFor(shown, mira.cloud, "Close business"));
    EXPECT_FALSE(shown.says("Leave"));
    shown.press("Hand over");
    EXPECT_TRUE(waitFor(shown, mira.cloud, "Make another member an admin first."));
}

}  // namespace
