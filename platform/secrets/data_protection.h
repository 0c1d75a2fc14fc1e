#pragma once

#include <stdexcept>

#include <QByteArray>
#include <QString>

namespace quillo::platform {

/// Data that could not be protected or be made readable again.
class DataProtectionError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// Seals data for the present user of this machine. What is sealed with some entropy only opens with the same. The key
/// is made at first use and lies in a file that only the user can read, apart from the data folders of programs, so that
/// a copy of those gives nothing away.
class DataProtection {
public:
    DataProtection();
    explicit DataProtection(QString keyFile) : keyFile_(std::move(keyFile)) {}

    /// Both throw DataProtectionError; what was changed, or sealed by another user, doesn't open.
    QByteArray protect(const QByteArray& data, const QByteArray& entropy) const;
    QByteArray unprotect(const QByteArray& sealed, const QByteArray& entropy) const;

private:
    QByteArray key() const;

    QString keyFile_;
};

}  // namespace quillo::platform
