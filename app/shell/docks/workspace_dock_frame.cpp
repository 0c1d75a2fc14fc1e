/*
 * Lays out the docks of a workspace as cards around its centre and changes that layout when an
 * edge is dragged. Changes of layout, windows, documents, layers, size or style all end in
 * place(), which computes every rectangle anew and collects the cards that paintEvent() and
 * roundCorners() use. During a drag, place() reads the copy in dragged_ instead of the kept
 * layout; endDrag() writes the result back through the orchestrator. Nothing is placed before
 * setSession() has brought a tab.
 */
#include "app/shell/docks/workspace_dock_frame.h"

#include <QEvent>
#include <QPainter>
#include <QScreen>

#include "app/document/model/document_state.h"
#include "app/shell/docks/card_corner.h"
#include "app/shell/docks/multi_window_service.h"
#include "app/shell/docks/resize_handle.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

// How far the edges can be dragged, in logical pixels and shares of the room.
constexpr double kLeastLeft = 150, kMostLeft = 500;
// The share is of the window's width. place() can still make a side dock narrower than its least
// width when the room is too small for both.
constexpr double kLeastRight = 200, kMostRightShare = 0.85;
constexpr double kLeastSplit = 0.15, kMostSplit = 0.85;
// kLeastControl is also the height while the dock is in its own window, or has had no cards yet.
// The share is of the screen's height.
constexpr double kLeastControl = 100, kMostControlShare = 0.8;

// Of each pane in the centre: the docks beside it give way first. In a very narrow window both sides have half.
constexpr int kLeastPane = 300;

// The same as long as nobody has chosen widths for the docks, which keep enough for their panels.
constexpr int kUsualPane = 400, kEnoughForDocks = 500;

}  // namespace

// The control dock's callback is queued, so place() runs from the event loop and not in the middle
// of whatever the dock is doing when it calls.
WorkspaceDockFrame::WorkspaceDockFrame(const DockServices& services, QWidget& canvas, QWidget& start, QWidget* parent)
    : QWidget(parent),
      with_(services),
      canvas_(canvas),
      start_(start),
      left_(new LeftDock(services, this)),
      right_(new RightDock(services, this)),
      control_(new ControlDock(services, this,
                               [this] { QMetaObject::invokeMethod(this, &WorkspaceDockFrame::place, Qt::QueuedConnection); })),
      mocap_(new MocapPane(services, this)),
      header_(new CentreHeader(services, this)) {
    canvas_.setParent(this);
    start_.setParent(this);
    // Tab goes from left to right, then below.
    for (QWidget* const next : {static_cast<QWidget*>(left_), static_cast<QWidget*>(header_), &canvas_, &start_}) next->raise();
    // Created between the two rounds of raising, so the pages come after the start page and before
    // the mocap pane in the order of the children.
    for (const AppMode workspace : enumMembers<AppMode>())
        if (!docksOf(workspace).centre.empty()) pages_.push_back(new CentrePage(services, workspace, this));
    for (QWidget* const next : {static_cast<QWidget*>(mocap_), static_cast<QWidget*>(right_), static_cast<QWidget*>(control_)})
        next->raise();
    // Each Edge needs its handle: place() goes through all of handles_, and the array has no null
    // entries to skip.
    const auto add = [this](Edge edge, Qt::Orientation moves, std::function<void()> tapped = {}) {
        handles_[std::size_t(edge)] = new ResizeHandle(
            moves, {[=, this](int delta) { drag(edge, delta); }, [this] { endDrag(); }, std::move(tapped)}, this);
    };
    add(Edge::left, Qt::Horizontal);
    add(Edge::right, Qt::Horizontal);
    add(Edge::split, Qt::Horizontal);
    add(Edge::control, Qt::Vertical, [this] {
        with_.orchestrator.updateLayout([](WorkspaceLayout& layout) { layout.bottomMinimised = !layout.bottomMinimised; });
    });
    listeners_.listen(with_.orchestrator, [this] { place(); });
    listeners_.listen(with_.windows, [this] { place(); });
    listeners_.listen(with_.documents, [this] { place(); });  // what was being opened may have brought no drawing
    listeners_.listen(with_.orchestrator.rightPanelToggles(), [this] { right_->toggle(); });
    // Tells the orchestrator which dock actions concern a dock that is now shown in its own
    // window.
    with_.orchestrator.setDocksAway([&windows = with_.windows](AppAction action) {
        return (action == AppAction::panelLeft && windows.isShown(pop_out::kLayers)) ||
               (action == AppAction::panelBottom && windows.isShown(pop_out::kControl));
    });
}

