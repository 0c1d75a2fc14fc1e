/*
 * Tests tasks and what surrounds them: background work, lifetime guards, guarded slots, timers and
 * the log. Coroutines come back through the event loop, so a test either waits with valueOf or
 * runs events until a condition holds. Failures of tasks that nobody awaits are read from the log,
 * caught by a sink that lives as long as the test.
 */
#include "app/base/task.h"

#include <atomic>
#include <mutex>
#include <thread>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTimer>
#include <gmock/gmock.h>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/base/lifetime_guard.h"
#include "app/base/log.h"
#include "app/base/task_testing.h"
#include "app/base/timers.h"
#include "app/base/when_done.h"

using namespace quillo;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

// The log lines written while it lives.
class LogCatcher {
public:
    // The sink holds `this`, so the catcher must stay where it was made until its destructor
    // removes the sink.
    LogCatcher() {
        setLogSink([this](const QString& line) { lines.push_back(line); });
    }
    ~LogCatcher() { setLogSink({}); }
    std::vector<QString> lines;
};

// Gives up after 5 s so that a lost wake-up fails instead of hanging. The assertion leaves only
// this helper; the calling test goes on.
void runEventsUntil(const std::function<bool()>& done) {
    QElapsedTimer clock;
    clock.start();
    while (!done() && clock.elapsed() < 5000) QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    ASSERT_TRUE(done()) << "waited in vain";
}

struct Refusal : std::runtime_error {
    using std::runtime_error::runtime_error;
    // A field beyond the message shows whether the exception arrives as its own type or is rebuilt
    // from its text.
    int layer = 0;
};

TEST(Background, GivesValuesBackOnTheAwaitingThread) {
    const auto here = std::this_thread::get_id();
    std::thread::id there;
    std::thread::id after;
    const auto work = [&]() -> Task<int> {
        auto input = std::make_unique<int>(20);  // values may be movable only
        const auto half = co_await runInBackground(
            [&there](std::unique_ptr<int> given) {
                there = std::this_thread::get_id();
                return std::make_unique<int>(*given + 1);
            },
            std::move(input));
        after = std::this_thread::get_id();
        // 20 goes in, 21 comes back, and doubled it is 42.
        co_return *half * 2;
    };
    EXPECT_EQ(valueOf(work()), 42);
    EXPECT_NE(there, here);
    // The code after co_await must run where the wait began, not on the worker.
    EXPECT_EQ(after, here);
}

TEST(Background, CarriesExceptionsWhole) {
    const auto work = []() -> Task<int> {
        try {
            co_await runInBackground([] {
                Refusal refusal("no pixels");
                refusal.layer = 7;
                throw refusal;
            });
        } catch (const Refusal& refusal) {
            EXPECT_STREQ(refusal.what(), "no pixels");
            co_return refusal.layer;
        }
        // Reached only if nothing was thrown, and then differs from the expected 7.
        co_return 0;
    };
    EXPECT_EQ(valueOf(work()), 7);
}

TEST(Background, ArgumentsEndBeforeTheResultIsSeen) {
    const auto payload = std::make_shared<int>(1);
    const auto work = [](std::shared_ptr<int> shared) -> Task<long> {
        const std::weak_ptr<int> watched = shared;
        co_await runInBackground([](const std::shared_ptr<int>&) {}, std::move(shared));
        // Counts the owners at the moment the wait ends. `shared` has been moved away, so only the
        // test's `payload` should remain; an argument still held by the job would make it 2.
        co_return watched.use_count();
    };
    EXPECT_EQ(valueOf(work(payload)), 1);
    EXPECT_EQ(payload.use_count(), 1);
}

