/*
 * Draws icons as controls, one that can be pressed and one that is only looked at. In both,
 * setProps refreshes only when something differs, and the size and the painting are then worked
 * out from the props and the current theme.
 */
#include "app/ui/kit/icon_button.h"

#include <QPainter>

#include "app/ui/view/boxes.h"

namespace quillo {

KIconButton::KIconButton(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KIconButton::setProps(Props next) {
    // Comes before the comparison, which may return early.
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KIconButton::info() const {
    return {.role = QAccessible::Button, .label = props_.tooltip, .selected = props_.active, .disabled = !props_.onTap};
}

QSize KIconButton::sizeHint() const {
    const ThemeSizes& sizes = theme().sizes;
    // A small button is no larger than its icon; regular and large ones share the same hit area.
    const int side = qRound(props_.size == KIconSize::small ? sizes.iconSmall : sizes.iconButtonHit);
    return {side, side};
}

// The first match wins: disabled, then the button's own colour, then the heading's, then active or
// not. Under a heading, `active` therefore does not change the colour.
QColor KIconButton::color() const {
    const ThemeColors& colors = theme().colors;
    const HeaderForeground* header = HeaderForegroundScope::find(this);
    if (!props_.onTap) return header ? withOpacity(header->color, 0.5) : colors.textMuted;
    if (props_.color.isValid()) return props_.color;
    return header ? header->color : props_.active ? colors.textPrimary : colors.textSecondary;
}

void KIconButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const QColor ink = color();
    const double strength = !props_.onTap ? 0 : pressed() ? 0.20 : hovered() ? 0.12 : 0;
    // The fill is the icon's own colour thinned out. A height of 18 limits the corner radius to 6.
    paintBox(painter, rect(), fill_.next(withOpacity(ink, strength)), {}, 0,
             std::min(theme.sizes.controlRadius, height() / 3.0));
    paintIcon(painter, rect(), props_.icon, iconSizeFor(theme, props_.size), ink);
}

KSizedIcon::KSizedIcon(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KSizedIcon::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QSize KSizedIcon::sizeHint() const {
    const int side = qRound(iconSizeFor(theme(), props_.size));
    return {side, side};
}

void KSizedIcon::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    paintIcon(painter, rect(), props_.icon, iconSizeFor(theme, props_.size),
              props_.color.isValid() ? props_.color : theme.colors.textSecondary);
}

}  // namespace quillo
