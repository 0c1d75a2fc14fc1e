/*
 * Turns mouse drags and arrow keys into one offset within the unit circle and tells the owner
 * about it. Both inputs end in push(), which calls start when the knob leaves the middle and then
 * pushed for each new offset; release() pushes zero and then calls end. A zero offset_ means that
 * the knob is at rest, and the two functions decide by it what to call. The callbacks may destroy
 * the control, so code that goes on after one checks a QPointer first.
 */
#include "app/ui/kit/stick_pads.h"

#include <cmath>

#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

#include "app/ui/kit/dial_painters.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

// A null point doubles as the answer for a key that is no arrow, which event() and keyPressEvent()
// test for.
QPointF pushOf(int key) {
    switch (key) {
        case Qt::Key_Left: return {-1, 0};
        case Qt::Key_Right: return {1, 0};
        case Qt::Key_Up: return {0, -1};
        case Qt::Key_Down: return {0, 1};
        default: return {};
    }
}

// Keeps the direction and shortens the length to 1: (3, 4) has length 5 and becomes (0.6, 0.8).
// Shorter offsets stay as they are.
QPointF withinCircle(const QPointF& offset) {
    const double length = std::hypot(offset.x(), offset.y());
    return length > 1 ? offset / length : offset;
}

}  // namespace

KStickControl::KStickControl(bool upright, QWidget* parent) : KControl(parent), upright_(upright) {
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setCursor(Qt::OpenHandCursor);
}

// The callbacks are replaced even when the label is the same, so they must be stored before the
// early return. A drag under way goes on with the new ones.
void KStickControl::setStick(QString label, const QString& tooltip, Calls calls) {
    calls_ = std::move(calls);
    if (toolTip() != tooltip) setToolTip(tooltip);
    if (label_ == label) return;
    label_ = std::move(label);
    refresh();
}

ControlInfo KStickControl::info() const { return {.role = QAccessible::Dial, .label = label_}; }

QSize KStickControl::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const TextStyle style = text().labelMutedStrong();
    const double length = 2 * theme.sizes.rowSpacious;
    const int width = qRound(upright_ ? theme.sizes.rowCompact : length);
    const int heading = label_.isEmpty() ? 0 : textHeight(style) + qRound(theme.spacing.xs);
    return {std::max(width, textWidth(label_.toUpper(), style)), heading + qRound(length)};
}

// The pad stands at the bottom, which leaves the heading its room above. When the label is wider
// than the pad, the pad is centred under it.
QRectF KStickControl::pad() const {
    const ThemeTokens& theme = this->theme();
    const double length = 2 * theme.sizes.rowSpacious;
    const double across = upright_ ? theme.sizes.rowCompact : length;
    return {std::round((width() - across) / 2), height() - length, across, length};
}

void KStickControl::follow(const QPointF& position) {
    const QRectF pad = this->pad();
    QPointF offset = (position - pad.center()) / stickTravel(theme(), pad.height());
    // Sideways movement is dropped before the length is limited. The other way round, (3, 1) would
    // be shortened first and give about 0.32 instead of the full 1.
    if (upright_) offset = {0, offset.y()};
    push(withinCircle(offset));
}

// The sum of the keys still held decides: up and right give about (0.71, -0.71), while left and
// right cancel out and let go of the knob.
void KStickControl::followKeys() {
    QPointF sum;
    for (const int key : keys_) sum += pushOf(key);
    if (sum.isNull()) release();
    else push(withinCircle(sum));
}

// offset_ is still zero while start runs, and is stored before pushed is called, so that callback
// finds the control up to date. Nothing here touches a member after pushed, which may have
// destroyed the control.
void KStickControl::push(QPointF offset) {
    if (offset == offset_) return;
    const QPointer<KStickControl> alive(this);
    if (offset_.isNull()) calls_.start();
    if (!alive) return;
    offset_ = offset;
    update();
    calls_.pushed(offset);
}

