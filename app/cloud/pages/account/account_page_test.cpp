/*
 * Drives the account page and the deletion dialog against a test cloud, from a changed setting
 * through a refused one to a closed account. The steps share one signed-in user, so deletion has
 * to come last.
 */
#include <gmock/gmock.h>

#include "app/cloud/pages/account/account_page.h"
#include "app/cloud/pages/account/delete_account_dialog.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

TEST(AccountPage, ChangesReachTheAccountAndTheLastStepAsksForTheHandle) {
    useBuiltAssets();
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    AccountPage page(mira.cloud);
    ShownPanel shown(page, {1200, 800});
    // Waits for idle as well as for the account, because the page withholds some actions while the
    // cloud is busy.
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.state().me && !mira.cloud.isBusy(); }));
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("@mira"));
    const bool wasListed = mira.cloud.state().me->directoryListed;
    shown.press("In the directory");
    EXPECT_TRUE(waitUntil([&] { return mira.cloud.state().me->directoryListed != wasListed && !mira.cloud.isBusy(); }));

    // Makes the next profile change fail with 409; the detail text must reach the page, and trying
    // again must clear it.
    service.inject({.path = "/users/me", .method = "PATCH", .status = 409, .body = R"({"detail": "Not now."})"});
    shown.press("In the directory");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Not now."); }));
    shown.press("Try again");
    EXPECT_TRUE(waitUntil([&] { return !shown.says("Not now."); }));

    DeleteAccountDialog dialog(mira.cloud, "mira");
    ShownPanel asked(dialog, {420, 300});
    asked.type("Handle", "mir");  // Enter does nothing yet
    EXPECT_TRUE(mira.account.isSignedIn());
    // Spaces around the handle and capitals are accepted, so this submits.
    asked.type("Handle", " MIRA ");
    EXPECT_TRUE(waitUntil([&] { return !mira.account.isSignedIn(); }));
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Sign in…"));
}

}  // namespace
