#pragma once

// Workspaces, docks and panels of the editor screen.

#include "app/base/app_action.h"
#include "app/base/enum_names.h"

namespace quillo {

/// The workspaces, in the order of their tabs.
QUILLO_ENUM(AppMode, physical, image, rig, stage, cloud)

/// "Physical", "Image", "Rig", "Stage" or "Cloud": names the workspace in layouts and key bindings.
QLatin1StringView modeName(AppMode mode);
std::optional<AppMode> modeOfName(QAnyStringView name);

/// The active tool, with the artist's word for it.
QUILLO_ENUM(AppTool,
            select,        // select: at rest
            poseSelect,    // pose layer
            poseBindPick,  // pose layer, while layers are picked for it
            mesh,          // mesh
            ffd,           // cage
            inverseBrush,  // brush
            lattice,       // lattice
            rotation,      // rotation: the joints
            move,          // transform
            physics,       // physics
            animation)     // animation

/// The panels of the rig workspace's editor pane, in the order of the tool rack.
QUILLO_ENUM(RigPanel, pose, expression, transition, animation, key)

/// The action that opens and closes a rig panel.
AppAction panelAction(RigPanel panel);

QUILLO_ENUM(ModeLeftDock, layers, library, cloud, scenes)

QUILLO_ENUM(ModeRightPanel, keyframes, poseAngles, mocap, keyPairs, light)

/// The text under which a layout stores the right panel.
QLatin1StringView panelId(ModeRightPanel panel);
std::optional<ModeRightPanel> rightPanelOfId(QAnyStringView id);

/// The view of the rig workspace's mocap pane; layouts store its name.
QUILLO_ENUM(RigMocapView, mocap, graph, map)

/// The toggle entries of the tool rack, in their order.
QUILLO_ENUM(ToolLatch, mirror, rigModel, stageLight, stageModel, stageCollab, device)

/// The action that a toggle stands for; its key is shown on the entry.
AppAction latchAction(ToolLatch latch);

/// The width class of a tool section; `flex` takes what is left.
QUILLO_ENUM(ToolSectionWidth, narrow, regular, wide, flex)

/// What a path opens as.
QUILLO_ENUM(OpenedKind, project, psd, image, folder, other)

/// The level of a status-line message or notice.
QUILLO_ENUM(AppNoticeKind, info, warning)

}  // namespace quillo
