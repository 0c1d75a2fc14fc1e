/*
 * Describes the rack as a tree of views and fits it to the window by estimating its width
 * beforehand. build() describes the content at full size and, if the estimate is too wide, again
 * with tighter spacing and without keys. The estimate passes through two counters: segment() adds
 * to stripWidth_, fitted() moves that sum into usedWidth_, and content() adds margins and
 * dividers. So the segments of a strip must be described before its fitted() call, and usedWidth_
 * can be compared with the window only after content() returns.
 */
#include "app/shell/tool_rack/tool_rack.h"

#include "app/l10n/canvas_messages.h"
#include "app/l10n/common_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/tool_names/tool_names.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

/// "CtrlM": the plus signs would take more room than they tell.
QString badgeOf(QString gesture) { return gesture.remove(u'+'); }

/// Parts two groups of the rack.
View divider(const ThemeTokens& theme, double beside) {
    return row({.padding = {beside, 0}, .align = Align::Center},
               {row({.fill = theme.colors.border}, {}).width(theme.card.borderWidth).height(theme.sizes.iconSmall)});
}

}  // namespace

ToolRack::ToolRack(AppOrchestrator& orchestrator, const InputMappingService& bindings, QWidget* parent)
    : Panel(parent), orchestrator_(orchestrator), bindings_(bindings) {}

QString ToolRack::gesture(AppAction action) const {
    // An unbound action gives an empty text, which segment() takes as having no key to show or
    // measure.
    return boundGestureLabel(bindings_, orchestrator_.workspace(), action).value_or(QString());
}

template <class Value>
KSegment<Value> ToolRack::segment(Value value, QString label, QString key, QString tooltip) {
    const TextStyleSet text(appThemeTokensOf(this));
    const ThemeSpacing& spacing = appThemeTokensOf(this).spacing;
    // A label 40 wide with 12 on either side counts as 40 + 2 * 12 = 64. If a key 20 wide follows
    // at a gap of 4, the segment comes to 88.
    stripWidth_ += textWidth(label, text.bodySecondary()) + 2 * int(besideLabels_.value_or(spacing.md));
    // Short of room, the key moves into the tooltip, behind a description if there is one.
    // Clearing it afterwards keeps it out of both the segment and the measured width.
    if (besideLabels_) {
        if (!key.isEmpty()) tooltip = tooltip.isEmpty() ? key : commonMessages().firstSecondText(tooltip, key);
        key.clear();
    }
    if (!key.isEmpty()) stripWidth_ += textWidth(key, text.labelMutedStrong()) + int(spacing.xs);
    return {.value = value, .label = std::move(label), .hint = std::move(key), .tooltip = std::move(tooltip)};
}

/// A strip of what was described last.
View ToolRack::fitted(View strip) {
    // Emptied while it is read, so that the next strip starts counting from zero.
    const int width = std::exchange(stripWidth_, 0);
    usedWidth_ += width;
    // The estimate becomes a fixed width only in the tight layout; otherwise the strip keeps its
    // natural size.
    return besideLabels_ ? std::move(strip).width(width) : std::move(strip);
}

/// They stand at the same places whatever room the tools have.
View ToolRack::workspaces() {
    // Without a value, segment() and fitted() describe this strip at full size even in the tight
    // layout. The value must be put back before another group is described, or that group would be
    // measured at full size too.
    const auto besideLabels = std::exchange(besideLabels_, std::nullopt);
    std::vector<KSegment<AppMode>> segments;
    for (const AppMode workspace : enumMembers<AppMode>())
        segments.push_back(segment(workspace, workspaceLabel(workspace), gesture(actionOfMode(modeName(workspace)))));
    View strip = fitted(view<KSegmentedChoice<AppMode>>(
        {.segments = std::move(segments),
         .value = orchestrator_.workspace(),
         .onChanged = [this](AppMode chosen) { orchestrator_.enterWorkspace(chosen); },
         .stretch = false,
         .variant = KSegmentedVariant::bar}));
    besideLabels_ = besideLabels;
    return strip;
}

View ToolRack::tools(std::span<const AppTool> tools) {
    std::vector<KSegment<AppTool>> segments;
    for (const AppTool tool : tools) {
        const QString name = toolLabelOf(tool);
        const QString key = gesture(toolActionOf(tool));
        KSegment<AppTool>& last = segments.emplace_back(segment(tool, name, badgeOf(key)));
        // Replaces the tooltip that segment() made. It names the chord in full, "Ctrl+M", where
        // the badge reads "CtrlM".
        last.tooltip = key.isEmpty() ? editorMessages().toolTool(name) : editorMessages().toolToolHotkey(name, key);
        if (tool == orchestrator_.tool()) last.color = appThemeTokensOf(this).colors.tick;
    }
    return fitted(view<KSegmentedChoice<AppTool>>({.segments = std::move(segments),
                                                   .value = orchestrator_.tool(),
                                                   .onChanged = [this](AppTool chosen) { orchestrator_.setTool(chosen); },
                                                   .stretch = false,
                                                   .variant = KSegmentedVariant::bar}));
}