// Fills the workers with jobs that block, then ends background work while many still queue. Each
// job must either run to its end or be refused with an exception, so that no awaiting task is left
// hanging.
TEST(Background, NeverHoldsUpTheEndOfTheProgram) {
    struct {
        // The two atomics are shared with the workers; the plain counters change only after the
        // wait, on the test's thread.
        std::atomic<bool> release{false};
        std::atomic<int> begun{0};
        int ended = 0;
        int dropped = 0;
    } state;
    const auto work = [](decltype(state)& state) -> Task<> {
        try {
            co_await runInBackground([&state] {
                ++state.begun;
                while (!state.release) std::this_thread::sleep_for(1ms);
            });
            ++state.ended;
        } catch (const std::runtime_error&) {
            ++state.dropped;
        }
    };
    constexpr int kJobs = 1000;  // more than there are workers
    for (int i = 0; i < kJobs; ++i) spawn(work(state), "test");
    // At least one job has to be blocked, or the short wait below would prove nothing.
    runEventsUntil([&] { return state.begun > 0; });
    // The running jobs wait for `release`, so 20 ms can't be enough.
    EXPECT_FALSE(finishBackgroundWork(20ms));
    state.release = true;
    EXPECT_TRUE(finishBackgroundWork(5s));
    // Waits for all 1000 tasks, which also keeps `state` alive as long as they refer to it.
    runEventsUntil([&] { return state.ended + state.dropped == kJobs; });
    EXPECT_EQ(state.ended, state.begun);
    // Some jobs were still queued when the end was called for, and these never began.
    EXPECT_GT(state.dropped, 0);
}

TEST(Spawn, LogsTheFailureOfATaskThatNobodyAwaits) {
    LogCatcher log;
    spawn([]() -> Task<> {
        co_await runInBackground([] {});
        throw std::runtime_error("disk full");
    }(), "AutosaveService: save");
    spawn([]() -> Task<> {
        // Not a std::exception, so the log has no text to show and says "unknown error".
        throw 5;
        // Never reached, but it makes the lambda a coroutine; without it the throw would escape
        // before spawn is called.
        co_return;
    }(), "Probe");
    runEventsUntil([&] { return log.lines.size() == 2; });
    // The second task comes first in the log: it fails at once within spawn, while the first has
    // yet to return from the background.
    EXPECT_THAT(log.lines, ElementsAre("Probe: unknown error", "AutosaveService: save: disk full"));
}

TEST(Task, ATestThatWaitsForItHearsWhatItThrows) {
    const auto refuse = [](bool isLate) -> Task<int> {
        if (isLate) co_await runInBackground([] {});
        throw Refusal("disk full");
    };
    // The task fails once before anyone awaits it and once after a real wait; both must reach the
    // test.
    for (const bool isLate : {false, true}) {
        EXPECT_THROW(valueOf(refuse(isLate)), Refusal);
        EXPECT_EQ(quillo::failureOf(refuse(isLate)), "disk full");
    }
}

TEST(LifetimeGuard, TellsATaskThatItsOwnerIsGone) {
    struct Panel {
        int* updates;
        LifetimeGuard guard;
        Task<> load() {
            // The guard's watch lives in the coroutine, so it can be asked after the panel is
            // gone. No member may be touched before that.
            const WeakGuard alive = guard.watch();
            co_await runInBackground([] {});
            if (!alive) co_return;
            ++*updates;
        }
    };
    int updates = 0;
    int finished = 0;
    // Counts the tasks that end, also the one that leaves early, so the test knows when both are
    // through.
    const auto run = [](Task<> task, int& finished) -> Task<> {
        co_await task;
        ++finished;
    };
    Panel stays{&updates, {}};
    auto goes = std::make_unique<Panel>(&updates);
    spawn(run(stays.load(), finished), "stays");
    spawn(run(goes->load(), finished), "goes");
    // No events have run since the spawn, so load() is still waiting when its panel goes.
    goes.reset();
    runEventsUntil([&] { return finished == 2; });
    // Only the panel that stayed has counted; the other returned before its update.
    EXPECT_EQ(updates, 1);
}

