#pragma once

#include <functional>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/rig/mesh/mesh_layer_builder.h"

namespace quillo {

/// What the artist chooses to make a pose layer of the selected layers.
class PoseLayerForm : public ChangeNotifier {
public:
    /// Borrows both. `onDone` is called after each attempt, to choose the tool for posing.
    PoseLayerForm(EditorContext& context, MeshLayerBuilder& builder, std::function<void()> onDone);

    /// The ranges of the three controls, for the size of what was selected at first.
    const AdaptiveMeshSettings& settings() const { return settings_; }
    const MeshSpacing& spacing() const { return spacing_; }
    void setSpacing(const MeshSpacing& spacing);

    bool isBusy() const { return isBusy_; }
    bool canBuild() const;
    Task<> build();

private:
    std::vector<int> selectedImageLayers() const;

    EditorContext& context_;
    MeshLayerBuilder& builder_;
    const std::function<void()> onDone_;
    AdaptiveMeshSettings settings_;
    MeshSpacing spacing_;
    bool isBusy_ = false;
    LifetimeGuard guard_;
};

}  // namespace quillo
