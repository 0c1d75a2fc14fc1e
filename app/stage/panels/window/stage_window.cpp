/*
 * Fills the stage's window with the stage view and lays a title bar over its top edge, which has
 * content only while the pointer is on it. Moving and closing the window is left to two callbacks,
 * which the content hands on to the bar. The pointer entering or leaving the content also shows or
 * hides the selection in the view.
 */
#include "app/stage/panels/window/stage_window.h"

#include <QApplication>
#include <QMouseEvent>

#include "app/l10n/stage_messages.h"
#include "app/stage/view/stage_view.h"
#include "app/ui/kit/icon_button.h"
#include "app/ui/kit/text.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr int kTitleHeight = 35;

}  // namespace

StageWindowTitleBar::StageWindowTitleBar(std::function<void()> drag, std::function<void()> close, QWidget* parent)
    : Panel(parent), drag_(std::move(drag)), close_(std::move(close)) {}

View StageWindowTitleBar::build() {
    // Only the content goes; the widget keeps its place and can still notice the pointer coming
    // back.
    if (!isHovered_) return {};
    const ThemeTokens& theme = appThemeTokensOf(this);
    QColor ground = theme.colors.bgPanel;
    ground.setAlphaF(0.9f);
    return row({.padding = {10, 0, 4, 0}, .align = Align::Center, .fill = ground},
               {view<KSizedIcon>({.icon = "monitor", .size = KIconSize::small}), space(6),
                view<KText>({.text = stageMessages().stageDragToMove()}).expand(), space(4),
                view<KIconButton>({.icon = "x",
                                   .tooltip = stageMessages().closeStage(),
                                   .size = KIconSize::small,
                                   .onTap = [this] { close_(); }}),
                space(8)})
        .height(kTitleHeight);
}

void StageWindowTitleBar::enterEvent(QEnterEvent*) {
    isHovered_ = true;
    requestRebuild();
}

void StageWindowTitleBar::leaveEvent(QEvent*) {
    isHovered_ = false;
    requestRebuild();
}

void StageWindowTitleBar::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton && isHovered_) pressedAt_ = event->position();
}

/// Not before the pointer moves: after a mere click, the window would hang on it.
void StageWindowTitleBar::mouseMoveEvent(QMouseEvent* event) {
    // A mere click can leave its position behind, so the button must still be held.
    if (!pressedAt_ || !(event->buttons() & Qt::LeftButton)) return;
    if ((event->position() - *pressedAt_).manhattanLength() < QApplication::startDragDistance()) return;
    // Cleared before the call, so that one press starts one drag at most.
    pressedAt_.reset();
    drag_();
}

// Qt stacks later siblings on top, so the view has to be created before the bar that overlaps it.
StageWindowContent::StageWindowContent(StageService& stage, StageScene& scene, BackdropVideo& video,
                                       std::function<void()> drag, std::function<void()> close)
    : view_(new StageView(stage, scene, video, StageView::Place::window, this)),
      title_(new StageWindowTitleBar(std::move(drag), std::move(close), this)) {}

void StageWindowContent::enterEvent(QEnterEvent*) { view_->setShowsSelection(true); }

void StageWindowContent::leaveEvent(QEvent*) { view_->setShowsSelection(false); }

void StageWindowContent::resizeEvent(QResizeEvent*) {
    // The view takes the whole area; the bar covers its top 35 pixels and does not push it down.
    view_->setGeometry(rect());
    title_->setGeometry(0, 0, width(), kTitleHeight);
}

}  // namespace quillo
