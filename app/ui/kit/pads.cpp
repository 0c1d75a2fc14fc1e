/*
 * Turns presses, drags and arrow keys on three painted fields into callbacks. No pad changes its
 * own value: it reports a new one, and shows it once setProps() hands it back. KTouchPad leaves
 * its painting to its props and keeps no state of a drag, while the other two share the grid and
 * knob below and hold a running drag in an optional. Release, hiding, a lost mouse grab and Escape
 * all lead to their end(), which empties that optional before it calls onEnd, so a drag ends once
 * however many of these follow each other.
 */
#include "app/ui/kit/pads.h"

#include <algorithm>
#include <cmath>

#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kKeyStep = 0.05;  // of a value that an arrow key moves; a fifth of it with Shift

// The direction is in widget coordinates, with y downwards, so Up is (0, -1). Empty for other
// keys, which lets callers use the result as a condition too.
std::optional<QPoint> arrowOf(const QKeyEvent& event) {
    switch (event.key()) {
        case Qt::Key_Left: return QPoint(-1, 0);
        case Qt::Key_Right: return QPoint(1, 0);
        case Qt::Key_Up: return QPoint(0, -1);
        case Qt::Key_Down: return QPoint(0, 1);
        default: return {};
    }
}

double keyStep(const QKeyEvent& event) { return event.modifiers() & Qt::ShiftModifier ? kKeyStep / 5 : kKeyStep; }

/// The grid that all pads share: every fourth line is stronger.
void paintPadGrid(QPainter& painter, const QRectF& rect, const ThemeTokens& theme, int parts) {
    // Without antialiasing and on rounded places each line stays one sharp pixel; a pen of width 0
    // is that thin at any scale. Antialiasing is on afterwards, which the knobs painted next rely
    // on.
    painter.setRenderHint(QPainter::Antialiasing, false);
    for (int i = 1; i < parts; ++i) {
        const double strength = theme.graph.gridAlpha * (i % 4 == 0 ? 1 : 0.4);
        painter.setPen(QPen(withOpacity(theme.colors.textMuted, strength), 0));
        const double x = std::round(rect.left() + rect.width() * i / parts);
        const double y = std::round(rect.top() + rect.height() * i / parts);
        painter.drawLine(QPointF(x, rect.top()), QPointF(x, rect.bottom()));
        painter.drawLine(QPointF(rect.left(), y), QPointF(rect.right(), y));
    }
    painter.setRenderHint(QPainter::Antialiasing);
}

void paintKnob(QPainter& painter, const QPointF& at, double radius, const QColor& fill, const QColor& edge) {
    painter.setPen(QPen(edge, 1.5));
    painter.setBrush(fill);
    painter.drawEllipse(at, radius, radius);
}

}  // namespace

KTouchPad::KTouchPad(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }

void KTouchPad::setProps(Props next) {
    // Compared before props_ is overwritten. The height reaches the layout only through
    // sizeHint(), so a change of it needs updateGeometry() and not just a repaint.
    const bool resizes = props_.height != next.height;
    props_ = std::move(next);
    setTappable(bool(props_.onPoint));
    if (resizes) updateGeometry();
    update();
}

ControlInfo KTouchPad::info() const {
    return {.role = QAccessible::Slider, .label = props_.label, .fraction = props_.fraction};
}

QSize KTouchPad::sizeHint() const { return {120, qRound(props_.height)}; }

void KTouchPad::paint(QPainter& painter) { props_.painter.paint(painter, QSizeF(size()), theme()); }

// The size goes along so that the receiver can turn the position into shares. Nothing is clamped
// here: a drag that leaves the pad reports places outside it.
void KTouchPad::tell(const QPointF& position) { props_.onPoint(position, QSizeF(size())); }

void KTouchPad::mousePressEvent(QMouseEvent* event) {
    if (!isTappable() || event->button() != Qt::LeftButton) return event->ignore();
    tell(event->position());
}

void KTouchPad::mouseMoveEvent(QMouseEvent* event) {
    // A move event names no button of its own, so the held ones are asked. Ignored events go on to
    // the parent widget.
    if (!isTappable() || !(event->buttons() & Qt::LeftButton)) return event->ignore();
    tell(event->position());
}

void KTouchPad::mouseReleaseEvent(QMouseEvent* event) {
    if (!isTappable() || event->button() != Qt::LeftButton) return event->ignore();
    props_.onEnd();
}

