#pragma once

#include <QDir>
#include <QFileInfo>

namespace quillo {

/// Lets a test program read the assets of the repository that it was built in.
inline void useSourceAssets() {
    QDir folder(QFileInfo(QFileInfo(QStringLiteral("/proc/self/exe")).canonicalFilePath()).path());
    while (!folder.exists(QStringLiteral("assets/icons.txt")) && folder.cdUp()) {
    }
    qputenv("QUILLO_ASSETS", folder.filePath(QStringLiteral("assets")).toUtf8());
}

}  // namespace quillo
