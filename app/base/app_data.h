#pragma once

#include <QString>

namespace quillo {

/// The folder of the app's own files: "vantor" in $APPDATA, else in $HOME, else in the current
/// folder. Asking for it does not create it.
QString appDataFolder();

/// The path of a file in that folder.
QString appDataFilePath(const QString& fileName);

}  // namespace quillo
