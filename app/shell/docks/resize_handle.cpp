/*
 * Turns a left press on the edge between docks into the steps of a drag, or into a tap. last_ is
 * set from press to release and marks the press as live; moved_ tells at the release which of the
 * two it was.
 */
#include "app/shell/docks/resize_handle.h"

#include <QApplication>

#include "app/ui/kit/scopes.h"

namespace quillo {

ResizeHandle::ResizeHandle(Qt::Orientation moves, Actions actions, QWidget* parent)
    : QWidget(parent), moves_(moves), actions_(std::move(actions)) {
    setCursor(moves == Qt::Horizontal ? Qt::SplitHCursor : Qt::SplitVCursor);
    setAttribute(Qt::WA_Hover);
}

int ResizeHandle::along(const QMouseEvent& event) const {
    // Global, because the handle moves with the layout during a drag, and positions inside it
    // would lose that distance.
    const QPoint at = event.globalPosition().toPoint();
    return moves_ == Qt::Horizontal ? at.x() : at.y();
}

void ResizeHandle::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    last_ = along(*event);
    moved_ = false;
    update();
}

void ResizeHandle::mouseMoveEvent(QMouseEvent* event) {
    if (!last_) return;
    const int delta = along(*event) - *last_;
    // Until the threshold is passed last_ stays put, so the first step holds the whole way: with a
    // start distance of 10, a move of 4 is held back and one of 6 reports 6.
    if (!moved_ && std::abs(delta) < QApplication::startDragDistance() / 2) return;
    moved_ = true;
    last_ = along(*event);
    if (delta) actions_.dragged(delta);
}

void ResizeHandle::mouseReleaseEvent(QMouseEvent*) {
    if (!last_) return;
    last_.reset();
    update();
    if (moved_) actions_.released();
    if (!moved_ && actions_.tapped) actions_.tapped();
}

/// A fine line between the docks while the pointer is there.
void ResizeHandle::paintEvent(QPaintEvent*) {
    if (!underMouse() && !last_) return;
    QPainter painter(this);
    const QColor color = last_ ? appThemeTokensOf(this).colors.tick : appThemeTokensOf(this).colors.border;
    // At a width of 10 the line covers columns 4 and 5.
    const QRect line = moves_ == Qt::Horizontal ? QRect(width() / 2 - 1, 0, 2, height()) : QRect(0, height() / 2 - 1, width(), 2);
    painter.fillRect(line, color);
}

}  // namespace quillo
