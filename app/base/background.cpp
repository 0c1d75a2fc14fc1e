#include "app/base/background.h"

#include <algorithm>
#include <stdexcept>

#include <QFutureWatcher>
#include <QPromise>
#include <QRunnable>
#include <QThreadPool>

#include "platform/process/thread_priority.h"

namespace quillo {

namespace {

// Never destroyed: Qt's pools wait for their threads when they go.
QThreadPool& workers() {
    static auto* pool = [] {
        auto* made = new QThreadPool;
        made->setMaxThreadCount(std::max(4, QThread::idealThreadCount()));
        return made;
    }();
    return *pool;
}

class Runner final : public QRunnable {
public:
    explicit Runner(std::unique_ptr<detail::BackgroundJob> job) : job_(std::move(job)) { promise_.start(); }

    QFuture<void> future() const { return promise_.future(); }

    void run() override {
        // The window must answer throughout.
        [[maybe_unused]] thread_local const bool yields = (platform::yieldToOtherThreads(), true);
        job_->run();
        job_.reset();  // what it captured ends here, before the result is seen
        promise_.finish();
    }

private:
    std::unique_ptr<detail::BackgroundJob> job_;
    QPromise<void> promise_;
};

// Comes back by the event loop even when the work is done already, so that what follows the wait
// never runs within the call that began it.
class Later {
public:
    explicit Later(QFuture<void> done) : done_(std::move(done)) {}

    bool await_ready() const noexcept { return false; }
    void await_suspend(std::coroutine_handle<> waiting) const {
        auto* watcher = new QFutureWatcher<void>;
        QObject::connect(watcher, &QFutureWatcher<void>::finished, watcher, [watcher, waiting] {
            watcher->deleteLater();
            waiting.resume();
        });
        watcher->setFuture(done_);
    }
    void await_resume() const noexcept {}

private:
    QFuture<void> done_;
};

}  // namespace

namespace detail {

Task<> runJob(std::unique_ptr<BackgroundJob> job) {
    auto runner = std::make_unique<Runner>(std::move(job));
    const QFuture<void> done = runner->future();
    workers().start(runner.release());
    co_await Later(done);
    if (done.isCanceled()) throw std::runtime_error("dropped at the end of the program");
}

}  // namespace detail

bool finishBackgroundWork(std::chrono::milliseconds patience) {
    workers().clear();
    return workers().waitForDone(int(patience.count()));
}

}  // namespace quillo