bool KTouchPad::needsKey(const QKeyEvent& key) const { return props_.onStep && reachedByKeyboard() && arrowOf(key); }

void KTouchPad::keyPressEvent(QKeyEvent* event) {
    const auto arrow = arrowOf(*event);
    if (arrow && props_.onStep) props_.onStep(*arrow);
    else QWidget::keyPressEvent(event);
}

QPointF normaliseJoystickPosition(QPointF position, double side) {
    const double half = side / 2;
    // Written as a negation so that a side that is not a number ends here as well as zero and
    // negative ones. With a side of 200, x = 150 gives (150 - 100) / 100 = 0.5, and x = 260 is
    // held at 1.
    if (!(half > 0)) return {0, 0};
    return {std::clamp((position.x() - half) / half, -1.0, 1.0), std::clamp((position.y() - half) / half, -1.0, 1.0)};
}

KStickPad::KStickPad(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KStickPad::setProps(Props next) {
    // Has to read `next` before replace() moves it away, and comes before the early return.
    setTappable(bool(next.onChanged));
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KStickPad::info() const {
    return {.role = QAccessible::Dial,
            .label = props_.label.isEmpty() ? props_.tooltip : props_.label,
            .fraction = (std::clamp(props_.value.x(), -1.0, 1.0) + 1) / 2,
            .disabled = !isTappable()};
}

QSize KStickPad::sizeHint() const {
    const int side = qRound(std::max(0.0, props_.side.value_or(theme().sizes.rackNarrow)));
    return {side, side};
}

void KStickPad::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const double line = theme.card.borderWidth;
    // Moved in by half a line, so that the ends of the range lie on the middle of the border. A
    // pad of 100 with a line of 2 has a half side of 49.
    const QRectF square = QRectF(rect()).adjusted(line / 2, line / 2, -line / 2, -line / 2);
    paintBox(painter, rect(), colors.bgSurface, dragStart_ || hovered() ? colors.border : colors.borderSubtle, line,
             theme.sizes.controlRadius);
    paintPadGrid(painter, square, theme, 8);
    const QPointF centre = square.center();
    const double half = square.width() / 2;
    const auto at = [&](const QPointF& value) {
        return centre + QPointF(std::clamp(value.x(), -1.0, 1.0), std::clamp(value.y(), -1.0, 1.0)) * half;
    };
    if (props_.reach > 0) {
        painter.setPen(QPen(withOpacity(colors.textMuted, 0.6), theme.graph.lineWidthDim, Qt::DashLine));
        painter.setBrush(Qt::NoBrush);
        // A reach of 0.5 on a half side of 49 is a radius of 24.5; one above 1 stops at the edge.
        const double radius = std::min(1.0, props_.reach) * half;
        painter.drawEllipse(centre, radius, radius);
    }
    // The knob is painted last, over the end of the line that joins it to the ghost or, without
    // one, to the centre.
    const QPointF knob = at(props_.value);
    const QColor color = props_.active || dragStart_ ? colors.tick : colors.textPrimary;
    if (props_.ghost) {
        const QPointF ghost = at(*props_.ghost);
        painter.setPen(QPen(withOpacity(colors.textMuted, 0.7), theme.graph.lineWidthDim));
        painter.drawLine(ghost, knob);
        paintKnob(painter, ghost, theme.graph.pointSize / 2, colors.textMuted, colors.bgSurface);
    } else {
        painter.setPen(QPen(withOpacity(color, 0.5), theme.graph.lineWidth));
        painter.drawLine(centre, knob);
    }
    paintKnob(painter, knob, theme.graph.pointSize, color, colors.bgSurface);
}

void KStickPad::moveTo(const QPointF& position) {
    props_.onChanged(normaliseJoystickPosition(position, std::min(width(), height())));
}

void KStickPad::end() {
    if (!dragStart_) return;
    dragStart_.reset();
    update();
    props_.onEnd();
}

void KStickPad::mousePressEvent(QMouseEvent* event) {
    if (!isTappable() || event->button() != Qt::LeftButton) return event->ignore();
    // Taken before onStart and the first onChanged, as either may lead to setProps() with another
    // value, and Escape has to give this one back.
    dragStart_ = props_.value;
    props_.onStart();
    moveTo(event->position());
}

void KStickPad::mouseMoveEvent(QMouseEvent* event) {
    // The optional decides, not the button: after Escape the button may still be down, but its
    // moves change nothing any more.
    if (dragStart_) moveTo(event->position());
}

void KStickPad::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) end();
}

