// A library of 2,000 projects: how long the page takes to open, to scroll, and to follow an event that changes one row.

#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/cloud/pages/files/files_page_testing.h"
#include "app/cloud/pages/frame/long_list_testing.h"

namespace quillo {
namespace {

// Fills the test cloud with projects p0 to p1999 and waits until the studio has loaded them, so
// that this cost stays outside the timed loops. The service is declared first because the studio
// is built on it.
struct FullLibrary {
    FullLibrary() {
        service.with([](test_cloud::World& world) {
            for (int i = 0; i < 2000; ++i)
                addProject(world, "p" + std::to_string(i), "Face " + std::to_string(i), "mira");
        });
        finish(mira.cloud.refreshLibrary());
        waitUntil([this] { return !mira.cloud.isBusy(); });
        mira.page.resize(1300, 900);
    }
    test_cloud::TestCloud service;
    StudioWithFiles mira{service, "mira"};
};

void openLibrary(benchmark::State& state) {
    LongListApplication app;
    FullLibrary library;
    // Without this check a library that failed to load would pass for a very quick page.
    if (library.mira.cloud.state().projects.size() != 2000) return state.SkipWithError("the library did not load");
    for (auto _ : state) {
        // Each pass builds a new page over the same loaded state; grab() renders it, so painting
        // is part of the time.
        FilesPage page(
            {library.mira.cloud, library.mira.transfers, library.mira.sync, library.mira.documents, library.mira.tabs});
        page.resize(1300, 900);
        page.show();
        page.rebuildNow();
        page.grab();
    }
}
BENCHMARK(openLibrary)->Unit(benchmark::kMillisecond)->MinTime(0.2);

void followEvent(benchmark::State& state) {
    LongListApplication app;
    FullLibrary library;
    if (library.mira.cloud.state().projects.size() != 2000) return state.SkipWithError("the library did not load");
    followChanges(state, app, library.mira.page, library.service, [](test_cloud::World& world, int count) {
        // Changes go round p0 to p9: count 13 renames p3 to "Mask 13".
        world.family("projects")["p" + std::to_string(count % 10)]["name"] = "Mask " + std::to_string(count);
        world.tell("mira", "project", "");
    });
}
// With manual time the benchmark reports what its loop sets for each iteration.
BENCHMARK(followEvent)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(20);

}  // namespace
}  // namespace quillo
