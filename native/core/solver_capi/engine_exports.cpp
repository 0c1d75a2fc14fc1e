// The editing session itself, and what its solvers last made of each layer.
#include <memory>
#include <new>
#include <vector>

#include "native/core/engine/live_engine.h"
#include "native/core/solver_capi/appearance_values.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

// The caller owns the session from here on and gives it back through `Engine_Destroy`. Null means
// that it could not be made.
LiveEngine* Engine_Create() {
    return guardedCall<LiveEngine*>(nullptr, [] { return std::make_unique<LiveEngine>().release(); });
}

// Deletes as `unique_ptr` would, so a null engine does nothing.
void Engine_Destroy(LiveEngine* engine) { std::default_delete<LiveEngine>()(engine); }

void Engine_SetMesh(LiveEngine* engine, int32_t layer, const float* vertices, int32_t pointCount) {
    const GivenList points{vertices, pointCount, 2};
    // A list that is not valid leaves the layer's earlier mesh as it was.
    if (!points.valid()) return;
    changeOn(engine, [&](LiveEngine& session) {
        const std::span<const float> values = points;
        // The mesh goes to two places: the session's entry, which `Engine_GetDeformedVertices`
        // hands out, and the frame, which `Frame_LayerVertices` reads. Both have to be filled or
        // the two calls would disagree.
        session.layerEntry(layer).assign(values.begin(), values.end());
        session.frame.storeLayerVertices(layer, vertices, pointCount);
    });
}

// `pointCount` must not be null: it is set to 0 before the engine is looked at. The points come
// from the session's own entry for the layer, which `Engine_SetMesh` assigns anew and
// `Engine_FfdSolveMultiLoop` clears and refills, so a caller that needs them for longer should
// copy them.
const float* Engine_GetDeformedVertices(LiveEngine* engine, int32_t layer, int32_t* pointCount) {
    *pointCount = 0;
    return callOn<LiveEngine, const float*>(
        engine, nullptr, [&](LiveEngine& session) { return handOut(session.layerEntry(layer), pointCount, 2); });
}

int64_t Engine_RigMemoryBytes(LiveEngine* engine) {
    return callOn(engine, int64_t{0}, [](LiveEngine& session) { return session.rigMemoryBytes(); });
}

int32_t Frame_ChangedLayers(LiveEngine* engine, int32_t* layers, int32_t capacity) {
    return callOn(engine, 0, [&](LiveEngine& session) { return session.frame.takeChangedLayers(layers, capacity); });
}

const float* Frame_LayerVertices(LiveEngine* engine, int32_t layer, int32_t* pointCount) {
    // A null engine becomes an empty span, so `handOut` deals with it in the same way as with a
    // layer that has no points.
    return handOut(engine ? engine->frame.layerVertices(layer) : std::span<const float>(), pointCount, 2);
}

const float* Frame_LayerCageDeltas(LiveEngine* engine, int32_t layer, int32_t* pointCount) {
    return handOut(engine ? engine->frame.layerCageDeltas(layer) : std::span<const float>(), pointCount, 2);
}

int32_t Frame_LayerAppearance(LiveEngine* engine, int32_t layer, float* opacity, int32_t* visible, int32_t* blend,
                              int32_t* clipTargets, int32_t clipCapacity, int32_t* clipCount) {
    const LayerAppearance* appearance = engine ? engine->frame.layerAppearance(layer) : nullptr;
    // Without an appearance no output is touched. After an answer of 1, single fields may still
    // hold the values that stand for unset.
    if (!appearance) return 0;
    AppearanceOuts{opacity, visible, blend, clipTargets, clipCapacity, clipCount}.write(*appearance);
    return 1;
}
