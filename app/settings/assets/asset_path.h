#pragma once

#include <QString>

namespace quillo {

/// The path of one of the app's assets, `name` being its path below the asset folder. That folder is
/// data/assets beside the program, or what the environment variable QUILLO_ASSETS names.
QString assetPath(const QString& name);

}  // namespace quillo
