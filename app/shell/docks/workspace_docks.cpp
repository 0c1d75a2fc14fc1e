/*
 * Holds the table of which panels each workspace has in which dock, and turns dock and view kinds
 * into panel places and labels. The tables are constants chosen by docksOf(); an empty list in
 * them has a meaning for the layout, such as a centre without panels standing for the canvas.
 * Labels are asked from the message catalogues at each call and are not part of the tables.
 */
#include "app/shell/docks/workspace_docks.h"

#include "app/l10n/document_messages.h"
#include "app/l10n/hub_messages.h"
#include "app/l10n/motion_messages.h"
#include "app/l10n/pose_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/l10n/tracker_messages.h"

namespace quillo {

// The tables are static, built once on the first call, so the reference stays valid and callers
// may keep it while they lay out.
const WorkspaceDocks& docksOf(AppMode workspace) {
    using enum PanelPlace;
    // With panels in the centre, the workspace gets a CentrePage and neither canvas nor header.
    static const WorkspaceDocks physical{.left = ModeLeftDock::library,
                                         .centre = {headView, headTransport},
                                         .right = {{ModeRightPanel::keyframes, physicalKeyframes}},
                                         .control = {devicePanel}};
    static const WorkspaceDocks image{.left = ModeLeftDock::layers,
                                      .centre = {},
                                      .right = {{ModeRightPanel::keyframes, imageKeyframes}},
                                      .control = {poseLayerSection, poseBinding, newExpression, layerSection}};
    // The only workspace with a pane beside the canvas, and so the only one where the split edge
    // and the two fold flags count.
    static const WorkspaceDocks rig{
        .left = ModeLeftDock::layers,
        .centre = {},
        .hasMocapPane = true,
        .right = {{ModeRightPanel::keyframes, rigBrowser, rigBrowserFoot}},
        .rightIsFixed = true,
        .control = {poseLayerSection, posePanel, expressionPanel, transitionPanel, animationPanel, keyPanel, rigModelPanel}};
    // The order of the entries is the order in which the right dock's panels are listed here; none
    // of them has a foot.
    static const WorkspaceDocks stage{.left = ModeLeftDock::scenes,
                                      .centre = {stageView},
                                      .right = {{ModeRightPanel::mocap, stageMocap},
                                                {ModeRightPanel::light, stageLights},
                                                {ModeRightPanel::keyPairs, stageKeyPairs}},
                                      .control = {stagingPanel, stageLightPanel, stageModelPanel, stageCollabPanel}};
    // No `right` entries, so the frame hides the right dock and gives its width to the centre.
    static const WorkspaceDocks cloud{.left = ModeLeftDock::cloud, .centre = {cloudPage}};
    switch (workspace) {
        case AppMode::physical: return physical;
        case AppMode::image: return image;
        case AppMode::rig: return rig;
        case AppMode::stage: return stage;
        case AppMode::cloud: return cloud;
    }
    // Reached only by a value outside the enumerators. The switches have no default, so a compiler
    // can warn when a new enumerator isn't handled.
    return image;
}

PanelPlace placeOf(ModeLeftDock dock) {
    switch (dock) {
        case ModeLeftDock::layers: return PanelPlace::layers;
        case ModeLeftDock::library: return PanelPlace::library;
        case ModeLeftDock::cloud: return PanelPlace::cloudTree;
        case ModeLeftDock::scenes: return PanelPlace::scenes;
    }
    // As in docksOf(), an unknown value falls back to a usable place; the label functions return
    // an empty string instead.
    return PanelPlace::layers;
}

QString leftDockLabel(ModeLeftDock dock) {
    switch (dock) {
        case ModeLeftDock::layers: return documentMessages().layers();
        case ModeLeftDock::library: return hubMessages().library();
        case ModeLeftDock::cloud: return hubMessages().cloud();
        case ModeLeftDock::scenes: return stageMessages().scene();
    }
    return {};
}

QString rightPanelLabel(ModeRightPanel panel) {
    switch (panel) {
        case ModeRightPanel::keyframes: return poseMessages().keyframes();
        case ModeRightPanel::poseAngles: return poseMessages().poseAngles();
        case ModeRightPanel::mocap: return trackerMessages().mocap();
        case ModeRightPanel::keyPairs: return poseMessages().keyPairs();
        case ModeRightPanel::light: return stageMessages().light();
    }
    return {};
}

// Chooses what the second pane of the rig workspace shows; the result is a panel place like those
// in the tables.
PanelPlace placeOf(RigMocapView view) {
    switch (view) {
        case RigMocapView::mocap: return PanelPlace::mocapView;
        case RigMocapView::graph: return PanelPlace::transitionGraph;
        case RigMocapView::map: return PanelPlace::transitionMap;
    }
    return PanelPlace::mocapView;
}

QString mocapViewLabel(RigMocapView view) {
    switch (view) {
        case RigMocapView::mocap: return trackerMessages().mocap();
        case RigMocapView::graph: return motionMessages().transitionGraph();
        case RigMocapView::map: return motionMessages().transitionMap();
    }
    return {};
}

}  // namespace quillo
