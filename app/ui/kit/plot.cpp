/*
 * Turns mouse, wheel and key events on a painted area into callbacks. A press is remembered in
 * press_ and becomes either a tap on release or, past a threshold, a drag; wheel notches and arrow
 * keys go through step(), which groups them until a pause, a press, a key or the loss of focus
 * ends the group. Callbacks may destroy the plot, so handlers that go on after one hold a QPointer
 * and check it before touching members.
 */
#include "app/ui/kit/plot.h"

#include <QKeyEvent>
#include <QPointer>

#include "app/ui/kit/value_control.h"

namespace quillo {

namespace {

// Counted anew from each step: three quick notches give one start, three onWheel calls and one
// end, 500 ms after the last.
constexpr int kPauseAfterSteps = 500;  // ms

std::optional<QPointF> directionOf(int key) {
    switch (key) {
        case Qt::Key_Left: return QPointF(-1, 0);
        case Qt::Key_Right: return QPointF(1, 0);
        case Qt::Key_Up: return QPointF(0, -1);
        case Qt::Key_Down: return QPointF(0, 1);
        default: return std::nullopt;
    }
}

}  // namespace

QPointF PlotPoint::share() const {
    const auto unit = [](double position, double length) {
        // At 30 of 120 pixels this is 0.25; a drag that has left the plot at -5 gives 0, and a
        // plot without extent gives 0 instead of dividing by it.
        return length > 0 ? std::clamp(position / length, 0.0, 1.0) : 0;
    };
    return {unit(at.x(), size.width()), unit(at.y(), size.height())};
}

bool PlotPoint::isNear(const QPointF& share, double pixels) const {
    // The share is turned back into pixels, so the reach is a circle even where the plot is much
    // wider than high.
    return std::hypot(at.x() - share.x() * size.width(), at.y() - share.y() * size.height()) < pixels;
}

KPlot::KPlot(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding); }

void KPlot::setProps(Props next) {
    // Compared before next is moved into props_ below.
    const bool sizeDiffers = props_.size != next.size || props_.square != next.square;
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    const bool seen = painting_.set(std::move(next.painting));
    // set() stands first in the condition: after ||, a changed label would keep the new value text
    // from being stored.
    const bool told = valueText_.set(std::move(next.valueText)) || props_.label != next.label;
    props_ = std::move(next);
    // With arrow keys or Delete the plot is also reached by Tab; with dragging alone, only by a
    // click.
    const Qt::FocusPolicy policy = props_.onArrowKey || props_.onDelete ? Qt::StrongFocus
                                   : canDrag()                          ? Qt::ClickFocus  // for Escape
                                                                        : Qt::NoFocus;
    if (focusPolicy() != policy) setFocusPolicy(policy);
    if (sizeDiffers || told) refresh();
    else if (seen) update();
}

ControlInfo KPlot::info() const {
    const QString& value = valueText_.get();
    return {.role = QAccessible::Canvas,
            .label = value.isEmpty() ? props_.label : QStringLiteral("%1, %2").arg(props_.label, value)};
}

QSize KPlot::sizeHint() const { return props_.size.isValid() ? props_.size : QSize(120, 90); }
QSize KPlot::minimumSizeHint() const { return sizeHint().boundedTo({40, 18}); }

// Both the painting and the points handed to callbacks use this size, so a share matches what is
// drawn there.
QSizeF KPlot::area() const {
    if (!props_.square) return size();
    const double side = std::min(width(), height());
    return {side, side};
}

PlotPoint KPlot::pointAt(const QPointF& position, Qt::KeyboardModifiers modifiers) const {
    return {position, area(), modifiers};
}

void KPlot::paint(QPainter& painter) {
    painter.setClipRect(QRectF({}, area()));
    painting_.get().paint(painter, area(), theme());
}

/// A square leaves what it can't use to its neighbours.
void KPlot::resizeEvent(QResizeEvent* event) {
    // The width may not exceed the height, but never falls below the minimum hint: at a height of
    // 10 it is still 40 for the default size.
    if (props_.square) setMaximumWidth(std::max(height(), minimumSizeHint().width()));
    KControl::resizeEvent(event);
}

bool KPlot::event(QEvent* event) {
    wheel_.watch(*event);
    // Accepting this makes Qt deliver the key as a press instead of triggering a shortcut. Escape
    // is claimed only while there is something to take back, so otherwise it still closes a
    // dialog, for example.
    if (event->type() == QEvent::ShortcutOverride) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        const bool ours = (props_.onArrowKey && directionOf(key)) || (props_.onDelete && key == Qt::Key_Delete) ||
                          (key == Qt::Key_Escape && (dragging_ || stepping_));
        if (ours) event->accept();
    }
    if (event->type() == QEvent::HoverMove || event->type() == QEvent::HoverLeave) {
        std::optional<PlotPoint> point;
        if (event->type() == QEvent::HoverMove) {
            const auto& hover = static_cast<QHoverEvent&>(*event);
            point = pointAt(hover.position(), hover.modifiers());
            // During a drag the cursor stays as it was, whatever the pointer passes over.
            if (props_.cursorAt && !dragging_) setCursor(props_.cursorAt(*point));
        }
        const QPointer<KPlot> alive(this);
        props_.onHover(point);
        if (!alive) return true;
    }
    return KControl::event(event);
}

