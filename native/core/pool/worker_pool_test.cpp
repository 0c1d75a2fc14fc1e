/*
 * Runs jobs on the one pool of the process and checks that each index is called once, that jobs do
 * not mix, and that nested, concurrent and throwing jobs finish. The tests share that pool, so its
 * threads stay from one test to the next. Where items wait for another thread, they do so up to a
 * deadline, so that a failure is reported instead of hanging.
 */
#include "native/core/pool/worker_pool.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

namespace Vantor::Core {
namespace {

TEST(WorkerPool, LeavesOneProcessorToTheCaller) {
    // Pairs of processors and expected threads: an unknown number, 0, still gives one thread, and
    // from 8 processors on it stays at 7.
    const std::pair<unsigned, int> cases[] = {{0, 1}, {1, 1}, {2, 1}, {4, 3}, {8, 7}, {16, 7}};
    for (const auto& [processors, threads] : cases) EXPECT_EQ(poolThreadsFor(processors), threads) << processors;
}

TEST(WorkerPool, CallsEveryIndexExactlyOnce) {
    for (const int count : {-5, 0, 1, 2, 7, 1000}) {
        // A negative count must call nothing, and a vector cannot have a negative size.
        std::vector<std::atomic<int>> calls(std::max(count, 0));
        workerPool().run(count, [&](int i) { ++calls.at(i); });
        for (auto& each : calls) ASSERT_EQ(each, 1) << count;
    }
}

// Threads come late to a short job, when the next one is already there.
TEST(WorkerPool, KeepsJobsInARowApart) {
    for (int round = 0; round < 20000; ++round) {
        // Runs from 2 to 8: a job of one item is called directly and would not involve the pool's
        // threads.
        const int count = 2 + round % 7;
        std::atomic<int> calls = 0, sum = 0;
        workerPool().run(count, [&, round](int i) {
            ++calls;
            // The sum depends on the round, so an item run with another job's function or count
            // shows up. Round 3 has 5 items and gives 3 * 5 + 10 = 25.
            sum += round + i;
        });
        ASSERT_EQ(calls, count);
        ASSERT_EQ(sum, count * round + count * (count - 1) / 2);
    }
}

TEST(WorkerPool, SpreadsItemsOverThreads) {
    std::atomic<int> arrived = 0;
    std::atomic<bool> met = false;
    workerPool().run(2, [&](int) {
        // Each item waits for the other: on one thread they would never meet.
        ++arrived;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (arrived < 2 && std::chrono::steady_clock::now() < end) std::this_thread::yield();
        if (arrived == 2) met = true;
    });
    EXPECT_TRUE(met);
}

// On the pool's threads, and one after another in a job within a job.
TEST(WorkerPool, ItemsMayWaitForThoseBeforeThem) {
    const auto runChain = [] {
        std::vector<std::atomic<bool>> done(200);
        workerPool().run(200, [&](int i) {
            // Items 0 to 2 start at once and each later one waits for the item three before it, so
            // three chains run side by side. In a nested job the items run in order on one thread,
            // and the condition already holds when it is asked.
            WorkerPool::waitUntil([&] { return i < 3 || done[i - 3]; });
            done[i] = true;
        });
        for (auto& each : done) EXPECT_TRUE(each);
    };
    for (int round = 0; round < 50; ++round) runChain();
    // The outer job holds the pool, so each inner chain runs wholly on the thread of its outer
    // item.
    workerPool().run(8, [&](int) { runChain(); });
}

TEST(WorkerPool, ItemsMayRunJobsOfTheirOwn) {
    std::vector<std::atomic<int>> calls(20 * 30);
    workerPool().run(20, [&](int outer) {
        // Each pair has a slot of its own: outer 2 and inner 5 count in slot 65.
        workerPool().run(30, [&](int inner) { ++calls[outer * 30 + inner]; });
    });
    for (auto& each : calls) ASSERT_EQ(each, 1);
}

TEST(WorkerPool, CallersDoNotWaitForEachOther) {
    std::atomic<bool> otherDone = false;
    std::atomic<bool> sawOther = false;
    std::atomic<bool> running = false;
    std::thread other([&] {
        while (!running) std::this_thread::yield();
        std::atomic<int> calls = 0;
        workerPool().run(50, [&](int) { ++calls; });
        // Stays false if any of the 50 items was left out.
        otherDone = calls == 50;
    });
    workerPool().run(2, [&](int i) {
        // Set from within an item, so the other thread starts its job only once this one has the
        // pool.
        running = true;
        // Item 0 alone keeps the job open until the other caller is done; had that caller to wait
        // for the pool, the deadline would pass and sawOther stay false.
        if (i != 0) return;
        const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
        while (!otherDone && std::chrono::steady_clock::now() < end) std::this_thread::yield();
        sawOther = otherDone.load();
    });
    other.join();
    EXPECT_TRUE(sawOther);
}

// Wherever the item runs (alone, on the pool, nested), the others run, the caller gets the exception
// and the pool goes on.
TEST(WorkerPool, HandsAnItemsExceptionToTheCaller) {
    const auto runThrowing = [](int count, std::atomic<int>& calls) {
        try {
            workerPool().run(count, [&](int i) {
                ++calls;
                // One item throws, so the message is known whatever the order: item 0 of 1, 1 of 2
                // and 32 of 64.
                if (i == count / 2) throw std::runtime_error("item " + std::to_string(i));
            });
        } catch (const std::runtime_error& error) {
            return std::string(error.what());
        }
        return std::string("nothing thrown");
    };
    for (int round = 0; round < 50; ++round) {
        for (const int count : {1, 2, 64}) {
            std::atomic<int> calls = 0;
            EXPECT_EQ(runThrowing(count, calls), "item " + std::to_string(count / 2));
            EXPECT_EQ(calls, count);
        }
    }
    std::atomic<int> nestedCalls = 0;
    std::atomic<int> caught = 0;
    // Each inner call catches its own exception, so none leaves an outer item; 8 jobs of 10 items
    // make the 80 calls below.
    workerPool().run(8, [&](int) { caught += runThrowing(10, nestedCalls) == "item 5"; });
    EXPECT_EQ(caught, 8);
    EXPECT_EQ(nestedCalls, 80);

    // An exception kept from an earlier job would be thrown here.
    std::atomic<int> after = 0;
    workerPool().run(100, [&](int) { ++after; });
    EXPECT_EQ(after, 100);
}

}  // namespace
}  // namespace Vantor::Core
