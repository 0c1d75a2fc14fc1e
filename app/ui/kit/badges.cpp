#include "app/ui/kit/badges.h"

#include <cmath>

#include <QPainter>
#include <QTextBoundaryFinder>

#include "app/ui/kit/row.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// `strength` is that of the text while the badge isn't active.
void paintBadge(QPainter& painter, const QRectF& rect, const ThemeTokens& theme, const QString& text, QColor color,
                bool active, bool isOnSelected, double strength = 1) {
    const double line = theme.card.borderWidth;
    const QColor& clear = theme.colors.textPrimary;
    if (isOnSelected) color = mixColors(color, clear, 0.25);
    paintBox(painter, rect, active ? withOpacity(color, 0.18) : QColor(),
             active         ? withOpacity(color, 0.5)
             : isOnSelected ? withOpacity(clear, 0.2)
                            : theme.colors.borderSubtle,
             line, 2 * line);
    TextStyle style = TextStyleSet(theme).smallMuted();
    if (isOnSelected) style.color = clear;
    style.weight = active ? 700 : 400;
    style.letterSpacing = 0;
    style.color = active ? color : withOpacity(style.color, strength);
    paintText(painter, rect, text, style, Qt::AlignCenter);
}

QString firstCharacter(const QString& text) {
    QTextBoundaryFinder finder(QTextBoundaryFinder::Grapheme, text);
    const qsizetype end = finder.toNextBoundary();
    return end > 0 ? text.left(end).toUpper() : QString();
}

}  // namespace

KLetterBadge::KLetterBadge(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void KLetterBadge::setProps(Props next) {
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KLetterBadge::info() const {
    return {.role = QAccessible::StaticText,
            .label = props_.tooltip.isEmpty() ? props_.label : props_.tooltip,
            .disabled = !props_.active};
}

QSize KLetterBadge::sizeHint() const {
    const int side = qRound(theme().sizes.iconSmall);
    return {side, side};
}

void KLetterBadge::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const QColor color = props_.color.isValid() ? props_.color : theme.colors.textPrimary;
    paintBadge(painter, rect(), theme, firstCharacter(props_.label), color, props_.active, isInside<SelectedRowScope>(this),
               kDisabledOpacity);
}

QSize countBadgeSize(const ThemeTokens& theme, int count) {
    const TextStyle style = TextStyleSet(theme).smallMuted();
    const int height = qRound(theme.sizes.iconSmall);
    const int width = textWidth(QString::number(count), style) + 2 * qRound(theme.spacing.xs);
    return {std::max(width, height), height};
}

void paintCountBadge(QPainter& painter, const QRectF& rect, const ThemeTokens& theme, int count, bool emphasised,
                     bool isOnSelected) {
    paintBadge(painter, rect, theme, QString::number(count), theme.colors.textPrimary, emphasised, isOnSelected);
}

KCountBadge::KCountBadge(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KCountBadge::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QSize KCountBadge::sizeHint() const { return countBadgeSize(theme(), props_.count); }

void KCountBadge::paint(QPainter& painter) {
    paintCountBadge(painter, rect(), theme(), props_.count, props_.emphasised, isInside<SelectedRowScope>(this));
}

KTagChip::KTagChip(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed); }

void KTagChip::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KTagChip::info() const {
    return {.role = props_.onTap ? QAccessible::Button : QAccessible::StaticText, .label = props_.text};
}

QSize KTagChip::sizeHint() const {
    const TextStyle style = text().smallSecondary();
    const int inRow = qRound(theme().sizes.row - theme().spacing.xs);  // some scripts are taller
    return {textWidth(props_.text, style) + 16, std::min(textHeight(style) + 8, inRow)};
}

void KTagChip::paint(QPainter& painter) {
    const ThemeColors& colors = theme().colors;
    const QColor fill = isTappable() && hovered() ? mixColors(colors.bgHover, colors.textPrimary, pressed() ? 0.1 : 0)
                                                  : colors.bgElevated;
    paintBox(painter, rect(), fill_.next(fill), colors.border, 1, 4);
    paintText(painter, QRectF(rect()).adjusted(8, 0, -8, 0), props_.text, text().smallSecondary(), Qt::AlignCenter);
}

}  // namespace quillo
