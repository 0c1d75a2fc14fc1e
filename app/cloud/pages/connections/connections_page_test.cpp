/*
 * Follows one connection from search to acceptance between two users of the same test service,
 * each with a page of their own. The last part signs a third user in on the first page to check
 * that nothing found or listed for the former user stays there.
 */
#include "app/cloud/pages/connections/connections_page.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;
using test_cloud::World;

namespace {

TEST(ConnectionsPage, FindsSomebodyAsksAndIsAnswered) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    SignedInStudio noor(service, "noor");
    QString sentTo;
    ConnectionsPage page(mira.cloud, [&](const PublicUserOut& person) { sentTo = person.handle; });
    ShownPanel shown(page, {1100, 760});
    ASSERT_TRUE(waitUntil([&] { return !mira.cloud.isBusy(); }));

    shown.type("Handle, connect code or name", "noor");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Connect"); }));
    shown.press("Connect");
    ASSERT_TRUE(waitUntil([&] { return shown.says("Withdraw"); }));
    EXPECT_FALSE(shown.says("Connect")) << "asked already";

    ConnectionsPage other(noor.cloud, {});
    ShownPanel answering(other, {1100, 760});
    ASSERT_TRUE(waitUntil([&] { return answering.says("Accept"); }));
    // While the page is working its actions have no `onTap`, so a press on "Accept" would do
    // nothing. The wait and the settling make sure that the row has been rebuilt with a live
    // action.
    ASSERT_TRUE(waitUntil([&] { return !noor.cloud.isBusy(); }));
    ShownPanel::settle();
    answering.press("Accept");
    ASSERT_TRUE(waitUntil([&] { return noor.cloud.state().acceptedConnections.size() == 1; }));

    finish(mira.cloud.refreshConnections());
    ShownPanel::settle();
    EXPECT_FALSE(shown.says("Withdraw"));
    EXPECT_EQ(mira.cloud.state().acceptedConnections.size(), 1u);
    // The page watches this field, so the table narrows as the text changes and needs no submit.
    shown.type("Search connections", "nobody", Qt::Key(0));
    EXPECT_FALSE(shown.says("@noor, Other, , "));

    service.with([](World& world) { world.addUser("leon"); });
    // The same studio and page go on with another user, so the page itself has to forget its
    // results and filter.
    mira.signIn("leon");
    ASSERT_TRUE(waitUntil([&] { return mira.cloud.state().me && !mira.cloud.isBusy(); }));
    ShownPanel::settle();
    EXPECT_FALSE(shown.texts().join('|').contains("noor")) << "found by another user";
    EXPECT_TRUE(shown.says("No connections.")) << "and looked for by another user";
}

}  // namespace
