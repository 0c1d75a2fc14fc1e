/*
 * Turns pointer positions into a value, a tick, a span or a stretch factor along one track, and
 * paints them. A press stores what it holds in grip_; a movement past the threshold goes through
 * startDrag, drag and endDrag, while a release without one goes to tap. Track converts between
 * pixels and shares from 0 to 1, and is worked out anew at each use, so painting and hit tests
 * agree. Callbacks may destroy the slider, so handlers that go on afterwards check a QPointer
 * first.
 */
#include "app/ui/kit/slider.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPointer>

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kLeastTrack = 40;
// The handle can't shrink the marks to nothing or turn them round.
constexpr double kLeastStretch = 0.05;

double unit(double share) { return std::clamp(share, 0.0, 1.0); }

}  // namespace

// A track without width gives 0 instead of a division by zero.
double KSlider::Track::share(double x) const { return width > 0 ? unit((x - left) / width) : 0; }

KSlider::KSlider(QWidget* parent) : KValueControl(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

void KSlider::setProps(Props next) {
    setCalls({next.onChangeStart, next.onChanged, next.onChangeEnd});
    // Value and text live on in value_ and valueText_, so read them there and not from props_.
    value_.set(std::move(next.value));
    valueText_.set(std::move(next.valueText));
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    if (props_.isTabStop != next.isTabStop) setFocusPolicy(next.isTabStop ? Qt::StrongFocus : Qt::ClickFocus);
    const bool sizeChanged = props_.label != next.label || props_.labelWidth != next.labelWidth ||
                             props_.valueTextWidth != next.valueTextWidth;
    props_ = std::move(next);
    // The held tick is gone from the new list. Letting go here keeps later moves from indexing
    // past its end, as with tick 3 of a list now 3 long.
    if (grip_ == Grip::Tick && tick_ >= int(props_.ticks.size())) endDrag(false);
    if (sizeChanged) refresh();
    else update();
}

ControlInfo KSlider::info() const {
    const double value = value_.get();
    return {.role = QAccessible::Slider,
            .label = props_.name.isEmpty() ? props_.label : props_.name,
            .number = ControlNumber{.value = value,
                                    .minimum = props_.min,
                                    .maximum = props_.max,
                                    .step = stepFor({}),
                                    .text = valueText_.get().isEmpty() ? QString::number(value) : valueText_.get()}};
}

QSize KSlider::sizeHint() const { return {220, qRound(theme().panel.rowSmall)}; }

// Leaves out the value text, which gives way before the track gets shorter than kLeastTrack.
QSize KSlider::minimumSizeHint() const {
    return {int(std::ceil(roomBefore() + kLeastTrack + edge() + inset())), sizeHint().height()};
}

double KSlider::stepFor(Qt::KeyboardModifiers modifiers) const {
    const double whole = std::abs(props_.max - props_.min) / 100;
    const double step = modifiers & Qt::ShiftModifier ? whole / 10 : whole;
    return props_.step > 0 ? std::max(props_.step, std::round(step / props_.step) * props_.step) : step;
}

// Multiples count from 0, not from min. For steps below 1 it divides by the inverse: 0.34 with a
// step of 0.1 becomes 3 / 10 = 0.3, where 3 * 0.1 would give 0.30000000000000004.
double KSlider::chosen(double value) const {
    const double inOne = 1 / props_.step;  // exact for 0.1 and 0.01, which are not
    if (props_.step >= 1) value = std::round(value / props_.step) * props_.step;
    else if (props_.step > 0) value = std::round(value * inOne) / inOne;
    return KValueControl::chosen(value);
}

// A negative trackInset asks for the usual room. Otherwise the edge is 0 and the inset stands
// alone, so that without a label the track begins exactly there.
double KSlider::edge() const { return props_.trackInset < 0 ? theme().spacing.sm : 0; }
double KSlider::inset() const { return props_.trackInset < 0 ? thumbSide() / 2 : props_.trackInset; }

double KSlider::roomBefore() const {
    if (props_.label.isEmpty()) return edge() + inset();
    const double label = props_.labelWidth >= 0 ? props_.labelWidth : textWidth(props_.label, text().bodySecondary());
    return edge() + label + theme().spacing.sm + inset();
}

/// With the gap before it; none where the track needs the room.
double KSlider::roomForValue() const {
    const QString& value = valueText_.get();
    // A fixed width keeps its room even while the text is empty, so the track doesn't jump when
    // text arrives.
    if (value.isEmpty() && props_.valueTextWidth < 0) return 0;
    const double room = theme().spacing.sm + (props_.valueTextWidth >= 0 ? props_.valueTextWidth
                                                                         : textWidth(value, text().bodySecondary()));
    // Measured against the minimum width and not against track(), which itself calls this method.
    return minimumSizeHint().width() + room <= width() ? room : 0;
}

KSlider::Track KSlider::track() const {
    const double left = roomBefore();
    return {left, std::max(0.0, width() - left - roomForValue() - edge() - inset())};
}

double KSlider::thumbShare() const {
    // An empty or reversed range puts the thumb at the start.
    return props_.max > props_.min ? unit((value_.get() - props_.min) / (props_.max - props_.min)) : 0;
}

// Of several ticks within the radius the one with the lowest index wins. tickFilter counts for
// dragging only; a tap also finds the ticks it refuses.
std::optional<int> KSlider::tickAt(double x, double radius, bool grabbableOnly) const {
    const Track track = this->track();
    for (int i = 0; i < int(props_.ticks.size()); ++i) {
        if (grabbableOnly && props_.tickFilter && !props_.tickFilter(i)) continue;
        if (std::abs(x - track.at(unit(props_.ticks[std::size_t(i)]))) <= radius) return i;
    }
    return std::nullopt;
}

/// From the track's end on: to the left lies the thumb, which may stand there too.
bool KSlider::isAtHandle(double x) const {
    const double end = track().at(1);
    return props_.onStretch && x >= end && x <= end + thumbSide() / 2;
}

// The order settles what wins where things overlap: the handle, a tick close by, the thumb, then a
// tick within half a thumb. So a tick under the thumb can still be taken by aiming at it. Also
// sets tick_, which is valid only with Grip::Tick.
KSlider::Grip KSlider::gripAt(double x) {
    if (isAtHandle(x)) return Grip::Stretch;
    const bool onThumb = std::abs(x - track().at(thumbShare())) <= thumbSide() / 2;
    if (props_.onTickDrag) {
        auto tick = tickAt(x, theme().spacing.xs, true);
        if (!tick && !onThumb) tick = tickAt(x, thumbSide() / 2, true);
        if (tick) {
            tick_ = *tick;
            return Grip::Tick;
        }
    }
    if (onThumb) return Grip::Thumb;
    return props_.thumbOnly ? Grip::None : Grip::Track;
}

// A press takes hold of something; only a movement makes a drag of it. The bare track of a slider that
// nothing else can be done to follows the press at once.
void KSlider::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    endChange();
    pressX_ = event->position().x();
    grip_ = gripAt(pressX_);
    // With a tap callback the press has to wait, as only the release or a movement tells a tap
    // from a drag.
    const bool taps = props_.onTickTap || props_.onSpanTap || props_.onEndTap;
    if (grip_ == Grip::Track && !taps) startDrag();
    update();
}

