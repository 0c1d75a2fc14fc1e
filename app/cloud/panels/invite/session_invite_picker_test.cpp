/*
 * Shows the picker over a test cloud with two accepted connections and a session kept in memory.
 * The one test is a single walk through listing, searching, inviting, an error, an empty search
 * and signing out, so each step builds on the state that the earlier ones left.
 */
#include "app/cloud/panels/invite/session_invite_picker.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;
using test_cloud::World;

namespace {

struct Session final : SessionInvitesPort {
    std::set<QString> invitedHandles() const override { return invited; }
    bool isBusy() const override { return busy; }
    QString errorText() const override { return error; }
    Task<bool> invite(QString handle) override {
        // The handle goes in as it comes; the port asks for lower case, which the handles of this
        // test already are.
        invited.insert(handle);
        // Without this the picker would not hear of the invite and "Invited" would not appear.
        notifyListeners();
        co_return true;
    }
    std::set<QString> invited;
    bool busy = false;
    QString error;
};

TEST(SessionInvitePicker, FindsConnectionsAndAsksThem) {
    test_cloud::TestCloud service;
    SignedInStudio mira(service, "mira");
    service.with([](World& world) {
        for (const char* handle : {"noor", "juno"}) {
            // Only noor gets a display name, so the search also meets a person without one.
            world.addUser(handle, {{"display_name", handle == std::string("noor") ? test_cloud::Json("Noor Azul")
                                                                                  : test_cloud::Json()}});
            world.family("connections")[handle] = {{"id", handle},    {"status", "accepted"}, {"note", ""},
                                                   {"created_at", 0}, {"from", "mira"},       {"to", handle}};
        }
    });
    Session session;
    SessionInvitePicker picker(mira.cloud, session);
    ShownPanel shown(picker);
    // The connections arrive after the panel is shown, so this also checks that it redraws.
    finish(mira.cloud.refreshConnections());
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("@juno"));
    // "azul" is in the display name alone, which shows that the search looks beyond handles.
    shown.type("Search your connections", "azul", Qt::Key(0));
    EXPECT_FALSE(shown.says("@juno"));
    EXPECT_TRUE(shown.says("Noor Azul · @noor"));
    shown.press("Invite");
    EXPECT_EQ(session.invited, std::set<QString>{"noor"});
    EXPECT_TRUE(shown.says("Invited"));
    session.error = "No network address to invite to.";
    session.notifyListeners();
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("No network address to invite to."));
    shown.type("Search your connections", "nobody", Qt::Key(0));
    EXPECT_TRUE(shown.says("No matches."));
    mira.account.signOut();
    ShownPanel::settle();
    EXPECT_TRUE(shown.says("Sign in to see your connections."));
}

}  // namespace
