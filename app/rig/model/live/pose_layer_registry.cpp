#include "app/rig/model/live/pose_layer_registry.h"

#include <algorithm>
#include <utility>

namespace quillo {

void PoseLayerRegistry::setBaseBlend(int layer, double amount) {
    if (amount > 0) {
        all_.baseBlends.set(layer, std::min(amount, 1.0));
    } else {
        all_.baseBlends.erase(layer);
    }
    notifyListeners();
}

void PoseLayerRegistry::setResidual(int layer, std::vector<QPointF> offsets) {
    all_.residuals.set(layer, std::move(offsets));
    ++revision_;
    notifyListeners();
}

void PoseLayerRegistry::clearResidual(int layer) {
    if (!all_.residuals.erase(layer)) return;
    ++revision_;
    notifyListeners();
}

void PoseLayerRegistry::markChanged(int layer) {
    const bool wasBlended = all_.baseBlends.erase(layer);
    const bool hadResidual = all_.residuals.erase(layer);
    revision_ += hadResidual;
    if (wasBlended || hadResidual) notifyListeners();
}

PoseLayerRegistry::Departure PoseLayerRegistry::departureOf(int layer) const {
    return {.baseBlend = all_.baseBlends.valueOr(layer, 0), .residual = all_.residuals.valueOr(layer, {})};
}

void PoseLayerRegistry::setDeparture(int layer, Departure departure) {
    markChanged(layer);
    if (departure.baseBlend > 0) setBaseBlend(layer, departure.baseBlend);
    if (!departure.residual.empty()) setResidual(layer, std::move(departure.residual));
}

void PoseLayerRegistry::replaceAll(Departures departures) {
    const bool isSame = all_ == departures;
    all_ = std::move(departures);
    ++revision_;
    if (!isSame) notifyListeners();
}

}  // namespace quillo