void KSlider::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton) || grip_ == Grip::None) return event->ignore();
    const double x = event->position().x();
    const QPointer<KSlider> alive(this);
    // The movement that begins the drag is also its first step, unless a callback of startDrag
    // destroyed the slider.
    if (!dragging_ && std::abs(x - pressX_) >= kDragThreshold) startDrag();
    if (alive && dragging_) drag(x);
}

void KSlider::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return event->ignore();
    // endDrag leaves pressX_ at -1, so a release after Escape doesn't count as a tap.
    const bool tapped = !dragging_ && pressX_ >= 0;
    const QPointer<KSlider> alive(this);
    if (tapped) {
        // Let go before tap(), whose callbacks may destroy the slider.
        grip_ = Grip::None;
        tap(event->position().x(), event->modifiers() & Qt::ShiftModifier);
    } else {
        endDrag(true);
    }
    if (alive) update();
}

void KSlider::startDrag() {
    dragging_ = true;
    const Track track = this->track();
    switch (grip_) {
        // The thumb jumps to where the press was and is held from then on.
        case Grip::Track:
            offset_ = 0;
            grip_ = Grip::Thumb;
            drag(pressX_);
            break;
        // Keeps the thumb from jumping to the pointer: with its middle at 100 and a press at 104
        // the offset is -4, so a pointer at 120 puts it at 116.
        case Grip::Thumb: offset_ = track.at(thumbShare()) - pressX_; break;
        case Grip::Tick:
            offset_ = track.at(unit(props_.ticks[std::size_t(tick_)])) - pressX_;
            props_.onTickDragStart(tick_);
            break;
        case Grip::Stretch:
            stretch_ = 1;
            props_.onStretchStart();
            break;
        case Grip::None: break;
    }
}

