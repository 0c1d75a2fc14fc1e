#pragma once

#include <vector>

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// How layers that ride on others depart from what those make of them.
class PoseLayerRegistry : public ChangeNotifier {
public:
    /// How far the layer is relaxed towards its own base, 0 to 1.
    double baseBlendOf(int layer) const { return bypassed_ ? 0 : baseBlends_.valueOr(layer, 0); }
    /// The layer's own offsets on top, one for each point of its cage; null for none.
    const std::vector<QPointF>* residualOf(int layer) const { return bypassed_ ? nullptr : residuals_.get(layer); }

    /// 0 or less forgets it.
    void setBaseBlend(int layer, double amount);
    /// The layers whose base blend a relaxation of the pose has set.
    const OrderedSet<int>& relaxed() const { return relaxed_; }
    void relax(int layer, double amount);

    void setResidual(int layer, std::vector<QPointF> offsets);
    void clearResidual(int layer);
    /// The layer is driven anew: what it had departed by counts no longer.
    void markChanged(int layer);

    /// All by which a layer departs.
    struct Departure {
        double baseBlend = 0;
        bool isRelaxed = false;  // relaxed() has it
        std::vector<QPointF> residual{};  // empty for none

        bool operator==(const Departure&) const = default;
    };
    Departure departureOf(int layer) const;
    void setDeparture(int layer, Departure departure);

    /// While it is set, no layer departs.
    void setBypassed(bool bypassed);
    void clear();

    /// Rises when a residual comes or goes.
    int revision() const { return revision_; }

private:
    OrderedMap<int, std::vector<QPointF>> residuals_;
    OrderedMap<int, double> baseBlends_;
    OrderedSet<int> relaxed_;
    bool bypassed_ = false;
    int revision_ = 0;
};

}  // namespace quillo
