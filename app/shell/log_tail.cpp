/*
 * Copies log lines to stderr and into a bounded queue, under a lock that adding and reading share.
 */
#include "app/shell/log_tail.h"

#include <cstdio>

#include "app/base/log.h"

namespace quillo {

LogTail::~LogTail() {
    // The sink refers to this object, so it must go first; a tail never installed leaves the
    // current sink in place.
    if (installed_) setLogSink({});
}

void LogTail::add(const QString& line) {
    const std::lock_guard lock(mutex_);
    if (lines_.size() == kCapacity) lines_.pop_front();
    lines_.push_back(line);
}

QStringList LogTail::lines() const {
    const std::lock_guard lock(mutex_);
    return {lines_.begin(), lines_.end()};
}

void installLogSink(LogTail& tail) {
    if (tail.installed_) return;
    tail.installed_ = true;
    setLogSink([&tail](const QString& line) {
        std::fprintf(stderr, "%s\n", line.toUtf8().constData());
        tail.add(line);
    });
}

}  // namespace quillo