void KSlider::drag(double x) {
    const Track track = this->track();
    switch (grip_) {
        case Grip::Thumb: change(chosen(props_.min + track.share(x + offset_) * (props_.max - props_.min))); break;
        case Grip::Tick: props_.onTickDrag(tick_, track.share(x + offset_)); break;
        case Grip::Stretch: {
            // Measured from the press, not from the last move: 50 pixels to the right on a track
            // of 200 give 1.25.
            const double factor = track.width > 0 ? std::max(1 + (x - pressX_) / track.width, kLeastStretch) : 1;
            // An unchanged factor, as when the pointer moves only up or down, isn't reported
            // again.
            if (std::exchange(stretch_, factor) == factor) break;
            update();
            props_.onStretch(factor);
            break;
        }
        default: break;
    }
}

// Ends whatever is held; keep decides between finishing and taking back. The state is cleared
// before the callbacks run, so a second call finds no drag and does nothing.
void KSlider::endDrag(bool keep) {
    const Grip grip = std::exchange(grip_, Grip::None);
    pressX_ = -1;
    stretch_ = 1;
    // A hold that never became a drag sent no start, so it sends no end either.
    if (!std::exchange(dragging_, false)) return;
    update();
    if (grip == Grip::Thumb) keep ? endChange() : void(takeBack());
    else if (grip == Grip::Tick) keep ? props_.onTickDragEnd() : props_.onTickDragCancel();
    else if (grip == Grip::Stretch) keep ? props_.onStretchEnd() : props_.onStretchCancel();
}

// The first match takes the tap: a tick, a span, an end, then the bare track.
void KSlider::tap(double x, bool shift) {
    const double reach = thumbSide() / 2;
    const Track track = this->track();
    if (props_.onTickTap) {
        if (const auto tick = tickAt(x, reach, false)) return props_.onTickTap(*tick);
    }
    if (props_.onSpanTap) {
        for (int i = 0; i + 1 < int(props_.ticks.size()); ++i) {
            const double from = track.at(unit(props_.ticks[std::size_t(i)]));
            const double to = track.at(unit(props_.ticks[std::size_t(i) + 1]));
            // Both ends are left out, so a span without length can't be hit. With ticks at 0.2,
            // 0.5 and 0.8 a tap at 0.6 chooses span 1; one at 0.9 falls through.
            if (from < x && x < to) return props_.onSpanTap(i, shift);
        }
    }
    if (props_.onEndTap) {
        if (x <= track.at(0) + reach) return props_.onEndTap(0);
        if (x >= track.at(1) - reach) return props_.onEndTap(1);
    }
    // A tap on the thumb leaves the value alone; otherwise a press slightly off its middle would
    // shift it.
    const bool onThumb = std::abs(x - track.at(thumbShare())) <= reach;
    if (!props_.thumbOnly && !onThumb) chooseNumber(props_.min + track.share(x) * (props_.max - props_.min));
}

void KSlider::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape && dragging_) return endDrag(false);
    KValueControl::keyPressEvent(event);
}

// The release may not arrive once the slider is hidden, so the drag ends here and keeps its
// result.
void KSlider::hideEvent(QHideEvent* event) {
    const QPointer<KSlider> alive(this);
    endDrag(true);
    if (alive) KValueControl::hideEvent(event);
}

