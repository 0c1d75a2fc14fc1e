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

std::int32_t WorkerPool::threadCount() const {
    const std::lock_guard lock(mutex_);
    return threadCount_;
}

void WorkerPool::runJob(std::int32_t count, Job job) {
    if (count <= 0) return;
    if (count == 1) {
        job.call(job.callable, 0);
        return;
    }

    std::exception_ptr failure;
    // The flag comes first: a thread must not try a lock that it holds.
    if (insideJob || !busy_.try_lock()) {
        for (std::int32_t i = 0; i < count; ++i) {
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
        {
            const std::lock_guard lock(mutex_);
            job_ = job;
            itemCount_ = count;
            nextItem_ = 0;
            remaining_ = count;
            ++generation_;
        }
        jobPublished_.notify_all();
        claimItems();
        lookOutFor([this] { return remaining_ == 0; });
        {
            std::unique_lock lock(mutex_);
            jobFinished_.wait(lock, [this] { return remaining_ == 0; });
            job_ = {};
            failure = std::exchange(failure_, nullptr);
        }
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
    const std::lock_guard lock(mutex_);
    threadCount_ = count;
}

void WorkerPool::workUntilProcessEnds() {
    std::uint64_t seen = 0;
    for (;;) {
        lookOutFor([&] { return generation_ != seen; });
        {
            std::unique_lock lock(mutex_);
            jobPublished_.wait(lock, [&] { return generation_ != seen; });
            seen = generation_;
        }
        claimItems();
    }
}

void WorkerPool::claimItems() {
    std::unique_lock lock(mutex_);
    while (job_.call && nextItem_ < itemCount_) {
        const Job job = job_;
        const std::int32_t item = nextItem_++;
        lock.unlock();
        std::exception_ptr failure;
        try {
            job.call(job.callable, item);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        if (failure && !failure_) failure_ = std::move(failure);
        if (--remaining_ == 0) jobFinished_.notify_all();
    }
}

}  // namespace Vantor::Core
