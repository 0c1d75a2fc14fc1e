#pragma once

// Failures that several domains meet: their services raise them, screens and logs show them.

#include <stdexcept>

#include <QString>

namespace quillo {

/// A cloud call that failed. `what()` reads "HTTP <status>: <message>".
class ApiError : public std::runtime_error {
public:
    ApiError(qint64 status, QString message);

    qint64 status() const { return status_; }  // HTTP status; 0 when no answer came
    const QString& message() const { return message_; }

private:
    qint64 status_;
    QString message_;
};

/// A project bundle that a newer release wrote.
class BundleTooNewException : public std::runtime_error {
public:
    explicit BundleTooNewException(QString version);
    const QString& version() const { return version_; }

private:
    QString version_;
};

/// A project bundle of which a part is missing or unreadable.
class BundleDamagedException : public std::runtime_error {
public:
    explicit BundleDamagedException(QString message);
    const QString& message() const { return message_; }

private:
    QString message_;
};

}  // namespace quillo
