#pragma once

#include <QString>

#include "app/base/signal.h"

namespace quillo {

/// What the user has to be told about meshes: `document.part<MeshNotices>()`. The newest text takes the place of
/// the one before.
struct MeshNotices {
    Signal<QString> warning;
};

}  // namespace quillo
