#pragma once

#include <QAnyStringView>
#include <QString>

namespace quillo {

/// The prefix, the time in microseconds since the epoch, "_" and a running number: never the same
/// twice in a run. Any thread may call it.
QString makeTimestampedId(QAnyStringView prefix);

/// A random version-4 UUID: 36 lower-case characters, without braces.
QString makeUuidV4();

}  // namespace quillo
