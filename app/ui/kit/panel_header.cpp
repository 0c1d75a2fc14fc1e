/*
 * Lays out and paints a bar with a title, optional fill and hairline, and action widgets at its
 * end. A spring comes first among the children and keeps the room in which paint() draws the
 * title. The foreground colour, derived from theme and fill, is shared through foreground_ and
 * also used for the title and the hover tint.
 */
#include "app/ui/kit/panel_header.h"

#include <QEvent>
#include <QPainter>

#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

KPanelHeader::KPanelHeader(QWidget* parent) : KContainer(parent), foreground_(this) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KPanelHeader::setProps(Props next) {
    const ThemeTokens& theme = this->theme();
    const double line = next.hairline ? theme.card.borderWidth : 0;
    // The actions are moved out before the comparison below, so props_ keeps an empty list and new
    // actions alone don't cause a refresh.
    arrange({.direction = Direction::Row,
             .gap = theme.card.margin,
             .padding = {theme.spacing.sm, 0, theme.spacing.sm, line}},
            {spring(), std::exchange(next.actions, {})});
    setTappable(bool(next.onTap));
    if (!replace(props_, std::move(next))) return;
    provideForeground();
    refresh();
}

void KPanelHeader::provideForeground() { foreground_.set({labelForeground(theme(), props_.fill)}); }

void KPanelHeader::changeEvent(QEvent* event) {
    // The colour depends on the theme as well as on the props, so a new style needs it worked out
    // again.
    if (event->type() == QEvent::StyleChange) provideForeground();
    KContainer::changeEvent(event);
}

ControlInfo KPanelHeader::info() const {
    return {.role = isTappable() ? QAccessible::Button : QAccessible::Heading, .label = props_.title};
}

QSize KPanelHeader::sizeHint() const {
    const int title = textWidth(props_.title.toUpper(), text().labelMutedStrong());
    return {KContainer::sizeHint().width() + title,
            qRound(barHeight() + (props_.hairline ? theme().card.borderWidth : 0))};
}

// A hint of 200 gives 60, one of 45 stays 45.
QSize KPanelHeader::minimumSizeHint() const { return {std::min(sizeHint().width(), 60), sizeHint().height()}; }

void KPanelHeader::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const QRectF bar(0, 0, width(), barHeight());
    if (props_.fill.isValid()) painter.fillRect(bar, props_.fill);
    if (isTappable() && hovered()) painter.fillRect(bar, withOpacity(foreground_.value().color, 0.08));
    if (props_.hairline)
        painter.fillRect(QRectF(0, bar.bottom(), width(), theme.card.borderWidth), theme.colors.border);

    TextStyle style = text().labelMutedStrong();
    style.letterSpacing = 0;
    // The spring is child 0, so the title ends where the actions begin.
    const QRectF room(child(0)->x(), 0, child(0)->width(), bar.height());
    TextBlock(props_.title.toUpper(), style, 2)
        .paint(painter, room, foreground_.value().color, props_.align | Qt::AlignVCenter);
}

}  // namespace quillo
