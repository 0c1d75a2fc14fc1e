// What the orchestrator does with a key.

#include <algorithm>

#include <QApplication>
#include <QKeyEvent>

#include "app/base/log.h"
#include "app/document/commands/command_stack.h"
#include "app/document/commands/layer_organization_service.h"
#include "app/document/looks/clip_target_editor.h"
#include "app/document/model/document_state.h"
#include "app/document/model/selection_collector.h"
#include "app/engine/context/canvas_gesture.h"
#include "app/engine/context/delete_target_service.h"
#include "app/settings/keys/input_mapping_service.h"
#include "app/settings/keys/key_names.h"
#include "app/shell/documents/document_actions.h"
#include "app/shell/documents/document_keys.h"
#include "app/shell/editor/editor_controller.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/orchestrator/workspace_rules.h"
#include "app/shell/tool_names/tool_names.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/view/focus.h"

namespace quillo {

namespace {

// Packs a key for the rig handlers. `held` stays empty here: runRigKeys fills it for a press,
// while handleRelease passes it on empty.
RigKeyPress rigKeyOf(Qt::Key key, Qt::KeyboardModifiers modifiers, AppMode workspace) {
    const auto arrowOf = [](int key) -> std::optional<DirectionKey> {
        switch (key) {
            case Qt::Key_Left: return DirectionKey::left;
            case Qt::Key_Up: return DirectionKey::up;
            case Qt::Key_Right: return DirectionKey::right;
            case Qt::Key_Down: return DirectionKey::down;
            default: return std::nullopt;
        }
    };
    return {.label = keyLabel(key),
            .arrow = arrowOf(key),
            .reverse = modifiers.testFlag(Qt::ShiftModifier),
            .held = {},
            .workspace = workspace};
}

/// Whether the control with the focus has a use for the key: arrows on a slider, Escape while it is dragged. It says so
/// by accepting a ShortcutOverride, as for any shortcut.
bool isWantedByFocus(const QKeyEvent& press) {
    // Asks by sending the focus widget a ShortcutOverride made from the press. It is set to
    // ignored first, so only a widget that accepts it counts as wanting the key. Without a focus
    // widget nobody wants it.
    QWidget* const focus = QApplication::focusWidget();
    if (!focus) return false;
    QKeyEvent question(QEvent::ShortcutOverride, press.key(), press.modifiers(), press.text());
    question.ignore();
    QCoreApplication::sendEvent(focus, &question);
    return question.isAccepted();
}

// handlePress uses this to pick the only keys that get past a text field: those of save and save
// as.
bool isSaveKey(const QKeyEvent& press) {
    return std::ranges::any_of(documentKeys(), [&](const DocumentKey& key) {
        return (key.run == &DocumentActions::save || key.run == &DocumentActions::saveAs) && key.chord.matches(press);
    });
}

}  // namespace

// ---- From the key to its action ----

bool AppOrchestrator::handleKey(const QKeyEvent& event) {
    // A release is never taken, so it also goes on to the control with the focus. One that the
    // system makes while repeating is skipped, and the key stays in heldKeys_.
    if (event.type() == QEvent::KeyRelease) {
        if (!event.isAutoRepeat()) handleRelease(event);
        return false;
    }
    // A held key is one press, whatever the system repeats; a lost mark of repetition must not undo twenty steps.
    const int key = logicalKeyOf(event);
    // Either sign is enough: the toolkit's mark, or the key still being in heldKeys_. A press that
    // comes marked without having been entered is not entered now either.
    const bool isRepeated = event.isAutoRepeat() || heldKeys_.contains(key);
    if (!isRepeated) heldKeys_.set(key, {.code = event.nativeScanCode()});
    // Repeats of a taken press are swallowed without running anything, so the focused control does
    // not see them. Repeats of a press that nobody took go through handlePress again.
    if (const HeldKey* const held = heldKeys_.get(key); isRepeated && held && held->isTaken) return true;
    const bool isTaken = handlePress(event, isRepeated);
    // The key is looked up again because the action may have led to releaseKeys(), for instance by
    // opening a dialog. Entering it anew then would leave it held with no release to come.
    if (isTaken && heldKeys_.contains(key)) heldKeys_.set(key, {.code = event.nativeScanCode(), .isTaken = true});
    return isTaken;
}

/// The first step that takes a press keeps it from the others.
bool AppOrchestrator::handlePress(const QKeyEvent& event, bool isRepeated) {
    // In a text field every key but the save keys belongs to the text, Escape and Tab included.
    const bool isTyping = primaryFocusIsTextInput();
    if (isTyping && !isSaveKey(event)) return false;
    const int key = logicalKeyOf(event);
    // Comes before the test for popups and overlays, so that Escape closes the quick menu whatever
    // else has the keys.
    if (quickMenu_.anchor() && key == Qt::Key_Escape) {
        quickMenu_.close();
        return true;
    }
    // A dialog, a popup or an overlay with the keys gets them untouched.
    if (QApplication::activeModalWidget() || QApplication::activePopupWidget() || KOverlay::hasKeys()) return false;
    // Only a save key comes here while typing. The field has to hand over its text first, or the
    // document would be saved without what was typed last.
    if (isTyping) {
        takeTypedText();
        return runDocumentKey(event);
    }
    // Rigs and the collector come before the focused control: an arrow that a rig takes does not
    // move a slider. They hear of a first press only.
    if (!isRepeated && (runCollectKey(event) || runRigKeys(event))) return true;
    // Nothing below runs on a repeat, so holding a key runs its binding once.
    if (isRepeated || isWantedByFocus(event)) return false;
    // Tab only requests the menu here. Its release checks whether the request is still pending,
    // which tells a short tap from a hold. Taking the press keeps the toolkit from moving the
    // focus already now.
    if (key == Qt::Key_Tab && !(event.modifiers() & ~Qt::KeypadModifier)) {
        openQuickMenu_.request();
        return true;
    }
    return runBindings(event) || runDocumentKey(event);
}

/// The key that was pressed at the place of one that is let go: with another Shift it may have another name now.
std::optional<int> AppOrchestrator::pressedKeyOf(const QKeyEvent& release) const {
    // The scan code names the place of the key and does not change with Shift. Zero means that
    // there is none, and then the name has to do.
    if (const quint32 code = release.nativeScanCode())
        for (const auto& [key, held] : heldKeys_)
            if (held.code == code) return key;
    const int key = logicalKeyOf(release);
    // Null when no press was entered, for instance after releaseKeys() emptied the list;
    // handleRelease then does nothing.
    return heldKeys_.contains(key) ? std::optional(key) : std::nullopt;
}

/// Rigs hear of every key that is let go, whoever took its press.
void AppOrchestrator::handleRelease(const QKeyEvent& event) {
    const std::optional<int> pressed = pressedKeyOf(event);
    if (!pressed) return;
    const int key = *pressed;
    heldKeys_.erase(key);
    // Tab went unused when its menu had not opened yet, or when it is open and commit() finds no
    // choice. This has to be read before the request is cancelled, as cancelling ends the pending
    // state. Only an unused Tab moves the focus.
    if (key == Qt::Key_Tab) {
        // Without a choice it is the Tab of any other program.
        const bool isUnused = openQuickMenu_.pending() || (quickMenu_.anchor() && !quickMenu_.commit());
        openQuickMenu_.cancel();
        QWidget* const window = QApplication::activeWindow();
        if (window && isUnused) moveFocusInOrder(window, true);
    }
    // Ends the hold that runCollectKey began with the press.
    if (key == Qt::Key_QuoteLeft) collecting_.reset();
    // Carries the name that the key had when pressed, so that a rig can match it with its press.
    // The modifiers are those of the release, so `reverse` may differ between the two.
    const RigKeyPress release = rigKeyOf(Qt::Key(key), event.modifiers(), workspaceOfKeys());
    for (const auto& each : rigKeys_.released) each(release);
}

// Forgets all that depends on a key being down, for when its release may never arrive. The quick
// menu closes without committing a choice, and rigs get a single letGo instead of a release for
// each key.
void AppOrchestrator::releaseKeys() {
    heldKeys_.clear();
    collecting_.reset();
    openQuickMenu_.cancel();
    quickMenu_.close();
    for (const auto& each : rigKeys_.letGo) each();
}

/// While ` is held, or after Ctrl+`, the space bar gathers what is selected.
bool AppOrchestrator::runCollectKey(const QKeyEvent& press) {
    EditorController* const editor = documents_().current();
    if (!editor) return false;
    auto& collector = editor->context().document.part<SelectionCollector>();
    const int key = logicalKeyOf(press);
    if (key == Qt::Key_QuoteLeft) {
        // Ctrl switches collecting on or off until it is switched again; without it the hold lasts
        // until the key is let go.
        if (press.modifiers() & Qt::ControlModifier) collector.setActive(!collector.isActive());
        else collecting_ = collector.hold();
        return true;
    }
    // While nothing is being collected, the space bar stays free for rigs and bindings.
    if (key != Qt::Key_Space || !collector.isActive()) return false;
    collector.collect();
    return true;
}

/// Key packages, then clips with a hotkey.
bool AppOrchestrator::runRigKeys(const QKeyEvent& press) {
    if (isShortcut(press)) return false;
    RigKeyPress key = rigKeyOf(logicalKeyOf(press), press.modifiers(), workspaceOfKeys());
    // handleKey enters a first press before it comes here, so the pressed key is among the held
    // ones. Keys without a label are left out.
    for (const auto& [held, state] : heldKeys_)
        if (const QString label = keyLabel(Qt::Key(held)); !label.isEmpty()) key.held.push_back(label);
    bool isTaken = false;
    // Not cut short with ||: each package has to hear of the key, even after another took it.
    for (const RigKeys::Take& take : rigKeys_.packages) isTaken |= take(key);
    // Clips get their turn only on the stage, and only for a labelled key that no package took.
    if (isTaken || key.workspace != AppMode::stage || key.label.isEmpty()) return isTaken;
    for (const RigKeys::Take& take : rigKeys_.clips) isTaken |= take(key);
    return isTaken;
}

/// Everything bound to the key in the workspace, or else everything bound to it everywhere.
bool AppOrchestrator::runBindings(const QKeyEvent& press) {
    // The first table with a match ends the search, so a binding of the workspace hides a global
    // one on the same chord.
    for (const ChordTable* table : {&bindings_.bindingsFor(modeName(workspaceOfKeys())), &bindings_.globalBindings()}) {
        // Gathered before any of them runs, because an action can switch the workspace or call
        // listeners while the table is still being walked.
        std::vector<AppAction> bound;
        for (const auto& [action, chord] : *table)
            if (chord.matches(press)) bound.push_back(action);
        for (const AppAction action : bound) executeAction(action);
        if (!bound.empty()) return true;
    }
    return false;
}

bool AppOrchestrator::runDocumentKey(const QKeyEvent& press) {
    // Only the first match runs. True says that the key was taken, not that the command succeeded.
    for (const DocumentKey& key : documentKeys()) {
        if (!key.chord.matches(press)) continue;
        spawn((documents_().*key.run)(), "AppOrchestrator: document key");
        return true;
    }
    // Without an open document the key is left to others.
    if (!kFitKey.matches(press) || !documents_().current()) return false;
    documents_().current()->fitDocumentInView();
    return true;
}

// Looks at the main key of the chord alone: with Shift+Up, the action still counts as held after
// Shift is let go while Up stays down.
bool AppOrchestrator::isHeld(AppAction action) const {
    const KeyChord* chord = bindings_.bindingsFor(modeName(workspaceOfKeys())).get(action);
    if (!chord) chord = bindings_.globalBindings().get(action);
    return chord && heldKeys_.contains(chord->key);
}

// ---- Actions ----

void AppOrchestrator::executeAction(AppAction action) {
    logLine("AppOrchestrator", "Executing action " + enumText(action));
    // The steps are tried in this order until one returns true. When the stage stands alone, tools
    // and panels are passed over.
    runWorkspaceAction(action) || (!meansStageAlone() && (runToolAction(action) || runPanelAction(action))) ||
        runViewAction(action) || runEditAction(action);
    // Told even when no step took the action.
    actionRun_.notify(action);
    notifyListeners();
}

bool AppOrchestrator::runWorkspaceAction(AppAction action) {
    for (const AppMode workspace : enumMembers<AppMode>()) {
        if (actionOfMode(modeName(workspace)) != action) continue;
        setWorkspace(modeName(workspace));
        return true;
    }
    return false;
}

bool AppOrchestrator::runToolAction(AppAction action) {
    // Cancel ends the choice of a clip target if there is one, and nothing more. Otherwise it
    // takes back the edits of the tools and goes on, so that later steps can still react to it.
    if (EditorController* const editor = documents_().current(); editor && action == AppAction::cancel) {
        auto& clipping = editor->context().part<ClipTargetEditor>();
        if (clipping.layer()) {
            clipping.cancel();
            return true;
        }
        editor->tools().cancelEdits();
    }
    for (const AppTool tool : enumMembers<AppTool>()) {
        if (toolActionOf(tool) != action) continue;
        setTool(tool);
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
        // Outside the rig workspace the action does nothing but still counts as taken, so no later
        // step sees it.
        if (workspace_ == AppMode::rig) toggleRigPanel(panel);
        return true;
    }
    // Asked before the fixed panels below, and able to keep their actions from them.
    if (isDockAway_ && isDockAway_(action)) return true;
    switch (action) {
        case AppAction::panelLeft: toggle(&WorkspaceLayout::leftCollapsed); return true;
        // A count instead of a flag: it tells that a toggle was asked for, not whether the panel
        // is open.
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
    const AppMode workspace = workspaceOfKeys();
    if (workspace == AppMode::cloud) return false;  // nobody sees the document there, nor what a key would do to it
    EditorController* const editor = documents_().current();
    if (!editor) return false;
    // On the stage its own edits come first; what they decline goes on to the document.
    if (workspace == AppMode::stage && stageEdits_ && stageEdits_(action)) return true;
    EditorContext& context = editor->context();
    // An edit in the middle of a drag takes the drag back first, or both would work on what the other leaves behind.
    const bool endsDrag = context.document.part<CanvasGesture>().active.value() && editor->tools().cancelEdits();
    switch (action) {
        case AppAction::undo:
            // Taking back the drag was the undo. Going on would also undo the step before it.
            if (endsDrag) return true;
            // The active tool may have steps of its own; the command stack is used only when there
            // is no tool or it has nothing to undo.
            if (CanvasTool* const tool = editor->tools().active(); !tool || !tool->undo()) context.commands.undo();
            return true;
        case AppAction::redo:
        case AppAction::redoAlt:
            if (CanvasTool* const tool = editor->tools().active(); !tool || !tool->redo()) context.commands.redo();
            return true;
        case AppAction::deleteSelection:
            // A special target goes before the layers. If nothing was deleted here, the action
            // reaches runLayerAction, which deletes the selected layers.
            if (context.part<DeleteTargetService>().deleteTarget()) return true;
            break;
        default: break;
    }
    return showsLayers(workspace) && runLayerAction(action, *editor);
}

bool AppOrchestrator::runLayerAction(AppAction action, EditorController& editor) {
    EditorContext& context = editor.context();
    LayerEditService& edits = editor.layerEdits();
    const auto moveSelected = [&](int delta) {
        // With several layers selected only the first moves; with none the key is still taken.
        if (const std::optional<int> layer = context.document.selection.firstId())
            LayerOrganizationService(context.document, context.commands).moveLayer(*layer, delta);
    };
    switch (action) {
        case AppAction::layerUp: moveSelected(-1); return true;
        case AppAction::layerDown: moveSelected(1); return true;
        case AppAction::layerCopy: edits.copyLayer(); return true;
        case AppAction::layerCut: edits.cutLayer(); return true;
        case AppAction::layerPaste: edits.pasteLayers(); return true;
        case AppAction::deleteSelection: edits.deleteSelection(); return true;
        case AppAction::groupLayers: edits.groupLayers(); return true;
        case AppAction::ungroupLayers: edits.ungroupLayers(); return true;
        case AppAction::selectAllLayers:
            if (const LayerDocument* document = context.document.layers.document()) {
                OrderedSet<int> all;
                forEachLayer(document->rootLayers, [&](const LayerNode& layer) { all.insert(layer.id); });
                context.document.selection.setAll(all);
                // Otherwise the next delete would go to the earlier target, which runEditAction
                // asks for first, and not to the layers just selected.
                context.part<DeleteTargetService>().clear();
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
        // All six start the same movement and do not pass on a direction, since that follows from
        // the keys held at each moment.
        case AppAction::viewZoomOut: viewKeys_.start(); return true;
        default: return false;
    }
}

}  // namespace quillo