// Does nothing at rest, so mouse release, loss of focus and hiding can each call it without a
// second end.
void KStickControl::release() {
    const QPointer<KStickControl> alive(this);
    if (offset_.isNull()) return;
    push({});
    if (alive) calls_.end();
}

void KStickControl::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    held_ = true;
    setCursor(Qt::ClosedHandCursor);
    follow(event->position());
}

void KStickControl::mouseMoveEvent(QMouseEvent* event) {
    if (!held_) return event->ignore();
    follow(event->position());
}

void KStickControl::mouseReleaseEvent(QMouseEvent* event) {
    // The button is tested first, so letting go of another button doesn't clear held_ and the drag
    // goes on.
    if (event->button() != Qt::LeftButton || !std::exchange(held_, false)) return event->ignore();
    setCursor(Qt::OpenHandCursor);
    release();
}

bool KStickControl::event(QEvent* event) {
    // Accepting the override makes Qt deliver the arrow as a key press instead of using it for a
    // shortcut.
    if (event->type() == QEvent::ShortcutOverride && !pushOf(static_cast<QKeyEvent*>(event)->key()).isNull())
        event->accept();
    return KControl::event(event);
}

void KStickControl::keyPressEvent(QKeyEvent* event) {
    const QPointF push = pushOf(event->key());
    if (push.isNull() || (upright_ && push.y() == 0)) return KControl::keyPressEvent(event);
    // Repeats of a held key are swallowed, as the offset depends on which keys are down and not on
    // how often they report.
    if (!event->isAutoRepeat() && keys_.insert(event->key()).second) followKeys();
}

void KStickControl::keyReleaseEvent(QKeyEvent* event) {
    if (!keys_.contains(event->key())) return KControl::keyReleaseEvent(event);
    // Some platforms send a release with each repeat. Acting on it would make the knob jump back
    // and forth while the key is held.
    if (event->isAutoRepeat()) return;
    keys_.erase(event->key());
    followKeys();
}

void KStickControl::focusOutEvent(QFocusEvent* event) {
    // The releases of keys still down will go to another widget, so they are forgotten here. A
    // mouse drag keeps the offset.
    keys_.clear();
    const QPointer<KStickControl> alive(this);
    if (!held_) release();
    if (alive) KControl::focusOutEvent(event);
}

void KStickControl::hideEvent(QHideEvent* event) {
    keys_.clear();
    held_ = false;
    const QPointer<KStickControl> alive(this);
    release();
    if (alive) KControl::hideEvent(event);
}

void KStickControl::paint(QPainter& painter) {
    const QRectF pad = this->pad();
    const TextStyle style = text().labelMutedStrong();
    paintText(painter, QRectF(0, 0, width(), textHeight(style)), label_.toUpper(), style, Qt::AlignCenter);
    painter.save();
    painter.translate(pad.topLeft());
    const bool active = hovered() || !offset_.isNull();
    if (upright_) AxisStickPainter{.offset = offset_.y(), .active = active}.paint(painter, pad.size(), theme());
    else StickPainter{.offset = offset_, .active = active}.paint(painter, pad.size(), theme());
    painter.restore();
}

void KStickControl::paintFocused(QPainter& painter) {
    paintFocus(painter, pad(), pad().width() / 2, theme().colors.tick);
}

void KVectorPad::setProps(Props next) {
    setStick(std::move(next.label), next.tooltip,
             {std::move(next.onStart), std::move(next.onChanged), std::move(next.onEnd)});
}

void KAxisPad::setProps(Props next) {
    // The inner offset grows downwards, the axis upwards, hence the sign: a knob pushed all the
    // way up is (0, -1) and tells 1.
    setStick(std::move(next.label), next.tooltip,
             {std::move(next.onStart), [told = std::move(next.onChanged)](QPointF offset) { told(-offset.y()); },
              std::move(next.onEnd)});
}

}  // namespace quillo
