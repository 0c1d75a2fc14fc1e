/*
 * A dial that is turned by dragging up and down or with the keys, with its label and value written
 * below. Mouse and keys both go through KValueControl, which reports the start, the steps and the
 * end of a change. A press remembers its position and value, moves are reckoned from there, and
 * the release ends the change.
 */
#include "app/ui/kit/knob.h"

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/dial_painters.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr QSizeF kDial{30, 25.8};  // its open side needs no room
constexpr double kGap = 2;
constexpr double kPixelsForAll = 150;

}  // namespace

KKnob::KKnob(QWidget* parent) : KValueControl(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    setCursor(Qt::SizeVerCursor);
}

void KKnob::setProps(Props next) {
    setCalls({next.onChangeStart, next.onChanged, next.onChangeEnd});
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    // Moves the value out of `next`, so from here on it is read from `value_` and not from
    // `props_`.
    value_.set(std::move(next.value));
    props_ = std::move(next);
    refresh();
}

ControlInfo KKnob::info() const {
    return {.role = QAccessible::Dial,
            .label = props_.label,
            .number = ControlNumber{.value = value_.get(),
                                    .minimum = props_.min,
                                    .maximum = props_.max,
                                    .step = stepFor({}),
                                    .text = props_.format.text(value_.get())}};
}

QSize KKnob::sizeHint() const {
    const TextStyle label = text().labelMutedStrong();
    const TextStyle value = text().smallSecondary();
    // Measures the texts of both ends of the range and not of the current value, so the knob keeps
    // its width while it turns.
    const int width =
        std::max({qRound(kDial.width()), textWidth(props_.label.toUpper(), label),
                  textWidth(props_.format.text(props_.min), value), textWidth(props_.format.text(props_.max), value)});
    return {width + 4, qRound(kDial.height() + kGap) + textHeight(label) + textHeight(value)};
}

double KKnob::stepFor(Qt::KeyboardModifiers modifiers) const {
    // A range of 0 to 100 gives steps of 2.5, or 0.25 with Shift.
    const double step = std::abs(props_.max - props_.min) / 40;
    return modifiers & Qt::ShiftModifier ? step / 10 : step;
}

void KKnob::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    // Closes a change that is still open, perhaps one made with the keys, so that the drag counts
    // as its own.
    endChange();
    pressY_ = event->position().y();
    pressed_ = value();
}

void KKnob::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || !pressY_) return event->ignore();
    const double up = *pressY_ - event->position().y();
    // The threshold holds only until the change has begun; after that the pointer may come back
    // close to where it started.
    if (!isChanging() && std::abs(up) < kDragThreshold) return;
    // Reckoned from the value at the press, so roundings do not add up. In a range of 0 to 100, 30
    // pixels up add 20.
    change(chosen(pressed_ + up * (props_.max - props_.min) / kPixelsForAll));
}

void KKnob::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    if (std::exchange(pressY_, std::nullopt)) endChange();
}

void KKnob::keyPressEvent(QKeyEvent* event) {
    // Forgets the press, or the next move with the button still down would take up the drag again.
    if (event->key() == Qt::Key_Escape) pressY_.reset();
    KValueControl::keyPressEvent(event);
}

void KKnob::paint(QPainter& painter) {
    const double range = props_.max - props_.min;
    // An empty range shows the dial at its start instead of dividing by zero.
    const double share = range > 0 ? (value_.get() - props_.min) / range : 0;
    painter.save();
    painter.translate(std::round((width() - kDial.width()) / 2), 0);
    KnobPainter{.value = share, .accent = props_.accent, .active = hasFocus()}.paint(painter, kDial, theme());
    painter.restore();
    const TextStyle label = text().labelMutedStrong();
    double top = kDial.height() + kGap;
    paintText(painter, QRectF(0, top, width(), textHeight(label)), props_.label.toUpper(), label, Qt::AlignCenter);
    top += textHeight(label);
    const TextStyle value = text().smallSecondary();
    paintText(painter, QRectF(0, top, width(), textHeight(value)), props_.format.text(value_.get()), value,
              Qt::AlignCenter);
}

}  // namespace quillo
