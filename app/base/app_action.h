#pragma once

#include "app/base/enum_names.h"

namespace quillo {

/// What a key, a mouse gesture or a menu can set off. Key-binding files name an action by its words in
/// snake_case ("tool_move"); `none` and `zoomCanvas` have no such id.
QUILLO_ENUM(AppAction, none, toolMove, toolBrush, toolLattice, toolAnimation, toolFfd, toolRotation, toolInverseBrush,
            toolMirror, toolMesh, toolPhysics, toolPose, rigModel, rigPanelPose, rigPanelExpression, rigPanelTransition,
            rigPanelAnimation, rigPanelKey, mocapDevice, stageModel, stageLight, stageCollab, undo, redo, redoAlt,
            panCanvas, moveLayer, layerUp, layerDown, cancel, modeImage, modePhysical, modeRig, modeStage, modeCloud,
            layerCopy, layerCut, layerPaste, deleteSelection, groupLayers, ungroupLayers, selectAllLayers, rackLeft,
            rackRight, panelLeft, panelRight, panelEditor, panelMocap, panelBottom, viewPanUp, viewPanDown, viewPanLeft,
            viewPanRight, viewZoomIn, viewZoomOut, lightMoveUp, lightMoveDown, lightMoveLeft, lightMoveRight,
            lightMoveOut, lightMoveIn, lightAimUp, lightAimDown, lightAimLeft, lightAimRight, zoomCanvas)

/// "tool_move" for toolMove; empty for an action without an id.
QString commandId(AppAction action);

/// The action of an id, compared exactly; `none` for any other text.
AppAction actionOfCommandId(QAnyStringView id);

/// The action that opens the workspace of that name ("Rig" gives modeRig); `none` for any other text.
AppAction actionOfMode(QAnyStringView modeName);

}  // namespace quillo
