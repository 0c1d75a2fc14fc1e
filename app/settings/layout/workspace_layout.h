#pragma once

#include <optional>

#include <QString>

#include "app/base/json_fwd.h"
#include "app/base/ordered_set.h"

namespace quillo {

/// How one workspace's docks are arranged. Widths and heights are logical pixels.
struct WorkspaceLayout {
    double leftWidth = 250;
    bool leftCollapsed = false;
    double rightWidth = 400;
    std::optional<QString> rightPanel;  // see panelId()
    double bottomHeight = 300;
    bool bottomMinimised = false;
    double rigSplit = 0.5;
    bool rigEditorCollapsed = false;
    bool rigMocapCollapsed = false;
    QString rigMocapView = QStringLiteral("mocap");  // the name of a RigMocapView
    OrderedSet<QString> rigPanels;                   // the names of the open RigPanels
    bool rigModelOpen = false;
    bool stageLightOpen = false;
    bool stageModelOpen = false;
    bool stageCollabOpen = false;
    bool mocapDeviceOpen = false;

    bool operator==(const WorkspaceLayout&) const = default;
};

/// What a workspace looks like before anyone has arranged it.
WorkspaceLayout defaultLayoutOf(const QString& workspace);

Json layoutToJson(const WorkspaceLayout& layout);

/// `layout` with everything that a stored object says about it. Values of a wrong type say nothing.
WorkspaceLayout layoutFromJson(const Json& stored, WorkspaceLayout layout);

}  // namespace quillo
