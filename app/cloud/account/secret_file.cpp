/*
 * Seals a JSON object into a file and opens it again, also from plain text without the leading
 * mark. Reading logs what goes wrong and returns nothing, while writing and removing throw.
 */
#include "app/cloud/account/secret_file.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "app/base/files.h"
#include "app/base/guarded.h"
#include "app/base/log.h"

namespace quillo {

namespace {
const QByteArray kSealedMagic = "QILDPAP1";
}

std::optional<Json> SecretFile::read() const {
    if (!QFile::exists(path_)) return std::nullopt;
    try {
        QByteArray text = readFile(path_);
        if (text.startsWith(kSealedMagic)) text = protection_.unprotect(text.sliced(kSealedMagic.size()), entropy_);
        Json json = parseJson(text);
        if (!json.is_object()) throw JsonError(QStringLiteral("no object"));
        return json;
    } catch (...) {
        logLine("SecretFile", QStringLiteral("%1 unreadable (%2)").arg(path_, currentErrorText()));
        return std::nullopt;
    }
}

void SecretFile::write(const Json& object) const {
    // Sealed before the disk is touched, so a failure here leaves the old file as it was.
    const QByteArray sealed = protection_.protect(jsonText(object), entropy_);
    QDir().mkpath(QFileInfo(path_).path());
    writeFileReplacing(path_, kSealedMagic + sealed);
}

void SecretFile::remove() const {
    if (QFile::exists(path_) && !QFile::remove(path_))
        throw FileError(QStringLiteral("remove"), path_, QStringLiteral("not allowed"));
}

std::optional<platform::FileLock> SecretFile::tryLock() const {
    auto lock = platform::FileLock::tryTake(path_);
    // A write can put another file under the path while the lock is being taken. A lock on the
    // former file keeps nobody out, so the caller has to try again.
    const bool wasReplaced = lock && !lock->isOf(path_) && QFile::exists(path_);
    return wasReplaced ? std::nullopt : lock;
}

bool SecretFile::needsUpgrade() const {
    QFile file(path_);
    // A missing file can't be opened and gives false; one shorter than the mark gives true.
    return file.open(QIODevice::ReadOnly) && file.read(kSealedMagic.size()) != kSealedMagic;
}

}  // namespace quillo
