/*
 * Turns an action or a pointer gesture into the text that the key bindings show for it.
 * actionTitle() picks the message of an action through a switch, and its result serves as the
 * label of a row as well as the name in an "in use" message. gestureText() builds the other half
 * of a gesture's row from the modifiers and the button. Both look their messages up when they are
 * called and keep no state.
 */
#include "app/settings/panels/settings_page/action_titles.h"

#include "app/base/capitalise.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/settings_messages.h"

namespace quillo {

// Gives an empty string for an action without a title, so a caller that shows the result has to
// expect one. There is no default branch: a compiler that warns about unhandled enumerators can
// then point at an action that was added without a title here.
QString actionTitle(AppAction action) {
    const SettingsMessages say = settingsMessages();
    switch (action) {
        // Leaves the switch for the empty string at the end instead of returning a title.
        case AppAction::none: break;
        case AppAction::toolMove: return say.actionToolMove();
        case AppAction::toolBrush: return say.actionToolBrush();
        case AppAction::toolLattice: return say.actionToolLattice();
        case AppAction::toolAnimation: return say.actionToolAnimation();
        case AppAction::toolFfd: return say.actionToolFfd();
        case AppAction::toolRotation: return say.actionToolRotation();
        case AppAction::toolInverseBrush: return say.actionToolInverseBrush();
        case AppAction::toolMirror: return say.actionToolMirror();
        case AppAction::toolMesh: return say.actionToolMesh();
        case AppAction::toolPhysics: return say.actionToolPhysics();
        case AppAction::toolPose: return say.actionToolPose();
        case AppAction::rigModel: return say.actionRigModel();
        case AppAction::rigPanelPose: return say.actionRigPanelPose();
        case AppAction::rigPanelExpression: return say.actionRigPanelExpression();
        case AppAction::rigPanelTransition: return say.actionRigPanelTransition();
        case AppAction::rigPanelAnimation: return say.actionRigPanelAnimation();
        case AppAction::rigPanelKey: return say.actionRigPanelKey();
        case AppAction::mocapDevice: return say.actionMocapDevice();
        case AppAction::stageModel: return say.actionStageModel();
        case AppAction::stageLight: return say.actionStageLight();
        case AppAction::stageCollab: return say.actionStageCollab();
        case AppAction::undo: return say.actionUndo();
        case AppAction::redo: return say.actionRedo();
        // A separate action from redo, so it needs a message of its own: an "in use" message names
        // the action that holds the chord, and under one title the two could not be told apart.
        case AppAction::redoAlt: return say.actionRedoAlt();
        case AppAction::panCanvas: return say.actionPanCanvas();
        case AppAction::moveLayer: return say.actionMoveLayer();
        case AppAction::layerUp: return say.actionLayerUp();
        case AppAction::layerDown: return say.actionLayerDown();
        case AppAction::cancel: return say.actionCancel();
        case AppAction::modeImage: return say.actionModeImage();
        case AppAction::modePhysical: return say.actionModePhysical();
        case AppAction::modeRig: return say.actionModeRig();
        case AppAction::modeStage: return say.actionModeStage();
        case AppAction::modeCloud: return say.actionModeCloud();
        case AppAction::layerCopy: return say.actionLayerCopy();
        case AppAction::layerCut: return say.actionLayerCut();
        case AppAction::layerPaste: return say.actionLayerPaste();
        case AppAction::deleteSelection: return say.actionDeleteSelection();
        case AppAction::groupLayers: return say.actionGroupLayers();
        case AppAction::ungroupLayers: return say.actionUngroupLayers();
        case AppAction::selectAllLayers: return say.actionSelectAllLayers();
        case AppAction::rackLeft: return say.actionRackLeft();
        case AppAction::rackRight: return say.actionRackRight();
        case AppAction::panelLeft: return say.actionPanelLeft();
        case AppAction::panelRight: return say.actionPanelRight();
        case AppAction::panelEditor: return say.actionPanelEditor();
        case AppAction::panelMocap: return say.actionPanelMocap();
        case AppAction::panelBottom: return say.actionPanelBottom();
        case AppAction::viewPanUp: return say.actionViewPanUp();
        case AppAction::viewPanDown: return say.actionViewPanDown();
        case AppAction::viewPanLeft: return say.actionViewPanLeft();
        case AppAction::viewPanRight: return say.actionViewPanRight();
        case AppAction::viewZoomIn: return say.actionViewZoomIn();
        case AppAction::viewZoomOut: return say.actionViewZoomOut();
        case AppAction::lightMoveUp: return say.actionLightMoveUp();
        case AppAction::lightMoveDown: return say.actionLightMoveDown();
        case AppAction::lightMoveLeft: return say.actionLightMoveLeft();
        case AppAction::lightMoveRight: return say.actionLightMoveRight();
        case AppAction::lightMoveOut: return say.actionLightMoveOut();
        case AppAction::lightMoveIn: return say.actionLightMoveIn();
        case AppAction::lightAimUp: return say.actionLightAimUp();
        case AppAction::lightAimDown: return say.actionLightAimDown();
        case AppAction::lightAimLeft: return say.actionLightAimLeft();
        case AppAction::lightAimRight: return say.actionLightAimRight();
        case AppAction::zoomCanvas: return say.actionZoomCanvas();
    }
    // Reached by `none` and by a value outside the enumerators, such as one cast from an unknown
    // number. Without it such a value would run off the end of the function, which is undefined in
    // C++.
    return {};
}

// Modifiers come first, in the order of the binding, and the button last: {"ctrl", "shift"} with
// the left button gives "Ctrl+Shift+Left button". Without modifiers it is the button's name alone.
QString gestureText(const PointerBinding& binding) {
    QString text;
    // The plus goes after each modifier, not between them, so that the last one is already joined
    // to the button.
    for (const QString& modifier : binding.modifiers) text += capitalise(modifier) + u'+';
    return text + (binding.button == Qt::RightButton ? commonMessages().rightButton() : commonMessages().leftButton());
}

}  // namespace quillo
