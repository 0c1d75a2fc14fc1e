/*
 * Checks that the collectors find a text for each table row and each offered model, and that a
 * receiver can end the collection early.
 */
#include "app/shell/about/library_notices.h"

#include <gtest/gtest.h>

#include "app/settings/assets/asset_path_testing.h"
#include "app/stage/depth/depth_models.h"

namespace quillo {

TEST(LibraryNotices, EveryLibraryAndModelHasItsTextAndReadingStopsWhenNoMoreIsWanted) {
    useSourceAssets();
    NoticeRegistry registry;
    registerModelNotices(registry);
    registerLibraryNotices(registry);
    std::size_t count = 0;
    registry.collect([&](const NoticeEntry& entry) {
        EXPECT_GT(entry.text.size(), 200) << entry.packages.join(", ").toStdString();
        return ++count > 0;
    });
    EXPECT_EQ(count, libraryNoticeTable().size() + std::size(kOfferedDepthEncoders));

    // The first call gives 1 < 2 and goes on, the second gives 2 < 2 and stops, so the count has
    // to stay at 2.
    count = 0;
    registry.collect([&](const NoticeEntry&) { return ++count < 2; });
    EXPECT_EQ(count, 2u);
}

}  // namespace quillo
