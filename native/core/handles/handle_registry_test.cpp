/*
 * Checks the registry's promises about ids, first on one thread and then with four that add and
 * destroy at the same time.
 */
#include "native/core/handles/handle_registry.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

namespace Vantor::Core {
namespace {

TEST(HandleRegistry, IdsCountFromOneAndAreNeverReused) {
    HandleRegistry<int> registry;
    EXPECT_EQ(registry.create(), 1u);
    EXPECT_EQ(registry.add(std::make_unique<int>(7)), 2u);
    registry.destroy(1);
    // Destroying an id again, or one that was never given out, must do nothing.
    registry.destroy(1);
    registry.destroy(99);
    // Id 1 is free by now, yet the count goes on to 3.
    EXPECT_EQ(registry.create(), 3u);

    EXPECT_EQ(registry.find(0), nullptr);
    EXPECT_EQ(registry.find(1), nullptr);
    ASSERT_NE(registry.find(2), nullptr);
    EXPECT_EQ(*registry.find(2), 7);
}

TEST(HandleRegistry, ThreadsNeverShareAnId) {
    constexpr int kThreads = 4;
    constexpr int kEach = 500;
    HandleRegistry<int> registry;
    std::vector<std::vector<HandleRegistry<int>::Id>> ids(kThreads);
    std::vector<std::thread> threads;
    for (int t = 0; t < kThreads; ++t) {
        // `ids` has its full size beforehand, so `mine` stays valid and each thread appends to its
        // own list without a lock.
        threads.emplace_back([&registry, &mine = ids[t], t] {
            for (int i = 0; i < kEach; ++i) {
                mine.push_back(registry.add(std::make_unique<int>(t)));
                // Odd steps destroy the object added just before, so the objects of odd steps
                // survive.
                if (i % 2) registry.destroy(mine[i - 1]);
            }
        });
    }
    for (auto& thread : threads) thread.join();

    std::set<HandleRegistry<int>::Id> all;
    for (int t = 0; t < kThreads; ++t) {
        all.insert(ids[t].begin(), ids[t].end());
        for (int i = 1; i < kEach; i += 2) {
            EXPECT_EQ(registry.find(ids[t][i - 1]), nullptr);
            ASSERT_NE(registry.find(ids[t][i]), nullptr);
            EXPECT_EQ(*registry.find(ids[t][i]), t);
        }
    }
    // A set drops duplicates, so it reaches 2000 only if all ids differ.
    EXPECT_EQ(all.size(), std::size_t(kThreads * kEach));
}

}  // namespace
}  // namespace Vantor::Core
