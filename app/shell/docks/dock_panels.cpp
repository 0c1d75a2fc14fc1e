/*
 * Builds the docks around the canvas, and the windows they can move to, from the workspace, its
 * stored layout and the shown tab. User actions don't change the views directly: they go to the
 * orchestrator or the window service, which the docks watch, and build then reads the new state.
 * DockPanel holds the content shared by a dock and its pop-out window, so both show the same
 * panels. A dock whose content has a window of its own counts as closed or away, so the content
 * isn't built in both places.
 */
#include "app/shell/docks/dock_panels.h"

#include <QApplication>
#include <QMouseEvent>
#include <QPainter>

#include "app/document/model/document_state.h"
#include "app/l10n/document_messages.h"
#include "app/l10n/editor_messages.h"
#include "app/l10n/stage_messages.h"
#include "app/shell/docks/multi_window_service.h"
#include "app/shell/document_tabs/document_tabs.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/docks/pop_out_title.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/hover_cell.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/overlay.h"
#include "app/ui/kit/panel_header.h"
#include "app/ui/kit/panel_strip.h"
#include "app/ui/kit/segmented.h"
#include "app/ui/kit/state_box.h"
#include "app/ui/kit/vertical_label.h"
#include "app/ui/view/boxes.h"
#include "app/ui/view/scroll_box.h"

