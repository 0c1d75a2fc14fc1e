#pragma once

#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"

namespace quillo {

/// Where a pose layer is turned to.
struct PoseDirection {
    QPointF direction{};  // of the head
    double roll = 0;      // degrees

    friend bool operator==(const PoseDirection&, const PoseDirection&) = default;
};

/// The direction of each pose layer, as the artist or the live rig turned it last.
class PoseDirectionState {
public:
    const OrderedMap<int, PoseDirection>& directions() const { return directions_; }
    /// Null for a layer that was not turned yet.
    const PoseDirection* find(int layer) const { return directions_.get(layer); }

    void set(int layer, PoseDirection direction);
    /// What the live rig reports. False, and no change, when it is the stored one but for rounding.
    bool setLiveDirection(int layer, PoseDirection direction);
    void clear();

    /// Rises with every change.
    const ValueNotifier<int>& revision() const { return revision_; }

private:
    OrderedMap<int, PoseDirection> directions_;
    ValueNotifier<int> revision_;
};

}  // namespace quillo
