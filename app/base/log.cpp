/*
 * Builds each log line on the calling thread, then passes it under one lock to the current sink,
 * or to standard error when there is none. The lock keeps sink calls from overlapping and also
 * guards the sink's replacement.
 */
#include "app/base/log.h"

#include <cstdio>
#include <memory>
#include <mutex>

namespace quillo {

namespace {

struct Log {
    std::recursive_mutex mutex;  // a sink may log
    std::shared_ptr<const LogSink> sink;
};

// Never destroyed: workers may log while the program ends.
Log& log() {
    static auto* log = new Log;
    return *log;
}

void writeToStandardError(const QString& line) {
    const QByteArray bytes = line.toUtf8() + '\n';
    std::fwrite(bytes.constData(), 1, std::size_t(bytes.size()), stderr);
}

}  // namespace

void logLine(QAnyStringView component, QAnyStringView message) {
    const QString line = component.toString() + QLatin1String(": ") + message.toString();
    const std::lock_guard lock(log().mutex);
    const auto sink = log().sink;  // it may replace itself
    // A line logged from within a sink goes to standard error; calling the sink again could
    // recurse without end.
    thread_local bool inSink = false;
    if (!sink || inSink) return writeToStandardError(line);
    inSink = true;
    try {
        (*sink)(line);
    } catch (...) {
        writeToStandardError(line);
    }
    // Reached after a throwing sink too, since the handler above swallows the exception.
    inSink = false;
}

void setLogSink(LogSink sink) {
    const std::lock_guard lock(log().mutex);
    log().sink = sink ? std::make_shared<const LogSink>(std::move(sink)) : nullptr;
}

}  // namespace quillo
