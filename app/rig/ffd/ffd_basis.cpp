#include "app/rig/ffd/ffd_basis.h"

#include <algorithm>
#include <cmath>

#include "app/engine/session/engine_session_holder.h"

namespace quillo {

namespace {

/// The engine turns the vertices beside an open curve with it, which no weight can tell. As it reads only how far the
/// moved curves take vertices along x, their y is free to stretch open ones along themselves instead.
void keepDirections(const CageLoops& rest, std::span<float> moved) {
    constexpr double kMostStretch = 1000;  // for upright pieces: so long, they hardly turn
    std::size_t first = 0;
    for (std::size_t curve = 0; curve < rest.sizes.size(); first += 2 * std::size_t(rest.sizes[curve++])) {
        if (rest.closed[curve]) continue;
        for (std::size_t i = first + 2; i < first + 2 * std::size_t(rest.sizes[curve]); i += 2) {
            const double dx = rest.points[i] - rest.points[i - 2];
            const double dy = rest.points[i + 1] - rest.points[i - 1];
            const double stretch = dx == 0 ? kMostStretch : std::abs((moved[i] - moved[i - 2]) / dx);
            moved[i + 1] = float(moved[i - 1] + std::clamp(stretch, 1 / kMostStretch, kMostStretch) * dy);
        }
    }
}

}  // namespace

FfdBasisBuild buildFfdBasisNative(const EngineBindings& engine, const FfdBuildInput& input) {
    CageLoops loops;
    input.outline.sample(input.points, loops);
    if (!std::all_of(loops.points.begin(), loops.points.end(), [](float value) { return std::isfinite(value); }))
        return {};
    CageLoops probes;  // all curves once for each control point
    probes.points.reserve(loops.points.size() * input.points.size());
    std::vector<QPointF> points = input.points;
    for (std::size_t moved = 0; moved < points.size(); ++moved) {
        points[moved] += input.probe;
        const std::size_t start = probes.points.size();
        input.outline.sample(points, probes);
        keepDirections(loops, std::span(probes.points).subspan(start));
        points[moved] = input.points[moved];
    }
    FfdBasisBuild build{.native{
        engine.FfdBasisBuild(input.vertices.data(), int(input.vertices.size() / 2), input.indices.data(),
                             int(input.indices.size()), loops.points.data(), int(loops.points.size() / 2),
                             loops.sizes.data(), loops.closed.data(), int(loops.sizes.size()), kFfdMaxDepth,
                             probes.points.data(), int(points.size()), kFfdProbeStep),
        {engine.FfdBasisBuildFree.pointer()}}};
    auto basis = std::make_shared<FfdBasis>();
    const float* const weights =
        engine.FfdBasisBuildFields(build.native.get(), &basis->vertexCount, &basis->controlCount);
    if (!weights || basis->vertexCount < 1 || basis->controlCount < 1) return {};
    basis->weights.assign(weights, weights + std::size_t(basis->vertexCount) * basis->controlCount);
    build.basis = std::move(basis);
    return build;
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