WorkspaceDockFrame::~WorkspaceDockFrame() = default;

// A session with another tab must really have one, as its document is listened to here. Assigning
// document_ replaces the subscription to the former tab's layers.
void WorkspaceDockFrame::setSession(const ShownSession& session) {
    if (session.tab == shown_.tab) return;
    shown_ = session;
    for (DockPanel* dock : {static_cast<DockPanel*>(left_), static_cast<DockPanel*>(right_), static_cast<DockPanel*>(control_),
                            static_cast<DockPanel*>(mocap_), static_cast<DockPanel*>(header_)})
        dock->setSession(session);
    for (CentrePage* const page : pages_) page->setSession(session);
    document_ = session.tab->editor.context().document.layers.listen([this] { place(); });
    place();
}

// ---- Where everything lies ----

/// The room inside a dock's card.
QRect WorkspaceDockFrame::card(QWidget& dock, const QRect& rect) {
    const int line = qRound(appThemeTokensOf(this).card.borderWidth);
    // The outer rectangle is kept for painting, while the dock gets the part inside the border:
    // with a border of 1, a card of 200 by 100 leaves 198 by 98. Otherwise the dock would cover
    // the border.
    cards_.push_back(rect);
    const QRect inner = rect.adjusted(line, line, -line, -line);
    dock.setGeometry(inner);
    dock.show();
    return inner;
}

/// Until the artist chooses another, it leaves the drawing half of the room, and most while nothing was opened in it.
double WorkspaceDockFrame::controlHeight(const WorkspaceLayout& layout, int room) const {
    const QString workspace = modeName(with_.orchestrator.workspace());
    // A height equal to the default counts as not chosen. The caller limits the result to the room
    // there is.
    if (layout.bottomHeight != defaultLayoutOf(workspace).bottomHeight) return layout.bottomHeight;
    return control_->hasHadCards() ? std::min(layout.bottomHeight, room / 2.0) : kLeastControl;
}

