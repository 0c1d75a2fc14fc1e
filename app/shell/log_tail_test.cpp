/*
 * Checks the tail's limit, its order and its end.
 */
#include "app/shell/log_tail.h"

#include <gtest/gtest.h>

#include "app/base/log.h"

namespace quillo {

TEST(LogTail, KeepsTheLast200LinesOnce) {
    logLine("Test", "before");
    auto tail = std::make_unique<LogTail>();
    installLogSink(*tail);
    installLogSink(*tail);
    // The line "before" came too early for the tail, so 201 lines arrive and only "1" is pushed
    // out, leaving 2 to 201.
    for (int i = 1; i <= 201; ++i) logLine("Test", QString::number(i));
    const QStringList lines = tail->lines();
    ASSERT_EQ(lines.size(), 200);
    EXPECT_EQ(lines.first(), "Test: 2");
    EXPECT_EQ(lines.last(), "Test: 201");
    tail.reset();
    logLine("Test", "after");  // must not reach the tail that has ended
}

}  // namespace quillo
