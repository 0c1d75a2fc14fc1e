#pragma once

#include <unordered_map>

#include <QPointF>

#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/base/subscription.h"

namespace quillo {

class CommandStack;
class DocumentCommand;
class DocumentState;
class LiveRigPort;

/// Keeps the edits of layers that ride on others. The rig moves the cages of such layers, and would take an edit back
/// with its next frame: made while the others rest, it belongs to the layer's own shape; else it is how the layer
/// departs from what the others make of it. Pose layers depart from their keyframes by every edit.
class ChildLayerEdits {
public:
    /// Borrows all of them.
    ChildLayerEdits(DocumentState& document, const CommandStack& commands, LiveRigPort& liveRig);

    /// Right after the command was applied or undone.
    void follow(const DocumentCommand& command);
    /// A command that never comes into the history.
    void forget(const DocumentCommand& command) { edits_.erase(&command); }

private:
    /// Undo takes an edit back from where it went, wherever the head is turned by then.
    struct Edit {
        bool isApplied = false;
        struct OwnShape {
            std::vector<QPointF> before, after;
        };
        OrderedMap<int, OwnShape> shapes{};  // of layers that took it into their own
        OrderedSet<int> backAtRest{};        // layers that departed no longer
    };

    void followFirst(int layer, const std::vector<QPointF>& shift, Edit& edit);
    void followAgain(int layer, const std::vector<QPointF>& shift, Edit& edit);
    void setDeparture(int layer, std::vector<QPointF> residual, Edit& edit);
    void forgetDropped();

    DocumentState& document_;
    const CommandStack& commands_;
    LiveRigPort& liveRig_;
    std::unordered_map<const DocumentCommand*, Edit> edits_;  // of the history
    Subscription history_;
};

}  // namespace quillo
