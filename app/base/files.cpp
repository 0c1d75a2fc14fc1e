/*
 * Reads whole files and replaces them in one step, turning each failure it detects into a
 * FileError with the path and the device's own reason.
 */
#include "app/base/files.h"

#include <QFile>
#include <QSaveFile>

namespace quillo {

FileError::FileError(const QString& action, const QString& path, const QString& reason)
    : std::runtime_error((QStringLiteral("could not ") + action + QLatin1Char(' ') + path + QStringLiteral(" (") +
                          reason + QLatin1Char(')'))
                             .toStdString()) {}

QByteArray readFile(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw FileError(QStringLiteral("read"), path, file.errorString());
    const QByteArray bytes = file.readAll();
    // readAll returns what it got so far when reading breaks off, so only this check tells a short
    // result from a whole file.
    if (file.error() != QFileDevice::NoError) throw FileError(QStringLiteral("read"), path, file.errorString());
    return bytes;
}

void writeFileReplacing(const QString& path, QByteArrayView bytes) {
    // Until commit succeeds the target is untouched; leaving early by the exception lets the
    // destructor discard the temporary file.
    QSaveFile file(path);
    // The toolkit takes a file as written though what it held back found no room.
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) ||
        file.write(bytes.data(), bytes.size()) != bytes.size() || !file.commit())
        throw FileError(QStringLiteral("write"), path, file.errorString());
}

}  // namespace quillo
