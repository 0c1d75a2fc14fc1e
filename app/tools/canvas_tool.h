#pragma once

#include <memory>
#include <type_traits>
#include <utility>

#include <QPointF>

#include "app/base/app_action.h"
#include "app/base/change_notifier.h"
#include "app/base/task.h"
#include "app/document/commands/document_command.h"
#include "app/engine/context/pointer_press.h"
#include "app/tools/edit_latch.h"

class QPainter;

namespace quillo {

/// The pointer over the canvas.
struct CanvasPointer {
    QPointF position{};  // on the canvas; Viewport::toDocument() leads to the document
    Qt::KeyboardModifiers keys{};
    AppAction action = AppAction::none;  // what the pressed button does with these keys
};

/// Something that works on the canvas with the pointer. Tells its listeners when it paints something else, or when its
/// settings are others.
class CanvasTool : public ChangeNotifier {
public:
    CanvasTool() = default;
    CanvasTool(const CanvasTool&) = delete;
    CanvasTool& operator=(const CanvasTool&) = delete;
    virtual ~CanvasTool() = default;

    /// Whether the artist has chosen the tool; the tool manager says so.
    bool isActive() const { return isActive_; }
    void setActive(bool active) {
        isActive_ = active;
        active ? activated() : deactivated();
    }

    virtual void press(const CanvasPointer&) {}
    virtual void move(const CanvasPointer&) {}  // while dragged
    virtual void hover(const CanvasPointer&) {}
    virtual void pointerLeft() {}  // the canvas
    virtual void release(const CanvasPointer&) {}
    /// What the press that the tool just got becomes.
    virtual PointerPress::Kind pressKind() const {
        return edit_.changesNothing() ? PointerPress::Kind::outline : PointerPress::Kind::drag;
    }

    /// Whether a tool that isn't active takes this press all the same, as for something that it has on the canvas.
    virtual bool claims(const CanvasPointer&) { return false; }
    /// Whether this press misses everything of the active tool, and so selects layers.
    virtual bool alsoSelects(const CanvasPointer&) { return false; }
    /// Takes a click that began as a drag of the view; else it selects a layer.
    virtual bool takesClick(const CanvasPointer&) { return false; }
    /// The artist goes on to another tool in the middle of a gesture: it is taken back.
    virtual void leaveEdit() { edit_.cancel(); }
    /// What was drawn, as a new cage, and reaches the document only by a commit: the artist is asked before it closes.
    virtual bool hasDraft() const { return false; }
    virtual Task<> commitDraft() { co_return; }
    /// Takes back a step of its own in place of the document's latest edit.
    virtual bool undo() { return false; }
    /// Makes such a step again; also takes the key while a redo in the document would work beside what it has open.
    virtual bool redo() { return false; }
    /// Deletes what it has selected, as points of a cage. False when there is nothing: the layer is deleted then.
    virtual bool deleteSelection() { return false; }

    /// Over the document, in its coordinates.
    virtual void paint(QPainter&) {}

    EditLatch& edit() { return edit_; }

protected:
    /// The artist chose the tool, or left it.
    virtual void activated() {}
    virtual void deactivated() {}

    /// Begins a marquee or a lasso, a member of the tool: an edit that changes nothing, and clears it when taken back.
    template <class Outline>
    void beginOutline(Outline& outline, std::type_identity_t<Outline> start) {
        edit_.begin({}, [this, &outline] {
            outline = Outline();
            notifyListeners();
        });
        outline = std::move(start);
    }

private:
    EditLatch edit_;
    bool isActive_ = false;
};

}  // namespace quillo
