#pragma once

#include <optional>
#include <vector>

#include "app/base/shell_enums.h"
#include "app/shell/docks/panel_table.h"

namespace quillo {

/// A panel that the right dock offers.
struct RightDockEntry {
    ModeRightPanel kind;
    PanelPlace place;
    std::optional<PanelPlace> foot = {};  // below the panel
};

/// What a workspace has in which dock.
struct WorkspaceDocks {
    ModeLeftDock left;
    std::vector<PanelPlace> centre;  // from top to bottom; empty: the document's canvas
    bool hasMocapPane = false;       // a second pane beside the canvas
    std::vector<RightDockEntry> right = {};
    bool rightIsFixed = false;           // one panel, which the layout doesn't name
    std::vector<PanelPlace> control = {};  // from left to right; a tool's settings come before `layerSection`
};

const WorkspaceDocks& docksOf(AppMode workspace);

PanelPlace placeOf(ModeLeftDock dock);
QString leftDockLabel(ModeLeftDock dock);
QString rightPanelLabel(ModeRightPanel panel);
PanelPlace placeOf(RigMocapView view);
QString mocapViewLabel(RigMocapView view);

/// The keys under which docks have windows of their own.
namespace pop_out {
inline const QString kLayers = QStringLiteral("layers");
inline const QString kRight = QStringLiteral("right");
inline const QString kControl = QStringLiteral("control");
inline const QString kStage = QStringLiteral("stage");
}  // namespace pop_out

}  // namespace quillo
