#pragma once

#include <condition_variable>
#include <deque>
#include <mutex>

#include <QByteArray>

namespace quillo {

/// Hands a long text over from the thread that receives it to the one that reads it, which it never runs far ahead of.
class PiecePipe {
public:
    /// Waits while much lies there unread.
    void push(QByteArray piece);
    /// No more comes.
    void end();

    /// Waits for the next piece; empty at the end.
    QByteArray next();
    /// Nobody reads on: what is pushed from now on is dropped.
    void abandon();

private:
    static constexpr qsizetype kMostWaiting = 8 * 1024 * 1024;

    std::mutex mutex_;
    std::condition_variable changed_;
    std::deque<QByteArray> pieces_;
    qsizetype waiting_ = 0;  // bytes
    bool hasEnded_ = false;
    bool isAbandoned_ = false;
};

}  // namespace quillo
