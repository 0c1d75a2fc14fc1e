// Unified layers and the member layers that they stand for.
#include "native/core/engine/live_engine.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

int32_t Members_UploadBinding(LiveEngine* engine, int32_t unified, int32_t member, const int32_t* vertices,
                              const float* weights, int32_t vertexCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        // The binding is stored for the pair of layers, so evaluating or fitting must name the
        // same `unified` and `member`.
        return session.memberBindings.upload(unified, member, vertices, weights, vertexCount);
    });
}

int32_t Members_Eval(LiveEngine* engine, int32_t unified, int32_t member, const float* unifiedPoints,
                     int32_t unifiedCount, const float* affine, float* memberPoints, int32_t memberCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        // The points are written to the caller's buffer. If this fails, the frame keeps the
        // member's earlier shape, and the buffer should not be used.
        if (!session.memberBindings.evaluate(unified, member, unifiedPoints, unifiedCount, affine, memberPoints,
                                             memberCount))
            return 0;
        // Stored under the member, not the unified layer, so `Frame_LayerVertices` must be asked
        // for the member.
        session.frame.storeLayerVertices(member, memberPoints, memberCount);
        return 1;
    });
}

int32_t Members_FitSibling(LiveEngine* engine, int32_t unified, int32_t member, const float* before, const float* after,
                           int32_t memberCount, const float* matrix, float regularisation, float* displacements,
                           int32_t controlCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        const DenseBasis* basis = session.findLayer(unified);
        // The unified layer needs a dense basis, for example from `FfdBasisUpload`, besides its
        // binding. The `&&` answers 0 when there is none and keeps the null pointer from being
        // followed.
        return basis && session.memberBindings.fitSibling(*basis, unified, member, before, after, memberCount, matrix,
                                                          regularisation, displacements, controlCount);
    });
}

void Members_Release(LiveEngine* engine, int32_t layer) {
    // Takes a single layer and not a pair. The dense basis of that layer is not touched here;
    // `FfdBasisRelease` drops it.
    changeOn(engine, [&](LiveEngine& session) { session.memberBindings.release(layer); });
}

void Members_ClearAll(LiveEngine* engine) {
    // Clears the bindings alone. Bases stay in the session, and so do member points already stored
    // in the frame.
    changeOn(engine, [](LiveEngine& session) { session.memberBindings.clear(); });
}
