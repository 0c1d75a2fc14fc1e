/*
 * Keeps the canvas tools of a session in slots indexed by AppTool and moves the active pointer
 * when the choice changes. Adding a tool and changing the choice both lead to syncWithChoice(),
 * which closes open edits, swaps the tools and tells the listeners last. Deleting and cancelling
 * also reach tools that are not active.
 */
#include "app/tools/tool_manager.h"

#include <algorithm>
#include <stdexcept>

#include "app/base/log.h"
#include "app/engine/context/delete_target_service.h"
#include "app/engine/context/editor_context.h"

namespace quillo {

ToolManager::ToolManager(EditorContext& context, const ActiveTool* choice)
    : context_(context), choice_(choice), picker_(context) {
    if (choice_) subscription_ = choice_->listen([this] { syncWithChoice(); });
}

void ToolManager::add(AppTool name, std::unique_ptr<CanvasTool> tool) {
    std::unique_ptr<CanvasTool>& place = tools_[std::size_t(name)];
    if (place) throw std::logic_error("the session has a tool for " + enumText(name).toStdString() + " already");
    place = std::move(tool);
    follow(*place);
    if (choice_) syncWithChoice();  // in a new session the artist goes on with the tool at hand
}

void ToolManager::addOverlay(AppTool name, std::unique_ptr<CanvasTool> tool) {
    // The plain pointer is taken before the move empties `tool`. It joins the overlays after
    // add(), so a second tool that add() refuses never gets into the list.
    CanvasTool* const overlay = tool.get();
    add(name, std::move(tool));
    overlays_.push_back(overlay);
}

void ToolManager::setRestingTools(std::unique_ptr<CanvasTool> base, std::unique_ptr<CanvasTool> marquee) {
    base_ = std::move(base);
    marquee_ = std::move(marquee);
    for (CanvasTool* const tool : {base_.get(), marquee_.get()})
        if (tool) follow(*tool);
}

void ToolManager::follow(const CanvasTool& tool) {
    gizmoListeners_.listen(tool, [this] { gizmosChanged_.notify(); });
}

void ToolManager::syncWithChoice() {
    const AppTool name = choice_->value();
    CanvasTool* const chosen = tools_[std::size_t(name)].get();
    // Also ends the call from add() when the new tool is not the chosen one. A choice without a
    // tool gives null, which equals an `active_` that is null already.
    if (chosen == active_) return;
    logLine("ToolManager",
            QStringLiteral("Syncing with AppTool -> ") + (chosen ? enumName(name) : QLatin1String("Select")));
    // The old tool must leave its edit while it is still active; it is switched off after that.
    if (active_) active_->leaveEdit();
    cancelEdits();
    if (active_) active_->setActive(false);
    active_ = chosen;
    if (active_) active_->setActive(true);
    notifyListeners();
}

bool ToolManager::deleteSelection() {
    if (active_ && deleteSelectionOf(*active_)) return true;
    return std::any_of(tools_.begin(), tools_.end(),
                       [this](const auto& tool) { return tool && tool.get() != active_ && deleteSelectionOf(*tool); });
}

bool ToolManager::deleteSelectionOf(CanvasTool& tool) {
    if (!tool.deleteSelection()) return false;
    // Until the artist goes on to a tool with things of its own.
    const auto isStillMeant = [this, active = active_] { return !active_ || active_ == active; };
    // A further press comes back to this same tool, and each one that deletes something registers
    // the target anew.
    context_.part<DeleteTargetService>().choose(
        {.isHighlighted = isStillMeant, .remove = [this, &tool] { deleteSelectionOf(tool); }});
    return true;
}

bool ToolManager::cancelEdits() {
    bool wasOpen = false;
    const auto cancel = [&](CanvasTool& tool) {
        // Has to be read before cancel(), which closes the edit.
        wasOpen |= tool.edit().isOpen();
        tool.edit().cancel();
    };
    for (const auto& tool : tools_)
        if (tool) cancel(*tool);
    // Both fall back to the picker, so its edit is cancelled even in a session without resting
    // tools.
    cancel(base());
    cancel(marquee());
    return wasOpen;
}

/// The tool at hand begins anew: what it has open belongs to the document that goes.
void ToolManager::reset() {
    cancelEdits();
    if (!active_) return;
    // Off and on again by hand, because syncWithChoice() returns early for a tool that is active
    // already.
    active_->setActive(false);
    active_->setActive(true);
}

void ToolManager::dispose() {
    // Goes first, so that a later choice can no longer activate a tool here.
    subscription_.reset();
    cancelEdits();
}

}  // namespace quillo