bool KSlider::event(QEvent* event) {
    // Claims Escape during a drag, so that it comes to keyPressEvent instead of setting off a
    // shortcut.
    if (event->type() == QEvent::ShortcutOverride && dragging_ &&
        static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        event->accept();
    }
    if (event->type() == QEvent::HoverMove || event->type() == QEvent::HoverLeave) {
        const bool hovered =
            event->type() == QEvent::HoverMove && isAtHandle(static_cast<QHoverEvent*>(event)->position().x());
        if (std::exchange(handleHovered_, hovered) != hovered) {
            if (hovered) setCursor(Qt::SplitHCursor);
            else unsetCursor();
        }
        // Stays empty when the pointer leaves. Beside the track the share is clamped, so over the
        // label it is 0.
        std::optional<double> share;
        if (event->type() == QEvent::HoverMove) share = track().share(static_cast<QHoverEvent*>(event)->position().x());
        const QPointer<KSlider> alive(this);
        props_.onHover(share);
        // The slider is gone, so the base class must not be called any more.
        if (!alive) return true;
    }
    return KValueControl::event(event);
}

void KSlider::hoverChanged() { update(); }

void KSlider::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const TextStyle style = text().bodySecondary();
    const Track track = this->track();
    const double side = thumbSide();
    const double line = theme.card.borderWidth;
    const double mark = theme.spacing.xs;
    // For a height of 28 this is 14.5, so a line of 1 covers exactly the row from 14 to 15.
    const double middle = std::floor(height() / 2.0) + 0.5;  // the track is a whole row of pixels
    const double top = middle - side / 2;

    const double gap = inset() + theme.spacing.sm;
    paintText(painter, QRectF(edge(), 0, track.left - gap - edge(), height()), props_.label, style);
    if (roomForValue() > 0) {
        const double end = track.at(1) + gap;
        paintText(painter, QRectF(end, 0, width() - edge() - end, height()), valueText_.get(), style,
                  Qt::AlignRight | Qt::AlignVCenter);
    }

    painter.fillRect(QRectF(track.left, middle - line / 2, track.width, line), withOpacity(colors.textSecondary, 0.5));
    const auto markAt = [&](double x, const QColor& color) {
        painter.fillRect(QRectF(std::round(x - mark / 2), std::round(top), mark, side), color);
    };
    for (const int span : props_.selectedSpans) {
        // Span i needs tick i + 1: three ticks have the spans 0 and 1, and other numbers are
        // passed over.
        if (span < 0 || span + 1 >= int(props_.ticks.size())) continue;
        const double from = track.at(unit(props_.ticks[std::size_t(span)]));
        const double to = track.at(unit(props_.ticks[std::size_t(span) + 1]));
        if (to > from)
            painter.fillRect(QRectF(from, std::round(top), to - from, side), withOpacity(colors.textPrimary, 0.35));
    }
    if (props_.onEndTap) {
        markAt(track.at(0), colors.textSecondary);
        markAt(track.at(1), colors.textSecondary);
    }
    const QColor tickColor = props_.tickColor.isValid() ? props_.tickColor : colors.textSecondary;
    for (std::size_t i = 0; i < props_.ticks.size(); ++i) {
        const double tick = props_.ticks[i];
        // Without a chosen tick none is faint.
        const bool isFaint = props_.chosenTick && *props_.chosenTick != int(i);
        // During a stretch the marks move ahead of the props: 0.5 at a factor of 1.2 is drawn at
        // 0.6. The limit applies to the tick before stretching, so a mark may be drawn past the
        // track's end.
        if (tick <= 1) markAt(track.at(std::max(0.0, tick) * stretch_), isFaint ? withOpacity(tickColor, 0.45) : tickColor);
    }
    // A press alone doesn't change the thumb's look; a drag does.
    const bool held = grip_ == Grip::Thumb && dragging_;
    const QRectF thumb(std::round(track.at(thumbShare()) - side / 2), std::round(top), side, side);
    paintBox(painter, thumb, held ? colors.bgElevated : colors.bgPanel,
             held        ? colors.tick
             : hovered() ? colors.textPrimary
                         : colors.textSecondary,
             line, 2 * line);
}

void KSlider::paintFocused(QPainter& painter) {
    const double side = thumbSide();
    const double middle = std::floor(height() / 2.0) + 0.5;
    // The same rectangle as the thumb in paint(), so change both together or the ring will no
    // longer surround it.
    const QRectF thumb(std::round(track().at(thumbShare()) - side / 2), std::round(middle - side / 2), side, side);
    paintFocus(painter, thumb.adjusted(-2, -2, 2, 2), 4, theme().colors.tick);
}

}  // namespace quillo
