// What the orchestrator does with a key.

#include <QApplication>
#include <QKeyEvent>

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_organization_service.h"
#include "app/document/model/document_state.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/keys/key_names.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/editor/editor_controller.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"

namespace quillo {

namespace {

struct DocumentKey {
    KeyChord chord;
    Task<> (DocumentActions::*run)();
};

// The keys of the file menu and the tabs, as in other programs. The user's own bindings come first.
constexpr DocumentKey kDocumentKeys[] = {
    {{.key = Qt::Key_N, .ctrl = true}, &DocumentActions::newProject},
    {{.key = Qt::Key_S, .ctrl = true}, &DocumentActions::save},
    {{.key = Qt::Key_S, .ctrl = true, .shift = true}, &DocumentActions::saveAs},
    {{.key = Qt::Key_E, .ctrl = true}, &DocumentActions::exportRuntime},
    {{.key = Qt::Key_O, .ctrl = true}, &DocumentActions::openProjects},
    {{.key = Qt::Key_I, .ctrl = true}, &DocumentActions::importArtwork},
    {{.key = Qt::Key_W, .ctrl = true}, &DocumentActions::closeCurrent},
    {{.key = Qt::Key_Tab, .ctrl = true}, &DocumentActions::showNext},
    {{.key = Qt::Key_Tab, .ctrl = true, .shift = true}, &DocumentActions::showPrevious},
};

constexpr KeyChord kFitKey{.key = Qt::Key_0, .ctrl = true};

struct ToolKey {
    AppAction action;
    AppTool tool;
};

constexpr ToolKey kToolKeys[] = {
    {AppAction::toolMove, AppTool::move},           {AppAction::toolLattice, AppTool::lattice},
    {AppAction::toolAnimation, AppTool::animation}, {AppAction::toolFfd, AppTool::ffd},
    {AppAction::toolRotation, AppTool::rotation},   {AppAction::toolInverseBrush, AppTool::inverseBrush},
    {AppAction::toolMesh, AppTool::mesh},           {AppAction::toolPhysics, AppTool::physics},
    {AppAction::toolPose, AppTool::poseSelect},     {AppAction::cancel, AppTool::select},
};

}  // namespace

// ---- From the key to its action ----

/// The first step that takes a press keeps it from the others.
bool AppOrchestrator::handleKey(const QKeyEvent& event) {
    if (event.isAutoRepeat()) return false;
    const int key = logicalKeyOf(event);
    if (event.type() == QEvent::KeyRelease) {
        heldKeys_.erase(key);
        return false;
    }
    heldKeys_.insert(key);
    if (primaryFocusIsTextInput()) return false;
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget()) return false;
    return runBindings(event) || runDocumentKey(event);
}

/// Everything bound to the key in the workspace, or else everything bound to it everywhere.
bool AppOrchestrator::runBindings(const QKeyEvent& press) {
    for (const ChordTable* table : {&bindings_.bindingsFor(modeName(workspace_)), &bindings_.globalBindings()}) {
        std::vector<AppAction> bound;
        for (const auto& [action, chord] : *table)
            if (chord.matches(press)) bound.push_back(action);
        for (const AppAction action : bound) executeAction(action);
        if (!bound.empty()) return true;
    }
    return false;
}

bool AppOrchestrator::runDocumentKey(const QKeyEvent& press) {
    for (const DocumentKey& key : kDocumentKeys) {
        if (!key.chord.matches(press)) continue;
        spawn((documents_.*key.run)(), "AppOrchestrator: document key");
        return true;
    }
    if (!kFitKey.matches(press) || !documents_.current()) return false;
    documents_.current()->fitDocumentInView();
    return true;
}

bool AppOrchestrator::isHeld(AppAction action) const {
    const KeyChord* chord = bindings_.bindingsFor(modeName(workspace_)).get(action);
    if (!chord) chord = bindings_.globalBindings().get(action);
    return chord && heldKeys_.contains(chord->key);
}

// ---- Actions ----

