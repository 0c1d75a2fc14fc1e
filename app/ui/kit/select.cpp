/*
 * Draws a button with the current option, or the placeholder while the index fits no option, and
 * opens a menu of the options when tapped. KSelect turns its typed values into labels and an index
 * and hands them to setProps; the index picked in the menu goes back through onChosen. The button
 * doesn't move its own index: a new choice shows once setProps brings it.
 */
#include "app/ui/kit/select.h"

#include <QPainter>

#include "app/ui/kit/icon.h"
#include "app/ui/kit/menu.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"

namespace quillo {

KSelectButton::KSelectButton(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void KSelectButton::setProps(Props next) {
    // Read before next is moved from. Without onChosen the button counts as disabled in info() and
    // paint().
    setTappable(bool(next.onChosen));
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KSelectButton::info() const {
    const QString label = props_.label.isEmpty() ? text() : props_.label + QStringLiteral(": ") + text();
    return {.role = QAccessible::ButtonMenu, .label = label, .disabled = !isTappable()};
}

// As wide as its longest option, so that nothing beside it moves.
QSize KSelectButton::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    // In this class text() is the shown option, so the text styles need the qualified name.
    const TextStyle style = KControl::text().bodySecondary();
    int widest = textWidth(props_.placeholder, style);
    for (const QString& option : props_.options) widest = std::max(widest, textWidth(option, style));
    return {widest + qRound(theme.spacing.xs + theme.sizes.iconSmall), qRound(theme.sizes.iconButtonHit)};
}

QSize KSelectButton::minimumSizeHint() const { return {std::min(sizeHint().width(), 48), sizeHint().height()}; }

void KSelectButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const bool lit = isTappable() && hovered();
    TextStyle style = KControl::text().bodySecondary();
    if (lit) style.color = theme.colors.textPrimary;
    if (!isTappable()) style.color = withOpacity(theme.colors.textMuted, kDisabledOpacity);
    const double icon = theme.sizes.iconSmall;
    const double room = width() - icon - theme.spacing.xs;
    // Capped at the room, so that the arrow stays inside: a width of 100 with an icon of 12 and a
    // gap of 4 leaves 84.
    const double shown = std::min<double>(textWidth(text(), style), room);
    paintText(painter, QRectF(0, 0, shown + 1, height()), text(), style);
    paintIcon(painter, QRectF((props_.fills ? room : shown) + theme.spacing.xs, 0, icon, height()), "chevron-down", icon,
              lit ? theme.colors.textPrimary : theme.colors.textMuted);
    setLabelTooltip(this, props_.tooltip, text(), style, room);
}

void KSelectButton::tapped() {
    std::vector<KMenuItem> items;
    for (int i = 0; i < props_.options.size(); ++i) {
        // The item holds its own copy of the index and the callback, so it doesn't reach back into
        // this button.
        items.push_back({.label = props_.options[i],
                         .marked = i == props_.current,
                         .onTap = [i, chosen = props_.onChosen] { chosen(i); }});
    }
    showMenuBelow(this, std::move(items));
}

}  // namespace quillo