// Cuts the cards off `room` one after the other: the control dock along the whole bottom, then
// left, right and the mocap pane; the centre gets what is left. The order matters, since each step
// measures from the edges that the former ones moved.
void WorkspaceDockFrame::place() {
    if (!shown_.tab || size().isEmpty()) return;
    const ThemeTokens& theme = appThemeTokensOf(this);
    const WorkspaceLayout layout = dragged_ ? *dragged_ : with_.orchestrator.currentLayout();
    const WorkspaceDocks& docks = docksOf(with_.orchestrator.workspace());
    const int gap = qRound(theme.card.margin);
    const int strip = qRound(theme.panel.headingHeight + 2 * theme.card.borderWidth);
    const int reach = ResizeHandle::kThickness / 2;
    cards_.clear();
    QRect room = rect().adjusted(gap, 0, -gap, -gap);

    const bool hasControl = ControlDock::isOffered(with_);
    const bool isAway = ControlDock::isAway(with_);
    control_->setVisible(hasControl);
    handle(Edge::control).setVisible(hasControl && !isAway);
    if (hasControl) {
        // Keeps 160 pixels above the dock, but never makes it lower than its heading: in a room
        // 400 high it gets 240 at most.
        const int most = std::max(room.height() - 160, strip);
        const int height = std::min(isAway                    ? int(kLeastControl)
                                    : layout.bottomMinimised ? strip
                                                             : qRound(controlHeight(layout, room.height())),
                                    most);
        // QRect::bottom() and right() name the last pixel inside, hence the 1 that is added or
        // taken off here and below.
        const QRect rect(room.left(), room.bottom() + 1 - height, room.width(), height);
        card(*control_, rect);
        // Centred on the gap: with a gap of 8 and the card's top at 300, the handle covers 291 to
        // 300 and so reaches a little over both neighbours.
        handle(Edge::control).setGeometry(rect.left(), rect.top() - gap / 2 - reach, rect.width(), ResizeHandle::kThickness);
        room.setBottom(rect.top() - gap - 1);
    }

    const bool leftIsOpen = LeftDock::isOpen(with_), rightIsOpen = !docks.right.empty() && right_->isOpen();
    const bool hasPane = docks.hasMocapPane;
    const bool bothOpen = hasPane && !layout.rigEditorCollapsed && !layout.rigMocapCollapsed;
    const WorkspaceLayout usual = defaultLayoutOf(modeName(with_.orchestrator.workspace()));
    const bool isUsual = layout.leftWidth == usual.leftWidth && layout.rightWidth == usual.rightWidth;
    const int panes = (bothOpen ? 2 : 1) * (isUsual ? kUsualPane : kLeastPane), half = room.width() / 2;
    // What both side docks may have together. With chosen widths and one pane, a room of 1000
    // gives max(700, 500) = 700; with the usual widths and two panes it gives max(200, 500) = 500.
    const double given = std::max(room.width() - panes, isUsual ? std::min(kEnoughForDocks, half) : half);
    double leftWidth = leftIsOpen ? layout.leftWidth : 0, rightWidth = rightIsOpen ? layout.rightWidth : 0;
    // The right dock gives way first, down to its least width, then the left one. With 700 given,
    // 450 and 400 become 450 and 250. A closed dock has width 0 and stays at it.
    rightWidth = std::min(rightWidth, std::max(given - leftWidth, kLeastRight));
    leftWidth = std::min(leftWidth, std::max(given - rightWidth, kLeastLeft));
    // Where even the least widths don't fit, both shrink alike: 300 given for 150 and 200 makes
    // 129 and 171. The 1.0 avoids a division by zero when both are closed.
    const double share = std::min(1.0, given / std::max(leftWidth + rightWidth, 1.0));

    const QRect left(room.left(), room.top(), leftIsOpen ? qRound(share * leftWidth) : strip, room.height());
    card(*left_, left);
    handle(Edge::left).setVisible(leftIsOpen);
    handle(Edge::left).setGeometry(left.right() + 1 + gap / 2 - reach, left.top(), ResizeHandle::kThickness, left.height());
    room.setLeft(left.right() + 1 + gap);

    right_->setVisible(!docks.right.empty());
    handle(Edge::right).setVisible(rightIsOpen);
    if (!docks.right.empty()) {
        const int width = rightIsOpen ? qRound(share * rightWidth) : strip;
        const QRect right(room.right() + 1 - width, room.top(), width, room.height());
        card(*right_, right);
        handle(Edge::right).setGeometry(right.left() - gap / 2 - reach, right.top(), ResizeHandle::kThickness, right.height());
        room.setRight(right.left() - gap - 1);
    }

    mocap_->setVisible(hasPane);
    handle(Edge::split).setVisible(bothOpen);
    QRect centre = room;
    if (hasPane) {
        const int width = room.width() - gap;
        // The split divides the room without the gap: 808 with a gap of 8 and a split of 0.5 gives
        // 400 each. A folded pane keeps a strip and leaves the rest to the other; with both
        // folded, each is a strip.
        int first = qRound(width * std::clamp(layout.rigSplit, kLeastSplit, kMostSplit));
        if (layout.rigMocapCollapsed) first = width - strip;
        if (layout.rigEditorCollapsed) first = strip;
        const int second = layout.rigMocapCollapsed ? strip : width - first;
        centre.setWidth(first);
        const QRect pane(centre.right() + 1 + gap, room.top(), second, room.height());
        card(*mocap_, pane);
        handle(Edge::split).setGeometry(pane.left() - gap / 2 - reach, pane.top(), ResizeHandle::kThickness, pane.height());
    }
    placeCentre(centre);
    roundCorners();
    // After roundCorners(), whose new corners would otherwise lie above the handles, and above the
    // docks that the handles overlap.
    for (ResizeHandle* const each : handles_) each->raise();
    update();
}

// Corners are reused and only added to, four for each card: number 6 is the bottom left corner of
// the second card. Those beyond the present cards are hidden.
void WorkspaceDockFrame::roundCorners() {
    while (corners_.size() < 4 * cards_.size()) corners_.push_back(new CardCorner(this));
    for (std::size_t i = 0; i < corners_.size(); ++i) {
        if (i / 4 < cards_.size()) {
            corners_[i]->placeAt(cards_[i / 4], Qt::Corner(i % 4));
        } else {
            corners_[i]->hide();
        }
    }
}

