#pragma once

#include <optional>
#include <vector>

#include <QString>

namespace quillo::platform {

/// Keys ("Software\Classes\.qilproject") that hold named text values; the value named "" is the key's
/// default one. Every call reads the file, and every change is written at once.
class UserRegistry {
public:
    /// The file and its folder come into being with the first value.
    explicit UserRegistry(QString file) : file_(std::move(file)) {}

    /// None for a missing key or value, and for one that is no text.
    std::optional<QString> readRegistryString(const QString& key, const QString& name = {}) const;

    /// Makes the key when it is missing. Throws std::runtime_error when the file cannot be written.
    void writeRegistryString(const QString& key, const QString& name, const QString& text);

    /// Deletes a key with everything below it, if it is there.
    void deleteRegistryTree(const QString& key);

    /// The names of the keys directly below one, sorted.
    std::vector<QString> childKeys(const QString& key) const;

private:
    QString file_;
};

}  // namespace quillo::platform
