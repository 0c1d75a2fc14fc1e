/*
 * Gives painted controls their pointer, keyboard, focus and screen reader behaviour; a subclass
 * supplies info() and paint(), and tapped() if it can be pressed. The mouse and press() both end
 * in tapped(). Events only set flags and ask for a repaint, and paintEvent() reads the flags,
 * which hold() can set to a fixed state.
 */
#include "app/ui/kit/control.h"

#include <QAccessibleWidget>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include "app/ui/kit/prepare.h"

namespace quillo {

KControl::KControl(QWidget* parent) : QWidget(parent) {
    prepareKit();
    // Makes Qt send the HoverEnter and HoverLeave events that event() turns into hovered_.
    setAttribute(Qt::WA_Hover);
}

void KControl::setTappable(bool tappable) {
    if (tappable_ == tappable) return;
    tappable_ = tappable;
    // A held control stays out of the focus chain and keeps the pressed look it was given.
    if (held_) return;
    setFocusPolicy(tappable ? Qt::StrongFocus : Qt::NoFocus);
    if (!tappable) pressed_ = false;
}

void KControl::refresh() {
    updateGeometry();
    refreshValue();
}

void KControl::refreshValue() {
    update();
    if (!QAccessible::isActive()) return;
    ControlInfo now = info();
    if (told_ && *told_ == now) return;
    // The first time there is nothing to compare with, so the state is only remembered.
    if (told_) {
        if (told_->label != now.label) {
            QAccessibleEvent event(this, QAccessible::NameChanged);
            QAccessible::updateAccessibility(&event);
        }
        // Qt wants the flags that changed here, not their new values: going from checked to
        // unchecked sets changed.checked.
        QAccessible::State changed;
        changed.checked = told_->checked != now.checked;
        changed.selected = told_->selected != now.selected;
        changed.disabled = told_->disabled != now.disabled;
        changed.checkStateMixed = told_->mixed != now.mixed;
        changed.expanded = told_->expanded != now.expanded;
        if (changed != QAccessible::State()) {
            QAccessibleStateChangeEvent event(this, changed);
            QAccessible::updateAccessibility(&event);
        }
        if (now.fraction && told_->fraction != now.fraction) {
            QAccessibleValueChangeEvent event(this, *now.fraction);
            QAccessible::updateAccessibility(&event);
        }
        if (now.number && told_->number != now.number) {
            QAccessibleValueChangeEvent event(this, now.number->value);
            QAccessible::updateAccessibility(&event);
        }
    }
    told_ = std::make_unique<ControlInfo>(std::move(now));
}

void KControl::press() {
    if (tappable_ && isEnabled()) tapped();
}

void KControl::hold(const PointerState& state) {
    held_ = true;
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setFocusPolicy(Qt::NoFocus);
    hovered_ = state.hovered;
    pressed_ = state.pressed;
    focusShown_ = state.focused;
    // Called instead of update(), so that a subclass with its own answer to hovering follows the
    // held state too.
    hoverChanged();
}

double KControl::focusRadius() const { return theme().sizes.controlRadius; }

void KControl::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    if (!isEnabled()) painter.setOpacity(kDisabledOpacity);
    paint(painter);
    // focusShown_ outlives the loss of focus, so hasFocus() must confirm it. A held control can't
    // take the focus, and there the flag alone decides.
    if (focusShown_ && (held_ || hasFocus())) paintFocused(painter);
}

void KControl::paintFocused(QPainter& painter) { paintFocus(painter, rect(), focusRadius(), theme().colors.tick); }

bool showsFocus(const QFocusEvent& event, bool shownBefore) {
    switch (event.reason()) {
        case Qt::TabFocusReason:
        case Qt::BacktabFocusReason:
        case Qt::ShortcutFocusReason: return true;
        case Qt::ActiveWindowFocusReason:
        // The focus returns to where it was when a window or popup gives it back, so the outline
        // returns only if it was there before.
        case Qt::PopupFocusReason: return shownBefore;
        default: return false;
    }
}

void paintFocus(QPainter& painter, const QRectF& rect, double radius, const QColor& color) {
    constexpr double width = 1.5;
    // A pen paints half its width to either side of the line. Moving the line in by 0.75 keeps the
    // outline inside the rectangle, and a radius of 8 becomes 7.25 to stay parallel.
    const QRectF line = rect.adjusted(width / 2, width / 2, -width / 2, -width / 2);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(color, width));
    painter.drawRoundedRect(line, std::max(0.0, radius - width / 2), std::max(0.0, radius - width / 2));
}

namespace {

bool presses(const QKeyEvent& key) {
    const bool isPressKey = key.key() == Qt::Key_Space || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    // Enter on the number pad carries KeypadModifier, so that one is allowed; with Ctrl, Shift or
    // Alt the key doesn't press.
    return isPressKey && !(key.modifiers() & ~Qt::KeypadModifier);
}

}  // namespace

bool KControl::needsKey(const QKeyEvent& key) const { return tappable_ && reachedByKeyboard() && presses(key); }

bool KControl::event(QEvent* event) {
    // Accepting the override makes Qt deliver the key as a key press instead of running a shortcut
    // bound to it.
    if (event->type() == QEvent::ShortcutOverride && needsKey(*static_cast<QKeyEvent*>(event))) event->accept();
    if (event->type() == QEvent::HoverEnter || event->type() == QEvent::HoverLeave) {
        hovered_ = event->type() == QEvent::HoverEnter;
        hoverChanged();
    }
    return QWidget::event(event);
}

void KControl::mousePressEvent(QMouseEvent* event) {
    if (!tappable_ || event->button() != Qt::LeftButton) return event->ignore();
    pressed_ = true;
    update();
}

void KControl::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || !tappable_) return event->ignore();
    const bool inside = rect().contains(event->position().toPoint());
    // Dragging out lets the press go and coming back takes it up again; only a crossing of the
    // edge repaints.
    if (std::exchange(pressed_, inside) != inside) update();
}

void KControl::mouseReleaseEvent(QMouseEvent* event) {
    if (!tappable_ || event->button() != Qt::LeftButton) return event->ignore();
    update();
    // The flag is cleared and the repaint requested before tapped(), whose handler may change the
    // control or delete it.
    if (std::exchange(pressed_, false) && rect().contains(event->position().toPoint())) tapped();
}

void KControl::keyPressEvent(QKeyEvent* event) {
    if (!presses(*event) || !tappable_) return QWidget::keyPressEvent(event);
    // Repeats of a key held down are swallowed, so it taps once.
    if (!event->isAutoRepeat()) press();
}

void KControl::focusInEvent(QFocusEvent* event) {
    focusShown_ = showsFocus(*event, focusShown_);
    QWidget::focusInEvent(event);
}

void KControl::focusOutEvent(QFocusEvent* event) {
    // focusShown_ stays as it is, since showsFocus() asks for it when the focus comes back.
    pressed_ = false;
    QWidget::focusOutEvent(event);
}

void KControl::changeEvent(QEvent* event) {
    if (event->type() == QEvent::EnabledChange || event->type() == QEvent::StyleChange) refresh();
    QWidget::changeEvent(event);
}

}  // namespace quillo
