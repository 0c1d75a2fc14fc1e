/*
 * Plays one whole session between two signed-in users in a single process. Each Studio has its own
 * account, scene, session service and panel, and the two meet through a shared in-process
 * TestCloud. The test presses the buttons that the panels show, or calls the session and the scene
 * directly, and judges by the texts that appear. What one side does reaches the other with a
 * delay, so new texts are waited for instead of being checked at once.
 */
#include "app/collab/panels/collab/collab_panel.h"

#include <gmock/gmock.h>

#include "app/base/task_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"
#include "app/engine/session/live_model_session.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/stage/scene/stage_scene.h"
#include "app/ui/kit/panel_testing.h"

using namespace quillo;

namespace {

/// Lends and shows empty rigs.
class EmptyRigs final : public CollabStagePort {
public:
    EmptyRigs(QilCloudService& cloud, StageScene& scene) : cloud_(cloud), scene_(scene) {}

    // The delivery carries a short text in place of a real runtime; the id the cloud gives it
    // becomes the id of the loan.
    Task<Lent> lend(QString recipient) override {
        const QilCloudService::Delivery delivery{
            .runtime = "a rig", .recipientHandle = recipient, .title = "Rig", .kind = "collab"};
        const auto sent = co_await cloud_.sendDelivery(delivery);
        co_return Lent{.delivery = sent->id};
    }
    RigFrameSource liveState() override { return {}; }
    // Ignores the bytes and places an item without a model. The id handed back is the one that
    // remove() later ends the item by.
    Task<qint64> show(QByteArray, QString) override {
        co_return scene_.addItem(std::make_unique<StageRuntimeItem>(nullptr)).id();
    }
    void remove(qint64 item) override { scene_.endModel(item); }
    void beginLoops(qint64, const std::vector<ClipRequest>&) override {}
    void drive(qint64, const LiveDriveRequest&) override {}

private:
    QilCloudService& cloud_;
    StageScene& scene_;
};

// Members are built in the order they stand, and later ones take references to earlier ones: stage
// needs user and scene, session needs link, stage and database, and panel needs session. Moving
// one up would hand out a reference to something not built yet.
struct Studio {
    Studio(test_cloud::TestCloud& service, const std::string& handle) : user(service, handle) {
        migrateAppDatabase(database);
        // Attaching waits for this, so that the session starts with a known handle and a connected
        // event stream.
        EXPECT_TRUE(waitUntil([&] { return !user.account.handle().isEmpty() && user.cloud.events().isConnected(); }));
        session.attach();
    }

    SignedInStudio user;
    StageScene scene{{.documents = [] { return std::vector<StageDocument>(); },
                      .current = []() -> EditorSession* { return nullptr; },
                      .isVisible = [] { return false; }}};
    EmptyRigs stage{user.cloud, scene};
    CollabService link{0};
    AppDatabase database{QStringLiteral(":memory:")};
    CollabSessionService session{
        {.cloud = user.cloud, .link = link, .stage = stage, .database = database, .localAddress = [] {
             return QStringLiteral("127.0.0.1");
         }}};
    CollabPanel panel{{.cloud = user.cloud, .session = session, .link = link, .stage = scene}};
};

TEST(CollabPanel, TakesTwoArtistsThroughASession) {
    test_cloud::TestCloud service;
    Studio mira(service, "mira"), leon(service, "leon");
    ShownPanel host(mira.panel, {1200, 300}), guest(leon.panel, {1200, 300});
    const auto comes = [](ShownPanel& shown, const QString& text) {
        const bool isThere = waitUntil([&] { return shown.says(text); });
        if (!isThere) ADD_FAILURE() << "only: " << shown.texts().join(", ").toStdString();
    };
    // Waits for the session to finish its work and lets the panel settle, so that the button is
    // looked for in the view as it now stands.
    const auto press = [](Studio& studio, ShownPanel& shown, const QString& text) {
        EXPECT_TRUE(waitUntil([&] { return !studio.session.isBusy(); }));
        ShownPanel::settle();
        shown.press(text);
    };
    comes(host, "Signed in as @mira.");
    comes(host, "Link off: it opens with the first invite.");

    EXPECT_TRUE(valueOf(mira.session.invite("leon")));
    comes(host, "@leon invited, waiting");
    comes(host, "Waiting for guests…");
    comes(guest, "@mira invites you to their stage");
    // Failing GETs of deliveries keep the rig from loading while accepting still goes through.
    // That holds the host in the state between joined and on stage, where the error and "placing…"
    // show.
    service.inject({.path = "/deliveries/", .method = "GET", .times = 9, .status = 500});
    press(leon, guest, "Accept");
    comes(guest, "On @mira's stage");
    comes(host, "Could not load @leon: The service refused.");
    EXPECT_FALSE(host.says("@leon is on your stage"));
    comes(host, "placing…");
    // Faults that are still left have to go first, or the refresh could run into another 500.
    service.clearFaults();
    press(leon, guest, "Refresh");
    comes(host, "@leon is on your stage");
    comes(host, "Live");
    press(mira, host, "Co-host");
    comes(host, "@leon co-hosts your stage");
    comes(guest, "co-hosting on @mira's stage");
    press(mira, host, "Guest only");
    comes(host, "@leon is on your stage");
    // Takes the rig off through the scene, behind the session's back. The stage began empty, so
    // the front item is the guest's rig. The host has to drop both texts without falling back to
    // "placing…".
    mira.scene.removeItem(mira.scene.items().front()->id());
    EXPECT_TRUE(waitUntil([&] { return !host.says("@leon is on your stage") && !host.says("Live"); }));
    EXPECT_FALSE(host.says("placing…"));
    press(mira, host, "End");
    comes(host, "Invite a connection from the Connections section.");
    comes(guest, "Host ended the session");

    mira.user.account.signOut();
    comes(host, "Not signed in.");
}

}  // namespace