// A hidden pad may never see the release, so the drag is ended here for the caller to get its
// onEnd.
void KStickPad::hideEvent(QHideEvent*) { end(); }

bool KStickPad::event(QEvent* event) {
    if (event->type() == QEvent::UngrabMouse) end();
    return KControl::event(event);
}

bool KStickPad::needsKey(const QKeyEvent& key) const {
    // During a drag only Escape is claimed. Otherwise it is left to others, and the arrows are
    // claimed.
    return dragStart_ ? key.key() == Qt::Key_Escape : reachedByKeyboard() && arrowOf(key);
}

void KStickPad::keyPressEvent(QKeyEvent* event) {
    if (dragStart_ && event->key() == Qt::Key_Escape) {
        // The old value goes out before end(), so that onEnd finds it already restored.
        props_.onChanged(*dragStart_);
        return end();
    }
    const auto arrow = arrowOf(*event);
    if (!arrow || !isTappable()) return QWidget::keyPressEvent(event);
    // Each key press is a whole change with its own start and end. From x = 0.98, Right gives
    // 1.03, which is reported as 1.
    const QPointF next = props_.value + QPointF(*arrow) * keyStep(*event);
    props_.onStart();
    props_.onChanged({std::clamp(next.x(), -1.0, 1.0), std::clamp(next.y(), -1.0, 1.0)});
    props_.onEnd();
}

KPointPad::KPointPad(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
}

void KPointPad::setProps(Props next) {
    setTappable(bool(next.onMove) && !next.points.empty());
    // Fewer points may have come during a drag. With two left, a dragged index of 2 would point
    // past them in mouseMoveEvent() and end().
    if (dragged_ && *dragged_ >= int(next.points.size())) dragged_.reset();
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KPointPad::info() const {
    return {.role = QAccessible::Graphic, .label = props_.label, .disabled = !isTappable()};
}

// Turns y over, as points count upwards and widgets downwards: y = 0.25 on a height of 200 lies at
// 150.
QPointF KPointPad::onPad(const Point& point) const { return {point.x * width(), (1 - point.y) * height()}; }

std::optional<int> KPointPad::pointNear(const QPointF& position) const {
    std::optional<int> nearest;
    double least = theme().gizmo.hitRadius;
    for (std::size_t i = 0; i < props_.points.size(); ++i) {
        const QPointF away = onPad(props_.points[i]) - position;
        const double distance = std::hypot(away.x(), away.y());
        if (distance > least) continue;  // of equally near ones the last, which lies on top
        least = distance;
        nearest = int(i);
    }
    return nearest;
}

void KPointPad::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    painter.fillRect(rect(), colors.bgSurface);
    const double strip = std::max(0.0, props_.scaleStrip * width());
    if (strip > 0) painter.fillRect(QRectF(0, 0, strip, height()), colors.bgPanel);
    // Only the grid and the names begin beside the strip. onPad() spans the whole width, so a
    // point whose x is below scaleStrip lies on the strip.
    const QRectF plot = QRectF(rect()).adjusted(strip, 0, 0, 0);
    paintPadGrid(painter, plot, theme, 8);
    painter.setPen(QPen(colors.border, 1));
    painter.setBrush(Qt::NoBrush);
    painter.drawRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5));

    // The names of the axes stand in the corners that they lead to.
    TextStyle small = text().labelMutedStrong();
    const double gap = theme.spacing.xs;
    const double line = textHeight(small);
    const QRectF names = plot.adjusted(gap, gap, -gap, -gap);
    paintText(painter, names, props_.xLabel, small, Qt::AlignRight | Qt::AlignBottom);
    paintText(painter, names, props_.yLabel, small, Qt::AlignLeft | Qt::AlignTop);
    painter.save();
    // After the turn x runs up the left edge and y to the right, so a box as wide as the pad is
    // high covers the strip. restore() keeps the points below from being turned too.
    painter.translate(0, height());
    painter.rotate(-90);
    paintText(painter, QRectF(0, 0, height(), strip), props_.stripLabel, small, Qt::AlignCenter);
    painter.restore();

    const QColor color = props_.color.isValid() ? props_.color : colors.tick;
    for (std::size_t i = 0; i < props_.points.size(); ++i) {
        const Point& point = props_.points[i];
        const bool held = dragged_ == int(i) || props_.selected == int(i) || (hasFocus() && focused_ == int(i));
        const double radius = theme.graph.pointSize * (held ? 1 : 0.75);
        const QPointF place = onPad(point);  // a point at the edge is shown whole
        // The inner max() keeps the upper bound from falling below the lower one on a tiny pad,
        // which std::clamp does not allow: width 10 and radius 6 would give 4.
        const QPointF at(std::clamp(place.x(), radius, std::max(radius, width() - radius)),
                         std::clamp(place.y(), radius, std::max(radius, height() - radius)));
        paintKnob(painter, at, radius, held ? color : withOpacity(color, 0.7), colors.bgSurface);
        if (point.label.isEmpty()) continue;
        const TextStyle name = held ? text().smallSecondary() : text().smallMuted();
        const double width = textWidth(point.label, name) + 1;
        const double right = at.x() + radius + gap;
        // The name stands right of its point if it fits, else left. On a width of 200, a point at
        // 180 with radius 6, gap 4 and a name of 30 would reach 220, so the name starts at 140.
        const double x = right + width <= this->width() ? right : at.x() - radius - gap - width;
        const double y = std::clamp(at.y() - line / 2, 0.0, std::max(0.0, height() - line));
        paintText(painter, QRectF(x, y, width, line), point.label, name);
    }
}

