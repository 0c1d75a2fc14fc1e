#pragma once

#include "app/base/shell_enums.h"
#include "app/ui/view/panel.h"

namespace quillo {

class AppOrchestrator;
class InputMappingService;

/// The workspaces, and what can be chosen in the open one.
class ToolRack final : public Panel {
public:
    /// Both outlive the rack.
    ToolRack(AppOrchestrator& orchestrator, const InputMappingService& bindings, QWidget* parent = nullptr);

private:
    View build() override;
    View workspaces();
    View tools(std::span<const AppTool> tools);
    View rigPanels();
    View toggles(std::span<const ToolLatch> panels);
    QString gesture(AppAction action) const;

    AppOrchestrator& orchestrator_;
    const InputMappingService& bindings_;
};

}  // namespace quillo
