#pragma once

// A whole editing session over the built engine, for tests of what takes an EditorContext.

#include "app/document/commands/command_stack.h"
#include "app/document/model/document_state.h"
#include "app/document/model/layer_image_cache.h"
#include "app/engine/bindings/built_engine_testing.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/live_rig_port.h"
#include "app/engine/context/viewport.h"
#include "app/engine/session/engine_session_holder.h"

namespace quillo {

/// Shows nothing live but the cage deltas that a test sets.
struct StillLiveRig : LiveRigPort {
    std::vector<float> cageDeltas;

    void requestFrame() override {}
    void pushEditNow() override {}
    void scheduleRebuild() override {}
    std::optional<std::vector<QPointF>> childComposition(int, bool) override { return std::nullopt; }
    std::span<const float> liveCageDeltas(int) override { return cageDeltas; }
};

struct EditingSession {
    DocumentState document;
    LayerPixelStore pixels{document.layers};
    LayerImageCache images{pixels};
    CommandStack commands;
    EngineSessionHolder engine{builtEngine().engine};
    StillLiveRig liveRig;
    Viewport viewport;
    EditorContext context{document, pixels, images, commands, engine, liveRig, viewport};

    /// Opens a document without layers; add them to document.layers.
    EditingSession() { document.layers.setDocument(LayerDocument{.width = 400, .height = 300}); }

    template <class Layer>
    Layer& add(std::unique_ptr<Layer> layer) {
        return static_cast<Layer&>(document.layers.insertLayer(std::move(layer), std::nullopt, 0));
    }
};

}  // namespace quillo
