/*
 * Carries keyframes from one shape of a cage to another by way of the vertices that they make.
 * takeSnapshot() runs the stored offsets through the old cage; once the store holds the new one,
 * retrofit() looks for offsets that bring the vertices back there, starting from those that
 * offsetsAt() spreads from the old points. Errors are kept by layer until a later retrofit
 * replaces them or restore() or dismissReport() drops them.
 */
#include "app/rig/commands/cage_retrofit_service.h"

#include <algorithm>

#include "app/document/model/document_state.h"
#include "app/rig/model/mesh_store.h"

namespace quillo {

// Without offsets the weights stay 0 and the result is a null offset for each point.
std::vector<QPointF> offsetsAt(const Cage& points, const Cage& cage, std::span<const QPointF> deltas) {
    constexpr double kLeastSquare = 1e-6;  // of a distance in pixels
    const std::size_t count = std::min(deltas.size(), cage.controlPoints().size());
    std::vector<QPointF> offsets;
    for (const QPointF& point : points.controlPoints()) {
        QPointF sum;
        double weights = 0;
        for (std::size_t i = 0; i < count; ++i) {
            const QPointF away = cage.controlPoints()[i] - point;
            const double square = std::max(QPointF::dotProduct(away, away), kLeastSquare);
            // For old points 1 and 2 pixels away with offsets (10, 0) and (0, 0) the weights are 1
            // and 1/16, which gives about (9.41, 0). The lower bound on the square keeps a point
            // at the same place from dividing by zero.
            const double weight = 1 / (square * square);  // the nearest ones count, a point's own alone
            sum += weight * deltas[i];
            weights += weight;
        }
        offsets.push_back(weights > 0 ? sum / weights : QPointF());
    }
    return offsets;
}

CageRetrofitSnapshot CageRetrofitService::takeSnapshot(int layerId) {
    const Cage* cage = document_.part<MeshStore>().firstCageOfLayer(layerId);
    if (!cage) return {.layerId = layerId};
    CageRetrofitSnapshot snapshot{.layerId = layerId, .cage = *cage, .lists = storedDeltasOfLayer(document_, layerId)};
    // Adds an entry for a list without vertices too, since retrofit() pairs lists and targets by
    // index.
    for (const StoredDeltas& list : snapshot.lists) snapshot.targets.push_back(fitter_.deform(*cage, list.deltas));
    return snapshot;
}

std::vector<StoredDeltas> CageRetrofitService::retrofit(const CageRetrofitSnapshot& snapshot) {
    const Cage* cage = document_.part<MeshStore>().firstCageOfLayer(snapshot.layerId);
    if (!cage || !snapshot.cage) return {};

    Reports reports;
    std::vector<StoredDeltas> fitted;
    for (std::size_t i = 0; i < snapshot.lists.size(); ++i) {
        const auto& target = snapshot.targets[i];
        auto fit = target ? fitter_.fit(*cage, *target, offsetsAt(*cage, *snapshot.cage, snapshot.lists[i].deltas))
                          : std::nullopt;
        if (!fit) continue;
        fitted.push_back(snapshot.lists[i]);
        fitted.back().deltas = std::move(fit->deltas);
        // Of lists with the same key the last one's report stays.
        if (const QString key = fitted.back().key(); !key.isEmpty()) reports.insert_or_assign(key, fit->report);
    }
    // Nothing fitted leaves the stored lists and earlier reports alone and tells no listener.
    if (fitted.empty()) return {};
    putStoredDeltas(document_, snapshot.layerId, fitted);

    reportsByLayer_[snapshot.layerId] = reports;
    latest_ = {snapshot.layerId, std::move(reports)};
    notifyListeners();
    return fitted;
}

void CageRetrofitService::restore(int layerId, std::span<const StoredDeltas> lists) {
    if (lists.empty()) return;
    putStoredDeltas(document_, layerId, lists);
    dismissReport(layerId);
}

std::optional<FitReport> CageRetrofitService::fitCageToTarget(int layerId, std::span<const float> target,
                                                              const Cage& old) {
    auto& meshes = document_.part<MeshStore>();
    const Cage* cage = meshes.firstCageOfLayer(layerId);
    if (!cage) return std::nullopt;
    auto fit = fitter_.fit(*cage, target, offsetsAt(*cage, old, old.ownDeltas()));
    if (!fit || !meshes.setCageDeltas(cage->id(), std::move(fit->deltas))) return std::nullopt;
    return fit->report;
}

std::optional<FitReport> CageRetrofitService::worstFor(const QString& key) const {
    std::optional<FitReport> worst;
    for (const auto& [layerId, reports] : reportsByLayer_) {
        const auto found = reports.find(key);
        // Judged by the rms, so 0.8 with a maximum of 2 goes before 0.5 with a maximum of 9.
        if (found != reports.end() && (!worst || found->second.rmsError > worst->rmsError)) worst = found->second;
    }
    return worst;
}

void CageRetrofitService::dismissReport(int layerId) {
    const bool wasLatest = latest_ && latest_->layerId == layerId;
    if (wasLatest) latest_.reset();
    // erase() comes first so that it runs even when the latest report was this layer's.
    if (reportsByLayer_.erase(layerId) > 0 || wasLatest) notifyListeners();
}

}  // namespace quillo
