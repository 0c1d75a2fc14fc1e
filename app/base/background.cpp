#include "app/base/background.h"

#include <algorithm>
#include <stdexcept>

#include <QDeadlineTimer>
#include <QFutureWatcher>
#include <QPromise>
#include <QRunnable>
#include <QThreadPool>

#include "platform/process/thread_priority.h"

namespace quillo {

namespace {

using detail::Urgency;

QThreadPool* newPool(int threads) {
    auto* made = new QThreadPool;
    made->setMaxThreadCount(threads);
    return made;
}

// Never destroyed: Qt's pools wait for their threads when they go.
QThreadPool& workers(Urgency urgency) {
    static QThreadPool* const awaited = newPool(std::max(4, QThread::idealThreadCount()));
    // Few, because threads that only use what is left still slow the others' memory down.
    static QThreadPool* const whenIdle = newPool(std::max(1, QThread::idealThreadCount() / 4));
    return urgency == Urgency::awaited ? *awaited : *whenIdle;
}

class Runner final : public QRunnable {
public:
    Runner(std::unique_ptr<detail::BackgroundJob> job, Urgency urgency) : job_(std::move(job)), urgency_(urgency) {
        promise_.start();
    }

    QFuture<void> future() const { return promise_.future(); }

    void run() override {
        // The window must answer throughout.
        platform::yieldToOtherThreads(urgency_ == Urgency::awaited ? platform::Yield::most : platform::Yield::all);
        job_->run();
        job_.reset();  // what it captured ends here, before the result is seen
        promise_.finish();
    }

private:
    std::unique_ptr<detail::BackgroundJob> job_;
    Urgency urgency_;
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

Task<> runJob(std::unique_ptr<BackgroundJob> job, Urgency urgency) {
    auto runner = std::make_unique<Runner>(std::move(job), urgency);
    const QFuture<void> done = runner->future();
    workers(urgency).start(runner.release());
    co_await Later(done);
    if (done.isCanceled()) throw std::runtime_error("dropped at the end of the program");
}

}  // namespace detail

bool finishBackgroundWork(std::chrono::milliseconds patience) {
    const QDeadlineTimer end(patience);
    bool isDone = true;
    for (const Urgency urgency : {Urgency::awaited, Urgency::whenIdle}) {
        workers(urgency).clear();
        isDone = workers(urgency).waitForDone(int(end.remainingTime())) && isDone;
    }
    return isDone;
}

}  // namespace quillo
