/*
 * Puts a StatusBar into a window and checks the texts it shows, then pins the figures and colours
 * behind them. The fixture feeds the bar fixed memory and timing values, so the expected figures
 * can be worked out from it. A test changes a source, lets the panel settle and then asks what is
 * on screen; before that the bar may still show the old state. Two smaller tests call the sampler
 * and the formatting helpers directly, with no window.
 */
#include "app/shell/screen/status_bar/status_bar.h"

#include <gmock/gmock.h>

#include "app/document/model/layer_model.h"
#include "app/document/project/document_file_state.h"
#include "app/engine/context/frame_timings.h"
#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/shell/screen/status_bar/figures.h"
#include "app/shell/screen/status_bar/memory_usage_sampler.h"
#include "app/ui/kit/panel_testing.h"

namespace quillo {
namespace {

struct Assets : testing::Environment {
    void SetUp() override { useBuiltAssets(); }
};
// Registered during static initialisation, so SetUp() runs ahead of the first test. GoogleTest
// owns the environment and deletes it.
const auto* const assets = testing::AddGlobalTestEnvironment(new Assets);

constexpr qint64 kMega = 1 << 20;

/// A window with the bar at its foot.
struct Shown {
    // The order of the members matters: the line is built from the notices, and the bar refers to
    // what stands above it. The bar is also the window's child, so it must be destroyed first, or
    // the window would delete a member.
    NoticeCentre notices;
    StatusLine line{notices};
    BackgroundTaskTracker tasks;
    MemoryUsageSampler memory{
        {.sessions = [] { return std::vector<DocumentMemoryUse>{{.pixels = 200 * kMega, .rigSolvers = 12 * kMega}}; },
         .resident = [] { return 612 * kMega; },
         .peak = [] { return 1500 * kMega; }}};
    ChangeNotifier documents;
    FrameTimings timings;
    DocumentFileState files;
    LayerModel layers;
    bool isRecordedInto = false;
    QWidget window;
    StatusBar bar{
        {.line = line,
         .notices = notices,
         .tasks = tasks,
         .memory = memory,
         .documents = documents,
         .document =
             [this] {
                 return StatusDocument{.timings = &timings,
                                       .files = &files,
                                       .layers = &layers,
                                       .isEmpty = false,
                                       .readyMs = 412.4,
                                       .isRecordedInto = isRecordedInto};
             }},
        &window};
    std::optional<ShownPanel> shown;

