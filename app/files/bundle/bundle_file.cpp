#include "app/files/bundle/bundle_file.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QThread>
#include <fcntl.h>
#include <unistd.h>

#include "app/base/ids.h"
#include "app/files/zip/zip_archive.h"
#include "platform/files/put_in_place.h"

namespace quillo {

namespace {

using platform::FileLock;

// Short, so that it fits wherever the target's name does, and hidden.
const QString kTemporaryPrefix = QStringLiteral(".quillo-");
const QString kTemporaryEnding = QStringLiteral(".tmp");

/// Lets the disk begin with what is written while the rest is still being made, so that fsync() has less to wait for.
class EagerFile : public QFile {
public:
    using QFile::QFile;

private:
    qint64 writeData(const char* data, qint64 size) override {
        constexpr qint64 kStep = 8 * 1024 * 1024;
        if (pos() - begun_ >= kStep) {
            const int status = ::sync_file_range(handle(), begun_, pos() - begun_, SYNC_FILE_RANGE_WRITE);
            if (status != 0 && (errno == EIO || errno == ENOSPC || errno == EDQUOT)) {  // fsync() need not tell it again
                setErrorString(QString::fromLocal8Bit(std::strerror(errno)));
                return -1;
            }
            begun_ = pos();
        }
        return QFile::writeData(data, size);
    }

    qint64 begun_ = 0;
};

/// What writers left that were killed. A living one holds its file's lock.
void removeForsakenFiles(const QDir& folder) {
    const QDateTime minuteAgo = QDateTime::currentDateTime().addSecs(-60);  // a new file is locked a moment later
    for (const QFileInfo& file : folder.entryInfoList({kTemporaryPrefix + u'*' + kTemporaryEnding}, QDir::Files | QDir::Hidden))
        if (file.lastModified() < minuteAgo && FileLock::tryTake(file.filePath())) QFile::remove(file.filePath());
}

/// Others that want to replace the file wait meanwhile, and then find it changed.
FileLock waitForLock(const QString& path) {
    constexpr int kPatience = 500;  // times 10 ms: somebody else may lock files for reasons of their own
    for (int i = 0; i < kPatience; ++i) {
        if (const auto lock = FileLock::tryTake(path)) return *lock;
        QThread::msleep(10);
    }
    return {};
}

void keep(const QString& path, const QString& at) {
    std::error_code error;
    const std::filesystem::path from = QFile(path).filesystemFileName(), to = QFile(at).filesystemFileName();
    std::filesystem::create_hard_link(from, to, error);
    if (error) std::filesystem::copy_file(from, to);
}

void putInPlace(const QString& path, const QString& target, const ReplacedFile& replaced) {
    const FileLock lock = replaced.isKnown ? waitForLock(target) : FileLock();
    for (;;) {
        const std::optional<FileStamp> present = readFileStamp(target);
        if (replaced.isKnown && present && present != replaced.stamp) throw FileChangedError(target, *present);
        if (present && !replaced.keptAt.isEmpty()) keep(target, replaced.keptAt);
        if (present || !replaced.isKnown)
            return std::filesystem::rename(QFile(path).filesystemFileName(), QFile(target).filesystemFileName());
        if (platform::moveToFreePlace(path, target)) return;
    }
}

}  // namespace

FileChangedError::FileChangedError(const QString& path, const FileStamp& present)
    : FileError(QStringLiteral("replace"), path, QStringLiteral("another program has written it")), present(present) {}

WrittenFile writeBundleFile(const QString& path, const ZipArchive& archive, const ReplacedFile& replaced) {
    const QFileInfo present(path);
    const QString target = present.isSymLink() && present.exists() ? present.canonicalFilePath() : path;
    const QDir folder = QFileInfo(target).absoluteDir();
    removeForsakenFiles(folder);
    EagerFile file(folder.filePath(kTemporaryPrefix + makeUuidV4() + kTemporaryEnding));
    const auto fail = [&](const QString& reason) { throw FileError(QStringLiteral("write"), path, reason); };
    if (present.exists() && !present.isWritable()) fail(QStringLiteral("it is write-protected"));
    // Unbuffered: a buffer can't say why it could not be emptied.
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered)) fail(file.errorString());
    try {
        WrittenFile written{.lock = FileLock::ofNewFile(file.handle())};
        archive.write(file);
        if (::fsync(file.handle()) != 0) fail(QString::fromLocal8Bit(std::strerror(errno)));
        if (present.exists()) file.setPermissions(present.permissions());
        file.close();
        written.stamp = readFileStamp(file.fileName()).value();
        putInPlace(file.fileName(), target, replaced);
        return written;
    } catch (const std::exception& error) {
        file.close();
        file.remove();
        if (const auto* system = dynamic_cast<const std::system_error*>(&error)) fail(QString::fromStdString(system->code().message()));
        if (dynamic_cast<const ZipError*>(&error)) fail(QString::fromUtf8(error.what()));
        throw;
    }
}

}  // namespace quillo
