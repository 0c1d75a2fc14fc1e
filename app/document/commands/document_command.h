#pragma once

#include <memory>

#include "app/base/ordered_set.h"

namespace quillo {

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

    /// Whether only the canvas shows it, such as what a tool had at hand: undo and redo elsewhere go on to the next.
    virtual bool isOnCanvasAlone() const { return false; }

    /// The layers that the latest apply() or undo() changed: the live rig has to be told about them.
    virtual OrderedSet<int> affectedLayerIds() const { return {}; }

private:
    friend class CommandStack;
    std::shared_ptr<const void> madeWith_;  // ShownMeanwhile::state() after the latest apply() or undo()
};

}  // namespace quillo
