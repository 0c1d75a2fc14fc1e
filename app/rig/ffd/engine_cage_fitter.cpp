/*
 * Moves a layer's vertices by weighted sums of control point offsets, and solves the reverse:
 * which offsets bring the vertices to a given drawing. Both ways take their weights from the
 * shared basis cache, which builds a basis when the present one doesn't match the cage. Fitting
 * first deforms by the starting offsets, then has the engine solve for what is left. The engine
 * has to be prepared once for each basis before that, which is remembered by layer.
 */
#include "app/rig/ffd/engine_cage_fitter.h"

#include <algorithm>
#include <cmath>

#include "app/document/model/document_state.h"
#include "app/engine/session/engine_session_holder.h"
#include "app/rig/ffd/ffd_basis_cache.h"
#include "app/rig/model/cage.h"

namespace quillo {

void EngineCageFitter::prepare(const Cage& cage) { bases_.basisFor(cage.layerId(), cage); }

std::optional<std::vector<float>> EngineCageFitter::deform(const Cage& cage, std::span<const QPointF> deltas) {
    const auto mesh = document_.meshes.of(cage.layerId());
    const auto basis = bases_.basisFor(cage.layerId(), cage);
    if (!mesh || !basis || mesh->restVertices().size() != std::size_t(2) * basis->vertexCount) return std::nullopt;

    std::vector<double> moved(mesh->restVertices().begin(), mesh->restVertices().end());
    // Offsets beyond the control points are ignored, and points without an offset stay at rest.
    const int count = std::min(int(deltas.size()), basis->controlCount);
    for (int point = 0; point < count; ++point) {
        if (deltas[point].isNull()) continue;
        const std::span<const float> weights = basis->weightsOf(point);
        for (std::size_t vertex = 0; vertex < weights.size(); ++vertex) {
            // A weight of 0.5 and an offset of (6, -3) add (3, -1.5).
            moved[2 * vertex] += weights[vertex] * deltas[point].x();
            moved[2 * vertex + 1] += weights[vertex] * deltas[point].y();
        }
    }
    return std::vector<float>(moved.begin(), moved.end());
}

std::optional<CageFitter::Fit> EngineCageFitter::fit(const Cage& cage, std::span<const float> vertices,
                                                     std::span<const QPointF> start) {
    const int layer = cage.layerId();
    const auto basis = bases_.basisFor(layer, cage);
    const auto begun = deform(cage, start);
    // prepareFit() comes last, as it needs the basis that basisFor() has handed to the engine.
    if (!basis || !begun || vertices.size() != begun->size() || int(start.size()) != basis->controlCount ||
        !prepareFit(layer, basis->vertexCount))
        return std::nullopt;
    const std::vector<float>& rest = document_.meshes.of(layer)->restVertices();
    std::vector<float> targets(vertices.begin(), vertices.end());  // of what remains to be done
    // The engine fits from rest, so what `start` already does is taken off: with rest at 20, begun
    // at 26 and a wanted 30, the target is 24.
    for (std::size_t i = 0; i < targets.size(); ++i) targets[i] -= (*begun)[i] - rest[i];

    std::vector<float> fitted(std::size_t(2) * basis->controlCount);
    FfdFitStats stats{};
    if (session_.bindings().FfdBasisFit(session_.engine(), layer, targets.data(), fitted.data(), basis->controlCount,
                                        &stats) != 1)
        return std::nullopt;
    Fit fit{.deltas = {}, .report = {stats.rmsError, stats.maxError, stats.uninfluencedCount, stats.maxUninfluenced}};
    for (std::size_t i = 0; i < start.size(); ++i)
        fit.deltas.push_back(start[i] + QPointF(fitted[2 * i], fitted[2 * i + 1]));
    return fit;
}

// With 121 vertices the factor is 0.0121, and 100 * 100 * 0.0121 = 121 equals 121 vertices each
// missed by one pixel, squared.
bool EngineCageFitter::prepareFit(int layer, int vertexCount) {
    // Moving a control point by 100 pixels counts as much as missing the whole drawing by one. With more the drawing is
    // missed by more; with less points that hardly touch the art go far away.
    const float regularisation = 1e-4f * float(vertexCount);
    const int generation = bases_.generationOf(layer);
    if (const auto prepared = preparedGenerations_.find(layer);
        prepared != preparedGenerations_.end() && prepared->second == generation)
        return true;
    // Forgotten before the call, so that a failed preparation is tried again next time.
    preparedGenerations_.erase(layer);
    if (session_.bindings().FfdBasisFitPrepare(session_.engine(), layer, regularisation) != 1) return false;
    preparedGenerations_[layer] = generation;
    return true;
}

}  // namespace quillo
