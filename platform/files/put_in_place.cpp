/*
 * Has the kernel check and rename in one step through RENAME_NOREPLACE, and falls back to a look
 * and a plain rename() where that flag is unknown.
 */
#include "platform/files/put_in_place.h"

#include <cerrno>
#include <cstdio>
#include <system_error>

#include <QFile>
#include <fcntl.h>
#include <unistd.h>

namespace quillo::platform {

bool moveToFreePlace(const QString& from, const QString& to) {
    const QByteArray source = QFile::encodeName(from), target = QFile::encodeName(to);
    if (::renameat2(AT_FDCWD, source.constData(), AT_FDCWD, target.constData(), RENAME_NOREPLACE) == 0) return true;
    if (errno == EEXIST) return false;
    if (errno == EINVAL || errno == ENOSYS) {  // the drive can't tell: look before
        if (::access(target.constData(), F_OK) == 0) return false;
        if (::rename(source.constData(), target.constData()) == 0) return true;
    }
    // errno is that of rename() if the fallback got so far, otherwise that of renameat2().
    throw std::system_error(errno, std::generic_category());
}

}  // namespace quillo::platform
