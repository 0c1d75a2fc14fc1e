#include "app/shell/tool_rack/tool_rack.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/tool_names/tool_names.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

/// "CtrlM": the plus signs would take more room than they tell.
QString badgeOf(QString gesture) { return gesture.remove(u'+'); }

/// Parts two groups of the rack.
View divider(const ThemeTokens& theme) {
    return row({.padding = {theme.spacing.md, 0}, .align = Align::Center},
               {row({.fill = theme.colors.border}, {}).width(theme.card.borderWidth).height(theme.sizes.iconSmall)});
}

}  // namespace

ToolRack::ToolRack(AppOrchestrator& orchestrator, const InputMappingService& bindings, QWidget* parent)
    : Panel(parent), orchestrator_(orchestrator), bindings_(bindings) {}

QString ToolRack::gesture(AppAction action) const {
    return boundGestureLabel(bindings_, orchestrator_.workspace(), action).value_or(QString());
}

View ToolRack::workspaces() {
    std::vector<KSegment<AppMode>> segments;
    for (const AppMode workspace : enumMembers<AppMode>())
        segments.push_back({.value = workspace,
                            .label = workspaceLabel(workspace),
                            .hint = gesture(actionOfMode(modeName(workspace)))});
    return view<KSegmentedChoice<AppMode>>({.segments = std::move(segments),
                                            .value = orchestrator_.workspace(),
                                            .onChanged = [this](AppMode chosen) { orchestrator_.enterWorkspace(chosen); },
                                            .stretch = false,
                                            .variant = KSegmentedVariant::bar});
}

View ToolRack::tools(std::span<const AppTool> tools) {
    std::vector<KSegment<AppTool>> segments;
    for (const AppTool tool : tools) {
        const QString name = toolLabelOf(tool), key = gesture(toolActionOf(tool));
        segments.push_back({.value = tool,
                            .label = name,
                            .hint = badgeOf(key),
                            .color = tool == orchestrator_.tool() ? appThemeTokensOf(this).colors.tick : QColor(),
                            .tooltip = key.isEmpty() ? editorMessages().toolTool(name) : editorMessages().toolToolHotkey(name, key)});
    }
    return view<KSegmentedChoice<AppTool>>({.segments = std::move(segments),
                                            .value = orchestrator_.tool(),
                                            .onChanged = [this](AppTool chosen) { orchestrator_.setTool(chosen); },
                                            .stretch = false,
                                            .variant = KSegmentedVariant::bar});
}

View ToolRack::rigPanels() {
    std::vector<KSegment<RigPanel>> segments;
    std::vector<RigPanel> open;
    for (const RigPanel panel : availableRigPanels(orchestrator_.workspace())) {
        segments.push_back({.value = panel,
                            .label = rigPanelLabel(panel),
                            .hint = badgeOf(gesture(panelAction(panel))),
                            .tooltip = rigPanelDescription(panel)});
        if (orchestrator_.isRigPanelOpen(panel)) open.push_back(panel);
    }
    if (segments.empty()) return {};
    return view<KSegmentedToggles<RigPanel>>({.segments = std::move(segments),
                                              .selected = std::move(open),
                                              .onToggle = [this](RigPanel panel) { orchestrator_.toggleRigPanel(panel); },
                                              .stretch = false,
                                              .variant = KSegmentedVariant::bar});
}

View ToolRack::toggles(std::span<const ToolLatch> panels) {
    std::vector<KSegment<ToolLatch>> segments;
    std::vector<ToolLatch> open;
    for (const ToolLatch panel : panels) {
        segments.push_back({.value = panel,
                            .label = sidePanelLabel(panel),
                            .hint = gesture(latchAction(panel)),
                            .tooltip = sidePanelDescription(panel)});
        if (orchestrator_.isSidePanelOpen(panel)) open.push_back(panel);
    }
    return view<KSegmentedToggles<ToolLatch>>({.segments = std::move(segments),
                                               .selected = std::move(open),
                                               .onToggle = [this](ToolLatch panel) { orchestrator_.toggleSidePanel(panel); },
                                               .stretch = false,
                                               .variant = KSegmentedVariant::bar});
}

View ToolRack::build() {
    watch(orchestrator_);
    const ThemeTokens& theme = appThemeTokensOf(this);
    const AppMode workspace = orchestrator_.workspace();
    Views rack;
    const auto addGroup = [&](View group) {
        rack.add(divider(theme));
        rack.add(std::move(group));
    };
    if (!firstToolsOf(workspace).empty())
        addGroup(row({.gap = theme.spacing.xs}, {tools(firstToolsOf(workspace)), rigPanels()}));
    if (!toolsOf(workspace).empty()) addGroup(tools(toolsOf(workspace)));
    if (!togglesOf(workspace).empty()) addGroup(toggles(togglesOf(workspace)));
    return row({.padding = {theme.card.margin, theme.card.margin / 2}, .align = Align::Center},
               {workspaces(), scrolling(ScrollAxis::Horizontal, row({.align = Align::Center}, std::move(rack))).expand()});
}

}  // namespace quillo
