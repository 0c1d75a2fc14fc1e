/*
 * Turns the enum values for workspaces, tools and panels into localized labels, shortcut texts and
 * the lists of what a workspace offers. The label functions are plain switches that ask the
 * message catalogues at each call, so no text is kept here. The list functions return spans over
 * constant static arrays, and boundGestureLabel looks through the bindings handed to it. ToolRack
 * joins them: it walks a list, asks for the label and the action of an entry, then for the chord
 * bound to that action.
 */
#include "app/shell/tool_names/tool_names.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/collab_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"
#include "app/settings/keys/input_mapping_service.h"

namespace quillo {

// There is no default case, so a compiler that warns about unhandled enumerators names this switch
// when a workspace is added. The other label switches do the same; sidePanelDescription is the
// exception.
QString workspaceLabel(AppMode workspace) {
    switch (workspace) {
        case AppMode::physical: return trackerMessages().mocap();
        case AppMode::image: return documentMessages().image();
        case AppMode::rig: return editorMessages().rig();
        case AppMode::stage: return stageMessages().stage();
        case AppMode::cloud: return hubMessages().cloud();
    }
    // Reached by a value that no case names; the caller gets an empty text instead of undefined
    // behaviour.
    return {};
}

QString toolLabelOf(AppTool tool) {
    switch (tool) {
        case AppTool::select: return editorMessages().select();
        // Two tools share one label, though just poseSelect has an action of its own in
        // toolActionOf.
        case AppTool::poseSelect:
        case AppTool::poseBindPick: return documentMessages().poseLayer();
        case AppTool::mesh: return canvasMessages().mesh();
        // Some labels differ from their enumerators: ffd is shown as cage, inverseBrush as brush
        // and move as transform.
        case AppTool::ffd: return canvasMessages().cage();
        case AppTool::inverseBrush: return canvasMessages().brush();
        case AppTool::lattice: return canvasMessages().lattice();
        case AppTool::rotation: return canvasMessages().rotation();
        case AppTool::move: return canvasMessages().transform();
        case AppTool::physics: return motionMessages().physics();
        case AppTool::animation: return motionMessages().animation();
    }
    return {};
}

QString rigPanelLabel(RigPanel panel) {
    switch (panel) {
        case RigPanel::pose: return poseMessages().pose();
        case RigPanel::expression: return poseMessages().expression();
        case RigPanel::transition: return poseMessages().transition();
        case RigPanel::animation: return motionMessages().animation();
        case RigPanel::key: return poseMessages().key();
    }
    return {};
}

QString rigPanelDescription(RigPanel panel) {
    switch (panel) {
        case RigPanel::pose: return editorMessages().posePanel();
        case RigPanel::expression: return editorMessages().expressionPanel();
        case RigPanel::transition: return editorMessages().transitionPanel();
        case RigPanel::animation: return editorMessages().animationPanel();
        case RigPanel::key: return editorMessages().keyPanel();
    }
    return {};
}

QString sidePanelLabel(ToolLatch panel) {
    switch (panel) {
        case ToolLatch::mirror: return canvasMessages().mirror();
        // The two model latches are separate values with separate open states, but no workspace
        // offers both, so one label is enough.
        case ToolLatch::rigModel:
        case ToolLatch::stageModel: return commonMessages().model();
        case ToolLatch::stageLight: return stageMessages().light();
        case ToolLatch::stageCollab: return collabMessages().collab();
        case ToolLatch::device: return trackerMessages().device();
    }
    return {};
}

QString sidePanelDescription(ToolLatch panel) {
    switch (panel) {
        case ToolLatch::rigModel:
        case ToolLatch::stageModel: return editorMessages().modelRack();
        case ToolLatch::stageLight: return editorMessages().lightRack();
        case ToolLatch::device: return editorMessages().deviceRack();
        // mirror and stageCollab end here. The rack then has no description to show and falls back
        // on the key alone when it is short of room.
        default: return {};
    }
}

AppAction toolActionOf(AppTool tool) {
    switch (tool) {
        // Selecting has no action of its own: the key that cancels is the one shown for it.
        case AppTool::select: return AppAction::cancel;
        case AppTool::ffd: return AppAction::toolFfd;
        case AppTool::inverseBrush: return AppAction::toolInverseBrush;
        case AppTool::lattice: return AppAction::toolLattice;
        case AppTool::rotation: return AppAction::toolRotation;
        case AppTool::move: return AppAction::toolMove;
        case AppTool::mesh: return AppAction::toolMesh;
        case AppTool::physics: return AppAction::toolPhysics;
        case AppTool::poseSelect: return AppAction::toolPose;
        case AppTool::animation: return AppAction::toolAnimation;
        // Listed so that the switch stays complete; it leads to none below.
        case AppTool::poseBindPick: break;
    }
    return AppAction::none;
}

std::optional<QString> boundGestureLabel(const InputMappingService& bindings, AppMode workspace, AppAction action) {
    // The workspace's bindings are filed under its mode name. If both sets bind the action, the
    // global chord is not even looked up; if neither does, the result is nullopt.
    const KeyChord* chord = bindings.bindingsFor(modeName(workspace)).get(action);
    if (!chord) chord = bindings.globalBindings().get(action);
    return chord ? std::optional(chord->label()) : std::nullopt;
}

std::span<const AppTool> firstToolsOf(AppMode workspace) {
    // Static because the returned span merely points at the array; a local one would be gone when
    // the caller reads it.
    static constexpr AppTool kFirst[] = {AppTool::poseSelect};
    return workspace == AppMode::image || workspace == AppMode::rig ? std::span(kFirst) : std::span<const AppTool>();
}

std::span<const AppTool> toolsOf(AppMode workspace) {
    using enum AppTool;
    static constexpr AppTool kImage[] = {ffd, inverseBrush, lattice, rotation, move, mesh, physics};
    // The order here is the order in the rack. It is the order of kImage without mesh, so the
    // shared tools keep their sequence from one workspace to the other.
    static constexpr AppTool kRig[] = {ffd, inverseBrush, lattice, rotation, move, physics};
    if (workspace == AppMode::image) return kImage;
    return workspace == AppMode::rig ? std::span<const AppTool>(kRig) : std::span<const AppTool>();
}

std::span<const RigPanel> availableRigPanels(AppMode workspace) {
    static constexpr auto kAll = enumMembers<RigPanel>();
    // An empty span is how the rack learns that there are no panels: rigPanels() then returns an
    // empty view.
    return workspace == AppMode::rig ? std::span(kAll) : std::span<const RigPanel>();
}

std::span<const ToolLatch> togglesOf(AppMode workspace) {
    static constexpr ToolLatch kRig[] = {ToolLatch::rigModel}, kPhysical[] = {ToolLatch::device};
    static constexpr ToolLatch kStage[] = {ToolLatch::stageModel, ToolLatch::stageLight, ToolLatch::stageCollab};
    switch (workspace) {
        case AppMode::rig: return kRig;
        case AppMode::stage: return kStage;
        case AppMode::physical: return kPhysical;
        // Image and cloud have no toggles, and the rack leaves out the group together with its
        // divider.
        default: return {};
    }
}

}  // namespace quillo
