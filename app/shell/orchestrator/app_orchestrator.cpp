/*
 * Keeps the open workspace, its panel layout and the active tool in step, and tells listeners when
 * they change. Panel state is stored per workspace under its mode name, except for the mirror,
 * which is a switch inside the current document. The toggling methods flip a state, and the
 * "choose" and "open" methods call them only when the wanted state differs from the present one.
 * The document is looked up at each use, so the calls follow whichever one is in front and must
 * cope with there being none.
 */
#include "app/shell/orchestrator/app_orchestrator.h"

#include <QCursor>

#include "app/base/log.h"
#include "app/document/model/document_state.h"
#include "app/engine/context/mirror_switch.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/layout/workspace_layout_store.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/editor/editor_controller.h"
#include "app/shell/orchestrator/workspace_rules.h"
#include "app/tools/active_tool.h"

namespace quillo {

namespace {

/// The switch of the layout behind a side panel; none for `mirror`, which belongs to the document.
bool WorkspaceLayout::*openFlag(ToolLatch panel) {
    switch (panel) {
        case ToolLatch::mirror: return nullptr;
        case ToolLatch::rigModel: return &WorkspaceLayout::rigModelOpen;
        case ToolLatch::stageLight: return &WorkspaceLayout::stageLightOpen;
        case ToolLatch::stageModel: return &WorkspaceLayout::stageModelOpen;
        case ToolLatch::stageCollab: return &WorkspaceLayout::stageCollabOpen;
        case ToolLatch::device: return &WorkspaceLayout::mocapDeviceOpen;
    }
    // Each case above returns, so this is reached only by a value that the switch doesn't list.
    return nullptr;
}

ValueNotifier<bool>& mirrorOf(EditorController& editor) { return editor.context().document.part<MirrorSwitch>().on; }

}  // namespace

// The callbacks capture `this` and run later, so the orchestrator must stay where it was built.
// `documents` is stored here but not called, which lets it refer to something that is built
// afterwards.
AppOrchestrator::AppOrchestrator(const InputMappingService& bindings, WorkspaceLayoutStore& layouts, ActiveTool& tool,
                                 Documents documents)
    : bindings_(bindings),
      layouts_(layouts),
      tool_(tool),
      documents_(std::move(documents)),
      openQuickMenu_("AppOrchestrator", std::chrono::milliseconds(120), [this] { quickMenu_.open(QCursor::pos()); }),
      bindingsRead_(bindings.listen([this] { notifyListeners(); })),
      viewKeys_([this](AppAction action) { return isHeld(action); },
                [this] {
                    // Looked up anew whenever the ticker asks, so a held key moves the document
                    // that is in front by then; null when there is none.
                    EditorController* const editor = documents_().current();
                    return editor ? &editor->context().viewport : nullptr;
                }) {
    logLine("AppOrchestrator",
            QStringLiteral("Input config loaded. Commands: %1").arg(bindings.globalBindings().size()));
}

// ---- Workspace and tool ----

void AppOrchestrator::setWorkspace(QAnyStringView name) {
    const std::optional<AppMode> entered = modeOfName(name);
    if (!entered) return;
    // The order matters: the workspace changes first, then the tool is fitted to it, then the
    // signal and the listeners hear of it. Whoever reacts to the tool already sees the new
    // workspace. Entering Rig with the mesh tool, for example, ends in `select`.
    const AppMode left = std::exchange(workspace_, *entered);
    tool_.set(allowedToolOrSelect(workspace_, tool_.value()));
    workspaceEntered_.notify(left, workspace_);
    notifyListeners();
}

AppTool AppOrchestrator::tool() const { return tool_.value(); }

void AppOrchestrator::setTool(AppTool tool) {
    // Comes before the toggling, so a refused tool leaves the active one alone and notifies
    // nobody.
    if (!toolAllowedInWorkspace(workspace_, tool)) return;
    if (tool == tool_.value()) {
        logLine("AppOrchestrator", "Tool toggled OFF. Back to select mode.");
        tool_.set(AppTool::select);
    } else {
        logLine("AppOrchestrator", "Tool set to " + enumText(tool));
        tool_.set(tool);
    }
    notifyListeners();
}

// ---- Panels of the workspace ----

WorkspaceLayout AppOrchestrator::currentLayout() const { return layouts_.layoutFor(modeName(workspace_)); }

// Listeners are told even if `update` changed nothing, so callers that may repeat themselves
// compare first.
void AppOrchestrator::updateLayout(const std::function<void(WorkspaceLayout&)>& update) {
    layouts_.storeLayout(modeName(workspace_), update);
    notifyListeners();
}

void AppOrchestrator::setRightPanel(const std::optional<QString>& panel) {
    if (currentLayout().rightPanel == panel) return;
    updateLayout([&](WorkspaceLayout& layout) { layout.rightPanel = panel; });
}

bool AppOrchestrator::isSidePanelOpen(ToolLatch panel) const {
    // A null member pointer counts as false, which sends the mirror on to the document. Without a
    // document the mirror counts as closed.
    if (const auto flag = openFlag(panel)) return currentLayout().*flag;
    EditorController* const editor = documents_().current();
    return editor && mirrorOf(*editor).value();
}

void AppOrchestrator::toggleSidePanel(ToolLatch panel) {
    if (const auto flag = openFlag(panel)) {
        updateLayout([flag](WorkspaceLayout& layout) { layout.*flag = !(layout.*flag); });
    } else if (EditorController* const editor = documents_().current()) {
        // No layout is stored and notifyListeners() isn't called here: the change is told by the
        // document's own notifier.
        ValueNotifier<bool>& mirror = mirrorOf(*editor);
        mirror.set(!mirror.value());
    }
}

void AppOrchestrator::toggleRigPanel(RigPanel panel) {
    updateLayout([name = QString(enumName(panel))](WorkspaceLayout& layout) {
        // erase() tells whether the name was there; if not, the panel was closed and is now added.
        if (!layout.rigPanels.erase(name)) layout.rigPanels.insert(name);
    });
}

// ---- What panels ask for ----

void AppOrchestrator::chooseTool(AppTool tool) {
    // setTool() would switch an already active tool off, but a panel that asks for a tool wants it
    // to stay on.
    if (tool != tool_.value()) setTool(tool);
}

bool AppOrchestrator::isRigPanelOpen(RigPanel panel) const {
    return currentLayout().rigPanels.contains(QString(enumName(panel)));
}

void AppOrchestrator::openRigPanel(RigPanel panel, bool open) {
    if (isRigPanelOpen(panel) != open) toggleRigPanel(panel);
}

// Asking twice for the same state changes nothing the second time. Opening the mirror without a
// document reaches the toggle, which then has nothing to switch.
void AppOrchestrator::openSidePanel(ToolLatch panel, bool open) {
    if (isSidePanelOpen(panel) != open) toggleSidePanel(panel);
}

void AppOrchestrator::showMocapView(RigMocapView view) {
    // Both fields change in one update, so listeners hear once and don't see the new view still
    // collapsed.
    updateLayout([&](WorkspaceLayout& layout) {
        layout.rigMocapView = enumName(view);
        layout.rigMocapCollapsed = false;
    });
}

}  // namespace quillo