    Shown() {
        // The solve costs run from 0.1 to 0.9 and add up to 4.5 ms; with 1.5 for paint and 0.3 for
        // core the bar reads 6.3ms.
        for (int layer = 1; layer < 10; ++layer) timings.recordLayerCost("solve", layer, 0.1 * layer);
        timings.recordLayerCost("paint", 3, 1.5);
        timings.record("core", 0.3);
        window.resize(900, 500);
        window.setStyleSheet("background: #18191B");
        bar.setGeometry(6, 466, 888, 28);
        window.show();
        shown.emplace(window, window.size());
    }
};

TEST(StatusBar, tellsWhatHappensAndWhatItCosts) {
    Shown studio;
    EXPECT_TRUE(studio.shown->says("612 MB"));
    EXPECT_TRUE(studio.shown->says("6.3ms"));
    EXPECT_TRUE(studio.shown->says("Not saved yet"));
    studio.files.setPath("Ginkgo.qilproject");
    ShownPanel::settle();
    EXPECT_TRUE(studio.shown->says("Saved"));
    studio.isRecordedInto = true;
    // The flag is a plain bool that tells nobody of its change, so the notifier has to make the
    // bar ask for it again.
    studio.documents.notifyListeners();
    ShownPanel::settle();
    EXPECT_TRUE(studio.shown->says("Not saved"));
    studio.isRecordedInto = false;
    studio.files.markModified();
    studio.line.show("Grin was mirrored");
    ShownPanel::settle();
    EXPECT_TRUE(studio.shown->says("Not saved"));
    EXPECT_TRUE(studio.shown->says("Grin was mirrored"));

    studio.shown->press("612 MB");
    // The peak of 1500 MB is past 1024, so it reads in GB. Below, 612 MB resident less 200 of
    // pixels and 12 of rig solvers leaves 400.
    EXPECT_TRUE(studio.shown->says("1.5 GB"));
    EXPECT_TRUE(studio.shown->says("400 MB"));  // what no document accounts for
    // A click far from the bar closes this card, while the same click leaves the frame cost card
    // open until Escape.
    QTest::mouseClick(&studio.window, Qt::LeftButton, {}, {5, 5});
    ShownPanel::settle();
    EXPECT_FALSE(studio.shown->says("1.5 GB"));

    studio.shown->press("6.3ms");
    // Layer 3 costs 0.3 to solve and 1.5 to paint, 1.8 in all; the next dearest, layer 9, costs
    // 0.9.
    EXPECT_TRUE(studio.shown->says("i 0.3 · d 1.5"));  // the heaviest layer, named by its number
    EXPECT_TRUE(studio.shown->says("Model ready 412 ms after opening"));
    QTest::mouseClick(&studio.window, Qt::LeftButton, {}, {5, 5});
    ShownPanel::settle();
    EXPECT_TRUE(studio.shown->says("i 0.3 · d 1.5"));  // stays while the work goes on
    if (const QByteArray file = qgetenv("QUILLO_PICTURE"); !file.isEmpty()) studio.window.grab().save(file);
    QTest::keyClick(studio.window.windowHandle(), Qt::Key_Escape);
    ShownPanel::settle();
    EXPECT_FALSE(studio.shown->says("i 0.3 · d 1.5"));
}

TEST(StatusBar, listsNoticesUntilTheyAreDismissed) {
    Shown studio;
    int undone = 0;
    studio.notices.showNotice({.message = "Hair.psd can't be read", .level = AppNoticeKind::warning});
    studio.notices.showNotice({.message = "Backup found", .action = NoticeAction{"Open", [&] { ++undone; }}});
    ShownPanel::settle();
    EXPECT_TRUE(studio.shown->says("Backup found"));  // for a moment, in the bar
    studio.shown->press("2 notifications (warnings)");
    EXPECT_TRUE(studio.shown->says("Hair.psd can't be read"));
    if (const QByteArray file = qgetenv("QUILLO_PICTURE"); !file.isEmpty())
        studio.window.grab().save(file + ".notices.png");
    // The newer notice is the one that goes, as the warning is still there afterwards.
    studio.shown->press("Remove");
    EXPECT_EQ(studio.notices.notices().size(), 1u);
    EXPECT_TRUE(studio.notices.hasWarning());
    studio.notices.showNotice({.message = "Backup found", .action = NoticeAction{"Open", [&] { ++undone; }}});
    ShownPanel::settle();
    studio.shown->press("Open");
    EXPECT_EQ(undone, 1);
    EXPECT_FALSE(studio.shown->says("Hair.psd can't be read"));
}

TEST(MemoryUsageSampler, peakIsNotBelowWhatIsInUse) {
    MemoryUsageSampler memory{{.sessions = [] { return std::vector<DocumentMemoryUse>(); },
                               .resident = [] { return 408 * kMega; },
                               .peak = [] { return 407 * kMega; }}};
    // latest() is read straight after this, so starting has to take the first sample at once.
    memory.start();
    EXPECT_EQ(memory.latest()->peak, 408 * kMega);
}

TEST(StatusBar, judgesTheLoad) {
    const ThemeColors colors;
    EXPECT_EQ(loadColor(10.01, colors), colors.success);
    EXPECT_EQ(loadColor(10.02, colors), colors.warning);
    EXPECT_EQ(loadColor(16.7, colors), colors.error);
    // Comparisons with NaN are false, so a chain of "at least" checks would let it through as a
    // light load; it must count as the worst.
    EXPECT_EQ(loadColor(std::nan(""), colors), colors.error);
    // The unit follows from the exact byte count, not from the rounded figure: one byte short of 1
    // GB still reads in MB.
    EXPECT_EQ(formatBytes((qint64(1) << 30) - 1), "1024 MB");
    EXPECT_EQ(formatBytes(qint64(1) << 30), "1.0 GB");
}

}  // namespace
}  // namespace quillo
