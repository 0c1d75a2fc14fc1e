/*
 * Paints a knob, a direction gauge and two sticks from plain values, with the colours and most
 * sizes taken from the theme. Angles are degrees clockwise from the right: drawArc() turns them
 * into Qt's arcs and towards() into points. Both sticks get their reach from stickTravel() and
 * leave the knob to paintStick(). The painter's pen and brush stay as they were last set, so each
 * step sets what it needs.
 */
#include "app/ui/kit/dial_painters.h"

#include <cmath>
#include <numbers>

#include "app/ui/kit/fading_color.h"
#include "app/ui/view/boxes.h"

namespace quillo {

namespace {

/// An arc whose angles run clockwise from the right, in degrees.
void drawArc(QPainter& painter, const QPointF& centre, double radius, double from, double sweep, const QPen& pen) {
    painter.setPen(pen);
    painter.setBrush(Qt::NoBrush);
    // Qt counts arcs in sixteenths of a degree and counter-clockwise, hence the factor and the
    // minus: 135 and 270 become -2160 and -4320.
    painter.drawArc(QRectF(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius), qRound(-from * 16),
                    qRound(-sweep * 16));
}

QPointF towards(const QPointF& centre, double radius, double degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    // As y points down, growing angles turn clockwise: 0 is right, 90 is down and -90 is up.
    return centre + radius * QPointF(std::cos(angle), std::sin(angle));
}

struct StickLook {
    QPointF centre;
    QPointF knob;
    bool moved;
    bool active;
};

void paintStick(QPainter& painter, const StickLook& look, const ThemeTokens& theme) {
    const ThemeColors& colors = theme.colors;
    const double line = theme.card.borderWidth;
    const double radius = stickKnobRadius(theme);
    // The line goes first, so that the knob covers its end.
    if (look.moved) {
        painter.setPen(QPen(withOpacity(colors.tick, 0.5), 2 * line, Qt::SolidLine, Qt::RoundCap));
        painter.drawLine(look.centre, look.knob);
    }
    painter.setPen(Qt::NoPen);
    if (look.active) {
        // A halo under the knob, stronger in the accent of a moved stick than in the text colour
        // of one at rest.
        painter.setBrush(withOpacity(look.moved ? colors.tick : colors.textPrimary, look.moved ? 0.25 : 0.12));
        painter.drawEllipse(look.knob, 1.8 * radius, 1.8 * radius);
    }
    painter.setBrush(look.moved ? colors.tick : colors.textPrimary);
    painter.drawEllipse(look.knob, radius, radius);
}

}  // namespace

double stickKnobRadius(const ThemeTokens& theme) { return std::max(1.0, theme.sizes.iconSmall / 2); }

double stickTravel(const ThemeTokens& theme, double length) {
    // Leaves room for the knob and the border at full deflection: a length of 100 with a knob
    // radius of 8 and a border of 1 gives 50 - 8 - 1 = 41. The lower limit keeps the result
    // positive on a pad smaller than its knob.
    return std::max(1.0, length / 2 - stickKnobRadius(theme) - theme.card.borderWidth);
}

void KnobPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const ThemeColors& colors = theme.colors;
    const double share = std::clamp(value, 0.0, 1.0);
    // The width gives both coordinates, so the circle sits at the top and the height plays no
    // part.
    const QPointF centre(size.width() / 2, size.width() / 2);
    const double radius = size.width() / 2 - 1;
    // The needle ends at radius - 3 and the arcs lie at radius - 2.5, so both need more than this.
    if (radius <= 3) return;
    // From the lower left, clockwise over the top to the lower right; the gap of 90 degrees is at
    // the bottom.
    constexpr double start = 135;
    constexpr double whole = 270;

    painter.setPen(active ? QPen(colors.throttleAccent, 1.5) : QPen(colors.border, 1));
    painter.setBrush(colors.bgElevated);
    // A chord closes the gap with a straight edge, so the knob is flat at the bottom.
    painter.drawChord(QRectF(centre.x() - radius, centre.y() - radius, 2 * radius, 2 * radius), -qRound(start * 16),
                      -qRound(whole * 16));
    drawArc(painter, centre, radius - 2.5, start, whole, QPen(withOpacity(colors.border, 0.6), 2));
    // Measured from the middle value: 0.75 gives 67.5 degrees clockwise from the top, 0.25 the
    // same the other way, and 0.5 no arc.
    const double sweep = (share - 0.5) * whole;
    const QColor arc = accent.isValid() ? accent : colors.tick;
    if (std::abs(sweep) > 1e-4) drawArc(painter, centre, radius - 2.5, 270, sweep, QPen(arc, 2));
    // The needle meets the end of that arc: a share of 0.5 gives 270, straight up.
    const double angle = share * whole + start;
    painter.setPen(QPen(colors.textSecondary, 2, Qt::SolidLine, Qt::RoundCap));
    painter.drawLine(towards(centre, 0.25 * radius, angle), towards(centre, radius - 3, angle));
}

void DirectionGaugePainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QPointF centre(size.width() / 2, size.height() / 2);
    const double radius = std::min(size.width(), size.height()) / 2 - width;
    if (radius <= 0) return;
    const QColor ink = color.isValid() ? color : theme.colors.textSecondary;
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QPen(ink, width, Qt::SolidLine, Qt::RoundCap));
    painter.drawEllipse(centre, radius, radius);
    // Turns the value into an angle: -1 gives -180 (left), 0 gives -90 (up) and 1 gives 0 (right).
    // Values beyond that stop at the ends.
    if (value) painter.drawLine(centre, towards(centre, radius, std::clamp(*value, -1.0, 1.0) * 90 - 90));
}

void StickPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const ThemeColors& colors = theme.colors;
    const double side = std::min(size.width(), size.height());
    const QPointF centre(size.width() / 2, size.height() / 2);
    const double travel = stickTravel(theme, side);
    const double line = theme.card.borderWidth;
    paintBox(painter, QRectF(centre.x() - side / 2, centre.y() - side / 2, side, side), colors.bgSurface, colors.border,
             line, side / 2);
    painter.setPen(QPen(colors.border, line));
    painter.drawLine(centre - QPointF(travel, 0), centre + QPointF(travel, 0));
    painter.drawLine(centre - QPointF(0, travel), centre + QPointF(0, travel));
    // The offset isn't limited here, so one outside the unit circle puts the knob over the edge of
    // the pad.
    paintStick(painter, {centre, centre + offset * travel, !offset.isNull(), active}, theme);
}

void AxisStickPainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const ThemeColors& colors = theme.colors;
    const QPointF centre(size.width() / 2, size.height() / 2);
    const double travel = stickTravel(theme, size.height());
    const double line = theme.card.borderWidth;
    // Rounding by half the width gives the upright track round ends.
    paintBox(painter, QRectF({}, size), colors.bgSurface, colors.border, line, size.width() / 2);
    painter.setPen(QPen(colors.border, line));
    painter.drawLine(centre - QPointF(0, travel), centre + QPointF(0, travel));
    paintStick(painter, {centre, centre + QPointF(0, offset * travel), offset != 0, active}, theme);
}

}  // namespace quillo
