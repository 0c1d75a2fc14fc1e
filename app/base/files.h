#pragma once

#include <stdexcept>

#include <QByteArray>
#include <QByteArrayView>
#include <QString>

namespace quillo {

/// A file that could not be read or written; the text names the path and the reason.
class FileError : public std::runtime_error {
public:
    FileError(const QString& action, const QString& path, const QString& reason);
};

QByteArray readFile(const QString& path);

/// Writes a temporary file beside the target, flushes it and renames it over the target, so that the
/// target always holds either its old or its new bytes. An existing file keeps its mode. Throws
/// FileError and removes the temporary file on failure. The folder must exist.
void writeFileReplacing(const QString& path, QByteArrayView bytes);

}  // namespace quillo
