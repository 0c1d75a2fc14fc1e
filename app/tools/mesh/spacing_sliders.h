#pragma once

#include "app/rig/mesh/adaptive_mesh.h"
#include "app/ui/view/view.h"

namespace quillo {

/// The rows that choose how dense a new mesh will be.
Views spacingSliders(const QWidget* context, const AdaptiveMeshSettings& settings, const MeshSpacing& now,
                     Callback<void(const MeshSpacing&)> onChanged);

}  // namespace quillo
