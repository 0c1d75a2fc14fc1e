/*
 * Draws a small figure of the status bar, with a gauge if it has a share, and holds the colours
 * and number format for loads in milliseconds. setProps() notes where the gauge stands and
 * restarts the clock; each paint then asks gaugeShare() for the place in between, which requests
 * the next paint until 200 ms have gone.
 */
#include "app/shell/screen/status_bar/figures.h"

#include <cmath>

#include <QPainter>

#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr double kClose = 0.6 * kFrameBudget;
constexpr QSizeF kGauge{56, 6};
constexpr double kGaugeTime = 200;  // ms

}  // namespace

// With a budget of 16.7 the first limit is 10.02: 8 is success, 12 a warning, 16.7 an error. NaN
// fails both comparisons and counts as an error.
QColor loadColor(double ms, const ThemeColors& colors) {
    return ms < kClose ? colors.success : ms < kFrameBudget ? colors.warning : colors.error;
}

QString oneDecimal(double ms) { return std::isnan(ms) ? QStringLiteral("NaN") : QString::number(ms, 'f', 1); }

StatusFigure::StatusFigure(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void StatusFigure::setProps(Props next) {
    setTappable(bool(next.onTap));
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    if (next.share != props_.share) {
        // Has to come before props_ is replaced, as gaugeShare() reads the old target. A gauge
        // halfway from 0.2 to 0.6 goes on from 0.4 instead of jumping; a first share starts at its
        // own value.
        from_ = props_.share ? gaugeShare() : next.share.value_or(0);
        clock_.start();
    }
    if (replace(props_, std::move(next))) refresh();
}

ControlInfo StatusFigure::info() const {
    return {.role = props_.onTap ? QAccessible::Button : QAccessible::StaticText, .label = props_.text};
}

QSize StatusFigure::sizeHint() const {
    const TextStyle style = text().smallMuted();
    const double gauge = props_.share ? kGauge.width() + theme().spacing.sm : 0;
    // The wider of the two texts counts, so the bar's other items stay put while the digits
    // change.
    const int width = std::max(textWidth(props_.text, style), textWidth(props_.widest, style));
    return {width + qRound(gauge + 2 * theme().spacing.xs), qRound(theme().sizes.rowCompact)};
}

/// Called while painting: repaints until the gauge has arrived.
double StatusFigure::gaugeShare() {
    // A load beyond the budget, such as a share of 1.5, just fills the gauge.
    const double target = std::clamp(props_.share.value_or(0), 0.0, 1.0);
    const double gone = clock_.isValid() ? double(clock_.elapsed()) / kGaugeTime : 1;
    if (gone >= 1) return target;
    update();
    return from_ + (target - from_) * gone;
}

void StatusFigure::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    TextStyle style = text().smallMuted();
    if (props_.color.isValid()) style.color = props_.color;
    else if (props_.open || (hovered() && isTappable())) style.color = theme.colors.textPrimary;
    const double inset = theme.spacing.xs;
    const double gauge = props_.share ? kGauge.width() + theme.spacing.sm : 0;
    paintText(painter, QRectF(inset, 0, width() - 2 * inset - gauge, height()), props_.text, style,
              Qt::AlignRight | Qt::AlignVCenter);
    if (!props_.share) return;
    const QRectF track({width() - inset - kGauge.width(), std::round((height() - kGauge.height()) / 2)}, kGauge);
    painter.fillRect(track, theme.colors.bgElevated);
    painter.fillRect(QRectF(track.topLeft(), QSizeF(track.width() * gaugeShare(), track.height())), style.color);
}

}  // namespace quillo
