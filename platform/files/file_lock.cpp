/*
 * Takes advisory flock() locks without waiting and keeps them through one open descriptor, which
 * the copies of a FileLock share; the last copy closes it.
 */
#include "platform/files/file_lock.h"

#include <cerrno>

#include <QFile>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace quillo::platform {

FileLock::FileLock(int handle)
    : handle_(new const int(handle), [](const int* owned) {
          ::close(*owned);
          delete owned;
      }) {}

FileLock FileLock::ofNewFile(int handle) {
    const int copy = ::fcntl(handle, F_DUPFD_CLOEXEC, 0);  // has the same lock, and keeps it when the other is closed
    if (copy < 0) return {};
    ::flock(copy, LOCK_EX | LOCK_NB);
    return FileLock(copy);
}

std::optional<FileLock> FileLock::tryTake(const QString& path) {
    const int handle = ::open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (handle < 0) return FileLock();
    // Owns the handle before flock() runs, so the early return closes it too. Only EWOULDBLOCK
    // means that somebody else has the lock; other errors still give one, which then just keeps
    // the file open.
    const FileLock lock(handle);
    if (::flock(handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) return std::nullopt;
    return lock;
}

bool FileLock::isOf(const QString& path) const {
    struct stat own{}, there{};
    return handle_ && ::fstat(*handle_, &own) == 0 && ::stat(QFile::encodeName(path).constData(), &there) == 0 &&
           own.st_ino == there.st_ino && own.st_dev == there.st_dev;
}

}  // namespace quillo::platform
