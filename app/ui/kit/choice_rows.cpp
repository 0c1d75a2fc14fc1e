/*
 * Implements a check box row and a row for one option of a list. In both, setProps settles whether
 * the row can be tapped and stores the props, from which size, reported state and painting are
 * taken. Neither row changes its own value: a tap calls the callback, and the new state shows once
 * the owner passes new props. The option row also lets the up and down keys move the focus between
 * rows of one parent.
 */
#include "app/ui/kit/choice_rows.h"

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/state_box.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"

namespace quillo {

namespace {

double checkSide(const ThemeTokens& theme) { return std::max(0.0, theme.sizes.iconSmall); }

}  // namespace

KCheckRow::KCheckRow(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed); }

void KCheckRow::setProps(Props next) {
    // Read before next is moved from. tapped() calls onChanged without a test, so a row without it
    // must not be tappable.
    setTappable(next.enabled && next.onChanged);
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KCheckRow::info() const {
    return {.role = QAccessible::CheckBox, .label = props_.label, .checked = props_.value, .disabled = !isTappable()};
}

QSize KCheckRow::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(checkSide(theme) + theme.spacing.sm) + textWidth(props_.label, text().bodySecondary()),
            qRound(theme.sizes.row)};
}

// Lets a long label be squeezed: a hint of 120 gives 48, while a hint of 40 stays 40.
QSize KCheckRow::minimumSizeHint() const { return {std::min(sizeHint().width(), 48), sizeHint().height()}; }

QRectF KCheckRow::box() const {
    const double side = checkSide(theme());
    // Rounding puts the box on a whole pixel: a side of 15 in a height of 28 gives 6.5, which
    // becomes 7.
    return {0, std::round((height() - side) / 2), side, side};
}

void KCheckRow::paintFocused(QPainter& painter) {
    paintFocus(painter, box(), 2, props_.value ? theme().colors.textPrimary : theme().colors.tick);
}

void KCheckRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    // Multiplied into the painter's opacity instead of replacing it, so a fade set outside still
    // counts. It holds for the box and the label alike.
    if (!isTappable()) painter.setOpacity(painter.opacity() * kDisabledOpacity);
    paintCheckBox(painter, box(), theme, props_.value, isTappable() && hovered());
    TextStyle style = text().bodySecondary();
    if (!isTappable()) style.color = theme.colors.textMuted;
    const double left = box().right() + theme.spacing.sm;
    paintText(painter, QRectF(left, 0, width() - left + 1, height()), props_.label, style);
    // The room for the label changes with the row's width, so the tooltip is set again at each
    // paint.
    setLabelTooltip(this, props_.tooltip, props_.label, style, width() - left);
}

KChoiceRow::KChoiceRow(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KChoiceRow::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KChoiceRow::info() const {
    return {.role = QAccessible::RadioButton,
            .label = props_.label,
            .checked = props_.chosen,
            .selected = props_.chosen,
            .disabled = !isTappable()};
}

QSize KChoiceRow::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(2 * theme.spacing.md + theme.sizes.iconSmall + theme.spacing.sm) +
                textWidth(props_.label, text().bodyPrimary()),
            qRound(theme.sizes.row)};
}

void KChoiceRow::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const double line = theme.card.borderWidth;
    painter.fillRect(rect(), fill_.next(isTappable() && hovered() ? colors.bgHover : QColor()));
    if (props_.hairline) painter.fillRect(QRectF(0, 0, width(), line), colors.borderSubtle);

    const double side = std::max(0.0, theme.sizes.iconSmall);
    const QRectF mark(theme.spacing.md, std::round((height() - side) / 2), side, side);
    if (props_.mark == KChoiceMark::square) {
        paintCheckBox(painter, mark, theme, props_.chosen, isTappable() && hovered());
    } else {
        painter.setPen(QPen(props_.chosen ? colors.textPrimary : colors.border, line));
        painter.setBrush(Qt::NoBrush);
        // A pen is centred on the outline, so half a line is taken off each side to keep the ring
        // within the mark.
        painter.drawEllipse(mark.adjusted(line / 2, line / 2, -line / 2, -line / 2));
        painter.setPen(Qt::NoPen);
        painter.setBrush(colors.textPrimary);
        // The last two arguments are radii: a side of 16 gives a dot 8 wide.
        if (props_.chosen) painter.drawEllipse(mark.center(), side / 4, side / 4);
    }
    const double left = mark.right() + theme.spacing.sm;
    const double room = width() - theme.spacing.md - left;
    paintText(painter, QRectF(left, 0, room + 1, height()), props_.label, text().bodyPrimary());
    setLabelTooltip(this, {}, props_.label, text().bodyPrimary(), room);
}

// Up and down are claimed only while reachedByKeyboard() holds; for other keys KControl decides.
bool KChoiceRow::needsKey(const QKeyEvent& key) const {
    const bool moves = key.key() == Qt::Key_Down || key.key() == Qt::Key_Up;
    return KControl::needsKey(key) || (reachedByKeyboard() && moves);
}

void KChoiceRow::keyPressEvent(QKeyEvent* event) {
    const int step = event->key() == Qt::Key_Down ? 1 : event->key() == Qt::Key_Up ? -1 : 0;
    // Other keys leave the list empty, so they skip the search and go to KControl.
    const QList<KChoiceRow*> rows = step ? parentWidget()->findChildren<KChoiceRow*>() : QList<KChoiceRow*>();
    const qsizetype next = rows.indexOf(this) + step;
    // Moves the focus only; the choice stays until a row is tapped. There is no wrapping: from the
    // last of three rows, down gives 3, which is outside the list, and the key goes to KControl.
    if (step && next >= 0 && next < rows.size()) rows[next]->setFocus(Qt::TabFocusReason);
    else KControl::keyPressEvent(event);
}

}  // namespace quillo
