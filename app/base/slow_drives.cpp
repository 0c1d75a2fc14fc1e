/*
 * Finds out whether a drive still answers without blocking the caller. A detached thread asks for
 * the file, and the caller awaits either its answer or a deadline. Questions without an answer are
 * kept by path, so later callers share the thread and what is left of its deadline. Longer work is
 * watched by asking again in turns.
 */
#include "app/base/slow_drives.h"

#include <cerrno>
#include <chrono>
#include <cstring>
#include <memory>
#include <thread>
#include <unordered_map>

#include <QCoroFuture>
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QFutureWatcher>
#include <QPromise>
#include <QTimer>

namespace quillo {

namespace {

constexpr std::chrono::milliseconds kPatience{2000};

// The deadline starts with the question, not with each caller that waits for it.
struct Question {
    QFuture<void> answer;
    QDeadlineTimer patience{kPatience};
};

/// A thread of its own, as it may never come back: background work has only a few.
Question ask(const QString& path) {
    QPromise<void> answer;
    answer.start();
    // The future is taken before the promise moves into the thread.
    Question question{answer.future()};
    const auto wait = [path](QPromise<void> answer) {
        // The result doesn't matter, only that the call returns.
        QFileInfo(path).isFile();
        answer.finish();
    };
    std::thread(wait, std::move(answer)).detach();
    return question;
}

Task<bool> isDoneWithin(std::chrono::milliseconds patience, QFuture<void> work) {
    const auto either = std::make_shared<QPromise<void>>();
    either->start();
    const QFuture<void> first = either->future();
    auto* const watcher = new QFutureWatcher<void>;
    // Connected before setFuture, so that work already finished is noticed too.
    QObject::connect(watcher, &QFutureWatcher<void>::finished, watcher, [either] { either->finish(); });
    watcher->setFuture(work);
    // The watcher is the timer's context, so deleting it also drops a timer still pending.
    QTimer::singleShot(patience, watcher, [either] { either->finish(); });
    co_await first;
    watcher->deleteLater();
    co_return work.isFinished();
}

}  // namespace

Task<bool> isAnswering(QString path) {
    // Shared by all calls and used without a lock, so they must come from one thread.
    static std::unordered_map<QString, Question> unanswered;
    auto asked = unanswered.find(path);
    // A finished answer tells of an earlier moment, so the drive is asked anew.
    if (asked != unanswered.end() && asked->second.answer.isFinished()) {
        unanswered.erase(asked);
        asked = unanswered.end();
    }
    if (asked == unanswered.end()) asked = unanswered.emplace(path, ask(path)).first;
    // A copy, because another call may erase the entry while this one waits.
    const Question question = asked->second;
    // Asked 1500 ms ago, 500 ms are left; after 2000 ms it is 0, and the caller hears false almost
    // at once.
    const std::chrono::milliseconds patience(question.patience.remainingTime());
    co_return co_await isDoneWithin(patience, question.answer);
}

Task<bool> isDoneWhileAnswering(QFuture<void> work, QString path) {
    while (!work.isFinished()) {
        const bool isThere = co_await isAnswering(path);
        if (!isThere) break;
        // Pauses between questions for up to 2 s, but ends early with the work.
        co_await isDoneWithin(kPatience, work);
    }
    // Asked again, since the work may have ended while the drive was silent.
    co_return work.isFinished();
}

FileError noAnswerError(const QString& action, const QString& path) {
    return {action, path, QString::fromLocal8Bit(std::strerror(ETIMEDOUT))};
}

}  // namespace quillo
