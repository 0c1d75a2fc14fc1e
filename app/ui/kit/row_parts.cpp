#include "app/ui/kit/row_parts.h"

#include <QPainter>

#include "app/l10n/settings_messages.h"
#include "app/ui/kit/busy.h"
#include "app/ui/kit/text_block.h"
#include "app/ui/kit/tooltip.h"
#include "app/ui/view/boxes.h"

namespace quillo {

KLabelValueRow::KLabelValueRow(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

void KLabelValueRow::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo KLabelValueRow::info() const {
    return {.role = QAccessible::StaticText, .label = props_.label + QStringLiteral(": ") + props_.value};
}

double KLabelValueRow::valueLeft() const {
    return std::max<double>(theme().sizes.rackNarrow / 2, textWidth(props_.label, text().smallMuted()) + theme().spacing.sm);
}

QSize KLabelValueRow::sizeHint() const {
    const TextStyle style = text().smallMuted();
    return {qRound(valueLeft()) + textWidth(props_.value, style), textHeight(style) + qRound(theme().spacing.xs)};
}

void KLabelValueRow::paint(QPainter& painter) {
    const TextStyle label = text().smallMuted();
    const TextStyle value = text().smallSecondary();
    const double line = textHeight(label);
    const double left = valueLeft();
    paintText(painter, QRectF(0, 0, left, line), props_.label, label);
    paintText(painter, QRectF(left, 0, width() - left + 1, line), props_.value, value);
    setLabelTooltip(this, {}, props_.value, value, width() - left);
}

KRowAction::KRowAction(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred);
}

void KRowAction::setProps(Props next) {
    const bool wasAtWork = isAtWork_;
    const bool isStopped = isTappable() && !next.onTap;
    if (isStopped) isAtWork_ = pressed_.isValid() && !pressed_.hasExpired(500);
    if (next.onTap) isAtWork_ = false;
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next)) || isAtWork_ != wasAtWork) refresh();
}

void KRowAction::tapped() {
    pressed_.start();
    props_.onTap();
}

ControlInfo KRowAction::info() const {
    return {.role = QAccessible::Button, .label = props_.label, .disabled = !isTappable()};
}

/// For the ring that turns before the word.
double KRowAction::ringSide() const { return isAtWork_ ? theme().spacing.md : 0; }

QSize KRowAction::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const TextStyle style = text().smallSecondary();
    return {textWidth(props_.label, style) + 2 * qRound(theme.spacing.sm) + qRound(ringSide()),
            std::max(textHeight(style) + qRound(theme.spacing.sm), qRound(theme.sizes.rowCompact))};
}

QSize KRowAction::minimumSizeHint() const { return {std::min(sizeHint().width(), 40), sizeHint().height()}; }

void KRowAction::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    painter.fillRect(rect(), fill_.next(!isTappable() || !hovered() ? QColor()
                                        : pressed()                 ? mixColors(colors.bgHover, colors.textPrimary, 0.1)
                                                                    : colors.bgHover));
    TextStyle style = text().smallSecondary();
    style.color = isAtWork_                               ? colors.tick
                  : !isTappable()                         ? withOpacity(colors.textMuted, kDisabledOpacity)
                  : props_.tone == KRowActionTone::danger ? colors.error
                  : props_.leads                          ? colors.textPrimary
                                                          : colors.textSecondary;
    const QRectF room = QRectF(rect()).adjusted(theme.spacing.sm + ringSide(), 0, -theme.spacing.sm, 0);
    paintText(painter, room.adjusted(-1, 0, 1, 0), props_.label, style, Qt::AlignCenter);
    const double ring = ringSide();
    if (isAtWork_) paintBusy(painter, QRectF(0, (height() - ring) / 2, ring, ring), 1.5, colors.tick, this);
    setLabelTooltip(this, props_.tooltip, props_.label, style, room.width());
}

KKeyCaptureBox::KKeyCaptureBox(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
}

void KKeyCaptureBox::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (replace(props_, std::move(next))) refresh();
}

QString KKeyCaptureBox::shownText() const { return props_.listening ? settingsMessages().pressAKey() : props_.text; }

ControlInfo KKeyCaptureBox::info() const {
    const QString label = props_.label.isEmpty() ? shownText() : props_.label + QStringLiteral(": ") + shownText();
    return {.role = QAccessible::HotkeyField, .label = label, .selected = props_.listening};
}

QSize KKeyCaptureBox::sizeHint() const {
    const ThemeTokens& theme = this->theme();
    const TextStyle style = text().smallSecondary();
    const int leastWidth = qRound(1.5 * theme.sizes.row);  // most keys are one letter: their boxes stand in a column
    return {std::max(textWidth(shownText(), style) + 2 * qRound(theme.spacing.sm), leastWidth),
            std::min(textHeight(style) + qRound(theme.spacing.xs + 2 * theme.card.borderWidth),
                     qRound(theme.sizes.row - theme.spacing.xs))};  // some scripts are taller than a row
}

void KKeyCaptureBox::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const ThemeColors& colors = theme.colors;
    const bool lit = props_.listening || (isTappable() && hovered());
    paintBox(painter, rect(), fill_.next(lit ? colors.bgHover : colors.bgSurface),
             props_.listening ? theme.gizmo.activeColor : colors.borderSubtle, theme.card.borderWidth,
             theme.sizes.controlRadius);
    TextStyle style = text().smallSecondary();
    if (!props_.listening) style.color = colors.textPrimary;
    const QRectF room = QRectF(rect()).adjusted(theme.spacing.sm, 0, -theme.spacing.sm, 0);
    paintText(painter, room.adjusted(-1, 0, 1, 0), shownText(), style, Qt::AlignCenter);
    setLabelTooltip(this, {}, shownText(), style, room.width());
}

}  // namespace quillo
