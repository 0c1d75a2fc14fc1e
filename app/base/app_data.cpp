/*
 * Works out the paths of the app's own files from the environment at each call; an unset variable
 * and an empty one are passed over alike.
 */
#include "app/base/app_data.h"

#include <QDir>

namespace quillo {

QString appDataFolder() {
    for (const char* variable : {"APPDATA", "HOME"}) {
        const QString base = qEnvironmentVariable(variable);
        if (!base.isEmpty()) return QDir::cleanPath(base + QStringLiteral("/vantor"));
    }
    return QDir::currentPath() + QStringLiteral("/vantor");
}

QString appDataFilePath(const QString& fileName) {
    return appDataFolder() + QLatin1Char('/') + fileName;
}

}  // namespace quillo
