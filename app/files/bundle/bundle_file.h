#pragma once

#include <optional>

#include <QString>

#include "app/base/files.h"
#include "app/files/bundle/file_stamp.h"
#include "platform/files/file_lock.h"

namespace quillo {

class ZipArchive;

/// Another program has written the file that was to be replaced.
class FileChangedError : public FileError {
public:
    FileChangedError(const QString& path, const FileStamp& present);
    FileStamp present;
};

/// What becomes of the file that lies at the target.
struct ReplacedFile {
    bool isKnown = false;              // only the one that `stamp` tells, or none, is replaced; else FileChangedError
    std::optional<FileStamp> stamp{};
    QString keptAt{};                  // it stays there; empty: nowhere
};

struct WrittenFile {
    FileStamp stamp{};
    platform::FileLock lock{};  // tells others that its writer still lives
};

/// Writes the archive beside the target and puts it in its place when it is whole on disk: whatever happens, the
/// target holds its old or its new content. Any number of programs may write one file at a time. Throws FileError.
WrittenFile writeBundleFile(const QString& path, const ZipArchive& archive, const ReplacedFile& replaced = {});

}  // namespace quillo
