// Free-form deformation: dense bases, their builds away from any engine, and meshes that bend between loops.
#include <memory>
#include <utility>
#include <vector>

#include "native/core/engine/live_engine.h"
#include "native/core/ffd/basis_build.h"
#include "native/core/pool/worker_pool.h"
#include "native/core/solver_capi/solver_call.h"

using namespace Vantor::Core;

namespace {

// Calls `work(session, basis)` for a layer that has a basis.
template <class Answer, class Work>
Answer callOnBasis(LiveEngine* engine, int32_t layer, Answer failure, Work&& work) noexcept {
    return callOn(engine, failure, [&](LiveEngine& session) -> Answer {
        DenseBasis* basis = session.findLayer(layer);
        // A layer without a basis gets the same answer as a failed call, so callers cannot tell
        // the two apart from the answer.
        return basis ? work(session, *basis) : failure;
    });
}

// A mesh and the loops drawn over it, as `FfdBasisBuild` and `Engine_FfdSetupMultiLoop` take them.
struct GivenLoops {
    // Points are x and y pairs: the lists of vertices and loop points are made with a 2 as their
    // last value, and their counts are in points, not floats.
    GivenList<float> vertices;
    GivenList<int32_t> indices;
    GivenList<float> loopPoints;
    GivenList<int32_t> loopSizes;
    const int32_t* closed;

    // `closed` is left out because it may be null.
    bool valid() const { return vertices.valid() && indices.valid() && loopPoints.valid() && loopSizes.valid(); }
    MeshView mesh() const { return {vertices, indices}; }
    // Null `closed` gives a list of length 0. Otherwise it must hold one flag for each loop, as
    // its length is taken from `loopSizes`: with 3 loops, 3 flags are read.
    LoopSet loops() const { return {loopPoints, loopSizes, GivenList{closed, closed ? loopSizes.count : 0}}; }
};

}  // namespace

int32_t FfdBasisUpload(LiveEngine* engine, int32_t layer, const float* restPoints, int32_t vertexCount,
                       const float* weights, int32_t controlCount) {
    return callOn(engine, 0, [&](LiveEngine& session) {
        DenseBasis basis;
        // The basis is filled as a local first. If the data is refused, the layer keeps the basis
        // that it had, and only a good one replaces it.
        if (!basis.assign(restPoints, vertexCount, weights, controlCount)) return 0;
        session.bases.insert_or_assign(layer, std::move(basis));
        return 1;
    });
}

const float* FfdBasisSolve(LiveEngine* engine, int32_t layer, const float* displacements, int32_t pointCount) {
    return callOnBasis<const float*>(engine, layer, nullptr, [&](LiveEngine& session, DenseBasis& basis) {
        const float* vertices = basis.evaluateWithPool(displacements, pointCount, workerPool());
        // The frame is updated only when the evaluation gave vertices, so after a null answer it
        // still holds the layer's earlier shape.
        if (vertices) session.frame.storeLayerVertices(layer, vertices, basis.vertexCount());
        return vertices;
    });
}

int32_t FfdBasisSolveBatch(LiveEngine* engine, int32_t layerCount, const int32_t* layers, const float* displacements,
                           const int32_t* displacementOffsets, float* vertices, const int32_t* vertexOffsets,
                           int32_t* status) {
    // Nothing is written on this path, not even `status`, so the caller must not read `status`
    // after an early 0.
    if (layerCount <= 0 || !layers || !displacements || !displacementOffsets || !vertices || !vertexOffsets || !status)
        return 0;
    return callOn(engine, 0, [&](LiveEngine& session) {
        std::vector<DenseBasis*> bases(layerCount);
        // Layers without a basis stay in the list as null. Dropping them would shift the later
        // ones, and entry i must match entry i of `layers`, of both offset arrays and of `status`.
        for (int32_t i = 0; i < layerCount; ++i) bases[i] = session.findLayer(layers[i]);
        const int32_t solved =
            evaluateBatch(bases, displacements, displacementOffsets, vertices, vertexOffsets, status, workerPool());
        for (int32_t i = 0; i < layerCount; ++i) {
            // This also guards the line below, where `bases[i]` may be null: it relies on
            // `evaluateBatch` leaving a status of 0 for a null basis.
            if (status[i] == 0) continue;
            // Offsets count floats, not points. An offset of 8 starts at `vertices[8]`, which is
            // the x of the fifth point.
            session.frame.storeLayerVertices(layers[i], vertices + vertexOffsets[i], bases[i]->vertexCount());
        }
        return solved;
    });
}

