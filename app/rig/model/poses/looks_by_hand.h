#pragma once

#include <map>
#include <vector>

#include "app/document/model/layer_looks.h"
#include "app/rig/model/live/pose_direction_state.h"

namespace quillo {

class DocumentState;

/// Which looks of layers the artist has switched by hand: `document.part<LooksByHand>()`. What expressions, poses and
/// clips change of them doesn't count.
class LooksByHand {
public:
    explicit LooksByHand(DocumentState& document) : document_(document) {}

    struct Switch {
        qint64 number = 0;                       // rises with each
        OrderedMap<int, PoseDirection> heads{};  // where the pose layers stood
    };
    /// The latest of each look of a layer.
    using Switches = std::map<LayerLook, Switch>;

    /// For looks that are switched now.
    Switches newSwitches(const std::vector<LayerLook>& looks);
    /// Gives those that the layer had before, for undo.
    Switches add(int layer, Switches switches);
    void set(int layer, Switches switches);

    /// Whether the look was switched since the pose layer has last taken such looks, or shown another pose.
    bool isNewTo(int poseLayer, int layer, LayerLook look) const;
    /// By pose layer, the latest switch that is not new to it.
    using Known = OrderedMap<int, qint64>;
    const Known& known() const { return known_; }
    void setKnown(Known known) { known_ = std::move(known); }
    void know(int poseLayer) { known_.set(poseLayer, latest_); }

    /// Whether the head poses that the layer rides on leave the look as it was switched: until they turn or take it.
    bool isHeld(int layer, LayerLook look) const;

    void clear();

private:
    DocumentState& document_;
    OrderedMap<int, Switches> switches_;
    Known known_;
    qint64 latest_ = 0;
};

}  // namespace quillo
