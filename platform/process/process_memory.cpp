#include "platform/process/process_memory.h"

#include <cerrno>
#include <system_error>
#include <unistd.h>

#include <QFile>

namespace quillo::platform {

qint64 residentMemory() {
    QFile file(QStringLiteral("/proc/self/statm"));
    const QList<QByteArray> pages = file.open(QIODevice::ReadOnly) ? file.readAll().split(' ') : QList<QByteArray>();
    if (pages.size() < 2) throw std::system_error(EIO, std::generic_category(), "/proc/self/statm");
    return pages[1].toLongLong() * sysconf(_SC_PAGESIZE);
}

}  // namespace quillo::platform
