#pragma once

#include <optional>

#include <QString>

#include "app/base/shell_enums.h"

namespace quillo {

class InputMappingService;

// What workspaces, tools and panels are called, in the tool rack and in the quick menu.

QString workspaceLabel(AppMode workspace);
QString toolLabelOf(AppTool tool);
QString rigPanelLabel(RigPanel panel);
QString rigPanelDescription(RigPanel panel);
QString sidePanelLabel(ToolLatch panel);
/// Empty for a panel whose name says enough.
QString sidePanelDescription(ToolLatch panel);

/// The action whose key chooses the tool; `none` for tools without one.
AppAction toolActionOf(AppTool tool);

/// The chord bound to an action, "Ctrl+Shift+M": the workspace's own before the one that holds everywhere.
std::optional<QString> boundGestureLabel(const InputMappingService& bindings, AppMode workspace, AppAction action);

/// The tools of a workspace's rack: those before its panels, and those behind them.
std::span<const AppTool> firstToolsOf(AppMode workspace);
std::span<const AppTool> toolsOf(AppMode workspace);
/// The panels that a workspace offers in its control dock.
std::span<const RigPanel> availableRigPanels(AppMode workspace);
/// The toggles at the end of a workspace's rack.
std::span<const ToolLatch> togglesOf(AppMode workspace);

}  // namespace quillo
