/*
 * Routes pointer input by what the press began. A pan is kept in `panStart_`, a tool's drag in
 * `holder_` together with `press_`, and a press of the other button in `secondaryPressAt_`; move
 * and release go by these and not by the action they bring, so a key let go midway changes
 * nothing. `CanvasGesture::active` is on from a tool's press to its release or a reset.
 */
#include "app/tools/canvas_pointer_dispatcher.h"

#include <cmath>
#include <utility>

#include "app/document/model/document_state.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/tools/tool_manager.h"

namespace quillo {

namespace {

bool isClick(QPointF press, QPointF release) {
    return std::hypot(release.x() - press.x(), release.y() - press.y()) < PointerPress::kClickDistance;
}

}  // namespace

// Clearing `holder_` when the choice changes keeps the rest of the drag from both the old tool and
// the new one.
CanvasPointerDispatcher::CanvasPointerDispatcher(EditorContext& context, ToolManager& tools)
    : context_(context), tools_(tools), toolChange_(tools.listen([this] { holder_ = nullptr; })) {}

void CanvasPointerDispatcher::press(const CanvasPointer& pointer) {
    context_.part<DeleteTargetService>().clear();
    if (pointer.action == AppAction::panCanvas) {
        panStart_ = panLast_ = pointer.position;
        return;
    }
    auto& gesture = context_.document.part<CanvasGesture>();
    // Cleared before a tool gets the press, because a `CageGesture` made during that press writes
    // the grabbed layer here.
    gesture.grabbedLayer.reset();
    gesture.active.set(true);
    if (CanvasTool* const active = tools_.active()) {
        pressActive(*active, pointer);
    } else {
        give(restingToolFor(pointer), pointer);
    }
}

void CanvasPointerDispatcher::pressActive(CanvasTool& active, const CanvasPointer& pointer) {
    // Asked before the tool gets the press, which may change what it has under the pointer.
    const bool selects = active.alsoSelects(pointer);
    give(active, pointer);
    if (!selects) return;
    if (pointer.keys.testFlag(Qt::ShiftModifier)) {
        // The marquee becomes the holder in place of the active tool, so the moves and the release
        // go to it.
        give(tools_.marquee(), pointer);
    } else {
        tools_.picker().selectAt(pointer.position);
    }
}

CanvasTool& CanvasPointerDispatcher::restingToolFor(const CanvasPointer& pointer) const {
    // Overlays come before Shift: the first one to claim the press has it, even where the marquee
    // would start.
    for (CanvasTool* overlay : tools_.overlays())
        if (overlay->claims(pointer)) return *overlay;
    return pointer.keys.testFlag(Qt::ShiftModifier) ? tools_.marquee() : tools_.base();
}

void CanvasPointerDispatcher::give(CanvasTool& tool, const CanvasPointer& pointer) {
    holder_ = &tool;
    tool.press(pointer);
    // `pressKind()` is read after `press()`, since by default it depends on the edit that the
    // press has begun.
    press_.emplace(pointer.position, context_.viewport.transform(), tool.pressKind());
}

/// The pointer where the drag has led.
CanvasPointer CanvasPointerDispatcher::held(CanvasPointer pointer) const {
    pointer.position = press_->position(context_.viewport.transform());
    return pointer;
}

void CanvasPointerDispatcher::move(const CanvasPointer& pointer) {
    if (secondaryPressAt_) return;
    if (panStart_) {
        // The exchange stores the new position and yields the last one, so the view moves by just
        // this step.
        context_.viewport.panBy(pointer.position - std::exchange(panLast_, pointer.position));
    } else if (holder_ && press_->moveTo(pointer.position, context_.viewport.transform())) {
        holder_->move(held(pointer));
    }
}

void CanvasPointerDispatcher::hover(const CanvasPointer& pointer) {
    if (CanvasTool* const active = tools_.active()) active->hover(pointer);
}

void CanvasPointerDispatcher::release(const CanvasPointer& pointer) {
    if (panStart_) return releasePan(pointer);
    // The holder is cleared before the tool hears of the release. It is null already if the tool
    // changed meanwhile, and then no tool is told.
    if (CanvasTool* const tool = std::exchange(holder_, nullptr)) tool->release(held(pointer));
    context_.document.part<CanvasGesture>().active.set(false);
}

void CanvasPointerDispatcher::releasePan(const CanvasPointer& pointer) {
    const QPointF start = *std::exchange(panStart_, std::nullopt);
    if (!isClick(start, pointer.position)) return;
    if (tools_.active() && tools_.active()->takesClick(pointer)) return;
    tools_.picker().selectAt(pointer.position, -1);
}

void CanvasPointerDispatcher::releaseSecondary(QPointF position) {
    const std::optional<QPointF> start = std::exchange(secondaryPressAt_, std::nullopt);
    if (start && isClick(*start, position)) tools_.picker().selectAt(position, -1);
}

// `press_` can stay as it is, because it is read only while there is a holder.
void CanvasPointerDispatcher::reset() {
    holder_ = nullptr;
    panStart_.reset();
    secondaryPressAt_.reset();
    context_.document.part<CanvasGesture>().active.set(false);
}

}  // namespace quillo
