#pragma once

#include "app/base/subscription.h"
#include "app/engine/context/editor_part.h"

namespace quillo {

class FfdBasisCache;
struct EditorContext;

/// Frees what a session holds for a layer beside its records, in the engine and in caches, when the layer
/// leaves the document. LayerRemoval takes care of the records. After an undo all of it is made anew.
class LayerLifecycle final : public EditorPart {
public:
    /// Borrows both.
    LayerLifecycle(EditorContext& context, FfdBasisCache& bases);

    void forgetLayer(int layer);
    void dispose() override { removals_.reset(); }

private:
    EditorContext& context_;
    FfdBasisCache& bases_;
    Subscription removals_;
};

}  // namespace quillo
