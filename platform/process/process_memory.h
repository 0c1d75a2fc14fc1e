#pragma once

#include <QtGlobal>

namespace quillo::platform {

/// Bytes of this process that lie in memory now. Throws std::system_error when the system doesn't tell.
qint64 residentMemory();
/// The most that it ever was.
qint64 peakResidentMemory();

}  // namespace quillo::platform
