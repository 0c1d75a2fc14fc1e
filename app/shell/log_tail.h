#pragma once

#include <deque>
#include <mutex>

#include <QString>
#include <QStringList>

namespace quillo {

/// The last 200 log lines, oldest first, kept for error reports. Any thread may use it.
class LogTail {
public:
    static constexpr std::size_t kCapacity = 200;

    LogTail() = default;
    ~LogTail();
    LogTail(const LogTail&) = delete;
    LogTail& operator=(const LogTail&) = delete;

    void add(const QString& line);
    QStringList lines() const;

private:
    friend void installLogSink(LogTail& tail);

    mutable std::mutex mutex_;
    std::deque<QString> lines_;
    bool installed_ = false;
};

/// From now on every log line also goes into the tail, until the tail ends. A second call changes nothing.
void installLogSink(LogTail& tail);

}  // namespace quillo
