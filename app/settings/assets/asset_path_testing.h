#pragma once

#include <QDir>
#include <QFileInfo>

namespace quillo {

/// Lets a test program read the assets of the repository that it was built from.
inline void useSourceAssets() {
    const QDir here = QFileInfo(QStringLiteral(__FILE__)).dir();
    qputenv("QUILLO_ASSETS", QDir::cleanPath(here.filePath(QStringLiteral("../../../assets"))).toUtf8());
}

}  // namespace quillo
