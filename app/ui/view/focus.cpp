/*
 * Moves the keyboard focus through a window in the order of its widget tree. moveFocusInOrder()
 * finds the ring that bounds the walk, lets collect() list what Tab can reach there and steps from
 * the focused control to a neighbour, wrapping at the ends. Groups, current children and rings are
 * marks on widgets, kept in one static set and in dynamic properties, and are read anew on each
 * move. A control that lost the focus by being hidden or disabled takes a path of its own, in
 * which the window may hold the focus until the next Tab.
 */
#include "app/ui/view/focus.h"

#include <algorithm>

#include <QApplication>
#include <QPointer>
#include <QSet>
#include <QWidget>

#include "app/ui/view/scroll_box.h"

namespace quillo {

// Without a widget only the reason is kept, so a later request replaces an earlier one.
void FocusNode::request(Qt::FocusReason reason) {
    if (state_->widget) state_->widget->setFocus(reason);
    else state_->wanted = reason;
}

// A control made of several widgets has the focus also when one of its inner widgets holds it.
bool FocusNode::hasFocus() const {
    const QWidget* focus = QApplication::focusWidget();
    return focus && state_->widget && (focus == state_->widget || state_->widget->isAncestorOf(focus));
}

namespace {

constexpr char kCurrent[] = "quilloCurrent";

QSet<const QWidget*>& focusGroups() {
    static QSet<const QWidget*> groups;
    return groups;
}

}  // namespace

// The set holds bare addresses. The entry has to go with the group, or a later widget at the same
// address would count as a group too.
FocusGroup::FocusGroup(QWidget* owner) : owner_(owner) { focusGroups().insert(owner); }
FocusGroup::~FocusGroup() { focusGroups().remove(owner_); }
bool FocusGroup::isAt(const QWidget* widget) { return focusGroups().contains(widget); }

void FocusGroup::setCurrent(QWidget* child, bool current) {
    if (child->property(kCurrent).toBool() != current) child->setProperty(kCurrent, current);
}

namespace {

constexpr char kKeepsFocus[] = "quilloKeepsFocus";

// The nearest marked widget above the focus wins, so rings may be nested. Without a focused widget
// the window is the ring.
QWidget* focusRing(QWidget* window, QWidget* from) {
    for (QWidget* widget = from; widget; widget = widget->parentWidget()) {
        if (widget->property(kKeepsFocus).toBool()) return widget;
    }
    return window;
}

// A widget with a focus proxy is left out, since the focus would land on the proxy, which is
// listed by itself if it qualifies.
bool takesTab(const QWidget* widget) {
    return (widget->focusPolicy() & Qt::TabFocus) && !widget->focusProxy() && widget->isEnabled();
}

bool takesTabWithin(const QWidget* child) {
    const QList<QWidget*> all = child->findChildren<QWidget*>();
    return takesTab(child) || std::any_of(all.begin(), all.end(), takesTab);
}

bool isCurrentWithin(const QWidget* child) {
    const auto current = [](const QWidget* widget) { return widget->property(kCurrent).toBool(); };
    const QList<QWidget*> all = child->findChildren<QWidget*>();
    return current(child) || std::any_of(all.begin(), all.end(), current);
}

// The one child of a group that Tab sees: where the focus is, or where it enters.
const QWidget* openChild(const QWidget* group, const QWidget* focus) {
    const QWidget* first = nullptr;
    const QWidget* current = nullptr;
    for (const QObject* object : group->children()) {
        const auto* child = qobject_cast<const QWidget*>(object);
        if (!child) continue;
        // This comes before the test for visibility: a child that holds the focus stays the open
        // one even while it is being hidden.
        if (focus && (child == focus || child->isAncestorOf(focus))) return child;
        if (!child->isVisible() || !takesTabWithin(child)) continue;
        if (!first) first = child;
        if (!current && isCurrentWithin(child)) current = child;
    }
    return current ? current : first;
}

// Children lie in the order in which their parent shows them.
void collect(const QWidget* parent, const QWidget* current, QList<QWidget*>& order) {
    const bool group = FocusGroup::isAt(parent);
    const QWidget* only = group ? openChild(parent, current) : nullptr;
    for (QObject* child : parent->children()) {
        auto* widget = qobject_cast<QWidget*>(child);
        if (!widget || widget->isWindow() || (group && widget != only)) continue;
        // The current control is listed even when it is hidden or disabled, because its place
        // tells where the next step begins. For the same reason the walk goes down into a hidden
        // widget that contains it.
        if (widget == current || (widget->isVisible() && takesTab(widget))) order.append(widget);
        if (widget->isVisible() || widget->isAncestorOf(current)) collect(widget, current, order);
    }
}

/// Where the focus goes when a child of a group goes with it: to a child that stays.
QWidget* remainingInGroup(const QWidget* left) {
    for (const QWidget* above = left->parentWidget(); above; above = above->parentWidget()) {
        const QWidget* const child = FocusGroup::isAt(above) && above->isVisible() ? openChild(above, nullptr) : nullptr;
        if (!child) continue;
        if (takesTab(child)) return const_cast<QWidget*>(child);
        for (QWidget* control : child->findChildren<QWidget*>())
            if (control->isVisible() && takesTab(control)) return control;
    }
    return nullptr;
}

}  // namespace

void keepFocusInside(QWidget* widget) { widget->setProperty(kKeepsFocus, true); }

bool moveFocusInOrder(QWidget* window, bool forward) {
    static QPointer<QWidget> goesOnAt;  // where Tab goes after the control that had the focus went away
    QWidget* current = QApplication::focusWidget();
    QWidget* const ring = focusRing(window, current);
    // The ring holds the focus in place of a control that went away. Forward goes straight to the
    // remembered control; backward only starts from it, and so reaches the one before it.
    if (current == ring && goesOnAt && goesOnAt->isVisible() && ring->isAncestorOf(goesOnAt)) {
        current = goesOnAt;
        if (forward) {
            current->setFocus(Qt::TabFocusReason);
            bringIntoSight(current);
            return true;
        }
    }
    QList<QWidget*> order;
    collect(ring, current, order);
    const qsizetype count = order.size();
    const qsizetype at = order.indexOf(current);
    // Qt also comes here when the focused control is hidden or disabled. Nobody pressed Tab then, so no other control may
    // take the next key; only a dialog passes it on, to its next button.
    const bool isLeft = current && !current->isVisible();
    const bool isPassedOn = isLeft || (current && !current->isEnabled());
    const bool waits = isPassedOn && ring->isWindow();
    const Qt::FocusReason reason = isLeft    ? Qt::PopupFocusReason
                                   : forward ? Qt::TabFocusReason
                                             : Qt::BacktabFocusReason;
    QWidget* next = isLeft ? remainingInGroup(current) : nullptr;
    for (qsizetype step = 1; !next && step <= count; ++step) {
        // When the current control is not in the list, at is -1: forward then begins at index 0,
        // and backward, counted from 0, at the last.
        const qsizetype from = at < 0 && !forward ? 0 : at;
        // The second modulo lifts negative remainders: of 3 controls, one step back from index 0
        // gives -1 % 3 + 3 = 2.
        QWidget* const beside = order[((from + (forward ? step : -step)) % count + count) % count];
        if (beside == current || !beside->isVisible()) continue;
        if (isPassedOn && !waits && beside->testAttribute(Qt::WA_InputMethodEnabled)) continue;  // it would take text
        next = beside;
    }
    if (!next) return false;
    // The window itself takes the focus, so keys typed now reach no other control, and the next
    // Tab goes on at the remembered one.
    if (waits) {
        goesOnAt = next;
        next = ring;
    }
    next->setFocus(reason);
    if (!isPassedOn) bringIntoSight(next);
    return true;
}

}  // namespace quillo