void KPlot::mousePressEvent(QMouseEvent* event) {
    const bool secondary = event->button() == Qt::RightButton && props_.onSecondaryTap;
    if (secondary) return props_.onSecondaryTap(pointAt(event->position(), event->modifiers()));
    if (event->button() != Qt::LeftButton || !(canDrag() || props_.onTap || props_.onDoubleTap)) return event->ignore();
    const QPointer<KPlot> alive(this);
    // Open steps are closed first, so that they and the gesture that begins here remain separate
    // changes.
    endSteps(true);
    if (alive) press_ = event->position();
}

void KPlot::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || !press_ || !canDrag()) return event->ignore();
    const QPointF moved = event->position() - *press_;
    const QPointer<KPlot> alive(this);
    if (!dragging_) {
        if (std::hypot(moved.x(), moved.y()) < kDragThreshold) return;
        dragging_ = true;
        // Starts at the press and not where the threshold was passed, so the first pixels of the
        // movement aren't lost; the onDrag below then brings it to the pointer.
        props_.onDragStart(pointAt(*press_, event->modifiers()));
    }
    // The start callback may also have ended the drag, for instance by hiding the plot.
    if (alive && dragging_) props_.onDrag(pointAt(event->position(), event->modifiers()));
}

void KPlot::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    if (dragging_) return endDrag(true);
    const auto press = std::exchange(press_, std::nullopt);
    // Reported where the button went down, so a slight slip doesn't move the tap.
    if (press) props_.onTap(pointAt(*press, event->modifiers()));
}

void KPlot::mouseDoubleClickEvent(QMouseEvent* event) {
    // Without a callback for double taps the second press is an ordinary one, so quick taps each
    // count.
    if (event->button() != Qt::LeftButton || !props_.onDoubleTap) return mousePressEvent(event);
    props_.onDoubleTap(pointAt(event->position(), event->modifiers()));
}

void KPlot::endDrag(bool keep) {
    // Cleared even when no drag is open, so that a later release isn't taken for a tap.
    press_.reset();
    // The flag falls before the callback runs; if that hides the plot, the drag isn't ended twice.
    if (!std::exchange(dragging_, false)) return;
    if (keep) props_.onDragEnd();
    else props_.onDragCancel();
}

void KPlot::step(const std::function<void()>& tell) {
    const QPointer<KPlot> alive(this);
    if (!std::exchange(stepping_, true)) props_.onStepsStart();
    if (!alive) return;
    // Started before tell(), after which the plot may be gone.
    pause_.start(kPauseAfterSteps, this);
    tell();
}

void KPlot::endSteps(bool keep) {
    pause_.stop();
    if (!std::exchange(stepping_, false)) return;
    if (keep) props_.onStepsEnd();
    else props_.onStepsCancel();
}

void KPlot::wheelEvent(QWheelEvent* event) {
    const auto notches = props_.onWheel && !dragging_ ? wheel_.take(*event) : std::nullopt;
    if (!notches) return event->ignore();
    event->accept();
    const PlotPoint point = pointAt(event->position(), event->modifiers());
    // The lambda owns copies of the callback and point, so they outlast a change of props in
    // onStepsStart. Zero notches are accepted but report nothing, which keeps the turn from going
    // on to the parent.
    if (*notches != 0) step([call = props_.onWheel, point, count = *notches] { call(point, count); });
}

void KPlot::keyPressEvent(QKeyEvent* event) {
    const auto direction = directionOf(event->key());
    // While dragging, arrow keys fall through to the base class and can't open steps inside the
    // drag.
    if (props_.onArrowKey && direction && !dragging_) {
        return step([call = props_.onArrowKey, direction, held = event->modifiers()] { call(*direction, held); });
    }
    switch (event->key()) {
        // Takes back the drag or the steps; with neither open the key goes on to the base class.
        case Qt::Key_Escape:
            if (dragging_) return endDrag(false);
            if (stepping_) return endSteps(false);
            break;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (stepping_) return endSteps(true);
            break;
        case Qt::Key_Delete:
        case Qt::Key_Backspace:
            if (props_.onDelete) return props_.onDelete();
            break;
        default: break;
    }
    KControl::keyPressEvent(event);
}

void KPlot::focusOutEvent(QFocusEvent* event) {
    const QPointer<KPlot> alive(this);
    // Leaving the plot keeps the steps made so far; only Escape cancels them.
    endSteps(true);
    if (alive) KControl::focusOutEvent(event);
}

void KPlot::hideEvent(QHideEvent* event) {
    const QPointer<KPlot> alive(this);
    // A hidden plot may get no release, so an open drag is finished here and its result kept.
    endDrag(true);
    if (alive) endSteps(true);
    if (alive) KControl::hideEvent(event);
}

void KPlot::timerEvent(QTimerEvent* event) {
    if (event->timerId() == pause_.timerId()) endSteps(true);
    else KControl::timerEvent(event);
}

}  // namespace quillo
