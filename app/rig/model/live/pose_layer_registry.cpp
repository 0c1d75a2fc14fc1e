/*
 * Keeps base blends and residual offsets per layer in two separate maps, where a missing entry
 * means no departure. departureOf() and setDeparture() take both out and put them back as one
 * value.
 */
#include "app/rig/model/live/pose_layer_registry.h"

#include <algorithm>
#include <utility>

namespace quillo {

void PoseLayerRegistry::setBaseBlend(int layer, double amount) {
    if (amount > 0) {
        baseBlends_.set(layer, std::min(amount, 1.0));
    } else {
        // Nothing is stored for 0, so an entry always means a real blend.
        baseBlends_.erase(layer);
    }
    notifyListeners();
}

void PoseLayerRegistry::setResidual(int layer, std::vector<QPointF> offsets) {
    residuals_.set(layer, std::move(offsets));
    notifyListeners();
}

void PoseLayerRegistry::clearResidual(int layer) {
    if (residuals_.erase(layer)) notifyListeners();
}

void PoseLayerRegistry::markChanged(int layer) {
    // Both are erased before the test; joined in one condition, a found blend would leave the
    // residual in place.
    const bool wasBlended = baseBlends_.erase(layer);
    const bool hadResidual = residuals_.erase(layer);
    if (wasBlended || hadResidual) notifyListeners();
}

PoseLayerRegistry::Departure PoseLayerRegistry::departureOf(int layer) const {
    return {.baseBlend = baseBlends_.valueOr(layer, 0), .residual = residuals_.valueOr(layer, {})};
}

void PoseLayerRegistry::setDeparture(int layer, Departure departure) {
    // Drops the old parts first, so one that is empty in the new departure doesn't survive.
    // Listeners may hear of up to three steps.
    markChanged(layer);
    if (departure.baseBlend > 0) setBaseBlend(layer, departure.baseBlend);
    if (!departure.residual.empty()) setResidual(layer, std::move(departure.residual));
}

void PoseLayerRegistry::clear() {
    if (residuals_.empty() && baseBlends_.empty()) return;
    residuals_.clear();
    baseBlends_.clear();
    notifyListeners();
}

}  // namespace quillo
