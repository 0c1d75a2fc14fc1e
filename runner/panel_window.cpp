/*
 * Draws the border by filling the whole window with its colour and laying the view over all but
 * the rim. The window handle is made in the constructor, since the edge resizer and later calls
 * work on it.
 */
#include "runner/panel_window.h"

#include <QCloseEvent>
#include <QPainter>
#include <QWindow>

#include "platform/windows/edge_resizer.h"
#include "runner/view_widget.h"

namespace quillo {

namespace {

constexpr int kEdgeBand = 8;
constexpr int kBorder = 1;

}  // namespace

PanelWindow::PanelWindow(QSize size, QColor border, std::function<void()> closed)
    : QWidget(nullptr, Qt::Window | Qt::FramelessWindowHint),
      view_(new ViewWidget(this)),
      border_(border),
      closed_(std::move(closed)) {
    setWindowTitle(QStringLiteral("Layers"));
    // paintEvent covers the whole window, so Qt need not clear it first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMinimumSize(kSmallestWindow);
    resize(size);
    winId();  // makes the window handle
    (new platform::EdgeResizer(*windowHandle(), kEdgeBand))->setParent(this);
}

void PanelWindow::bringToFront() {
    if (isHidden()) windowHandle()->setPosition(pos());  // else the window manager finds it a new place
    show();
    raise();
    activateWindow();
}

void PanelWindow::setBorderColor(QColor color) {
    border_ = color;
    update();
}

void PanelWindow::startDrag() { windowHandle()->startSystemMove(); }

void PanelWindow::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), border_); }

void PanelWindow::resizeEvent(QResizeEvent*) {
    // A window of 300 by 200 leaves the view 298 by 198.
    view_->setGeometry(rect().adjusted(kBorder, kBorder, -kBorder, -kBorder));
}

void PanelWindow::closeEvent(QCloseEvent* event) {
    // Ignoring the event stops Qt's own closing. closed_ is called unchecked, so it must hold a
    // function.
    event->ignore();
    hide();
    closed_();
}

}  // namespace quillo
