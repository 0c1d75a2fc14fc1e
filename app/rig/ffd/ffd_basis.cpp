#include "app/rig/ffd/ffd_basis.h"

#include <cmath>

#include "app/engine/session/engine_session_holder.h"

namespace quillo {

FfdBasisBuildPtr buildFfdBasisNative(const EngineBindings& engine, const FfdBuildInput& input) {
    const CageLoops& loops = input.loops;
    return FfdBasisBuildPtr(
        engine.FfdBasisBuild(input.vertices.data(), int(input.vertices.size() / 2), input.indices.data(),
                             int(input.indices.size()), loops.points.data(), int(loops.points.size() / 2),
                             loops.sizes.data(), loops.closed.data(), int(loops.sizes.size()), kFfdMaxDepth,
                             input.probes.data(), input.controlCount, kFfdProbeStep),
        {engine.FfdBasisBuildFree.pointer()});
}

std::optional<std::vector<QPointF>> fitCageDeltas(const EngineSessionHolder& session, int layer, int controlCount,
                                                  std::span<const VertexTarget> targets, double regularisation) {
    if (!session.engine() || targets.empty() || controlCount < 1) return std::nullopt;
    // The engine squares what it is given, so each side of the equation takes the root of the weight.
    std::vector<std::int32_t> vertices;
    std::vector<float> weights, offsets;
    for (const VertexTarget& target : targets) {
        const double root = std::sqrt(target.weight);
        vertices.insert(vertices.end(), 3, target.vertex);
        weights.insert(weights.end(), {float(root), 0, 0});
        offsets.insert(offsets.end(), {float(target.offset.x() * root), float(target.offset.y() * root)});
    }
    std::vector<float> fitted(std::size_t(2) * controlCount);
    if (session.bindings().FfdBasisFitSamples(session.engine(), layer, vertices.data(), weights.data(), offsets.data(),
                                              int(targets.size()), float(regularisation), fitted.data(),
                                              controlCount) != 1)
        return std::nullopt;
    std::vector<QPointF> deltas;
    for (int i = 0; i < controlCount; ++i) deltas.emplace_back(fitted[2 * i], fitted[2 * i + 1]);
    return deltas;
}

}  // namespace quillo
