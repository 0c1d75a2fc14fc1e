/*
 * Draws three small fixed-size signs: a shape that is filled while active, a dial with an optional
 * hand, and an outlined glyph. New props go through setProps, which refreshes the control when
 * something it draws has changed, and paint then works from the stored state and the theme's sizes
 * and colours.
 */
#include "app/ui/kit/marks.h"

#include <QPainter>

#include "app/ui/kit/row.h"

namespace quillo {

KPaintedMark::KPaintedMark(QWidget* parent) : KControl(parent) {
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void KPaintedMark::setProps(Props next) {
    if (!replace(props_, std::move(next))) return;
    if (toolTip() != props_.tooltip) setToolTip(props_.tooltip);
    refresh();
}

ControlInfo KPaintedMark::info() const {
    return {.role = QAccessible::Indicator, .label = props_.tooltip, .selected = props_.active};
}

void KPaintedMark::paint(QPainter& painter) {
    // Without a shape nothing is drawn, but the mark still takes up its square in the layout.
    if (!props_.shape) return;
    const ThemeTokens& theme = this->theme();
    const QColor color = props_.color.isValid() ? props_.color : theme.colors.tick;
    painter.setPen(QPen(props_.active ? color : theme.colors.border, theme.card.borderWidth));
    painter.setBrush(props_.active ? QBrush(color) : Qt::NoBrush);
    painter.drawPath(props_.shape(props_.side));
}

KDialMark::KDialMark(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KDialMark::setProps(Props next) {
    if (toolTip() != next.tooltip) setToolTip(next.tooltip);
    if (value_.set(std::move(next.value))) refresh();
}

ControlInfo KDialMark::info() const {
    ControlInfo info{.role = QAccessible::Dial, .label = toolTip()};
    // Shifts -1..1 to 0..1, so -0.5 is told as 0.25 and 0 as 0.5. Without a value the fraction
    // stays unset, which keeps "no value" apart from the middle.
    if (value_.get()) info.fraction = (std::clamp(*value_.get(), -1.0, 1.0) + 1) / 2;
    return info;
}

QSize KDialMark::sizeHint() const {
    const int side = qRound(theme().sizes.iconSmall);
    return {side, side};
}

void KDialMark::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    const std::optional<double> value = value_.get();
    const double line = theme.card.borderWidth;
    const QColor ring = isInside<SelectedRowScope>(this) ? withOpacity(theme.colors.textPrimary, value ? 0.5 : 0.25)
                        : value                          ? theme.colors.border
                                                         : theme.colors.borderSubtle;
    painter.setPen(QPen(ring, line));
    painter.setBrush(Qt::NoBrush);
    // A pen paints half its width to either side of the path, so the ellipse is drawn in by that
    // half to keep the ring from being cut at the widget's edge.
    painter.drawEllipse(QRectF(rect()).adjusted(line / 2, line / 2, -line / 2, -line / 2));
    if (!value) return;
    painter.translate(QRectF(rect()).center());
    // The hand is drawn pointing up and the painter is turned instead: 1 gives 135 degrees
    // clockwise, -1 the same the other way, and values beyond stop there.
    painter.rotate(std::clamp(*value, -1.0, 1.0) * 135);
    painter.setPen(QPen(theme.colors.textPrimary, 1.5 * line, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(QPointF(0, -1), QPointF(0, -(height() / 2.0 - 2.5 * line)));
}

KGlyph::KGlyph(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KGlyph::setProps(Props next) {
    if (replace(props_, std::move(next))) refresh();
}

QSize KGlyph::sizeHint() const {
    const int side = qRound(theme().sizes.iconSmall);
    return {side, side};
}

void KGlyph::paint(QPainter& painter) {
    if (!props_.shape) return;
    const ThemeTokens& theme = this->theme();
    painter.setPen(QPen(theme.colors.textSecondary, theme.graph.lineWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    painter.drawPath(props_.shape(theme.sizes.iconSmall));
}

}  // namespace quillo
