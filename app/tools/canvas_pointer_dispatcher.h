#pragma once

#include <optional>

#include <QPointF>

#include "app/base/subscription.h"
#include "app/engine/context/pointer_press.h"

namespace quillo {

class CanvasTool;
class ToolManager;
struct CanvasPointer;
struct EditorContext;

/// Gives what the pointer does over the canvas to the tools. The press decides which tool has the pointer until the
/// release; when the artist changes the tool meanwhile, none has it for the rest. Tools are told of no move before the
/// press has become a drag (`PointerPress`).
class CanvasPointerDispatcher {
public:
    /// Borrows both.
    CanvasPointerDispatcher(EditorContext& context, ToolManager& tools);

    void press(const CanvasPointer& pointer);
    void move(const CanvasPointer& pointer);  // while pressed
    void hover(const CanvasPointer& pointer);
    void release(const CanvasPointer& pointer);

    /// The other button only picks, the layers under the pointer in turn.
    void pressSecondary(QPointF position) { secondaryPressAt_ = position; }
    void releaseSecondary(QPointF position);

    /// Forgets a press whose release will not come.
    void reset();

private:
    void pressActive(CanvasTool& active, const CanvasPointer& pointer);
    CanvasTool& restingToolFor(const CanvasPointer& pointer) const;
    void give(CanvasTool& tool, const CanvasPointer& pointer);
    CanvasPointer held(CanvasPointer pointer) const;
    void releasePan(const CanvasPointer& pointer);

    EditorContext& context_;
    ToolManager& tools_;
    CanvasTool* holder_ = nullptr;  // has the pointer
    std::optional<PointerPress> press_;  // while it has
    std::optional<QPointF> panStart_;
    QPointF panLast_;
    std::optional<QPointF> secondaryPressAt_;
    Subscription toolChange_;
};

}  // namespace quillo
