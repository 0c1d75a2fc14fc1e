#pragma once

#include "app/base/json_fwd.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/base/signal.h"

namespace quillo {

class DocumentState;
class LayerModel;

/// Which layers follow which: a child layer is bound to pose layers, or to unified images, that move it.
class PoseBindings {
public:
    /// By child layer, the layers that it is bound to. No child has an empty set.
    using PosesByChild = OrderedMap<int, OrderedSet<int>>;

    explicit PoseBindings(DocumentState& document);

    const PosesByChild& posesByChild() const { return poses_; }
    const OrderedSet<int>& linkedIds(int childId) const;
    bool isBound(int childId) const { return poses_.contains(childId); }
    /// The child layers bound to a layer, ascending.
    std::vector<int> ownersOf(int poseId) const;

    /// False where the kinds of the layers don't allow it, and for a member of a unified image that is bound itself.
    bool canBind(int childId, int poseId) const;
    /// False, and no change, where it can't.
    bool bind(int childId, int poseId);
    bool unbind(int childId, int poseId);
    bool unbindAll(int childId);
    void retainLayers(const OrderedSet<int>& layerIds);
    /// For undo: gives the child exactly these.
    void setLinkedIds(int childId, OrderedSet<int> poseIds);
    /// For undo: puts these children first, in this order, in which files hold them.
    void putInOrder(const std::vector<int>& childIds);
    void clear();

    Json toJson() const;  // [{"child", "pose"}, …]

    /// Called with the child layer after each change of its bindings.
    const Signal<int>& changed() const { return changed_; }

private:
    bool isMemberOfBoundUnifiedImage(int layerId) const;

    const LayerModel& layers_;
    PosesByChild poses_;
    Signal<int> changed_;
};

}  // namespace quillo
