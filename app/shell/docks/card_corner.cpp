/*
 * Makes a square card look rounded by laying a small widget over one corner. placeAt chooses the
 * corner and the position; paintEvent covers what lies outside the arc with the bar colour and
 * draws the border along it.
 */
#include "app/shell/docks/card_corner.h"

#include <QPainter>
#include <QPainterPath>

#include "app/ui/kit/scopes.h"

namespace quillo {

// Clicks go through to the card below.
CardCorner::CardCorner(QWidget* parent) : QWidget(parent) { setAttribute(Qt::WA_TransparentForMouseEvents); }

void CardCorner::placeAt(const QRect& card, Qt::Corner corner) {
    corner_ = corner;
    const int side = qRound(appThemeTokensOf(this).card.radius);
    const bool right = corner == Qt::TopRightCorner || corner == Qt::BottomRightCorner;
    const bool bottom = corner == Qt::BottomLeftCorner || corner == Qt::BottomRightCorner;
    // QRect::right() is the last pixel inside, hence the + 1: a card from 10 to 109 with a side of
    // 8 puts the corner at 102.
    setGeometry(right ? card.right() + 1 - side : card.left(), bottom ? card.bottom() + 1 - side : card.top(), side, side);
    show();
    raise();
}

void CardCorner::paintEvent(QPaintEvent*) {
    const ThemeTokens& theme = appThemeTokensOf(this);
    const double radius = theme.card.radius, line = theme.card.borderWidth;
    const bool right = corner_ == Qt::TopRightCorner || corner_ == Qt::BottomRightCorner;
    const bool bottom = corner_ == Qt::BottomLeftCorner || corner_ == Qt::BottomRightCorner;
    const QPointF centre(right ? 0 : radius, bottom ? 0 : radius);
    // Rectangle and circle overlap, and the odd-even rule of the path leaves the overlap unfilled.
    QPainterPath outside;
    outside.addRect(rect());
    outside.addEllipse(centre, radius - line / 2, radius - line / 2);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.fillPath(outside, theme.colors.bgBar);
    painter.setPen(QPen(theme.colors.borderSubtle, line));
    painter.drawEllipse(centre, radius - line / 2, radius - line / 2);
}

}  // namespace quillo
