// Layers that ride on others.
#include "native/core/engine/live_engine.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

// parentTriangle and weights have no counts of their own; they must be as long as vertexCount
// demands. The store's own answer is passed on, and 0 stands for a missing engine or a throw.
int32_t TransportUploadPair(LiveEngine* engine, int32_t child, int32_t parent, const float* bindPose,
                            int32_t vertexCount, const int32_t* parentTriangle, const float* weights,
                            const int32_t* indices, int32_t indexCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        return session.transportPairs.uploadPair(child, parent, bindPose, vertexCount, parentTriangle, weights, indices,
                                                 indexCount);
    });
}

// indexCount comes before vertexCount here, the other way round than in TransportUploadPair. Both
// are int32_t, so a swap would compile.
int32_t TransportSetParentFrame(LiveEngine* engine, int32_t parent, const float* restPoints, const int32_t* indices,
                                int32_t indexCount, int32_t vertexCount, const float* currentPoints, int32_t revision) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        return session.transportPairs.setParentFrame(parent, restPoints, indices, indexCount, vertexCount,
                                                     currentPoints, revision);
    });
}

int32_t TransportSetChildExpr(LiveEngine* engine, int32_t child, const float* points, int32_t pointCount,
                              int32_t revision) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        return session.transportPairs.setChildExpression(child, points, pointCount, revision);
    });
}

int32_t TransportComposeStage(LiveEngine* engine, int32_t childCount, const int32_t* children,
                              const int32_t* parentOffsets, const int32_t* parents, const float* childAffines,
                              const float* parentAffines, const int32_t* cageOffsets, const int32_t* vertexOffsets,
                              const int32_t* tokens, const int32_t* force, float* cages, float* vertices,
                              FfdFitStats* stats, int32_t* status) {
    // Only gathers the arguments under one name. The fields are filled by position, and many
    // neighbours have the same type, so a new or moved field must be matched here by hand.
    const TransportStage stage{childCount,    children,    parentOffsets, parents, childAffines,
                               parentAffines, cageOffsets, vertexOffsets, tokens,  force,
                               cages,         vertices,    stats,         status};
    // The worker pool is asked for inside the guarded call: a null engine returns before it is
    // reached, and a throw from it ends as 0.
    return callOn(engine, 0, [&](LiveEngine& session) { return session.composeTransport(stage, workerPool()); });
}

// Goes to the session itself, not to transportPairs as the uploads do, so whatever else the engine
// does on a release happens, too. A null engine is passed over silently.
void TransportReleaseChild(LiveEngine* engine, int32_t child) {
    changeOn(engine, [&](LiveEngine& session) { session.releaseTransportChild(child); });
}

void TransportClearAll(LiveEngine* engine) {
    changeOn(engine, [](LiveEngine& session) { session.clearTransport(); });
}
