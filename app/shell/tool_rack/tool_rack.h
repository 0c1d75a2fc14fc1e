#pragma once

#include "app/base/shell_enums.h"
#include "app/ui/kit/segmented.h"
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
    void resizeEvent(QResizeEvent* event) override;
    View content();
    View fitted(View strip);
    template <class Value>
    KSegment<Value> segment(Value value, QString label, QString key, QString tooltip = {});
    View workspaces();
    View tools(std::span<const AppTool> tools);
    View rigPanels();
    View toggles(std::span<const ToolLatch> panels);
    QString gesture(AppAction action) const;

    AppOrchestrator& orchestrator_;
    const InputMappingService& bindings_;
    std::optional<double> besideLabels_;  // while there is no room for the tools' keys
    int wishedWidth_ = 0;                 // with them
    int usedWidth_ = 0;
    int stripWidth_ = 0;  // of what is being described
};

}  // namespace quillo
