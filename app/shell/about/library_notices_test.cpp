#include "app/shell/about/library_notices.h"

#include <gtest/gtest.h>

#include "app/settings/assets/asset_path_testing.h"

namespace quillo {

TEST(LibraryNotices, EveryLibraryHasItsTextAndReadingStopsWhenNoMoreIsWanted) {
    useSourceAssets();
    NoticeRegistry registry;
    registerLibraryNotices(registry);
    std::size_t count = 0;
    registry.collect([&](const NoticeEntry& entry) {
        EXPECT_GT(entry.text.size(), 200) << entry.packages.join(", ").toStdString();
        return ++count > 0;
    });
    EXPECT_EQ(count, libraryNoticeTable().size());

    count = 0;
    registry.collect([&](const NoticeEntry&) { return ++count < 2; });
    EXPECT_EQ(count, 2u);
}

}  // namespace quillo
