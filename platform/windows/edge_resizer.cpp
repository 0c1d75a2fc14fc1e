/*
 * Turns mouse events near a window's border into a fitting cursor and, on a left press, into a
 * resize by the system. An event filter sees them before the window does, and edgesAt() tells
 * which edges the point touches. shown_ holds the edges that the current override cursor stands
 * for, which keeps setting and restoring in pairs.
 */
#include "platform/windows/edge_resizer.h"

#include <QCursor>
#include <QEvent>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QWindow>

namespace quillo::platform {

namespace {

Qt::CursorShape cursorFor(Qt::Edges edges) {
    if (edges == (Qt::LeftEdge | Qt::TopEdge) || edges == (Qt::RightEdge | Qt::BottomEdge)) return Qt::SizeFDiagCursor;
    if (edges == (Qt::RightEdge | Qt::TopEdge) || edges == (Qt::LeftEdge | Qt::BottomEdge)) return Qt::SizeBDiagCursor;
    return edges & (Qt::LeftEdge | Qt::RightEdge) ? Qt::SizeHorCursor : Qt::SizeVerCursor;
}

}  // namespace

Qt::Edges edgesAt(QSize window, QPoint point, int band) {
    Qt::Edges edges;
    // The left edge wins where the bands overlap: with width 8 and band 5, x = 4 lies in both.
    if (point.x() < band) {
        edges |= Qt::LeftEdge;
    } else if (point.x() >= window.width() - band) {
        edges |= Qt::RightEdge;
    }
    if (point.y() < band) {
        edges |= Qt::TopEdge;
    } else if (point.y() >= window.height() - band) {
        edges |= Qt::BottomEdge;
    }
    return edges;
}

EdgeResizer::EdgeResizer(QWindow& window, int band) : window_(window), band_(band) { window_.installEventFilter(this); }

// An override cursor holds for the whole application and would outlive the resizer.
EdgeResizer::~EdgeResizer() { showCursor({}); }

bool EdgeResizer::eventFilter(QObject* watched, QEvent* event) {
    if (watched != &window_) return false;
    switch (event->type()) {
    case QEvent::Leave:
    case QEvent::Hide:
        showCursor({});
        return false;
    case QEvent::MouseMove:
    case QEvent::MouseButtonPress: {
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        const bool fixed = window_.windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen);
        const Qt::Edges edges = fixed ? Qt::Edges() : edgesAt(window_.size(), mouse.position().toPoint(), band_);
        if (event->type() == QEvent::MouseMove) {
            // While a button is down, the pointer is in the middle of a drag, so the cursor stays
            // as it was.
            if (mouse.buttons() == Qt::NoButton) showCursor(edges);
            return false;
        }
        // The press is swallowed only if the system took up the resize; otherwise the content gets
        // it.
        return edges && mouse.button() == Qt::LeftButton && window_.startSystemResize(edges);
    }
    default:
        return false;
    }
}

// An override cursor, because the widget under the pointer has set one of its own.
void EdgeResizer::showCursor(Qt::Edges edges) {
    if (edges == shown_) return;
    if (shown_) QGuiApplication::restoreOverrideCursor();
    if (edges) QGuiApplication::setOverrideCursor(cursorFor(edges));
    shown_ = edges;
}

}  // namespace quillo::platform
