#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include <QPointF>

#include "app/engine/bindings/engine_bindings.h"
#include "app/rig/ffd/cage_loops.h"

namespace quillo {

class EngineSessionHolder;

/// How far each vertex of a layer's mesh follows each control point of its cage: a vertex moves by the sum of
/// the points' offsets, each times its weight.
struct FfdBasis {
    int vertexCount = 0;
    int controlCount = 0;
    std::vector<float> weights{};  // a row of vertex weights for each control point

    std::span<const float> weightsOf(int point) const {
        return std::span(weights).subspan(std::size_t(point) * vertexCount, vertexCount);
    }
};

/// Everything that a basis is built from, as values for the background.
struct FfdBuildInput {
    std::vector<float> vertices{};
    std::vector<std::int32_t> indices{};
    CageOutline outline;
    std::vector<QPointF> points{};  // the cage's, in the layer's pixels
    QPointF probe{};                // how far each point in turn is moved to see what follows it
};
constexpr float kFfdProbeStep = 100;  // the cage's pixels, to the right
constexpr int kFfdMaxDepth = 1;       // only vertices right beside a curve are tied to it

struct FreeFfdBasisBuild {
    void (*free)(FfdBasisBuildResult*) = nullptr;
    void operator()(FfdBasisBuildResult* build) const { free(build); }
};
/// A basis that no engine has taken over yet.
struct FfdBasisBuild {
    std::unique_ptr<FfdBasisBuildResult, FreeFfdBasisBuild> native{};
    std::shared_ptr<const FfdBasis> basis{};  // the same; null when the engine can't make one

    explicit operator bool() const { return basis != nullptr; }
};

/// Takes a while; any thread may do it.
FfdBasisBuild buildFfdBasisNative(const EngineBindings& engine, const FfdBuildInput& input);

/// Where an edit wants a vertex to go, in the layer's pixels from its place at rest.
struct VertexTarget {
    int vertex = 0;
    QPointF offset{};
    double weight = 1;
};
/// The offsets of a layer's control points that bring its vertices closest to the targets. The session has to
/// hold the layer's basis. Control points that the targets say little about stay the closer to rest, the
/// higher `regularisation` is.
std::optional<std::vector<QPointF>> fitCageDeltas(const EngineSessionHolder& session, int layer, int controlCount,
                                                  std::span<const VertexTarget> targets, double regularisation);

}  // namespace quillo
