/*
 * Paints two controls that can be ticked and describes them to accessibility as check boxes.
 * setProps stores what the owner wants and asks for a refresh when replace() reports a change;
 * painting, size and description all read from those stored props. Neither control flips its own
 * tick: a tap calls the owner's callback, and the new state shows once the owner calls setProps
 * again.
 */
#include "app/ui/kit/state_box.h"

#include <QPainter>

#include "app/ui/kit/icon.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

constexpr double kCheckSide = 13;

/// A box has no room around it for an outline, and may be filled with the usual colour of one.
void outlineBox(QPainter& painter, const QRectF& box, bool on, const ThemeColors& colors) {
    paintFocus(painter, box, 2, on ? colors.textPrimary : colors.tick);
}

}  // namespace

KStateBox::KStateBox(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KStateBox::setProps(Props next) {
    // This has to come before replace(), because the callback is moved away with the rest of the
    // props.
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

// A box that is on in part reports both checked and mixed; `mixed` without `on` is reported as
// plain off, just as it is painted.
ControlInfo KStateBox::info() const {
    return {.role = QAccessible::CheckBox,
            .label = props_.tooltip,
            .checked = props_.on,
            .disabled = !props_.onTap,
            .mixed = props_.on && props_.mixed};
}

QSize KStateBox::sizeHint() const {
    const int side = qRound(props_.side.value_or(iconSizeFor(theme(), props_.size)));
    return {side, side};
}

void KStateBox::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const double line = theme.card.borderWidth;
    const QColor color = props_.color.isValid() ? props_.color : theme.colors.tick;
    const QColor idle = isTappable() && hovered() ? theme.colors.textMuted : theme.colors.border;
    // A half box gets its outline over the whole square first and no fill, then a second pass
    // fills the left part. At a width of 14 the clip ends at 7.
    const bool half = props_.on && props_.mixed;
    paintBox(painter, rect(), props_.on && !half ? color : QColor(), props_.on ? color : idle, line, 2 * line);
    if (!half) return;
    painter.setClipRect(QRectF(0, 0, width() / 2.0, height()));
    paintBox(painter, rect(), color, {}, 0, 2 * line);
    painter.setClipping(false);
}

void KStateBox::paintFocused(QPainter& painter) { outlineBox(painter, rect(), props_.on, theme().colors); }

void paintCheckBox(QPainter& painter, const QRectF& box, const ThemeTokens& theme, bool checked, bool hovered) {
    const ThemeColors& colors = theme.colors;
    const QColor idle = hovered ? colors.textPrimary : colors.textMuted;
    paintBox(painter, box, checked ? colors.tick : QColor(), checked ? colors.tick : idle, 1, 2);
    if (checked) paintIcon(painter, box, "check", 11, colors.bgPanel);
}

KCheckLabel::KCheckLabel(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void KCheckLabel::setProps(Props next) {
    setTappable(bool(next.onChanged));
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KCheckLabel::info() const {
    return {
        .role = QAccessible::CheckBox, .label = props_.label, .checked = props_.checked, .disabled = !props_.onChanged};
}

QSize KCheckLabel::sizeHint() const {
    const TextStyle style = text().bodySecondary();
    // Without a label gap() is 0 as well, so the hint shrinks to the 13 pixels of the square.
    const int label = props_.label.isEmpty() ? 0 : textWidth(props_.label, style);
    return {qRound(kCheckSide + gap()) + label, std::max(textHeight(style), qRound(kCheckSide)) + 6};
}

QRectF KCheckLabel::box() const { return {0, std::round((height() - kCheckSide) / 2), kCheckSide, kCheckSide}; }

void KCheckLabel::paintFocused(QPainter& painter) { outlineBox(painter, box(), props_.checked, theme().colors); }

void KCheckLabel::paint(QPainter& painter) {
    const QRectF box = this->box();
    paintCheckBox(painter, box, theme(), props_.checked, isTappable() && hovered());
    const double left = box.right() + gap();
    // The extra pixel makes up for sizeHint(), which may round 13 + gap() down and leave the label
    // a fraction too narrow.
    paintText(painter, QRectF(left, 0, width() - left + 1, height()), props_.label, text().bodySecondary());
}

}  // namespace quillo