void WorkspaceDockFrame::placeCentre(const QRect& centre) {
    const WorkspaceDocks& docks = docksOf(with_.orchestrator.workspace());
    const bool isPage = !docks.centre.empty();
    header_->setVisible(!isPage);
    for (CentrePage* const page : pages_) {
        if (page->isOffered()) card(*page, centre);
        else page->hide();
    }

    const bool isFolded = docks.hasMocapPane && with_.orchestrator.currentLayout().rigEditorCollapsed;
    // While a file is being opened the canvas stays, so the start page doesn't show in between.
    const bool isEmpty = shown_.tab->isEmpty() && !shown_.tab->isOpening;
    canvas_.setVisible(!isPage && !isFolded && !isEmpty);
    start_.setVisible(!isPage && !isFolded && isEmpty);
    if (isPage) return;
    // Header and canvas share one card. The header first fills all of it, which is what a folded
    // editor keeps as its strip; otherwise it is cut to the heading's height and the canvas or
    // start page goes below.
    QRect inner = card(*header_, centre);
    if (isFolded) return;
    const int heading = qRound(appThemeTokensOf(this).panel.headingHeight);
    header_->resize(inner.width(), heading);
    inner.setTop(inner.top() + heading);
    (isEmpty ? start_ : canvas_).setGeometry(inner);
}

// ---- Dragging ----

void WorkspaceDockFrame::drag(Edge edge, int delta) {
    if (!dragged_) {
        dragged_ = with_.orchestrator.currentLayout();
        // A dock may have less room than it was given: it moves from where it is seen.
        const double lines = 2 * appThemeTokensOf(this).card.borderWidth;
        const bool isBeside = edge == Edge::left || edge == Edge::right;
        // Both widths are taken from the screen, with the border that card() took off. If 400 is
        // kept but 300 is seen, a step of -10 leads to 290, not 390.
        if (isBeside && LeftDock::isOpen(with_)) dragged_->leftWidth = left_->width() + lines;
        if (isBeside && !right_->isHidden() && right_->isOpen()) dragged_->rightWidth = right_->width() + lines;
        if (edge == Edge::control) dragged_->bottomHeight = control_->height() + lines;
    }
    WorkspaceLayout& layout = *dragged_;
    switch (edge) {
        case Edge::left: layout.leftWidth = std::clamp(layout.leftWidth + delta, kLeastLeft, kMostLeft); break;
        // A step to the right makes this dock narrower, hence the minus. The upper limit is kept
        // from falling below the lower one, which std::clamp requires.
        case Edge::right:
            layout.rightWidth =
                std::clamp(layout.rightWidth - delta, kLeastRight, std::max(kMostRightShare * window()->width(), kLeastRight));
            break;
        case Edge::split: {
            // Measured on screen each time, so it relies on the place() that ended the former
            // step. With 800 from the header's left to the pane's right and a header of 400, a
            // step of 40 gives 0.55.
            const double room = header_->parentWidget() ? mocap_->geometry().right() - header_->geometry().left() : 0;
            if (room > 0) layout.rigSplit = std::clamp((header_->width() + delta) / room, kLeastSplit, kMostSplit);
            break;
        }
        case Edge::control:
            // Dragging unfolds the dock. It starts from the height of its strip, which the clamp
            // lifts to at least kLeastControl.
            layout.bottomMinimised = false;
            layout.bottomHeight =
                std::clamp(layout.bottomHeight - delta, kLeastControl, kMostControlShare * screen()->geometry().height());
            break;
    }
    place();
}

/// Only the place where an edge was let go is kept.
void WorkspaceDockFrame::endDrag() {
    if (!dragged_) return;
    // Emptied before the update, so that place() goes back to the kept layout. Only the fields a
    // drag can change are copied; others may have changed meanwhile.
    const WorkspaceLayout dragged = *std::exchange(dragged_, std::nullopt);
    with_.orchestrator.updateLayout([&](WorkspaceLayout& layout) {
        layout.leftWidth = dragged.leftWidth;
        layout.rightWidth = dragged.rightWidth;
        layout.rigSplit = dragged.rigSplit;
        layout.bottomHeight = dragged.bottomHeight;
        layout.bottomMinimised = dragged.bottomMinimised;
    });
}

// ---- The cards ----

void WorkspaceDockFrame::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const ThemeTokens& theme = appThemeTokensOf(this);
    for (const QRect& card : cards_)  // with sharp corners, which is much faster: a CardCorner lies over each
        paintBox(painter, card, theme.colors.bgPanel, theme.colors.borderSubtle, theme.card.borderWidth, 0);
}

void WorkspaceDockFrame::changeEvent(QEvent* event) {
    // Gaps, strips and borders come from the theme, so new tokens need a new layout.
    if (event->type() == QEvent::StyleChange) place();
    QWidget::changeEvent(event);
}

}  // namespace quillo