TEST(WhenDone, TellsOnlyAnOwnerThatLives) {
    const auto answer = []() -> Task<int> {
        co_await runInBackground([] {});
        co_return 42;
    };
    int stayed = 0, went = 0;
    const LifetimeGuard stays;
    auto goes = std::make_unique<LifetimeGuard>();
    // `goes` is destroyed before events run, so its result must be dropped without a call.
    whenDone(*goes, answer(), "goes", [&](int result) { went = result; });
    whenDone(stays, answer(), "stays", [&](int result) { stayed = result; });
    goes.reset();
    runEventsUntil([&] { return stayed != 0; });
    EXPECT_EQ(stayed, 42);
    EXPECT_EQ(went, 0);
}

TEST(Guarded, ServesAsASlotWithOrWithoutArguments) {
    LogCatcher log;
    QObject sender;
    QString seen;
    // The signal carries the new name: the first slot takes it, the second is connected to the
    // same signal but takes no argument.
    QObject::connect(&sender, &QObject::objectNameChanged, &sender,
                     guarded("Field: rename", [&](const QString& name) { seen = name; }));
    QObject::connect(&sender, &QObject::objectNameChanged, &sender,
                     guarded("Field: notify", [] { throw std::runtime_error("no field"); }));
    sender.setObjectName("chin");
    EXPECT_EQ(seen, "chin");
    // A thrown QString is caught too, its text is logged with the umlaut whole, and false tells
    // that the function failed.
    EXPECT_FALSE(runGuarded("Field: click", [] { throw QStringLiteral("nö"); }));
    EXPECT_THAT(log.lines, ElementsAre("Field: notify: no field", QStringLiteral("Field: click: nö")));
}

TEST(Debouncer, RunsOnceAfterTheLastRequest) {
    int runs = 0;
    Debouncer debouncer("test", 20ms, [&] { ++runs; });
    for (int i = 0; i < 5; ++i) debouncer.request();
    // A request only starts the wait; nothing runs inside the call.
    EXPECT_EQ(runs, 0);
    runEventsUntil([&] { return runs > 0; });
    // Nothing is pending here, so flush() must not run the action a second time.
    debouncer.flush();
    EXPECT_EQ(runs, 1);
    debouncer.request();
    // With a request pending, flush() runs it at once, without waiting for the 20 ms.
    debouncer.flush();
    EXPECT_EQ(runs, 2);
    EXPECT_FALSE(debouncer.pending());
}

TEST(IntervalTimer, MayBeDestroyedByItsAction) {
    int runs = 0;
    std::unique_ptr<IntervalTimer> timer;
    timer = std::make_unique<IntervalTimer>("test", [&, kept = std::make_shared<int>(1)] {
        runs += *kept;
        // Destroys the timer, which owns the function now running.
        if (runs == 3) timer.reset();
        // Adds 0, but reads the capture after the timer is gone: it must live until the call
        // returns.
        runs += *kept - 1;
    });
    timer->start(1ms);
    runEventsUntil([&] { return !timer; });
    EXPECT_EQ(runs, 3);
}

TEST(Log, LinesFromManyThreadsArriveWhole) {
    LogCatcher log;
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([] {
            // The catcher's vector has no lock of its own, so the log must call the sink for one
            // line at a time. 4 threads with 250 lines give 1000.
            for (int i = 0; i < 250; ++i) logLine("Worker", "tick");
        });
    for (auto& thread : threads) thread.join();
    ASSERT_EQ(log.lines.size(), 1000u);
    EXPECT_THAT(log.lines, testing::Each(QStringLiteral("Worker: tick")));
}

TEST(Log, ASinkThatLogsOrFailsLosesNoLine) {
    std::vector<QString> lines;
    setLogSink([&](const QString& line) {
        lines.push_back(line);
        // Logging from within the sink must not call the sink again; this line goes to stderr
        // instead.
        logLine("Sink", "inner");
        throw std::runtime_error("full");
    });
    testing::internal::CaptureStderr();
    logLine("Outer", QStringLiteral("ä"));
    setLogSink({});
    // "Outer" follows on stderr because the sink threw, although it had already stored the line.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Sink: inner\nOuter: ä\n");
    EXPECT_THAT(lines, ElementsAre(QStringLiteral("Outer: ä")));
}

}  // namespace