namespace quillo {

namespace {

// Of the windows that docks can have for themselves.
constexpr QSize kLayersWindow(280, 650);
constexpr QSize kRightWindow(460, 700);
constexpr QSize kControlWindow(900, 320);

/// A click anywhere on the strip opens the dock.
View foldedDock(QString title, Callback<void()> open) {
    // Stretched, so that the whole length of the strip takes the click.
    return view<KVerticalTab>({.title = std::move(title), .onTap = std::move(open)}).align(Align::Stretch);
}

}  // namespace

// ---- All docks ----

void DockPanel::setSession(const ShownSession& session) {
    // The tab alone decides whether to rebuild, so showing the same one again costs nothing.
    if (shown_.tab == session.tab) return;
    shown_ = session;
    rebuildNow();
}

// Called from build, so that a change of workspace, layout or pop-out windows builds the dock
// again.
void DockPanel::watchWorkspace() {
    watch(with_.orchestrator);
    watch(with_.windows);
}

// Requires a tab: panelAt and controlCards check for one before they come here.
PanelTable::Session DockPanel::session() const { return {shown_.tab->editor.context(), shown_.number, shown_.tab}; }

View DockPanel::panelAt(PanelPlace place) const { return shown_.tab ? with_.panels.view(place, session()) : View(); }

View DockPanel::panelsAt(const std::vector<PanelPlace>& places) const {
    Views panels;
    for (std::size_t i = 0; i < places.size(); ++i) {
        View panel = panelAt(places[i]);
        // The first panel takes the spare height. With three places, the second and third keep
        // their own height below it.
        panels.add(i == 0 ? std::move(panel).expand() : std::move(panel));
    }
    return column(std::move(panels));
}

const WorkspaceDocks& DockPanel::docks() const { return docksOf(with_.orchestrator.workspace()); }

WorkspaceLayout DockPanel::layout() const { return with_.orchestrator.currentLayout(); }

View DockPanel::popOutButton(const QString& panel, QSize size) const {
    // Copies the panel's name and size and refers to the window service, so the click doesn't go
    // through the dock itself.
    return view<KIconButton>({.icon = "app-window",
                              .tooltip = editorMessages().popOutToWindow(),
                              .size = KIconSize::small,
                              .onTap = [&windows = with_.windows, panel, size] { windows.showPanel(panel, size); }});
}

// ---- Left ----

bool LeftDock::isOpen(const DockServices& services) {
    // Static, so that the state can be asked for without a dock at hand.
    return !services.orchestrator.currentLayout().leftCollapsed && !services.windows.isShown(pop_out::kLayers);
}

View LeftDock::build() {
    watchWorkspace();
    const ModeLeftDock dock = docks().left;
    // Goes through updateLayout, so the folding belongs to the layout and not to this widget.
    const auto setCollapsed = [this](bool collapsed) {
        with_.orchestrator.updateLayout([=](WorkspaceLayout& layout) { layout.leftCollapsed = collapsed; });
    };
    if (!isOpen(with_)) {
        const auto open = [=, this] {
            // The strip stands for two states. If the dock is folded and also has a window, the
            // first click closes the window; `leftCollapsed` is still set, so it takes a second
            // click to unfold the dock.
            if (with_.windows.isShown(pop_out::kLayers)) with_.windows.hidePanel(pop_out::kLayers);
            else setCollapsed(false);
        };
        return foldedDock(leftDockLabel(dock), open);
    }
    Views actions;
    // The cloud's left dock can't be moved to a window.
    if (dock != ModeLeftDock::cloud) actions.add(popOutButton(pop_out::kLayers, kLayersWindow));
    actions.add(view<KIconButton>({.icon = "panel-left-close",
                                   .tooltip = editorMessages().collapseDock(),
                                   .size = KIconSize::small,
                                   .onTap = [=] { setCollapsed(true); }}));
    return column({view<KPanelHeader>({.title = leftDockLabel(dock),
                                       .actions = std::move(actions),
                                       .fill = appThemeTokensOf(this).panel.headingColorLeft}),
                   leftContent().expand()});
}

View DockPanel::leftContent() const { return panelAt(placeOf(docks().left)); }

// ---- Right ----

RightDock::RightDock(const DockServices& services, QWidget* parent) : DockPanel(services, parent) {}

namespace {

// Null when the workspace doesn't offer the kind. An empty `kind` equals no entry, so it gives
// null as well.
const RightDockEntry* entryOf(const WorkspaceDocks& docks, std::optional<ModeRightPanel> kind) {
    for (const RightDockEntry& entry : docks.right)
        if (entry.kind == kind) return &entry;
    return nullptr;
}

// A fixed dock ignores the layout and shows its first entry, so `docks.right` must not be empty
// then. Otherwise null means that the dock is closed, or that the layout names a panel this
// workspace doesn't have.
const RightDockEntry* shownEntry(const WorkspaceDocks& docks, const WorkspaceLayout& layout) {
    if (docks.rightIsFixed) return &docks.right.front();
    return entryOf(docks, layout.rightPanel ? rightPanelOfId(*layout.rightPanel) : std::nullopt);
}

}  // namespace

// Tells what the dock shows, or would show once opened: the open panel, else the remembered one,
// else the first. With nothing open and the second of three remembered, it is the second. Null
// only if the workspace has no right panels.
const RightDockEntry* DockPanel::rightEntry(std::optional<ModeRightPanel> remembered) const {
    const WorkspaceDocks& docks = this->docks();
    if (docks.right.empty()) return nullptr;
    if (const RightDockEntry* const shown = shownEntry(docks, layout())) return shown;
    if (const RightDockEntry* const before = entryOf(docks, remembered)) return before;
    return &docks.right.front();
}

bool RightDock::isOpen() const {
    if (with_.windows.isShown(pop_out::kRight)) return false;
    // A fixed dock has no panel choice in the layout that could be empty, so its folding is kept
    // in a member here.
    return docks().rightIsFixed ? !fixedIsCollapsed_ : shownEntry(docks(), layout()) != nullptr;
}

void RightDock::setOpen(bool open) {
    // Found before anything changes: on closing it is the panel now shown, on opening the
    // remembered one or the first.
    const RightDockEntry* const entry = rightEntry(remembered_);
    if (!entry || open == isOpen()) return;
    if (docks().rightIsFixed) {
        fixedIsCollapsed_ = !open;
        // The flag isn't part of the layout, so the orchestrator's listeners have to be told by
        // hand.
        with_.orchestrator.notifyListeners();  // the room is another
        return;
    }
    // Must be stored before the panel is cleared, as the layout then no longer says which one to
    // bring back.
    remembered_ = entry->kind;
    with_.orchestrator.setRightPanel(open ? std::optional(QString(panelId(entry->kind))) : std::nullopt);
}

void RightDock::toggle() {
    // With the panel in its own window isOpen is false, so without this check a toggle would open
    // a panel in the layout behind the window.
    if (!with_.windows.isShown(pop_out::kRight)) setOpen(!isOpen());
}

View DockPanel::rightContent(const RightDockEntry& shown) const {
    const std::vector<RightDockEntry>& offered = docks().right;
    std::vector<KSegment<ModeRightPanel>> choices;
    for (const RightDockEntry& entry : offered) choices.push_back({entry.kind, rightPanelLabel(entry.kind)});
    const auto choose = [this](ModeRightPanel kind) { with_.orchestrator.showRightPanel(kind); };
    // The lambda refers to locals and moves `choices` out, so it has to run at once and no more
    // than once. A single panel needs no choice.
    return column({when(offered.size() > 1,
                        [&] {
                            return view<KSegmentedChoice<ModeRightPanel>>(
                                {.segments = std::move(choices), .value = shown.kind, .onChanged = choose});
                        }),
                   panelAt(shown.place).expand(), shown.foot ? panelAt(*shown.foot) : View()});
}

View RightDock::build() {
    watchWorkspace();
    // The folded strip carries the title of the panel that a click would bring back.
    const RightDockEntry* const entry = rightEntry(remembered_);
    if (!entry) return {};
    const QString title = rightPanelLabel(entry->kind);
    if (!isOpen()) {
        const auto open = [this] {
            // As on the left, a window is closed first; the layout isn't touched by that click.
            if (with_.windows.isShown(pop_out::kRight)) with_.windows.hidePanel(pop_out::kRight);
            else setOpen(true);
        };
        return foldedDock(title, open);
    }
    return column({view<KPanelHeader>({.title = title,
                                       .actions = {popOutButton(pop_out::kRight, kRightWindow),
                                                   view<KIconButton>({.icon = "panel-right-close",
                                                                      .tooltip = editorMessages().collapseDock(),
                                                                      .size = KIconSize::small,
                                                                      .onTap = [this] { setOpen(false); }})},
                                       .fill = appThemeTokensOf(this).panel.headingColorRight}),
                   rightContent(*entry).expand()});
}

// ---- Below ----

bool ControlDock::isOffered(const DockServices& services) {
    const AppMode workspace = services.orchestrator.workspace();
    if (docksOf(workspace).control.empty()) return false;
    // The image and rig workspaces have controls only for a loaded document; the others offer
    // theirs without one.
    const bool needsDocument = workspace == AppMode::image || workspace == AppMode::rig;
    return !needsDocument || services.documents.current()->context().document.layers.document();
}

// Collects the cards in the order of the workspace's control places. Some are shown by what is
// selected, some by the tool, some by switches in the bar. Tools, selection and layers are watched
// here, so whichever dock or window builds the cards follows them.
Views DockPanel::controlCards() {
    if (!shown_.tab) return {};
    EditorController& editor = shown_.tab->editor;
    watch(editor.tools());
    watch(editor.context().document.selection);
    watch(editor.context().document.layers);
    const AppTool tool = with_.orchestrator.tool();
    const AppMode workspace = with_.orchestrator.workspace();
    // The binding card stays while its own tool picks.
    const bool isBinding = workspace == AppMode::image && tool == AppTool::poseBindPick;
    // While poseBindPick is active in the image workspace this is false, so its settings don't
    // push out the binding card, which needs `hasTool` to be false.
    const bool hasTool = !isBinding && with_.panels.hasToolSettings(tool);
    const auto& layer = editor.context().document.selection;

    Views cards;
    const auto add = [&](PanelPlace place) { cards.addAt(std::uint32_t(place), panelAt(place)); };
    bool toolIsShown = false;
    const auto addTool = [&] {
        // The exchange lets the tool's card in once, even if addTool is called again. Numbers from
        // 1000 up keep tool cards apart from cards numbered by place.
        if (hasTool && !std::exchange(toolIsShown, true))
            cards.addAt(1000 + std::uint32_t(tool), with_.panels.toolSettings(tool, session()));
    };
    for (const PanelPlace place : docks().control) {
        switch (place) {
            case PanelPlace::poseLayerSection:
                add(place);
                addTool();
                break;
            // Without a tool: what the chosen layer can take part in.
            case PanelPlace::poseBinding:
            case PanelPlace::newExpression: {
                const LayerModel& layers = editor.context().document.layers;
                const LayerNode* const chosen = layer.firstId() ? layers.layerNodeById(*layer.firstId()) : nullptr;
                const bool isPose = layerAs<PoseLayerNode>(chosen) != nullptr;
                // Shows one of the two cards at most: a pose layer matches poseBinding, another
                // kind of layer matches newExpression. Active tool settings replace both.
                if (!hasTool && isPose == (place == PanelPlace::poseBinding)) add(place);
                break;
            }
            case PanelPlace::rigModelPanel:
                // This place and the next three are shown only while their switch in the
                // orchestrator is on.
                if (with_.orchestrator.isSidePanelOpen(ToolLatch::rigModel)) add(place);
                break;
            case PanelPlace::stageLightPanel:
                if (with_.orchestrator.isSidePanelOpen(ToolLatch::stageLight)) add(place);
                break;
            case PanelPlace::stageModelPanel:
                if (with_.orchestrator.isSidePanelOpen(ToolLatch::stageModel)) add(place);
                break;
            case PanelPlace::stageCollabPanel:
                if (with_.orchestrator.isSidePanelOpen(ToolLatch::stageCollab)) add(place);
                break;
            default: {
                // Relies on the rig panels standing in PanelPlace in the order of RigPanel,
                // beginning with posePanel. Two places after posePanel gives 2, so RigPanel(2)
                // decides. A place before posePanel gives a negative number and is added without a
                // switch; so is any place outside the rig workspace.
                const int panel = int(place) - int(PanelPlace::posePanel);
                const bool isRigPanel = workspace == AppMode::rig && panel >= 0 && panel < kEnumCount<RigPanel>;
                if (!isRigPanel || with_.orchestrator.isRigPanelOpen(RigPanel(panel))) add(place);
            }
        }
    }
    return cards;
}

View DockPanel::controlContent(Views cards) const {
    const AppMode workspace = with_.orchestrator.workspace();  // each has a strip of its own, which begins at its left end
    if (!cards.empty()) return view<PanelStrip>({.panels = std::move(cards)}).key(workspace);
    if (docks().control.empty()) return {};  // nor is there anything that could be opened
    return view<KEmptyState>({.icon = "sliders-horizontal", .message = editorMessages().openAPanelInTheBarAbove()});
}

// `onFirstCard` is called from build without a check, so it must not be empty.
ControlDock::ControlDock(const DockServices& services, QWidget* parent, std::function<void()> onFirstCard)
    : DockPanel(services, parent), onFirstCard_(std::move(onFirstCard)) {}

// build fills `hadCards_`. Right after a change of workspace the set would lack an answer for the
// new one, so the layout is asked for first.
bool ControlDock::hasHadCards() const {
    sizeHint();  // brings it up to date
    return hadCards_.contains(with_.orchestrator.workspace());
}

View ControlDock::build() {
    watchWorkspace();
    const ThemeTokens& theme = appThemeTokensOf(this);
    // Being away takes precedence: a folded dock with a window of its own shows the message below,
    // not the fold.
    const bool isFolded = layout().bottomMinimised && !isAway(with_);
    // `folded_` also records the state of the last build, so the widgets below are refreshed only
    // when folding really changes.
    if (isFolded != folded_.has_value()) {
        isFolded ? void(folded_.emplace(this)) : folded_.reset();
        refreshBelow(this);
    }
    // Returns before the cards are made: they are in the window, and the first card isn't reported
    // from here meanwhile.
    if (isAway(with_)) {
        const QString message = editorMessages().thisPanelHasAWindowOfItsOwn();
        return column({view<KEmptyState>({.icon = "app-window", .message = message}).minHeight(0).expand(),
                       view<KActionStrip>({.actions = {{.label = editorMessages().dockBack(),
                                                        .onTap = [this] { with_.windows.hidePanel(pop_out::kControl); }}}})});
    }
    Views cards = controlCards();
    // A workspace is added at its first card, so later cards there don't call this again.
    if (!cards.empty() && hadCards_.insert(with_.orchestrator.workspace())) onFirstCard_();
    if (isFolded) {
        // The cards are still built when folded, but the cell on top of them takes the click and
        // unfolds the dock.
        return stack({controlContent(std::move(cards)),
                      view<KHoverCell>({.label = editorMessages().controls(), .onTap = [this] { setFolded(false); }})});
    }
    // The button's column is as wide as a heading is high; paintEvent draws its dividing line at
    // the same distance from the right edge, so the two have to change together.
    return row({controlContent(std::move(cards)).expand(),
                column({.padding = {0, theme.spacing.xs / 2}, .align = Align::Center},
                       {popOutButton(pop_out::kControl, kControlWindow)})
                    .width(theme.panel.headingHeight)});
}

void ControlDock::setFolded(bool folded) {
    with_.orchestrator.updateLayout([=](WorkspaceLayout& layout) { layout.bottomMinimised = folded; });
}

// A click on the line of headings folds the dock, where no card has a use for it.
void ControlDock::mousePressEvent(QMouseEvent* event) {
    const bool isOnHeadings = event->position().y() < appThemeTokensOf(this).panel.headingHeight;
    // Drops what an earlier press may have left, so that a press elsewhere or with another button
    // can't end in a fold.
    pressedHeadings_.reset();
    if (event->button() == Qt::LeftButton && isOnHeadings && !isAway(with_)) pressedHeadings_ = event->pos();
    event->ignore();  // it ends typing too
}

void ControlDock::mouseReleaseEvent(QMouseEvent* event) {
    event->ignore();
    // Taken out at once, so one press counts for one release.
    const std::optional<QPoint> pressed = std::exchange(pressedHeadings_, std::nullopt);
    // A press that moves too far is a drag. With a drag distance of 10, 3 across and 4 down make 7
    // and still count as a click; 6 and 4 make 10 and don't.
    const bool isClick = pressed && (event->pos() - *pressed).manhattanLength() < QApplication::startDragDistance();
    if (isClick) setFolded(true);
}

/// The line of the cards' headings runs on to the end of the dock.
void ControlDock::paintEvent(QPaintEvent*) {
    if (isAway(with_)) return;
    const ThemeTokens& theme = appThemeTokensOf(this);
    const KeyedStyle& style = theme.dynamicCard.styleFor(QString());
    // Leaves the width of the pop-out button's column to the right of the line.
    const double end = width() - theme.panel.headingHeight, line = theme.card.borderWidth;
    QPainter painter(this);
    painter.fillRect(QRectF(0, 0, width(), theme.dynamicCard.horizontalHeight), style.horizontal.fill);
    painter.fillRect(QRectF(end, 0, line, height()), theme.colors.borderSubtle);
}

// Unlike a folded dock, one that is away has its cards elsewhere, so painting, clicks and build
// all ask this first.
bool ControlDock::isAway(const DockServices& services) { return services.windows.isShown(pop_out::kControl); }

// ---- In windows of their own ----

PopOutDock::PopOutDock(const DockServices& services, QString panel)
    : DockPanel(services, nullptr), panel_(std::move(panel)) {}

void PopOutDock::showEvent(QShowEvent* event) {
    DockPanel::showEvent(event);
    // build names the window too, but the stage returns from there before that, so its window gets
    // its name here.
    nameWindow();
    if (panel_ == pop_out::kStage) keepForAudience(window());
}

QString PopOutDock::title() const {
    if (panel_ == pop_out::kStage) return stageMessages().stageWindow();
    if (panel_ == pop_out::kLayers) return leftDockLabel(docks().left);
    // A window has no remembered panel to pass, so with none open in the layout it falls back to
    // the first entry.
    const RightDockEntry* const entry = rightEntry();
    if (panel_ == pop_out::kRight && entry) return rightPanelLabel(entry->kind);
    return editorMessages().controls();
}

View PopOutDock::build() {
    // Returns before watchWorkspace, as the stage doesn't change with the workspace.
    if (panel_ == pop_out::kStage) return panelAt(PanelPlace::stageWindow).expand();  // it has a title of its own
    watchWorkspace();
    // The title can change with the workspace or the chosen panel, so it is set again at each
    // build.
    nameWindow();
    View content;
    if (panel_ == pop_out::kLayers) {
        content = leftContent();
    } else if (panel_ == pop_out::kControl) {
        content = controlContent(controlCards());
    } else if (const RightDockEntry* const entry = rightEntry()) {
        content = rightContent(*entry);
    }
    return column({view<PopOutTitle>({.title = title(),
                                      .onDrag = [this] { with_.windows.startPanelDrag(panel_); },
                                      .onDockBack = [this] { with_.windows.hidePanel(panel_); }}),
                   std::move(content).expand()});
}

// ---- The centre ----

View MocapPane::build() {
    watchWorkspace();
    // A missing or unknown name in the layout falls back to the mocap view. The variable hides the
    // function `view`, hence `quillo::view` below.
    const auto view = enumFromName<RigMocapView>(layout().rigMocapView).value_or(RigMocapView::mocap);
    const auto setCollapsed = [this](bool collapsed) {
        with_.orchestrator.updateLayout([=](WorkspaceLayout& layout) { layout.rigMocapCollapsed = collapsed; });
    };
    if (layout().rigMocapCollapsed) {
        return foldedDock(mocapViewLabel(view), [=] { setCollapsed(false); });
    }
    std::vector<KSegment<RigMocapView>> choices;
    // Views without a registered panel are left out; if only one remains, no choice is shown.
    for (const RigMocapView each : enumMembers<RigMocapView>())
        if (with_.panels.has(placeOf(each))) choices.push_back({each, mocapViewLabel(each)});
    return column(
        {quillo::view<KPanelHeader>({.title = mocapViewLabel(view),
                                     .actions = {quillo::view<KIconButton>({.icon = "panel-right-close",
                                                                            .tooltip = editorMessages().collapseDock(),
                                                                            .size = KIconSize::small,
                                                                            .onTap = [=] { setCollapsed(true); }})},
                                     .fill = appThemeTokensOf(this).panel.headingColorMocap}),
         when(choices.size() > 1,
              [&] {
                  return quillo::view<KSegmentedChoice<RigMocapView>>(
                      {.segments = std::move(choices), .value = view, .onChanged = [this](RigMocapView chosen) {
                           with_.orchestrator.showMocapView(chosen);
                       }});
              }),
         panelAt(placeOf(view)).expand(), panelAt(PanelPlace::mocapTransport)});
}

CentreHeader::CentreHeader(const DockServices& services, QWidget* parent) : DockPanel(services, parent) {
    new TypedTextKeeper(*this);
}

View CentreHeader::build() {
    watchWorkspace();
    const bool hasPane = docks().hasMocapPane;
    const auto setCollapsed = [this](bool collapsed) {
        with_.orchestrator.updateLayout([=](WorkspaceLayout& layout) { layout.rigEditorCollapsed = collapsed; });
    };
    // Folding counts only beside a mocap pane. The stored flag has no effect in other workspaces,
    // where there would be no reason to hide the document tabs.
    if (hasPane && layout().rigEditorCollapsed) {
        return foldedDock(editorMessages().editor(), [=] { setCollapsed(false); });
    }
    const ThemeTokens& theme = appThemeTokensOf(this);
    return row({.gap = theme.spacing.xs, .padding = {0, 0, theme.spacing.sm, 0}, .align = Align::Center,
                .fill = theme.panel.headingColorEditor},
               {scrolling(ScrollAxis::Horizontal,
                          row({view<DocumentTabs>({.documents = &with_.documents, .quiet = true}), spring()}),
                          theme.panel.headingColorEditor)
                    .expand()
                    .align(Align::Stretch),
                when(hasPane, [&] {
                    return view<KIconButton>({.icon = "panel-left-close",
                                              .tooltip = editorMessages().collapseDock(),
                                              .size = KIconSize::small,
                                              .onTap = [=] { setCollapsed(true); }})
                        .height(theme.panel.headingHeight);
                })});
}

// A page belongs to one workspace and compares it with the current one.
bool CentrePage::isOffered() const { return with_.orchestrator.workspace() == workspace_; }

View CentrePage::build() {
    watchWorkspace();
    // Builds nothing for a workspace that isn't shown, so its panels don't exist in the meantime.
    // As build watches the orchestrator, they come back with the workspace.
    return isOffered() ? panelsAt(docks().centre) : View();
}

}  // namespace quillo
