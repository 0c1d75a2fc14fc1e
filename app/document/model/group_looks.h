#pragma once

#include <unordered_map>

#include "app/base/layer_enums.h"

namespace quillo {

class LayerModel;

/// What the groups that layers lie in make of their looks, at this moment.
class GroupLooks {
public:
    explicit GroupLooks(LayerModel& layers);

    double shown(int layer, double opacity) const;
    bool shown(int layer, bool isVisible) const;
    LayerBlendMode shown(int, LayerBlendMode mode) const { return mode; }

private:
    struct Group {
        double opacity = 1;
        bool isVisible = true;
    };
    std::unordered_map<int, Group> groups_;  // by the layers in them
};

}  // namespace quillo
