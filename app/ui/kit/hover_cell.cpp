/*
 * Holds a cell that shows other content and another fill when it reacts to the pointer, and three
 * icon buttons for a tab, a caption and a menu. The cell builds its content anew on a change of
 * hover; the buttons have fixed content and only paint themselves in other colours. All four are
 * tappable only while onTap is set.
 */
#include "app/ui/kit/hover_cell.h"

#include <QKeyEvent>
#include <QPainter>

#include "app/ui/view/boxes.h"

namespace quillo {

// Builds the content on each call without comparing the props.
void KHoverCell::setProps(Props next) {
    props_ = std::move(next);
    setTappable(bool(props_.onTap));
    describe();
    update();
}

ControlInfo KHoverCell::info() const {
    return {.role = isTappable() ? QAccessible::Button : QAccessible::Grouping,
            .label = props_.label,
            .selected = props_.selected};
}

void KHoverCell::hoverChanged() {
    describe();
    update();
}

void KHoverCell::describe() {
    Views content;
    // The content gets the same reacts() state as the fill in paint(), so the two change together.
    if (props_.contentFor) content.add(props_.contentFor(reacts()));
    arrange({.direction = Direction::Stack}, std::move(content));
}

void KHoverCell::paint(QPainter& painter) {
    if (props_.fillFor) paintBox(painter, rect(), fill_.next(props_.fillFor(reacts())), {}, 0, props_.radius);
}

KTabIconButton::KTabIconButton(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void KTabIconButton::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    // Qt sends a change event for each setToolTip, even with the same text, so an equal one is
    // skipped.
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

QSize KTabIconButton::sizeHint() const {
    const double icon = theme().sizes.iconSmall;
    // Width and height fall back to the small icon size independently: with only a width of 24
    // given, the height is still that of the icon.
    return {qRound(props_.width.value_or(icon)), qRound(props_.height.value_or(icon))};
}

void KTabIconButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    paintIcon(painter, rect(), props_.icon, theme.sizes.iconSmall,
              hovered() ? theme.colors.textPrimary : theme.colors.textMuted);
}

KCaptionButton::KCaptionButton(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void KCaptionButton::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

QSize KCaptionButton::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(theme.sizes.iconSmall + 2 * theme.spacing.md), qRound(props_.height)};
}

void KCaptionButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    // FadingColor takes the invalid colour as fully transparent, so the fill fades out when the
    // pointer leaves.
    painter.fillRect(rect(), fill_.next(hovered() ? props_.hoverFill : QColor()));
    const QColor rest = props_.iconColor.isValid() ? props_.iconColor : theme.colors.textSecondary;
    // The hover ink is fitted to the final hover fill, not to the colour of the moment. Without a
    // hover ink the icon keeps its resting colour.
    const QColor ink = hovered() && props_.hoverIconColor.isValid()
                           ? readableOn(props_.hoverFill, props_.hoverIconColor)
                           : rest;
    paintIcon(painter, rect(), props_.icon, theme.sizes.iconSmall, ink);
}

KMenuIconButton::KMenuIconButton(QWidget* parent) : KControl(parent) {
    // Unlike the two buttons above, this one lets a layout change its height.
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred);
}

void KMenuIconButton::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

QSize KMenuIconButton::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    return {qRound(theme.sizes.iconSmall + 2 * theme.spacing.sm), qRound(theme.sizes.row)};
}

void KMenuIconButton::hoverChanged() {
    update();
    // The owner hears of both coming and going, whether or not the menu is open.
    hovered() ? props_.onHoverEnter() : props_.onHoverLeave();
}

bool KMenuIconButton::needsKey(const QKeyEvent& key) const {
    // Claims the down key only when the button was reached by keyboard; otherwise the base class
    // alone decides.
    return KControl::needsKey(key) || (key.key() == Qt::Key_Down && reachedByKeyboard());
}

void KMenuIconButton::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    const bool enters = key == Qt::Key_Down || key == Qt::Key_Return || key == Qt::Key_Enter || key == Qt::Key_Space;
    // Down, Return, Enter and Space all go to onKey. Without it they take the base class's way, as
    // other keys do.
    enters && props_.onKey ? props_.onKey() : KControl::keyPressEvent(event);
}

void KMenuIconButton::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    // The fill stays while the menu is open, even when the pointer has moved off the button.
    painter.fillRect(rect(), fill_.next(hovered() || props_.open ? theme.colors.bgHover : QColor()));
    paintIcon(painter, rect(), "menu", theme.sizes.iconSmall, theme.colors.textSecondary);
}

}  // namespace quillo
