/*
 * Reads the resident size from /proc and its peak from getrusage, both turned into bytes.
 */
#include "platform/process/process_memory.h"

#include <cerrno>
#include <sys/resource.h>
#include <system_error>
#include <unistd.h>

#include <QFile>

namespace quillo::platform {

qint64 residentMemory() {
    QFile file(QStringLiteral("/proc/self/statm"));
    const QList<QByteArray> pages = file.open(QIODevice::ReadOnly) ? file.readAll().split(' ') : QList<QByteArray>();
    // A file that didn't open gives an empty list and ends here too.
    if (pages.size() < 2) throw std::system_error(EIO, std::generic_category(), "/proc/self/statm");
    // The second field counts pages: 1000 pages of 4096 bytes are 4,096,000 bytes.
    return pages[1].toLongLong() * sysconf(_SC_PAGESIZE);
}

qint64 peakResidentMemory() {
    rusage usage{};
    if (getrusage(RUSAGE_SELF, &usage) != 0) throw std::system_error(errno, std::generic_category(), "getrusage");
    return qint64(usage.ru_maxrss) * 1024;
}

}  // namespace quillo::platform
