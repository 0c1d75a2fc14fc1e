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
    double baseBlendOf(int layer) const { return all_.baseBlends.valueOr(layer, 0); }
    /// The layer's own offsets on top, one for each point of its cage; null for none.
    const std::vector<QPointF>* residualOf(int layer) const { return all_.residuals.get(layer); }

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

    /// Of all layers, for the history.
    struct Departures {
        OrderedMap<int, std::vector<QPointF>> residuals{};
        OrderedMap<int, double> baseBlends{};

        bool operator==(const Departures&) const = default;
    };
    const Departures& departures() const { return all_; }
    void replaceAll(Departures departures);

    void clear() { replaceAll({}); }

    /// Rises when a residual comes or goes.
    int revision() const { return revision_; }

private:
    Departures all_;
    int revision_ = 0;
};

}  // namespace quillo