// The regularisation is given here because `FfdBasisFit` has no argument for it.
// `FfdBasisFitSamples` takes its own with each call.
int32_t FfdBasisFitPrepare(LiveEngine* engine, int32_t layer, float regularisation) {
    return callOnBasis(engine, layer, 0,
                       [&](LiveEngine&, DenseBasis& basis) { return basis.prepareFit(regularisation); });
}

int32_t FfdBasisFit(LiveEngine* engine, int32_t layer, const float* targets, float* displacements, int32_t controlCount,
                    FfdFitStats* stats) {
    return callOnBasis(engine, layer, 0, [&](LiveEngine&, DenseBasis& basis) {
        return basis.fitTargets(targets, displacements, controlCount, stats);
    });
}

int32_t FfdBasisFitSamples(LiveEngine* engine, int32_t layer, const int32_t* sampleVertices, const float* sampleWeights,
                           const float* sampleTargets, int32_t sampleCount, float regularisation, float* displacements,
                           int32_t controlCount) {
    return callOnBasis(engine, layer, 0, [&](LiveEngine&, DenseBasis& basis) {
        // `fitSamples` is not told how long `displacements` is, so the count is compared first. A
        // caller whose buffer was sized for another basis gets 0 and an untouched buffer.
        return controlCount == basis.controlCount() && basis.fitSamples(sampleVertices, sampleWeights, sampleTargets,
                                                                        sampleCount, regularisation, displacements);
    });
}

// Drops the dense basis alone; a multi-loop setup of the same layer stays until
// `Engine_FfdRelease`. A layer without a basis is no error.
void FfdBasisRelease(LiveEngine* engine, int32_t layer) {
    if (engine) engine->bases.erase(layer);
}

void FfdBasisClearAll(LiveEngine* engine) {
    if (engine) engine->bases.clear();
}

// Needs no engine, so a build can be made apart from any session and joined to one later with
// `Engine_FfdAdoptBuild`. The caller owns the result and ends it with `FfdBasisBuildFree`.
FfdBasisBuildResult* FfdBasisBuild(const float* vertices, int32_t vertexCount, const int32_t* indices,
                                   int32_t indexCount, const float* loopPoints, int32_t loopPointCount,
                                   const int32_t* loopSizes, const int32_t* closed, int32_t loopCount, int32_t maxDepth,
                                   const float* probes, int32_t controlCount, float step) {
    const GivenLoops given{{vertices, vertexCount, 2},
                           {indices, indexCount},
                           {loopPoints, loopPointCount, 2},
                           {loopSizes, loopCount},
                           closed};
    if (!given.valid() || !probes || controlCount < 1) return nullptr;
    return guardedCall<FfdBasisBuildResult*>(nullptr, [&]() -> FfdBasisBuildResult* {
        auto build = std::make_unique<FfdBasisBuildResult>();
        // The length of `probes` is not passed, so the caller must supply exactly this many floats
        // or more: 100 loop points and 100 controls need 2 * 100 * 100 = 20000. Starting with
        // `size_t` keeps the product out of 32-bit arithmetic, which 40000 points with 40000
        // controls would overflow.
        const std::span allProbes(probes, std::size_t(2) * loopPointCount * controlCount);
        // On failure the `unique_ptr` frees the half-made build, and the caller sees only null.
        if (!buildFfdBasis(given.mesh(), given.loops(), maxDepth, allProbes, controlCount, step, *build))
            return nullptr;
        return build.release();
    });
}

// Either output may be null, and a null build reads as counts of 0 with no weights. The weights
// belong to the build, so they must be read or copied before it is adopted or freed.
const float* FfdBasisBuildFields(const FfdBasisBuildResult* build, int32_t* vertexCount, int32_t* controlCount) {
    if (vertexCount) *vertexCount = build ? build->basis.vertexCount() : 0;
    if (controlCount) *controlCount = build ? build->basis.controlCount() : 0;
    return build && build->basis.controlCount() > 0 ? build->basis.weights().data() : nullptr;
}

