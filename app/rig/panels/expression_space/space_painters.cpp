/*
 * Paints a finished description of points, ways, cursor and card, all given in pixels. The order
 * of painting decides what covers what: ways, their labels, points with their names, the cursor,
 * and the card on top. The helpers place texts and the card around a given position, and they use
 * the font that paint() sets first.
 */
#include "app/rig/panels/expression_space/space_painters.h"

#include <algorithm>
#include <cmath>

#include "app/ui/kit/fading_color.h"
#include "app/ui/kit/text_style.h"

namespace quillo {

namespace {

constexpr double kLabelGap = 4;

// `middle` is the middle of the text's upper edge, not of the text: the label is centred across
// and hangs down from there.
void paintLabel(QPainter& painter, QPointF middle, const QString& text) {
    const QSizeF size = painter.fontMetrics().size(0, text);
    painter.drawText(QRectF(middle.x() - size.width() / 2, middle.y(), size.width() + 1, size.height()), Qt::AlignCenter, text);
}

/// Lines end before it.
void clearBehindLabel(QPainter& painter, QPointF middle, const QString& text, const QColor& ground) {
    // Has to come after the ways and before the text. The patch reaches 2 pixels past the text on
    // both sides.
    const QSizeF size = painter.fontMetrics().size(0, text);
    painter.fillRect(QRectF(middle.x() - size.width() / 2 - 2, middle.y(), size.width() + 4, size.height()),
                     withOpacity(ground, 0.8));
}

/// At the middle of the way: above a flat one, at the right of a steep one.
void paintWayLabel(QPainter& painter, const ExpressionSpacePainter::Way& way) {
    const qsizetype last = way.line.size() - 1;
    // Works for both kinds of line: with 2 points it averages the two ends, with 17 it takes point
    // 8 twice. The line must not be empty.
    const QPointF middle = (way.line[last / 2] + way.line[last - last / 2]) / 2, run = way.line[last] - way.line[0];
    const QSizeF size = painter.fontMetrics().size(0, way.label);
    // Flat means more than three times as wide as high: a run of (90, 20) is, one of (60, 20)
    // isn't. Beside a steep way the gap widens with its slant, from 6 pixels when upright to about
    // 11.7 at 45 degrees.
    const bool isFlat = std::abs(run.x()) > 3 * std::abs(run.y());
    paintLabel(painter,
               isFlat ? middle - QPointF(0, size.height() + 2)
                      : middle + QPointF(size.width() / 2 + 6 + 8 * std::abs(run.x()) / std::hypot(run.x(), run.y()), -size.height() / 2),
               way.label);
}

void paintCard(QPainter& painter, const ExpressionSpacePainter::Card& card, const QSizeF& canvas, const ThemeTokens& theme) {
    constexpr double kPicture = 96, kPadding = 4, kTitle = 18, kAway = 14;
    const double height = (card.picture.isNull() ? 0 : kPicture) + kTitle + 2 * kPadding;
    const double width = kPicture + 2 * kPadding;
    // The card starts 14 pixels right of its point and is pushed back to stay inside: on a canvas
    // 400 wide, a point at 350 would put it at 364, but 400 - 104 - 4 = 292 is the limit. The
    // inner std::max keeps the upper bound from falling below 0, which std::clamp doesn't allow.
    const QRectF box(std::clamp(card.at.x() + kAway, 0.0, std::max(0.0, canvas.width() - width - 4)),
                     std::clamp(card.at.y() - height / 2, 0.0, std::max(0.0, canvas.height() - height - 4)), width, height);
    painter.setPen(QPen(theme.colors.borderSubtle, 1));
    painter.setBrush(theme.colors.bgElevated);
    painter.drawRoundedRect(box, 4, 4);
    if (!card.picture.isNull())
        painter.drawPixmap(QRectF(box.x() + kPadding, box.y() + kPadding, kPicture, kPicture), card.picture,
                           card.picture.rect());
    painter.setPen(theme.colors.textPrimary);
    painter.drawText(QRectF(box.x() + kPadding, box.bottom() - kTitle - kPadding, kPicture, kTitle), Qt::AlignCenter,
                     painter.fontMetrics().elidedText(card.title, Qt::ElideRight, int(kPicture)));
}

}  // namespace

void ExpressionSpacePainter::paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const {
    const QColor line = theme.dynamicCard.styleFor("transition").vertical.text;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setFont(TextStyleSet(theme).smallMuted().font());
    for (const Way& way : ways) {
        // Opacity runs from 0.25 at strength 0 to 0.7 at strength 1, so a way right at the
        // threshold can still be seen.
        painter.setPen(QPen(withOpacity(line, 0.25 + 0.45 * way.strength), way.width, Qt::SolidLine, Qt::RoundCap,
                            Qt::RoundJoin));
        painter.drawPolyline(way.line);
    }
    painter.setPen(theme.colors.textMuted);
    // A second pass, so that no way is drawn across the label of another.
    for (const Way& way : ways)
        if (!way.label.isEmpty()) paintWayLabel(painter, way);
    for (const Point& point : points) {
        const QColor fill = point.share > 0.03 || point.isHovered ? theme.colors.tick : theme.colors.textSecondary;
        // A default point that is hovered and holds half of the blend gets 5 + 3 + 2 = 10 pixels.
        // The label hangs from this radius, so it moves down as the point grows.
        const double radius = point.radius + 6 * point.share + (point.isHovered ? 2 : 0);
        clearBehindLabel(painter, point.at + QPointF(0, radius + kLabelGap), point.label, theme.colors.bgPanel);
        // The outline in the panel's colour sets the point off from the ways that end in it.
        painter.setPen(QPen(theme.colors.bgPanel, 2));
        painter.setBrush(fill);
        painter.drawEllipse(point.at, radius, radius);
        painter.setPen(point.share > 0.03 || point.isHovered ? theme.colors.textPrimary : theme.colors.textSecondary);
        paintLabel(painter, point.at + QPointF(0, radius + kLabelGap), point.label);
    }
    // Painted after the points, so the cursor stays visible when it lies on an expression.
    if (cursor) {
        const QColor yellow(0xF2, 0xC1, 0x4E);  // what is chosen on a drawing, in every theme
        painter.setPen(Qt::NoPen);
        painter.setBrush(yellow);
        painter.drawEllipse(*cursor, 6, 6);
        painter.setPen(QPen(yellow, 1.5));
        painter.setBrush(Qt::NoBrush);
        painter.drawEllipse(*cursor, 9, 9);
    }
    if (card) paintCard(painter, *card, size, theme);
}

}  // namespace quillo
