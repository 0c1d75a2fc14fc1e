#pragma once

#include <vector>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// How layers that ride on others depart from what those make of them, and how pose layers depart from their keyframes:
/// what was sculpted and taken into no key.
class PoseLayerRegistry : public ChangeNotifier {
public:
    /// How far the layer is relaxed towards its own base, 0 to 1.
    double baseBlendOf(int layer) const { return baseBlends_.valueOr(layer, 0); }
    /// The layer's own offsets on top, one for each point of its cage; null for none.
    const std::vector<QPointF>* residualOf(int layer) const { return residuals_.get(layer); }
    const OrderedMap<int, std::vector<QPointF>>& residuals() const { return residuals_; }

    /// 0 or less forgets it.
    void setBaseBlend(int layer, double amount);

    void setResidual(int layer, std::vector<QPointF> offsets);
    void clearResidual(int layer);
    /// The layer is driven anew: what it had departed by counts no longer.
    void markChanged(int layer);

    /// All by which a layer departs.
    struct Departure {
        double baseBlend = 0;
        std::vector<QPointF> residual{};  // empty for none

        bool operator==(const Departure&) const = default;
    };
    Departure departureOf(int layer) const;
    void setDeparture(int layer, Departure departure);

    void clear();

private:
    OrderedMap<int, std::vector<QPointF>> residuals_;
    OrderedMap<int, double> baseBlends_;
};

}  // namespace quillo
