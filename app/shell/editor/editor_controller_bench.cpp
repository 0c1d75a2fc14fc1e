/*
 * Measures how opening a large layered file weighs on the UI thread and on memory. A timer samples
 * both from within the event loop while the opener works, and the worst values of all iterations
 * become counters.
 */
#include <ctime>

#include <QCoreApplication>
#include <QCoroTask>
#include <benchmark/benchmark.h>

#include "app/base/task_testing.h"
#include "app/base/timers.h"
#include "app/document/open/artwork_opener.h"
#include "app/settings/database/app_database.h"
#include "app/settings/database/migrations.h"
#include "app/settings/database/preferences_store.h"
#include "app/shell/editor/editor_testing.h"
#include "native/imaging/psd/psd_writer_testing.h"
#include "platform/process/process_memory.h"

namespace quillo {
namespace {

using namespace Vantor::Psd;

// Processor time of this thread alone, so waiting for workers doesn't count. 1 s and 500,000,000
// ns give 1500 ms.
double uiThreadMs() {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

/// A document of 100 layers of `side` x `side` pixels. Tells the longest that the UI thread works without looking at
/// its events, and the most memory for each byte of the layers' pixels.
void openArtwork(benchmark::State& state) {
    const auto side = std::int32_t(state.range(0));
    TestFile artwork{.width = side, .height = side};
    for (int i = 0; i < 100; ++i)
        artwork.layers.push_back(solidLayer("layer", {0, 0, side, side}, std::uint8_t(i), 9, 9));
    const TemporaryFile file(artwork);
    // The file is on disk by now; its pixels would else be part of the memory measured below.
    artwork.layers.clear();

    int argc = 0;
    QCoreApplication app(argc, nullptr);
    AppDatabase database(QStringLiteral(":memory:"));
    migrateAppDatabase(database);
    const PreferencesStore preferences(database);
    // 100 layers of 4 bytes a pixel: with a side of 1024 that is 419,430,400 bytes.
    const double pixelBytes = 400.0 * side * side;
    double longestMs = 0, most = 0;
    for (auto _ : state) {
        EditorForTests studio;
        ArtworkOpener opener(studio.workers, preferences, nullptr);
        const double before = double(platform::residentMemory());
        double last = uiThreadMs();
        // It fires when the thread gets back to its events, so the time since the last call is one
        // stretch without them. The clock is read anew at the end, which leaves the memory query
        // out of the next stretch.
        IntervalTimer watch("watch", [&] {
            longestMs = std::max(longestMs, uiThreadMs() - last);
            most = std::max(most, double(platform::residentMemory()) - before);
            last = uiThreadMs();
        });
        watch.start(std::chrono::milliseconds(1));
        const bool opened =
            valueOf(opener.openPsdDocument(studio.editor, QString::fromStdString(file.path.string())));
        // The stretch from the last tick to the end of the opening, which no tick has seen.
        longestMs = std::max(longestMs, uiThreadMs() - last);
        if (!opened) state.SkipWithError("not opened");
    }
    state.counters["longestUiMs"] = longestMs;
    state.counters["memoryPerPixelByte"] = most / pixelBytes;
}
BENCHMARK(openArtwork)->Arg(1024)->Iterations(2)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quillo