void FfdBasisBuildFree(FfdBasisBuildResult* build) { std::default_delete<FfdBasisBuildResult>()(build); }

// Moves the contents into the session but does not free the build itself. The caller still owes a
// call to `FfdBasisBuildFree`, whether the answer is 1 or 0.
int32_t Engine_FfdAdoptBuild(LiveEngine* engine, int32_t layer, FfdBasisBuildResult* build) {
    if (!build || build->basis.controlCount() < 1) return 0;
    return callOn(engine, 0, [&](LiveEngine& session) {
        // Both places exist before either is filled.
        MultiLoopSetup& setup = session.multiLoopSetups[layer];
        DenseBasis& basis = session.bases[layer];
        // Making a map entry can throw. As both entries were made above, such a failure comes
        // before anything is taken out of the build, which then stays whole.
        setup = std::exchange(build->setup, {});
        basis = std::exchange(build->basis, {});
        return 1;
    });
}

void Engine_FfdSetupMultiLoop(LiveEngine* engine, int32_t layer, const float* vertices, int32_t vertexCount,
                              const int32_t* indices, int32_t indexCount, const float* loopPoints,
                              int32_t loopPointCount, const int32_t* loopSizes, const int32_t* closed,
                              int32_t loopCount, int32_t maxDepth) {
    const GivenLoops given{{vertices, vertexCount, 2},
                           {indices, indexCount},
                           {loopPoints, loopPointCount, 2},
                           {loopSizes, loopCount},
                           closed};
    if (loopCount <= 0 || !given.valid()) return;
    changeOn(engine, [&](LiveEngine& session) {
        // Makes the layer's setup if there is none, or computes the existing one anew. No vertices
        // are stored here; they come with `Engine_FfdSolveMultiLoop`.
        session.multiLoopSetups[layer].precompute(given.mesh(), given.loops(), maxDepth);
    });
}

// Call `Engine_FfdSetupMultiLoop` or `Engine_FfdAdoptBuild` for the layer first. The setup holds
// the mesh side of the work, so only the moved loops are passed here, and they can be solved again
// and again.
void Engine_FfdSolveMultiLoop(LiveEngine* engine, int32_t layer, const float* loopPoints, int32_t loopPointCount,
                              const int32_t* loopSizes, int32_t loopCount) {
    const GivenList points{loopPoints, loopPointCount, 2};
    const GivenList sizes{loopSizes, loopCount};
    if (loopCount <= 0 || !points.valid() || !sizes.valid()) return;
    changeOn(engine, [&](LiveEngine& session) {
        const std::vector<Point> solved = session.multiLoopSetups[layer].solve(points, sizes);
        std::vector<float>& vertices = session.layerEntry(layer);
        // Clearing keeps the memory, so repeated solves of the same mesh refill the entry without
        // allocating.
        vertices.clear();
        for (const Point& point : solved) {
            vertices.push_back(static_cast<float>(point.x));
            vertices.push_back(static_cast<float>(point.y));
        }
        // The count is taken from `solved`, not from `vertices`, because the frame counts points:
        // 3 points make 6 floats and are passed as 3.
        session.frame.storeLayerVertices(layer, vertices.data(), static_cast<int32_t>(solved.size()));
    });
}

// `count` must not be null, as it is zeroed before anything else. The values lie in one scratch
// buffer that the session shares between layers and kinds, so the next call can overwrite them;
// copy them before asking for another field.
const float* Engine_FfdGetField(LiveEngine* engine, int32_t layer, int32_t kind, int32_t* count) {
    *count = 0;
    return callOn<LiveEngine, const float*>(engine, nullptr, [&](LiveEngine& session) -> const float* {
        // `find` is used because `[]` would create an empty setup for a layer that is merely asked
        // about.
        const auto setup = session.multiLoopSetups.find(layer);
        if (setup == session.multiLoopSetups.end()) return nullptr;
        if (!setup->second.readField(kind, session.layerEntry(layer), session.fieldScratch)) return nullptr;
        return handOut(session.fieldScratch, count);
    });
}

// Removes the setup and then the layer through `eraseLayer`, so a later solve needs a new setup
// first.
void Engine_FfdRelease(LiveEngine* engine, int32_t layer) {
    changeOn(engine, [&](LiveEngine& session) {
        session.multiLoopSetups.erase(layer);
        session.eraseLayer(layer);
    });
}
