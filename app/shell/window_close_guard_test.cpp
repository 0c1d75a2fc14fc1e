/*
 * Runs the close guard against shutdown steps that are absent, quick, failing or far too slow, and
 * counts how often the step and the closing callback run. In each case there are two requests at
 * once and a third after the close, and the window must close exactly once.
 */
#include "app/shell/window_close_guard.h"

#include <stdexcept>

#include <QCoroTimer>
#include <QTest>
#include <gtest/gtest.h>

namespace quillo {

namespace {

Task<> pass(std::chrono::milliseconds time) {
    QTimer timer;
    timer.setSingleShot(true);
    timer.start(time);
    co_await timer;
}

Task<> refuse() {
    co_await pass(std::chrono::milliseconds(1));
    throw std::runtime_error("peer is gone");
}

}  // namespace

TEST(WindowCloseGuard, ClosesOnceHoweverTheShutdownStepEnds) {
    using namespace std::chrono_literals;
    const struct {
        const char* name;
        WindowCloseGuard::ShutdownStep step;
    } cases[] = {
        {"no step", {}},
        {"quick", [] { return pass(1ms); }},
        {"failing", refuse},
        {"hanging", [] { return pass(1h); }},
    };
    for (const auto& [name, step] : cases) {
        int steps = 0, closed = 0;
        WindowCloseGuard::ShutdownStep counted;
        // The count goes up when the step is called, not when its task ends, so a hanging step
        // counts too.
        if (step) counted = [&steps, run = step] { return ++steps, run(); };
        WindowCloseGuard guard(counted, [&] { ++closed; }, 50ms);
        spawn(guard.onCloseRequested(), "test");
        spawn(guard.onCloseRequested(), "test");
        // Without a step the guard has to close within the call itself, before the event loop runs
        // again.
        EXPECT_EQ(closed, step ? 0 : 1) << name;
        EXPECT_TRUE(QTest::qWaitFor([&] { return closed > 0; }, 5000)) << name;
        spawn(guard.onCloseRequested(), "test");
        // Outlasts the limit of 50 ms, so that a timeout still pending would show up as a second
        // close.
        QTest::qWait(60);
        EXPECT_EQ(closed, 1) << name;
        EXPECT_EQ(steps, step ? 1 : 0) << name;
    }
}

}  // namespace quillo
