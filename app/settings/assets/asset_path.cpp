/*
 * Builds an asset's path, reading QUILLO_ASSETS anew at each call; an empty value counts as unset.
 */
#include "app/settings/assets/asset_path.h"

#include <QCoreApplication>

namespace quillo {

QString assetPath(const QString& name) {
    const QString folder = qEnvironmentVariable("QUILLO_ASSETS");
    return (folder.isEmpty() ? QCoreApplication::applicationDirPath() + QLatin1String("/data/assets") : folder) + u'/' +
           name;
}

}  // namespace quillo
