/*
 * Checks system memory by its effects: blocks begin as zeros, hold their full size and don't
 * overlap, impossible sizes throw, advice about large pages leaves the contents alone, and
 * trimming the heap lowers the resident pages that the kernel reports.
 */
#include "platform/memory/system_memory.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <limits>
#include <new>
#include <string>
#include <vector>

namespace quillo::platform {

TEST(SystemMemory, HoldsAsMuchAsWasAskedFor) {
    // One byte less than 2 MiB rounds up to 2 MiB, so it already takes the aligned path; the three
    // sizes before it don't.
    for (const std::size_t size : {1u, 4096u, 5000u, (2u << 20) - 1, 2u << 20, (7u << 20) + 123}) {
        const SystemMemory first = takeSystemMemory(size);
        const SystemMemory second = takeSystemMemory(size);
        EXPECT_EQ(std::count(first.get(), first.get() + size, 0), std::ptrdiff_t(size)) << size;
        std::fill_n(first.get(), size, 1);
        // Written after the first block, so an overlap would show up there as twos.
        std::fill_n(second.get(), size, 2);
        EXPECT_EQ(std::count(first.get(), first.get() + size, 1), std::ptrdiff_t(size)) << size;
    }
    constexpr std::size_t kMost = std::numeric_limits<std::size_t>::max();
    // mmap refuses 0 and what is too large; the last two wrap around, one when the spare is added,
    // one while rounding.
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

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // they have heaps of their own

TEST(SystemMemory, GivesBackWhatTheHeapKeeps) {
    const auto residentPages = [] {
        int all = 0, resident = 0;
        std::ifstream("/proc/self/statm") >> all >> resident;
        return resident;
    };
    std::vector<std::string> texts(20'000, std::string(4000, 'x'));
    const std::string last = std::move(texts.back());  // keeps the heap from getting shorter
    texts.clear();
    const int kept = residentPages();
    giveBackFreeMemory();
    // Each text takes nearly a page of 4 KiB, so about 20'000 pages could go back.
    EXPECT_LT(residentPages(), kept - 15'000);
}

#endif

}  // namespace quillo::platform
