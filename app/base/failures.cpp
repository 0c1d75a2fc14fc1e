/*
 * Builds the full `what()` text of each failure once, in its constructor, and keeps the bare
 * message or version beside it.
 */
#include "app/base/failures.h"

namespace quillo {

// The base class is initialised first, so `message` is read for the text before it is moved into
// the member.
ApiError::ApiError(qint64 status, QString message)
    : std::runtime_error("HTTP " + std::to_string(status) + ": " + message.toStdString()),
      status_(status),
      message_(std::move(message)) {}

BundleTooNewException::BundleTooNewException(QString version)
    : std::runtime_error("BundleTooNewException: format " + version.toStdString()), version_(std::move(version)) {}

BundleDamagedException::BundleDamagedException(QString message)
    : std::runtime_error("BundleDamagedException: " + message.toStdString()), message_(std::move(message)) {}

}  // namespace quillo
