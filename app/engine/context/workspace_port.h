#pragma once

#include "app/base/change_notifier.h"
#include "app/base/shell_enums.h"

namespace quillo {

/// What panels, controllers and tools ask of the window around them. Listeners hear when the workspace, the tool
/// or an open panel is another.
class WorkspacePort : public ChangeNotifier {
public:
    virtual ~WorkspacePort() = default;

    virtual AppMode workspace() const = 0;
    virtual void enterWorkspace(AppMode workspace) = 0;

    virtual AppTool tool() const = 0;
    /// Nothing for a tool that the workspace doesn't have. Unlike a click on the tool rack, choosing the active tool
    /// again leaves it active.
    virtual void chooseTool(AppTool tool) = 0;

    virtual bool isRigPanelOpen(RigPanel panel) const = 0;
    virtual void openRigPanel(RigPanel panel, bool open = true) = 0;
    /// Brings a panel to the front of the right dock, which opens for it.
    virtual void showRightPanel(ModeRightPanel panel) = 0;
    /// Opens or closes what a toggle of the tool rack stands for.
    virtual bool isSidePanelOpen(ToolLatch panel) const = 0;
    virtual void openSidePanel(ToolLatch panel, bool open = true) = 0;
    /// The view of the rig workspace's mocap pane.
    virtual void showMocapView(RigMocapView view) = 0;
};

}  // namespace quillo
