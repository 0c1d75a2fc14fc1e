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
    const int count = std::min(int(deltas.size()), basis->controlCount);
    for (int point = 0; point < count; ++point) {
        if (deltas[point].isNull()) continue;
        const std::span<const float> weights = basis->weightsOf(point);
        for (std::size_t vertex = 0; vertex < weights.size(); ++vertex) {
            moved[2 * vertex] += weights[vertex] * deltas[point].x();
            moved[2 * vertex + 1] += weights[vertex] * deltas[point].y();
        }
    }
    return std::vector<float>(moved.begin(), moved.end());
}

std::optional<CageFitter::Fit> EngineCageFitter::fit(const Cage& cage, std::span<const float> vertices) {
    const int layer = cage.layerId();
    const auto basis = bases_.basisFor(layer, cage);
    if (!basis || vertices.size() != std::size_t(2) * basis->vertexCount || !prepareFit(layer)) return std::nullopt;

    std::vector<float> fitted(std::size_t(2) * basis->controlCount);
    FfdFitStats stats{};
    if (session_.bindings().FfdBasisFit(session_.engine(), layer, vertices.data(), fitted.data(), basis->controlCount,
                                        &stats) != 1)
        return std::nullopt;
    Fit fit{.deltas = {}, .report = {stats.rmsError, stats.maxError, stats.uninfluencedCount, stats.maxUninfluenced}};
    for (std::size_t i = 0; i < fitted.size(); i += 2) fit.deltas.emplace_back(fitted[i], fitted[i + 1]);
    return fit;
}

bool EngineCageFitter::prepareFit(int layer) {
    constexpr float kRegularisation = 1e-6f;
    const int generation = bases_.generationOf(layer);
    if (const auto prepared = preparedGenerations_.find(layer);
        prepared != preparedGenerations_.end() && prepared->second == generation)
        return true;
    preparedGenerations_.erase(layer);
    if (session_.bindings().FfdBasisFitPrepare(session_.engine(), layer, kRegularisation) != 1) return false;
    preparedGenerations_[layer] = generation;
    return true;
}

}  // namespace quillo
