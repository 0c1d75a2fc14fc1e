#pragma once

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/base/shell_enums.h"
#include "app/settings/layout/workspace_layout.h"
#include "app/shell/orchestrator/view_key_ticker.h"

class QKeyEvent;

namespace quillo {

class ActiveTool;
class DocumentActions;
class InputMappingService;
class WorkspaceLayoutStore;

/// Where the artist is: the open workspace with its panels, and the active tool; and what a key does. Tells its
/// listeners after every change of these.
class AppOrchestrator final : public ChangeNotifier {
public:
    AppOrchestrator(const InputMappingService& bindings, WorkspaceLayoutStore& layouts, ActiveTool& tool,
                    DocumentActions& documents);

    // ---- Workspace and tool ----

    AppMode workspace() const { return workspace_; }
    /// By its mode name; nothing for any other text. The tool stays where the workspace has it.
    void setWorkspace(QAnyStringView name);
    /// The workspace left and the one entered, which may be the same; before the listeners hear of it.
    const Signal<AppMode, AppMode>& workspaceEntered() const { return workspaceEntered_; }

    AppTool tool() const;
    /// Choosing the active tool again goes back to `select`. Nothing for a tool that the workspace doesn't have.
    void setTool(AppTool tool);

    // ---- Panels of the workspace ----

    WorkspaceLayout currentLayout() const;
    void updateLayout(const std::function<void(WorkspaceLayout&)>& update);
    /// See panelId(); none closes the dock.
    void setRightPanel(const std::optional<QString>& panel);
    bool isSidePanelOpen(ToolLatch panel) const;
    void toggleSidePanel(ToolLatch panel);
    void toggleRigPanel(RigPanel panel);
    /// Rises when a key asks for the right dock to open or close.
    const ValueNotifier<int>& rightPanelToggles() const { return rightPanelToggles_; }

    // ---- Keys ----

    /// True when the key was meant for the orchestrator, and must go no further.
    bool handleKey(const QKeyEvent& event);
    /// As if every key was let go.
    void releaseKeys() { heldKeys_.clear(); }
    void executeAction(AppAction action);

private:
    bool runBindings(const QKeyEvent& press);
    bool runDocumentKey(const QKeyEvent& press);
    bool isHeld(AppAction action) const;

    bool runToolAction(AppAction action);
    bool runPanelAction(AppAction action);
    bool runEditAction(AppAction action);
    bool runViewAction(AppAction action);

    const InputMappingService& bindings_;
    WorkspaceLayoutStore& layouts_;
    ActiveTool& tool_;
    DocumentActions& documents_;

    AppMode workspace_ = AppMode::image;
    Signal<AppMode, AppMode> workspaceEntered_;
    ValueNotifier<int> rightPanelToggles_;
    OrderedSet<int> heldKeys_;
    Subscription bindingsRead_;
    ViewKeyTicker viewKeys_;
};

}  // namespace quillo
