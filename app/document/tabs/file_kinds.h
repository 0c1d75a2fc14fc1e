#pragma once

#include <QString>

namespace quillo {

enum class BundleFileKind { project, psd, picture, folder, other };

/// What a path is to the studio, by its extension; folders are looked up on disk.
BundleFileKind bundleFileKindOf(const QString& path);

}  // namespace quillo
