#pragma once

#include <optional>

#include "app/base/json.h"
#include "platform/files/file_lock.h"
#include "platform/secrets/data_protection.h"

namespace quillo {

/// A JSON object in a file that only this user on this machine can read: "QILDPAP1" and the sealed text. Files of older
/// releases hold the plain text; they are read, too.
class SecretFile {
public:
    /// It only opens with the entropy that it was written with.
    SecretFile(QString path, QByteArray entropy, platform::DataProtection protection = {})
        : path_(std::move(path)), entropy_(std::move(entropy)), protection_(std::move(protection)) {}

    const QString& path() const { return path_; }

    /// None when there is no file, or no readable one, which is logged.
    std::optional<Json> read() const;
    /// Makes the folder when it is missing. Throws FileError or DataProtectionError.
    void write(const Json& object) const;
    void remove() const;

    /// None while somebody else has it. It ends with the next write.
    std::optional<platform::FileLock> tryLock() const;

    /// Whether there is a file that still lies open.
    bool needsUpgrade() const;

private:
    QString path_;
    QByteArray entropy_;
    platform::DataProtection protection_;
};

}  // namespace quillo