void AppOrchestrator::executeAction(AppAction action) {
    logLine("AppOrchestrator", "Executing action " + enumText(action));
    runToolAction(action) || runPanelAction(action) || runEditAction(action) || runViewAction(action);
    notifyListeners();
}

/// Also those that open a workspace.
bool AppOrchestrator::runToolAction(AppAction action) {
    for (const ToolKey& key : kToolKeys) {
        if (key.action != action) continue;
        setTool(key.tool);
        return true;
    }
    for (const AppMode workspace : enumMembers<AppMode>()) {
        if (actionOfMode(modeName(workspace)) != action) continue;
        setWorkspace(modeName(workspace));
        return true;
    }
    return false;
}

bool AppOrchestrator::runPanelAction(AppAction action) {
    const auto toggle = [this](bool WorkspaceLayout::*flag) {
        updateLayout([flag](WorkspaceLayout& layout) { layout.*flag = !(layout.*flag); });
    };
    for (const ToolLatch panel : enumMembers<ToolLatch>()) {
        if (latchAction(panel) != action) continue;
        toggleSidePanel(panel);
        return true;
    }
    for (const RigPanel panel : enumMembers<RigPanel>()) {
        if (panelAction(panel) != action) continue;
        if (workspace_ == AppMode::rig) toggleRigPanel(panel);
        return true;
    }
    switch (action) {
        case AppAction::panelLeft: toggle(&WorkspaceLayout::leftCollapsed); return true;
        case AppAction::panelRight: rightPanelToggles_.set(rightPanelToggles_.value() + 1); return true;
        case AppAction::panelBottom: toggle(&WorkspaceLayout::bottomMinimised); return true;
        case AppAction::panelEditor:
            if (workspace_ == AppMode::rig) toggle(&WorkspaceLayout::rigEditorCollapsed);
            return true;
        case AppAction::panelMocap:
            if (workspace_ == AppMode::rig) toggle(&WorkspaceLayout::rigMocapCollapsed);
            return true;
        default: return false;
    }
}

bool AppOrchestrator::runEditAction(AppAction action) {
    EditorController* const editor = documents_.current();
    if (!editor) return false;
    const EditorContext& context = editor->context();
    const auto moveSelected = [&](int delta) {
        const std::optional<int> layer = context.document.selection.firstId();
        if (!layer || workspace_ == AppMode::stage) return;
        LayerOrganizationService(context.document, context.commands).moveLayer(*layer, delta);
    };
    switch (action) {
        case AppAction::undo:
            if (CanvasTool* const tool = editor->tools().active(); !tool || !tool->undo()) context.commands.undo();
            return true;
        case AppAction::redo:
        case AppAction::redoAlt: context.commands.redo(); return true;
        case AppAction::layerUp: moveSelected(-1); return true;
        case AppAction::layerDown: moveSelected(1); return true;
        case AppAction::layerCopy: editor->layerEdits().copyLayer(); return true;
        case AppAction::layerCut: editor->layerEdits().cutLayer(); return true;
        case AppAction::layerPaste: editor->layerEdits().pasteLayers(); return true;
        case AppAction::deleteSelection: editor->layerEdits().deleteSelectedLayer(); return true;
        case AppAction::groupLayers: editor->layerEdits().groupLayers(); return true;
        case AppAction::ungroupLayers: editor->layerEdits().ungroupLayers(); return true;
        case AppAction::selectAllLayers:
            if (const LayerDocument* document = context.document.layers.document()) {
                OrderedSet<int> all;
                forEachLayer(document->rootLayers, [&](const LayerNode& layer) { all.insert(layer.id); });
                context.document.selection.setAll(all);
            }
            return true;
        default: return false;
    }
}

bool AppOrchestrator::runViewAction(AppAction action) {
    switch (action) {
        case AppAction::viewPanUp:
        case AppAction::viewPanDown:
        case AppAction::viewPanLeft:
        case AppAction::viewPanRight:
        case AppAction::viewZoomIn:
        case AppAction::viewZoomOut: viewKeys_.start(); return true;
        default: return false;
    }
}

}  // namespace quillo
