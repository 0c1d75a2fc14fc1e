/*
 * Makes ids from the clock and a counter, or from random bits.
 */
#include "app/base/ids.h"

#include <atomic>
#include <chrono>

#include <QUuid>

namespace quillo {

QString makeTimestampedId(QAnyStringView prefix) {
    // The counter alone makes ids differ: two threads may read the same microsecond, and the
    // system clock can be set back.
    static std::atomic<quint64> counter{0};
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const qint64 microseconds = std::chrono::duration_cast<std::chrono::microseconds>(now).count();
    return prefix.toString() + QString::number(microseconds) + QLatin1Char('_') + QString::number(counter++);
}

QString makeUuidV4() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

}  // namespace quillo
