#include "app/rig/model/live/pose_layer_registry.h"

#include <algorithm>

namespace quillo {

void PoseLayerRegistry::setBaseBlend(int layer, double amount) {
    if (amount > 0) {
        baseBlends_.set(layer, std::min(amount, 1.0));
    } else {
        baseBlends_.erase(layer);
    }
    notifyListeners();
}

void PoseLayerRegistry::relax(int layer, double amount) {
    relaxed_.insert(layer);
    setBaseBlend(layer, amount);
}

void PoseLayerRegistry::setResidual(int layer, std::vector<QPointF> offsets) {
    residuals_.set(layer, std::move(offsets));
    ++revision_;
    notifyListeners();
}

void PoseLayerRegistry::clearResidual(int layer) {
    if (!residuals_.erase(layer)) return;
    ++revision_;
    notifyListeners();
}

void PoseLayerRegistry::markChanged(int layer) {
    relaxed_.erase(layer);
    const bool wasBlended = baseBlends_.erase(layer);
    const bool hadResidual = residuals_.erase(layer);
    revision_ += hadResidual;
    if (wasBlended || hadResidual) notifyListeners();
}

PoseLayerRegistry::Departure PoseLayerRegistry::departureOf(int layer) const {
    return {.baseBlend = baseBlends_.valueOr(layer, 0),
            .isRelaxed = relaxed_.contains(layer),
            .residual = residuals_.valueOr(layer, {})};
}

void PoseLayerRegistry::setDeparture(int layer, Departure departure) {
    markChanged(layer);
    if (departure.isRelaxed) relaxed_.insert(layer);
    if (departure.baseBlend > 0) setBaseBlend(layer, departure.baseBlend);
    if (!departure.residual.empty()) setResidual(layer, std::move(departure.residual));
}

void PoseLayerRegistry::setBypassed(bool bypassed) {
    if (bypassed == bypassed_) return;
    bypassed_ = bypassed;
    ++revision_;
    notifyListeners();
}

void PoseLayerRegistry::clear() {
    const bool heldSomething = !residuals_.empty() || !baseBlends_.empty() || !relaxed_.empty();
    residuals_.clear();
    baseBlends_.clear();
    relaxed_.clear();
    ++revision_;
    if (heldSomething) notifyListeners();
}

}  // namespace quillo
