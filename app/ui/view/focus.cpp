#include "app/ui/view/focus.h"

#include <QApplication>
#include <QWidget>

namespace quillo {

void FocusNode::request(Qt::FocusReason reason) {
    if (state_->widget) state_->widget->setFocus(reason);
    else state_->wanted = reason;
}

bool FocusNode::hasFocus() const {
    const QWidget* focus = QApplication::focusWidget();
    return focus && state_->widget && (focus == state_->widget || state_->widget->isAncestorOf(focus));
}

namespace {

bool takesTab(const QWidget* widget) {
    return (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled();
}

// Children lie in the order in which their parent shows them.
void collect(const QWidget* parent, const QWidget* current, QList<QWidget*>& order) {
    for (QObject* child : parent->children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        if (!widget || widget->isWindow()) continue;
        if (widget == current || (widget->isVisible() && takesTab(widget))) order.append(widget);
        if (widget->isVisible() || widget->isAncestorOf(current)) collect(widget, current, order);
    }
}

}  // namespace

bool moveFocusInOrder(QWidget* window, bool forward) {
    QWidget* current = QApplication::focusWidget();
    QList<QWidget*> order;
    collect(window, current, order);
    const qsizetype count = order.size();
    const qsizetype at = order.indexOf(current);
    for (qsizetype step = 1; step <= count; ++step) {
        const qsizetype from = at < 0 && !forward ? 0 : at;
        QWidget* next = order[((from + (forward ? step : -step)) % count + count) % count];
        if (next == current || !next->isVisible()) continue;
        next->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}

}  // namespace quillo