void KPointPad::end() {
    const auto dragged = std::exchange(dragged_, std::nullopt);
    if (!dragged) return;
    update();
    props_.onEnd(*dragged);
}

void KPointPad::mousePressEvent(QMouseEvent* event) {
    if (!isTappable() || event->button() != Qt::LeftButton) return event->ignore();
    // A press away from every point leaves this empty, and the moves and release after it do
    // nothing. A press on a point moves nothing yet, but its release calls onEnd even without a
    // move.
    dragged_ = pointNear(event->position());
    if (dragged_) {
        focused_ = *dragged_;
        const Point& point = props_.points[std::size_t(focused_)];
        dragStart_ = {point.x, point.y};
    }
    update();
}

void KPointPad::mouseMoveEvent(QMouseEvent* event) {
    // The size is a divisor below, so an empty pad must not get there.
    if (!dragged_ || width() <= 0 || height() <= 0) return;
    const QPointF at = event->position();
    props_.onMove(*dragged_, {std::clamp(at.x() / width(), 0.0, 1.0), std::clamp(1 - at.y() / height(), 0.0, 1.0)});
}

void KPointPad::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) end();
}

void KPointPad::hideEvent(QHideEvent*) { end(); }

bool KPointPad::event(QEvent* event) {
    if (event->type() == QEvent::UngrabMouse) end();
    return KControl::event(event);
}

bool KPointPad::needsKey(const QKeyEvent& key) const {
    return dragged_ ? key.key() == Qt::Key_Escape : KControl::needsKey(key) || (reachedByKeyboard() && arrowOf(key));
}

// The arrow keys move a point; Space goes on to the next one.
void KPointPad::keyPressEvent(QKeyEvent* event) {
    if (dragged_ && event->key() == Qt::Key_Escape) {
        props_.onMove(*dragged_, dragStart_);
        return end();
    }
    const int count = int(props_.points.size());
    const auto arrow = arrowOf(*event);
    if (!isTappable() || (!arrow && event->key() != Qt::Key_Space)) return QWidget::keyPressEvent(event);
    // setProps() may have left fewer points than focused_ counts on. There is at least one here,
    // as a pad without points is not tappable, so the bounds and the remainder below hold.
    focused_ = std::clamp(focused_, 0, count - 1);
    if (!arrow) {
        // Goes round: of three points, 2 is followed by 0.
        focused_ = (focused_ + 1) % count;
        return update();
    }
    const Point& point = props_.points[std::size_t(focused_)];
    const double step = keyStep(*event);
    const int index = focused_;
    props_.onMove(
        index, {std::clamp(point.x + arrow->x() * step, 0.0, 1.0), std::clamp(point.y - arrow->y() * step, 0.0, 1.0)});
    props_.onEnd(index);
}

}  // namespace quillo
