#pragma once

#include <QString>

#include "app/base/shell_enums.h"

namespace quillo {

/// What a path is to the studio, by its extension; folders are looked up on disk.
OpenedKind bundleFileKindOf(const QString& path);

}  // namespace quillo
