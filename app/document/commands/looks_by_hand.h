#pragma once

#include "app/base/ordered_map.h"
#include "app/document/commands/layer_look_command.h"

namespace quillo {

/// Which looks of layers the artist has switched by hand since it was last cleared: `document.part<LooksByHand>()`.
/// What expressions, poses and clips change of them doesn't count.
class LooksByHand {
public:
    /// How often each was switched, less what was undone.
    struct Switches {
        int visible = 0;
        int opacity = 0;
        int blendMode = 0;

        bool operator==(const Switches&) const = default;
    };
    using Layers = OrderedMap<int, Switches>;

    Switches of(int layer) const { return layers_.valueOr(layer, {}); }
    void count(int layer, const LayerLookValues& switched, int times) {
        Switches& now = layers_[layer];
        if (switched.visible) now.visible += times;
        if (switched.opacity) now.opacity += times;
        if (switched.blendMode) now.blendMode += times;
    }

    const Layers& layers() const { return layers_; }
    void set(Layers layers) { layers_ = std::move(layers); }

private:
    Layers layers_;
};

}  // namespace quillo
