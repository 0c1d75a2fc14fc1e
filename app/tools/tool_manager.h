#pragma once

#include <array>
#include <memory>
#include <vector>

#include "app/engine/context/editor_part.h"
#include "app/tools/active_tool.h"
#include "app/tools/layer_pick_tool.h"

namespace quillo {

/// The canvas tools of one editing session. Keeps the one that the artist chose active; its listeners hear when it
/// is another.
class ToolManager final : public ChangeNotifier, public EditorPart {
public:
    /// `choice` may be null, for a session that nobody edits by hand.
    ToolManager(EditorContext& context, const ActiveTool* choice);

    /// Gives the session the tool behind an AppTool, once. Throws std::logic_error for a second one. An AppTool
    /// without a tool leaves the pointer to base(), as `select` does.
    void add(AppTool name, std::unique_ptr<CanvasTool> tool);
    /// The same for one that also takes presses on what it has on the canvas while no tool is active.
    void addOverlay(AppTool name, std::unique_ptr<CanvasTool> tool);

    /// The tools that have the pointer while none is active: `marquee` when Shift is held at the press, else `base`.
    /// Without them the picker has it.
    void setRestingTools(std::unique_ptr<CanvasTool> base, std::unique_ptr<CanvasTool> marquee);

    CanvasTool* active() const { return active_; }
    /// Takes back what is being dragged. False when there is nothing.
    bool cancelEdits();
    /// Offers a Delete to the active tool, then to the others. False when none took it. Further presses are meant for
    /// the one that did, and for nothing else until something is chosen.
    bool deleteSelection();
    const std::vector<CanvasTool*>& overlays() const { return overlays_; }
    /// One of the tools paints something else.
    const Signal<>& gizmosChanged() const { return gizmosChanged_; }
    LayerPickTool& picker() { return picker_; }
    CanvasTool& base() { return base_ ? *base_ : picker_; }
    CanvasTool& marquee() { return marquee_ ? *marquee_ : base(); }

    void reset() override;
    void dispose() override;

private:
    void syncWithChoice();
    void follow(const CanvasTool& tool);
    bool deleteSelectionOf(CanvasTool& tool);

    EditorContext& context_;
    const ActiveTool* const choice_;
    LayerPickTool picker_;
    std::unique_ptr<CanvasTool> base_;
    std::unique_ptr<CanvasTool> marquee_;
    std::array<std::unique_ptr<CanvasTool>, kEnumCount<AppTool>> tools_;
    std::vector<CanvasTool*> overlays_;
    CanvasTool* active_ = nullptr;
    Signal<> gizmosChanged_;
    ListenerScope gizmoListeners_;
    Subscription subscription_;
};

}  // namespace quillo
