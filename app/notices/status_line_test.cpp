/*
 * Follows messages from the line into the notices and counts the notifications on the way.
 */
#include "app/notices/status_line.h"

#include <gtest/gtest.h>

using namespace quillo;

namespace {

TEST(StatusLine, ArchivesEachMessageOnce) {
    NoticeCentre centre;
    StatusLine line(centre);
    int changes = 0;
    const Subscription subscription = line.listen([&] { ++changes; });

    line.flush();
    EXPECT_EQ(changes, 0);

    line.show("Saved");
    EXPECT_EQ(line.text(), "Saved");
    EXPECT_TRUE(centre.notices().empty());

    line.show("Cannot open a.txt", AppNoticeKind::warning);
    ASSERT_EQ(centre.notices().size(), 1u);
    EXPECT_EQ(centre.notices()[0].message, "Saved");
    EXPECT_EQ(line.text(), "Cannot open a.txt");

    line.flush();
    line.flush();
    EXPECT_EQ(line.text(), "");
    ASSERT_EQ(centre.notices().size(), 2u);
    EXPECT_EQ(centre.notices()[0].level, AppNoticeKind::warning);
    // One for "Saved", two for the warning, since the flush inside show first clears the old text,
    // and one for the final flush. Flushing without a message adds none.
    EXPECT_EQ(changes, 4);
}

}  // namespace