View ToolRack::rigPanels() {
    std::vector<KSegment<RigPanel>> segments;
    std::vector<RigPanel> open;
    for (const RigPanel panel : availableRigPanels(orchestrator_.workspace())) {
        segments.push_back(segment(panel, rigPanelLabel(panel), badgeOf(gesture(panelAction(panel))), rigPanelDescription(panel)));
        if (orchestrator_.isRigPanelOpen(panel)) open.push_back(panel);
    }
    // The image workspace gets here: it has a first tool but no rig panels. No segment was
    // described, so stripWidth_ is still zero for the next strip.
    if (segments.empty()) return {};
    return fitted(view<KSegmentedToggles<RigPanel>>({.segments = std::move(segments),
                                                     .selected = std::move(open),
                                                     .onToggle = [this](RigPanel panel) { orchestrator_.toggleRigPanel(panel); },
                                                     .stretch = false,
                                                     .variant = KSegmentedVariant::bar}));
}

View ToolRack::toggles(std::span<const ToolLatch> panels) {
    std::vector<KSegment<ToolLatch>> segments;
    // Several panels may be open at once, hence a list of the selected ones and not a single value
    // as for the tools.
    std::vector<ToolLatch> open;
    for (const ToolLatch panel : panels) {
        segments.push_back(segment(panel, sidePanelLabel(panel), gesture(latchAction(panel)), sidePanelDescription(panel)));
        if (orchestrator_.isSidePanelOpen(panel)) open.push_back(panel);
    }
    return fitted(view<KSegmentedToggles<ToolLatch>>({.segments = std::move(segments),
                                                      .selected = std::move(open),
                                                      .onToggle = [this](ToolLatch panel) { orchestrator_.toggleSidePanel(panel); },
                                                      .stretch = false,
                                                      .variant = KSegmentedVariant::bar}));
}

/// In a narrow window the tools do without their keys and stand closer together; what still finds no room is scrolled to.
View ToolRack::build() {
    watch(orchestrator_);
    const ThemeSpacing& spacing = appThemeTokensOf(this).spacing;
    // Each build tries the full size first; otherwise a rack that was once tight would never widen
    // again.
    besideLabels_.reset();
    View rack = content();
    // Kept from the full-size attempt, before the loop overwrites usedWidth_, because
    // resizeEvent() compares against it.
    wishedWidth_ = usedWidth_;
    // If the full size needs 1000 and the window has 900, sm is tried. Should that need 920, xs
    // follows, and its result is kept whether it fits or not.
    for (const double closer : {spacing.sm, spacing.xs}) {
        if (usedWidth_ <= width()) break;
        besideLabels_ = closer;
        rack = content();
    }
    return rack;
}

void ToolRack::resizeEvent(QResizeEvent* event) {
    Panel::resizeEvent(event);
    // A tight rack is rebuilt at each resize, since it may have room for more or need less. A full
    // one that wishes for 1000 stays as it is when the window shrinks from 1200 to 1100, and is
    // rebuilt at 950.
    if (besideLabels_ || wishedWidth_ > width()) requestRebuild();
}

View ToolRack::content() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const AppMode workspace = orchestrator_.workspace();
    Views rack;
    // Starts afresh because one build may come here up to three times.
    usedWidth_ = int(2 * theme.card.margin);
    const double besideDividers = besideLabels_.value_or(theme.spacing.md);
    const auto addGroup = [&](View group) {
        usedWidth_ += int(2 * besideDividers + theme.card.borderWidth);
        rack.add(divider(theme, besideDividers));
        rack.add(std::move(group));
    };
    View modes = workspaces();
    if (!firstToolsOf(workspace).empty())
        addGroup(row({.gap = theme.spacing.xs}, {tools(firstToolsOf(workspace)), rigPanels()}));
    if (!toolsOf(workspace).empty()) addGroup(tools(toolsOf(workspace)));
    if (!togglesOf(workspace).empty()) addGroup(toggles(togglesOf(workspace)));
    // The workspaces stay outside the scrolling part, so they remain in reach however far the
    // tools are scrolled.
    return row({.padding = {theme.card.margin, theme.card.margin / 2}, .align = Align::Center},
               {std::move(modes),
                scrolling(ScrollAxis::Horizontal, row({.align = Align::Center}, std::move(rack)), theme.colors.bgBar).expand()});
}

}  // namespace quillo
