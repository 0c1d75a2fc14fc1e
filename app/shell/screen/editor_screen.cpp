/*
 * Arranges the main window's content by hand and keeps it on the front document. A subscription to
 * the tab manager leads to showCurrent(), which hands the front tab to the canvas, the docks and
 * the pop-out windows; a second one, to the actions that are run, scrolls the tool strips. No Qt
 * layout is involved: place() sets the geometry after each resize or style change. The first paint
 * also sets off the one-time first-frame callback.
 */
#include "app/shell/screen/editor_screen.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPainter>
#include <QTimer>

#include "app/shell/docks/pop_out_windows.h"
#include "app/shell/docks/workspace_dock_frame.h"
#include "app/shell/documents/tab_manager.h"
#include "app/shell/screen/canvas_host.h"
#include "app/shell/screen/start_page.h"
#include "app/shell/orchestrator/app_orchestrator.h"
#include "app/shell/orchestrator/text_focus.h"
#include "app/shell/tool_rack/tool_rack.h"
#include "app/ui/kit/panel_strip.h"
#include "app/ui/view/slide.h"

namespace quillo {

// The bars leave their unique_ptrs as raw pointers, and setParent() below makes this widget their
// owner. docks_ takes canvas_ and start_ by reference, so they must stay declared before it. The
// subscriptions are declared last and so end first, before the members their callbacks use.
EditorScreen::EditorScreen(Parts parts)
    : documents_(parts.docks.documents),
      windows_(parts.windows),
      titleBar_(parts.titleBar.release()),
      statusBar_(parts.statusBar.release()),
      rack_(new ToolRack(parts.docks.orchestrator, parts.bindings, this)),
      canvas_(new CanvasHost(parts.bindings, this)),
      start_(new StartPage(documents_, this)),
      docks_(new WorkspaceDockFrame(parts.docks, *canvas_, *start_, this)),
      onFirstFrame_(std::move(parts.onFirstFrame)),
      tab_(documents_.listen([this] { showCurrent(); })),
      actions_(parts.docks.orchestrator.actionRun().listen([this](AppAction action) { slideRacks(action); })) {
    for (QWidget* const bar : {titleBar_, statusBar_})
        if (bar) bar->setParent(this);
    for (QWidget* const next : {static_cast<QWidget*>(rack_), static_cast<QWidget*>(docks_), statusBar_})
        if (next) next->raise();  // Tab goes from the top to the foot
    // Qt no longer clears the background, so paintEvent() has to fill the whole rect.
    setAttribute(Qt::WA_OpaquePaintEvent);
    showCurrent();
}

EditorScreen::~EditorScreen() = default;

/// The panels of the document before are gone when this returns.
void EditorScreen::showCurrent() {
    const DocumentTabPtr& tab = documents_.front();
    // Tab news that leaves the same tab in front ends here. shown_ is weak: it doesn't keep a
    // closed tab alive, and once expired it differs from any live one.
    if (shown_.lock() == tab) return;
    shown_ = tab;
    // Going from A to B and back to A gives 1, 2, 3, so a return counts as a new session.
    const ShownSession session{tab, ++sessions_};
    canvas_->setEditor(&tab->editor);
    docks_->setSession(session);
    windows_.setSession(session);
}

/// Strips of tools and cards that have no room for all of them show the next half.
void EditorScreen::slideRacks(AppAction action) {
    if (action != AppAction::rackLeft && action != AppAction::rackRight) return;
    for (QAbstractScrollArea* const tools : rack_->findChildren<QAbstractScrollArea*>())
        slideByHalf(*tools, action == AppAction::rackRight);
    for (QWidget* const window : QApplication::topLevelWidgets())  // cards may have one of their own
        for (PanelStrip* const cards : window->findChildren<PanelStrip*>())
            slideByHalf(*cards, action == AppAction::rackRight);
}

// With row 32, gap 8, height 800 and both bars, the title bar takes 0 to 40, the rack 40 to 88,
// the docks 88 to 760 and the status bar 760 to 792, with a gap left below it.
void EditorScreen::place() {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const int row = qRound(theme.sizes.row), gap = qRound(theme.card.margin);
    int top = 0, bottom = height();
    if (titleBar_) {
        titleBar_->setGeometry(0, 0, width(), row + gap);
        top += row + gap;
    }
    if (statusBar_) {
        bottom -= row + gap;
        statusBar_->setGeometry(gap, bottom, width() - 2 * gap, row);
    }
    rack_->setGeometry(0, top, width(), row + 2 * gap);
    top += row + 2 * gap;
    docks_->setGeometry(0, top, width(), bottom - top);
}

void EditorScreen::changeEvent(QEvent* event) {
    if (event->type() == QEvent::StyleChange) place();
    QWidget::changeEvent(event);
}

/// A text field that has nothing to take back lets go of the keys.
void EditorScreen::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) unfocusTextInput();
    else QWidget::keyPressEvent(event);
}

void EditorScreen::paintEvent(QPaintEvent*) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    QPainter painter(this);
    painter.fillRect(rect(), theme.colors.bgBar);
    if (titleBar_) {
        const QRectF below(0, titleBar_->height(), width(), theme.card.borderWidth);
        painter.fillRect(below, theme.colors.borderSubtle);
    }
    // The exchange empties the member, so later paints schedule nothing. With this as context, the
    // call is dropped if the screen goes first.
    if (onFirstFrame_) QTimer::singleShot(0, this, std::exchange(onFirstFrame_, {}));  // the controls are painted too by then
}

}  // namespace quillo
