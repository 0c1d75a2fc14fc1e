#pragma once

#include "app/base/ordered_set.h"
#include "app/base/ordered_map.h"
#include "app/engine/context/workspace_port.h"
#include "app/settings/layout/workspace_layout.h"
#include "app/base/timers.h"
#include "app/shell/orchestrator/rig_keys.h"
#include "app/shell/orchestrator/view_key_ticker.h"
#include "app/shell/quick_menu/quick_menu.h"

class QKeyEvent;

namespace quillo {

class ActiveTool;
class DocumentActions;
class EditorController;
class InputMappingService;
class WorkspaceLayoutStore;

/// Where the artist is: the open workspace with its panels, and the active tool; and what a key does. Tells its
/// listeners after every change of these.
class AppOrchestrator final : public WorkspacePort {
public:
    /// `documents` is first asked for when a key or a panel needs them: their sessions know the orchestrator.
    using Documents = std::function<DocumentActions&()>;
    AppOrchestrator(const InputMappingService& bindings, WorkspaceLayoutStore& layouts, ActiveTool& tool,
                    Documents documents);

    // ---- Workspace and tool ----

    AppMode workspace() const override { return workspace_; }
    /// By its mode name; nothing for any other text. The tool stays where the workspace has it.
    void setWorkspace(QAnyStringView name);
    /// The workspace left and the one entered, which may be the same; before the listeners hear of it.
    const Signal<AppMode, AppMode>& workspaceEntered() const { return workspaceEntered_; }

    AppTool tool() const override;
    /// Choosing the active tool again goes back to `select`. Nothing for a tool that the workspace doesn't have.
    void setTool(AppTool tool);

    // ---- Panels of the workspace ----

    WorkspaceLayout currentLayout() const;
    void updateLayout(const std::function<void(WorkspaceLayout&)>& update);
    /// See panelId(); none closes the dock.
    void setRightPanel(const std::optional<QString>& panel);
    bool isSidePanelOpen(ToolLatch panel) const override;
    void toggleSidePanel(ToolLatch panel);
    void toggleRigPanel(RigPanel panel);

    // ---- What panels ask for ----

    void enterWorkspace(AppMode workspace) override { setWorkspace(modeName(workspace)); }
    void chooseTool(AppTool tool) override;
    bool isRigPanelOpen(RigPanel panel) const override;
    void openRigPanel(RigPanel panel, bool open) override;
    void showRightPanel(ModeRightPanel panel) override { setRightPanel(QString(panelId(panel))); }
    void openSidePanel(ToolLatch panel, bool open) override;
    void showMocapView(RigMocapView view) override;
    /// Rises when a key asks for the right dock to open or close.
    const ValueNotifier<int>& rightPanelToggles() const { return rightPanelToggles_; }
    /// Who knows which docks have windows of their own: keys that fold a dock leave those alone.
    void setDocksAway(std::function<bool(AppAction)> isAway) { isDockAway_ = std::move(isAway); }

    // ---- Keys ----

    /// The workspace that a key means: in the stage's own window always the stage.
    AppMode workspaceOfKeys() const { return stageWindowHasKeys_ && stageWindowHasKeys_() ? AppMode::stage : workspace_; }
    /// A key in that window, while the main one shows another workspace: no tool, panel or document can be meant, but what
    /// stands on the stage.
    bool meansStageAlone() const { return workspaceOfKeys() != workspace_; }
    void setStageWindow(std::function<bool()> hasKeys) { stageWindowHasKeys_ = std::move(hasKeys); }
    /// True when the key was meant for the orchestrator, and must go no further.
    bool handleKey(const QKeyEvent& event);
    /// As if every key was let go.
    void releaseKeys();
    /// Whether the key of an action is down.
    bool isHeld(AppAction action) const;
    /// Tells of every action that a key or a menu runs.
    const Signal<AppAction>& actionRun() const { return actionRun_; }
    /// Who moves rigs by keys; see there.
    RigKeys& rigKeys() { return rigKeys_; }
    /// The rings of tools that the held Tab key opens.
    QuickMenu& quickMenu() { return quickMenu_; }
    void executeAction(AppAction action);
    /// Who edits the stage: asked first for every edit that means it, where no layer is at hand. True when it took it.
    void setStageEdits(std::function<bool(AppAction)> take) { stageEdits_ = std::move(take); }

private:
    bool handlePress(const QKeyEvent& event, bool isRepeated);
    void handleRelease(const QKeyEvent& event);
    std::optional<int> pressedKeyOf(const QKeyEvent& release) const;
    bool runCollectKey(const QKeyEvent& press);
    bool runRigKeys(const QKeyEvent& press);
    bool runBindings(const QKeyEvent& press);
    bool runDocumentKey(const QKeyEvent& press);

    bool runWorkspaceAction(AppAction action);
    bool runToolAction(AppAction action);
    bool runPanelAction(AppAction action);
    bool runEditAction(AppAction action);
    bool runLayerAction(AppAction action, EditorController& editor);
    bool runViewAction(AppAction action);

    const InputMappingService& bindings_;
    WorkspaceLayoutStore& layouts_;
    ActiveTool& tool_;
    const Documents documents_;

    AppMode workspace_ = AppMode::image;
    Signal<AppMode, AppMode> workspaceEntered_;
    Signal<AppAction> actionRun_;
    ValueNotifier<int> rightPanelToggles_;
    std::function<bool(AppAction)> isDockAway_;
    struct HeldKey {
        quint32 code = 0;      // of its place on the keyboard; 0 when the system doesn't tell
        bool isTaken = false;  // nobody else is to see it repeated
    };
    OrderedMap<int, HeldKey> heldKeys_;
    RigKeys rigKeys_;
    std::function<bool(AppAction)> stageEdits_;
    std::function<bool()> stageWindowHasKeys_;
    QuickMenu quickMenu_{*this};
    Debouncer openQuickMenu_;
    std::shared_ptr<const void> collecting_;  // while its key is held, in the document where it was pressed
    Subscription bindingsRead_;
    ViewKeyTicker viewKeys_;
};

}  // namespace quillo
