#pragma once

#include <memory>
#include <optional>

#include <QString>

namespace quillo::platform {

/// Tells other programs that somebody works with a file. It is held as long as one of its copies lives, and given back
/// when the program is killed. It belongs to the file, not to its place: one that is renamed over it is not locked. On
/// drives that know no locks everybody gets one.
class FileLock {
public:
    /// Of no file.
    FileLock() = default;

    /// Of a file that was just made and that nobody else knows; it may be closed.
    static FileLock ofNewFile(int handle);
    /// None when somebody else has it. Of no file when there is none to open.
    static std::optional<FileLock> tryTake(const QString& path);

    /// Whether this is the file that lies at `path` now.
    bool isOf(const QString& path) const;

private:
    explicit FileLock(int handle);
    std::shared_ptr<const int> handle_;
};

}  // namespace quillo::platform
