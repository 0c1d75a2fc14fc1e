/*
 * Filters the events of a widget and turns a request for its context menu into a call with a
 * global position.
 */
#include "app/ui/view/context_menu_calls.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QWidget>

namespace quillo {

ContextMenuCalls::ContextMenuCalls(QWidget* widget) : QObject(widget) { widget->installEventFilter(this); }

bool ContextMenuCalls::eventFilter(QObject* watched, QEvent* event) {
    // Without a callback the event goes on to the widget.
    if (event->type() != QEvent::ContextMenu || !open) return false;
    const auto* call = static_cast<QContextMenuEvent*>(event);
    QPoint at = call->globalPos();
    if (call->reason() == QContextMenuEvent::Keyboard) {
        // Below what has the focus, wherever the pointer is.
        const auto* widget = static_cast<QWidget*>(watched);
        const QWidget* focus = QApplication::focusWidget();
        if (focus && widget->isAncestorOf(focus)) widget = focus;
        at = widget->mapToGlobal(QPoint(0, widget->height()));
    }
    // The call may destroy the widget and this filter with it, so no member is touched afterwards.
    open(at);
    return true;
}

}  // namespace quillo
