#include "native/core/pool/worker_pool.h"

#include <chrono>
#include <system_error>
#include <thread>
#include <utility>

namespace Vantor::Core {

namespace {

// Set on a thread while a job of its own runs on the pool.
thread_local bool insideJob = false;

// A frame runs several jobs close together, and waking a sleeping thread takes longer than many of
// them. So everybody looks out this long before going to sleep; longer only costs power.
constexpr std::chrono::microseconds kLookOut{50};

template <class Condition>
bool lookOutFor(Condition condition) {
    const auto end = std::chrono::steady_clock::now() + kLookOut;
    do {
        if (condition()) return true;
        std::this_thread::yield();
    } while (std::chrono::steady_clock::now() < end);
    return false;
}

}  // namespace

WorkerPool& workerPool() {
    static WorkerPool& pool = *new WorkerPool;  // never destroyed: see its destructor
    return pool;
}

void WorkerPool::runJob(const Job& job) {
    if (job.count <= 0) return;
    if (job.count == 1) {
        job.call(job.callable, 0);
        return;
    }

    std::exception_ptr failure;
    // The flag comes first: a thread must not try a lock that it holds.
    if (insideJob || !busy_.try_lock()) {
        for (std::int32_t i = 0; i < job.count; ++i) {
            try {
                job.call(job.callable, i);
            } catch (...) {
                if (!failure) failure = std::current_exception();
            }
        }
    } else {
        const std::lock_guard busy(busy_, std::adopt_lock);
        insideJob = true;
        startThreads();
        callable_ = job.callable;
        call_ = job.call;
        count_ = job.count;
        unfinished_ = job.count;
        {
            const std::lock_guard lock(mutex_);
            unclaimed_ = std::uint64_t{++jobNumber_} << 32 | static_cast<std::uint32_t>(job.count);
        }
        jobPublished_.notify_all();
        runItems();
        const auto finished = [this] { return unfinished_ == 0; };
        if (!lookOutFor(finished)) {
            std::unique_lock lock(mutex_);
            jobFinished_.wait(lock, finished);
        }
        failure = std::exchange(failure_, nullptr);
        insideJob = false;
    }
    if (failure) std::rethrow_exception(failure);
}

void WorkerPool::startThreads() {
    if (std::exchange(started_, true)) return;
    std::int32_t count = 0;
    try {
        while (count < poolThreadsFor(std::thread::hardware_concurrency())) {
            std::thread([this] { workUntilProcessEnds(); }).detach();
            ++count;
        }
    } catch (const std::system_error&) {
        // The system gives no more threads: the caller and those there are do the work.
    }
    threadCount_ = count;
}

void WorkerPool::workUntilProcessEnds() {
    std::uint32_t seen = 0;
    const auto latest = [this] { return static_cast<std::uint32_t>(unclaimed_ >> 32); };
    const auto published = [&] { return latest() != seen; };
    for (;;) {
        if (!lookOutFor(published)) {
            std::unique_lock lock(mutex_);
            jobPublished_.wait(lock, published);
        }
        seen = latest();
        runItems();
    }
}

void WorkerPool::runItems() {
    std::uint64_t unclaimed = unclaimed_;
    while (const auto left = static_cast<std::uint32_t>(unclaimed)) {
        const Job job{callable_, call_, count_};
        if (!unclaimed_.compare_exchange_weak(unclaimed, unclaimed - 1)) continue;
        try {
            job.call(job.callable, job.count - static_cast<std::int32_t>(left));
        } catch (...) {
            const std::lock_guard lock(failureMutex_);
            if (!failure_) failure_ = std::current_exception();
        }
        if (--unfinished_ == 0) {
            const std::lock_guard lock(mutex_);
            jobFinished_.notify_all();
        }
        unclaimed = unclaimed_;
    }
}

}  // namespace Vantor::Core
