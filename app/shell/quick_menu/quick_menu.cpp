/*
 * Builds the rings of the quick menu and carries what is chosen in them to the workspace port.
 * QuickMenu holds the state of one opening: where it is, its entries, what is pointed at and
 * whether a click was made. Each change of it notifies the host, which gives the picker fresh
 * props; the picker's callbacks lead back into the menu. While the menu is open, a change of the
 * port makes it read its entries again.
 */
#include "app/shell/quick_menu/quick_menu.h"

#include <QEvent>

#include "app/engine/context/workspace_port.h"
#include "app/shell/tool_names/tool_names.h"

namespace quillo {

namespace {

// Keeps the order of groups and entries, so that a PickerHit from the picker is also an index into
// the menu's groups.
PickerRings ringsOf(const QuickMenuGroups& groups) {
    PickerRings rings;
    for (const auto& group : groups) {
        auto& ring = rings.emplace_back();
        for (const QuickMenuEntry& entry : group) ring.push_back({entry.label, entry.active});
    }
    return rings;
}

}  // namespace

// The active flags tell the port's present state even when another workspace is asked for.
QuickMenuGroups quickMenuGroups(AppMode workspace, const WorkspacePort& port) {
    std::vector<QuickMenuEntry> tools, panels, workspaces;
    for (const auto& rack : {firstToolsOf(workspace), toolsOf(workspace)})
        for (const AppTool tool : rack) tools.push_back({tool, toolLabelOf(tool), port.tool() == tool});
    for (const ToolLatch panel : togglesOf(workspace))
        tools.push_back({panel, sidePanelLabel(panel), port.isSidePanelOpen(panel)});
    for (const RigPanel panel : availableRigPanels(workspace))
        panels.push_back({panel, rigPanelLabel(panel), port.isRigPanelOpen(panel)});
    for (const AppMode other : enumMembers<AppMode>())
        workspaces.push_back({other, workspaceLabel(other), port.workspace() == other});
    QuickMenuGroups groups{std::move(tools), std::move(panels), std::move(workspaces)};
    // Rings are numbered after this: without rig panels the workspaces are ring 1, not 2.
    std::erase_if(groups, [](const auto& group) { return group.empty(); });
    return groups;
}

QuickMenu::QuickMenu(WorkspacePort& port)
    : port_(port), changes_(port.listen([this] {
          if (!anchor_) return;
          readGroups();
          notifyListeners();
      })) {}

void QuickMenu::readGroups() { groups_ = quickMenuGroups(port_.workspace(), port_); }

void QuickMenu::open(QPoint pointer) {
    if (anchor_) return;
    // hover() stores what it gets even while the menu is closed, so an old hit could still be
    // here.
    hovered_.reset();
    used_ = false;
    anchor_ = pointer;
    // Before the listeners run, since the host reads groups() in its own.
    readGroups();
    notifyListeners();
}

bool QuickMenu::commit() {
    if (!anchor_) return false;
    // Taken before close(), which clears both.
    const bool chosen = used_ || hovered_;
    if (!used_ && hovered_) apply(*hovered_, false);
    close();
    return chosen;
}

void QuickMenu::close() {
    if (!anchor_) return;
    anchor_.reset();
    hovered_.reset();
    used_ = false;
    notifyListeners();
}

void QuickMenu::select(PickerHit hit) {
    // The pointer still rests on the clicked entry. Without this flag, commit() would apply it
    // again and shut a panel that the click has just opened.
    used_ = true;
    apply(hit, true);
}

/// A click on the tool in hand puts it away; letting the key go over it leaves it.
void QuickMenu::apply(PickerHit hit, bool toggles) {
    // The entries may have changed since the picker was laid out, so a hit can lie past their end.
    if (hit.ring >= int(groups_.size()) || hit.index >= int(groups_[std::size_t(hit.ring)].size())) return;
    // A copy, because a change reported by the port during the calls below replaces groups_.
    const QuickMenuEntry entry = groups_[std::size_t(hit.ring)][std::size_t(hit.index)];
    if (const auto* workspace = std::get_if<AppMode>(&entry.value)) port_.enterWorkspace(*workspace);
    if (const auto* tool = std::get_if<AppTool>(&entry.value)) {
        port_.chooseTool(toggles && port_.tool() == *tool ? AppTool::select : *tool);
    }
    if (const auto* panel = std::get_if<RigPanel>(&entry.value))
        port_.openRigPanel(*panel, !port_.isRigPanelOpen(*panel));
    if (const auto* panel = std::get_if<ToolLatch>(&entry.value))
        port_.openSidePanel(*panel, !port_.isSidePanelOpen(*panel));
}

QuickMenuHost::QuickMenuHost(QuickMenu& menu, const WorkspacePort& port, QWidget& parent)
    : QWidget(&parent), menu_(menu), port_(port), changes_(menu.listen([this] { showMenu(); })) {
    hide();
    parent.installEventFilter(this);
}

bool QuickMenuHost::eventFilter(QObject* watched, QEvent* event) {
    if (watched == parentWidget() && event->type() == QEvent::Resize) {
        resize(parentWidget()->size());
        if (picker_) picker_->resize(size());
    }
    // The parent still has to handle its own resize.
    return false;
}

void QuickMenuHost::showMenu() {
    if (!menu_.anchor()) {
        hide();
        if (picker_) picker_->deleteLater();  // this may be its own click
        picker_ = nullptr;
        return;
    }
    if (!picker_) {
        // Comes before mapFromGlobal() below, which depends on where the host lies.
        setGeometry(parentWidget()->rect());
        picker_ = new RadialToolPicker(this);
        picker_->resize(size());
    }
    std::vector<PickerRings> all;
    // Every workspace is measured, so the rings keep their size when a click enters another one.
    for (const AppMode workspace : enumMembers<AppMode>()) all.push_back(ringsOf(quickMenuGroups(workspace, port_)));
    picker_->setProps({.centre = mapFromGlobal(*menu_.anchor()),
                       .rings = ringsOf(menu_.groups()),
                       .sizedFor = std::move(all),
                       .onHover = [this](std::optional<PickerHit> hit) { menu_.hover(hit); },
                       .onSelect = [this](PickerHit hit) { menu_.select(hit); },
                       .onCancel = [this] { menu_.close(); }});
    picker_->show();
    show();
    raise();
}

}  // namespace quillo
