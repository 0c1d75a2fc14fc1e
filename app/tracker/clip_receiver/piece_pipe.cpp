/*
 * Passes pieces of bytes in order from one thread to another, through a queue under one mutex and
 * a condition variable on which both sides wait.
 */
#include "app/tracker/clip_receiver/piece_pipe.h"

#include <utility>

namespace quillo {

void PiecePipe::push(QByteArray piece) {
    std::unique_lock lock(mutex_);
    // The size of the new piece doesn't count yet, so the queue can exceed the limit by one piece,
    // and a piece larger than the limit still gets in.
    changed_.wait(lock, [this] { return waiting_ < kMostWaiting || isAbandoned_; });
    // An empty piece is left out, as next() would return it like the end.
    if (isAbandoned_ || piece.isEmpty()) return;
    waiting_ += piece.size();
    pieces_.push_back(std::move(piece));
    changed_.notify_all();
}

void PiecePipe::end() {
    const std::lock_guard lock(mutex_);
    hasEnded_ = true;
    changed_.notify_all();
}

QByteArray PiecePipe::next() {
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [this] { return !pieces_.empty() || hasEnded_; });
    // Reached only after end(), once all that was pushed before has been handed out.
    if (pieces_.empty()) return {};
    QByteArray piece = std::move(pieces_.front());
    pieces_.pop_front();
    waiting_ -= piece.size();
    changed_.notify_all();
    return piece;
}

void PiecePipe::abandon() {
    const std::lock_guard lock(mutex_);
    isAbandoned_ = true;
    pieces_.clear();
    changed_.notify_all();
}

}  // namespace quillo
