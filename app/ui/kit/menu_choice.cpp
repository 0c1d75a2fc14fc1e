/*
 * Shows a value with a chevron, and opens a menu below itself when it is tapped. setProps() takes
 * the text and the lines of the menu and decides whether a press does something; paint() and
 * sizeHint() work from the same text, and info() reports the control as a combo box.
 */
#include "app/ui/kit/menu_choice.h"

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"
#include "app/ui/view/boxes.h"

namespace quillo {

KMenuValue::KMenuValue(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed); }

void KMenuValue::setProps(Props next) {
    // Without lines there is no menu to open, so the control takes no taps, shows no hover fill
    // and leaves Down to the base class.
    setTappable(!next.items.empty());
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KMenuValue::info() const {
    const QString label = props_.label.isEmpty() ? props_.text : props_.label + QStringLiteral(": ") + props_.text;
    return {.role = QAccessible::ComboBox, .label = label};
}

QSize KMenuValue::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {textWidth(props_.text, text().bodyPrimary()) +
                qRound(2 * theme.spacing.sm + theme.spacing.xs + theme.sizes.iconSmall),
            qRound(theme.sizes.row)};
}

// A long text may shrink to 60 pixels in a tight row, while a value narrower than that keeps its
// full width.
QSize KMenuValue::minimumSizeHint() const { return {std::min(sizeHint().width(), 60), sizeHint().height()}; }

void KMenuValue::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    paintBox(painter, rect(), fill_.next(isTappable() && hovered() ? theme.colors.bgHover : QColor()), {}, 0,
             theme.sizes.controlRadius);
    const double icon = theme.sizes.iconSmall;
    const QRectF inner = QRectF(rect()).adjusted(theme.spacing.sm, 0, -theme.spacing.sm, 0);
    const QRectF room = inner.adjusted(0, 0, -icon - theme.spacing.xs, 0);
    paintText(painter, room.adjusted(0, 0, 1, 0), props_.text, text().bodyPrimary());
    paintIcon(painter, QRectF(inner.right() - icon, 0, icon, height()), "chevron-down", icon, theme.colors.textMuted);
    setLabelTooltip(this, {}, props_.text, text().bodyPrimary(), room.width());
}

void KMenuValue::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Down || !isTappable()) return KControl::keyPressEvent(event);
    press();
}

}  // namespace quillo
