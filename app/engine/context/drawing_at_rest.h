#pragma once

#include <unordered_map>

#include "app/engine/context/forwarding_layer_view.h"

namespace quillo {

/// A document with its layers as they were drawn, whatever moves them.
class DrawingAtRest final : public ForwardingLayerView {
public:
    using ForwardingLayerView::ForwardingLayerView;
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override;

private:
    mutable std::unordered_map<int, std::shared_ptr<const LiveMeshRecord>> meshes_;  // each until it is another
};

}  // namespace quillo
