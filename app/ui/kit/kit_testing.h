#pragma once

#include <QCoreApplication>

namespace quillo {

/// Lets a test program use the fonts and icons that were built for the app. Call it before the first
/// control is made.
inline void useBuiltAssets() {
    qputenv("QUILLO_ASSETS", (QCoreApplication::applicationDirPath() + QLatin1String("/../bin/data/assets")).toUtf8());
}

}  // namespace quillo
