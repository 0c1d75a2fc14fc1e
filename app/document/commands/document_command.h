#pragma once

#include <memory>
#include <vector>

#include <QPointF>

#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// By layer id, how far each point of the layer's first cage was moved.
using CageShifts = OrderedMap<int, std::vector<QPointF>>;

/// One undoable edit. It knows its targets by their ids, and holds copies of every value that it writes:
/// undo may put other records under the same ids. What is gone by now, it leaves alone.
///
/// apply() and undo() make their whole change before they return.
class DocumentCommand {
public:
    DocumentCommand() = default;
    DocumentCommand(const DocumentCommand&) = delete;
    DocumentCommand& operator=(const DocumentCommand&) = delete;
    virtual ~DocumentCommand() = default;

    /// Makes the change: at the push, and at every redo.
    virtual void apply() = 0;
    virtual void undo() = 0;

    /// When the newest command and one being pushed both can coalesce, the newest absorbs the other, which
    /// stays a step of its own.
    virtual bool canCoalesce() const { return false; }
    virtual void absorb(const DocumentCommand& /*next*/) {}

    // What the latest apply() or undo() changed.

    /// The layers that the live rig has to be told about.
    virtual OrderedSet<int> affectedLayerIds() const { return {}; }
    /// Of commands that move cage points; pose keyframes are carried along.
    virtual CageShifts cageShiftsByLayer() const { return {}; }

private:
    friend class CommandStack;
    std::shared_ptr<const void> madeWith_;  // ShownMeanwhile::state() after the latest apply() or undo()
};

}  // namespace quillo
