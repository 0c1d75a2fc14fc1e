// 2,000 groups, and one with 2,000 members and files: how long their pages and the tree beside them take to open, to
// scroll, and to follow an event that changes one row.

#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/cloud/pages/frame/cloud_tree.h"
#include "app/cloud/pages/frame/long_list_testing.h"
#include "app/cloud/pages/groups/groups_page.h"
#include "app/cloud/state/signed_in_cloud_testing.h"

namespace quillo {
namespace {

// Sets up a signed-in studio whose account is in 2,000 groups, with the bulk of the data in
// group-0. The members at the bottom are initialised before this constructor's body runs, so the
// studio exists before the groups do and has to fetch them afterwards.
struct ManyGroups {
    ManyGroups() {
        service.with([](test_cloud::World& world) {
            using test_cloud::Json;
            // The same member record goes into each of the 2,000 groups, so the signed-in account
            // is an admin and the owner everywhere.
            const Json me{{"handle", "mira"}, {"level", "admin"}, {"joined_at", "2026-11-10T22:41:00Z"}};
            for (int i = 0; i < 2000; ++i) {
                const std::string id = "group-" + std::to_string(i);
                world.family("groups")[id] = {{"id", id},
                                              {"name", "Cast " + std::to_string(i)},
                                              {"description", ""},
                                              {"owner", "mira"},
                                              {"members", Json::array({me})},
                                              {"files", Json::array()},
                                              {"created_at", "2026-11-10T22:41:00Z"},
                                              {"updated_at", "2026-11-10T22:41:00Z"}};
            }
            Json& large = world.family("groups")["group-0"];
            // The loop appends behind the member already there: mira stays at members[0] and
            // member0 lands at members[1]. The files start from an empty array, so file-0 is
            // files[0].
            for (int i = 0; i < 2000; ++i) {
                const std::string name = "member" + std::to_string(i);
                world.addUser(name);
                large["members"].push_back(
                    {{"handle", name}, {"level", "write"}, {"joined_at", "2026-11-10T22:41:00Z"}});
                large["files"].push_back({{"id", "file-" + std::to_string(i)},
                                          {"title", "Face " + std::to_string(i)},
                                          {"kind", "runtime"},
                                          {"manifest_sha256", ""},
                                          {"cover", nullptr},
                                          {"default_access", "inherit"},
                                          {"added_by", "mira"},
                                          {"grants", Json::array()},
                                          {"download_count", 0},
                                          {"created_at", "2026-11-10T22:41:00Z"},
                                          {"updated_at", "2026-11-10T22:41:00Z"}});
            }
        });
        // The records were written straight into the service's world, so the studio asks for them
        // here.
        finish(mira.cloud.refreshGroups());
        // Both conditions count: the account has to be known and no request may still run, or
        // loading would leak into the measured time.
        waitUntil([this] { return mira.cloud.state().me && !mira.cloud.isBusy(); });
        at.go(CloudPlace::ofView(CloudView::groups));
    }
    std::unique_ptr<Panel> page() {
        return std::make_unique<GroupsPage>(GroupsPage::Inputs{.cloud = mira.cloud, .navigation = at});
    }
    // Builds the panel on the list and only then moves the navigation to group-0, so the page
    // reaches the group by following the navigation, as it does in use.
    std::unique_ptr<Panel> largeGroup(CloudGroupPage page) {
        at.go(CloudPlace::ofView(CloudView::groups));
        auto panel = std::make_unique<GroupsPage>(GroupsPage::Inputs{.cloud = mira.cloud, .navigation = at});
        at.go(CloudPlace::ofGroup(QStringLiteral("group-0"), page));
        // Waits at least 50 rounds of 2 ms, about 100 ms, and longer while the cloud is busy. An
        // idle cloud alone does not end the wait before those rounds are over.
        for (int i = 0; i < 50 || mira.cloud.isBusy(); ++i)
            finish(QCoro::sleepFor(std::chrono::milliseconds(2)));
        return panel;
    }
    std::unique_ptr<Panel> files() { return largeGroup(CloudGroupPage::files); }
    std::unique_ptr<Panel> members() { return largeGroup(CloudGroupPage::settings); }
    std::unique_ptr<Panel> tree() { return std::make_unique<CloudTree>(mira.cloud, at); }

    // The order matters: the studio is built on the service, so the service comes first and is
    // destroyed last.
    test_cloud::TestCloud service;
    SignedInStudio mira{service, "mira"};
    CloudNavigation at;
};

using Make = std::unique_ptr<Panel> (ManyGroups::*)();

// Measures opening from nothing. The groups are loaded once outside the loop, while each round
// makes, shows, paints and destroys its own panel, so the destruction is part of the time too.
void open(benchmark::State& state, Make make) {
    LongListApplication app;
    ManyGroups groups;
    // Without this check a failed load would give a fast and meaningless result for an empty list.
    if (groups.mira.cloud.state().groups.size() != 2000) return state.SkipWithError("the groups did not load");
    for (auto _ : state) {
        const auto panel = (groups.*make)();
        panel->resize(1300, 900);
        panel->show();
        panel->rebuildNow();
        // Grabbing renders the panel into a pixmap, which puts painting into the measured time
        // without waiting for the screen.
        panel->grab();
    }
}
BENCHMARK_CAPTURE(open, page, &ManyGroups::page)->Unit(benchmark::kMillisecond)->MinTime(0.2);
BENCHMARK_CAPTURE(open, tree, &ManyGroups::tree)->Unit(benchmark::kMillisecond)->MinTime(0.2);

// Keeps one panel open and hands followChanges an edit of the world, which takes the running
// count. The panel is made before the check, outside the measured changes.
void followEvent(benchmark::State& state, Make make) {
    LongListApplication app;
    ManyGroups groups;
    const auto panel = (groups.*make)();
    if (groups.mira.cloud.state().groups.size() != 2000) return state.SkipWithError("the groups did not load");
    followChanges(state, app, *panel, groups.service, [](test_cloud::World& world, int count) {
        const std::string mark = std::to_string(count);
        // Touches group-1 to group-10 in turn and leaves out group-0, whose rows change below:
        // count 13 renames group-4 to "Choir 13".
        world.family("groups")["group-" + std::to_string(1 + count % 10)]["name"] = "Choir " + mark;
        test_cloud::Json& large = world.family("groups")["group-0"];
        large["files"][std::size_t(count % 10)]["title"] = "Mask " + mark;
        // The 1 skips mira at index 0, so her own level stays admin. Count 13 sets members[4] to
        // read, an even count sets write.
        large["members"][std::size_t(1 + count % 10)]["level"] = count % 2 ? "read" : "write";
        // The event comes after the three edits, so whoever loads the group because of it finds
        // the new values.
        world.tell("mira", "group", "group-0");
    });
}
// Manual time means that the reported figure is what the run hands to the benchmark state, not the
// length of the whole loop. The number of rounds is fixed at 20.
BENCHMARK_CAPTURE(followEvent, page, &ManyGroups::page)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(20);
BENCHMARK_CAPTURE(followEvent, files, &ManyGroups::files)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(20);
BENCHMARK_CAPTURE(followEvent, members, &ManyGroups::members)
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(20);
BENCHMARK_CAPTURE(followEvent, tree, &ManyGroups::tree)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(20);

}  // namespace
}  // namespace quillo
