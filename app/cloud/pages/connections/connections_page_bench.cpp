// 2,000 connections: how long their page takes to open, to scroll, and to follow an event that changes one row.

#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/cloud/pages/connections/connections_page.h"
#include "app/cloud/pages/frame/long_list_testing.h"
#include "app/cloud/state/signed_in_cloud_testing.h"

namespace quillo {
namespace {

// Fills the service with 2,000 accepted connections from Mira. `service` is declared before `mira`
// because members are built in that order and the studio needs the service.
struct ManyConnections {
    ManyConnections() {
        service.with([](test_cloud::World& world) {
            for (int i = 0; i < 2000; ++i) {
                const std::string id = "connection-" + std::to_string(i), friendOfMine = "friend" + std::to_string(i);
                world.addUser(friendOfMine);
                world.family("connections")[id] = {{"id", id},       {"status", "accepted"},
                                                   {"note", ""},     {"created_at", "2026-11-10T22:41:00Z"},
                                                   {"from", "mira"}, {"to", friendOfMine}};
            }
        });
        // Mira's studio exists before the connections are added, so they have to be fetched
        // explicitly. The wait then lets sign-in and other calls finish, which keeps them out of
        // the measurement.
        finish(mira.cloud.refreshConnections());
        waitUntil([this] { return mira.cloud.state().me && !mira.cloud.isBusy(); });
    }
    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
};

void show(QWidget& page) {
    page.resize(1300, 900);
    page.show();
}

void openConnections(benchmark::State& state) {
    LongListApplication app;
    ManyConnections many;
    // An empty list would give a fast but meaningless figure, so the run stops with an error
    // instead.
    if (many.mira.cloud.state().acceptedConnections.size() != 2000)
        return state.SkipWithError("the connections did not load");
    // The page is built inside the loop, so construction, layout, painting by `grab()` and
    // destruction all count.
    for (auto _ : state) {
        ConnectionsPage page(many.mira.cloud, {});
        show(page);
        page.rebuildNow();
        page.grab();
    }
}
BENCHMARK(openConnections)->Unit(benchmark::kMillisecond)->MinTime(0.2);

void followEvent(benchmark::State& state) {
    LongListApplication app;
    ManyConnections many;
    ConnectionsPage page(many.mira.cloud, {});
    // Changes cycle through the first ten ids, and the note differs each time: counts 3 and 13
    // both reach "connection-3", with "Note 3" and "Note 13".
    followChanges(state, app, page, many.service, [](test_cloud::World& world, int count) {
        world.family("connections")["connection-" + std::to_string(count % 10)]["note"] =
            "Note " + std::to_string(count);
        world.tell("mira", "connection", "");
    });
}
BENCHMARK(followEvent)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(20);

}  // namespace
}  // namespace quillo
