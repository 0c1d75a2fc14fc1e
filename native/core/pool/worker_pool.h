// The engine's one pool of threads: runs a function for every index of a range, spread over its
// threads and the calling one.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>
#include <type_traits>

namespace Vantor::Core {

// Threads that a pool keeps on a machine with that many processors (0: unknown). The caller of a
// job works too, so one processor is left for it.
constexpr std::int32_t poolThreadsFor(unsigned processors) {
    if (processors <= 2) return 1;
    return processors > 8 ? 7 : static_cast<std::int32_t>(processors) - 1;
}

class WorkerPool {
public:
    // Calls item(i) exactly once for every i in [0, count) and returns when every call has. Items are begun in
    // their order, so one may wait (see `waitUntil`) for what those before it do. Items may call `run`
    // themselves. When items throw, the others still run, and the first exception caught is thrown on to the caller.
    //
    // The pool runs one job at a time and makes nobody wait: a second caller, or an item that calls
    // `run`, does its items on its own thread.
    template <class Item>
    void run(std::int32_t count, Item&& item) {
        using Callable = std::remove_reference_t<Item>;
        runJob({const_cast<void*>(static_cast<const void*>(std::addressof(item))),
                [](void* callable, std::int32_t i) { (*static_cast<Callable*>(callable))(i); }, count});
    }

    // For an item that needs what an earlier one has yet to finish.
    template <class Condition>
    static void waitUntil(Condition&& condition) {
        while (!condition()) std::this_thread::yield();
    }

    // 0 until the first job that needed the threads.
    std::int32_t threadCount() const { return threadCount_; }

private:
    friend WorkerPool& workerPool();

    struct Job {
        void* callable = nullptr;
        void (*call)(void* callable, std::int32_t index) = nullptr;
        std::int32_t count = 0;
    };

    WorkerPool() = default;
    ~WorkerPool() = delete;  // its threads use it until the process ends

    void runJob(const Job& job);
    void startThreads();
    void workUntilProcessEnds();
    void runItems();

    std::mutex busy_;  // held by the caller whose job runs; guards the next two
    bool started_ = false;
    std::uint32_t jobNumber_ = 0;

    // The number of the latest job above, how many of its items nobody has taken yet below: who takes one by
    // lowering this has the job that was read just before.
    std::atomic<std::uint64_t> unclaimed_ = 0;
    std::atomic<void*> callable_ = nullptr;
    std::atomic<void (*)(void*, std::int32_t)> call_ = nullptr;
    std::atomic<std::int32_t> count_ = 0;
    std::atomic<std::int32_t> unfinished_ = 0;

    std::mutex failureMutex_;  // the caller reads it when all items are finished, without
    std::exception_ptr failure_;

    std::mutex mutex_;  // taken by whoever goes to sleep or wakes others
    std::condition_variable jobPublished_;
    std::condition_variable jobFinished_;

    std::atomic<std::int32_t> threadCount_ = 0;
};

WorkerPool& workerPool();

}  // namespace Vantor::Core
