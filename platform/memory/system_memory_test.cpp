#include "platform/memory/system_memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <new>
#include <vector>

namespace quillo::platform {

TEST(SystemMemory, HoldsAsMuchAsWasAskedFor) {
    for (const std::size_t size : {1u, 4096u, 5000u, (2u << 20) - 1, 2u << 20, (7u << 20) + 123}) {
        const SystemMemory first = takeSystemMemory(size);
        const SystemMemory second = takeSystemMemory(size);
        EXPECT_EQ(std::count(first.get(), first.get() + size, 0), std::ptrdiff_t(size)) << size;
        std::fill_n(first.get(), size, 1);
        std::fill_n(second.get(), size, 2);
        EXPECT_EQ(std::count(first.get(), first.get() + size, 1), std::ptrdiff_t(size)) << size;
    }
    constexpr std::size_t kMost = std::numeric_limits<std::size_t>::max();
    for (const std::size_t size : {std::size_t{0}, std::size_t{1} << 60, kMost - (3 << 20), kMost - (1 << 20), kMost}) {
        EXPECT_THROW(takeSystemMemory(size), std::bad_alloc) << size;
    }
}

TEST(SystemMemory, LargePagesKeepWhatWasWritten) {
    std::vector<std::uint8_t> memory(9 << 20, 7);
    preferLargePages(memory.data() + 5, memory.size() - 9);
    preferLargePages(memory.data(), 0);
    EXPECT_EQ(std::count(memory.begin(), memory.end(), 7), std::ptrdiff_t(memory.size()));
}

}  // namespace quillo::platform
