/*
 * Paints a picture fitted into a rounded square, and arranges two plain containers, one adding a
 * picture tooltip to its child and one stacking a header over content.
 */
#include "app/ui/kit/pictures.h"

#include <QPainter>
#include <QPainterPath>

#include "app/ui/kit/tooltip.h"

namespace quillo {

KImageTile::KImageTile(QWidget* parent) : KControl(parent) { setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed); }

void KImageTile::setProps(Props next) {
    // Cache keys tell whether it is the same pixmap without reading pixels; an equal picture
    // loaded separately counts as new.
    const bool same =
        props_.side == next.side && props_.image.cacheKey() == next.image.cacheKey() && props_.label == next.label;
    props_ = std::move(next);
    if (!same) refresh();
}

void KImageTile::paint(QPainter& painter) {
    const ThemeTokens& theme = this->theme();
    QPainterPath corners;
    corners.addRoundedRect(rect(), theme.card.radius, theme.card.radius);
    painter.setPen(Qt::NoPen);
    painter.fillPath(corners, theme.colors.bgElevated);
    if (props_.image.isNull()) return;

    // The whole picture, as large as the square allows, as a brush so that the corners stay smooth.
    const QSizeF size = QSizeF(props_.image.size()).scaled(props_.side, props_.side, Qt::KeepAspectRatio);
    // Scaled to device pixels, then shrunk back by the brush: with side 48 and ratio 2, a 200×100
    // image becomes 96×48 pixels, shown as 48×24 at (0, 12).
    const double ratio = devicePixelRatioF();
    QPixmap scaled = props_.image.scaled((size * ratio).toSize(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    const QPointF corner((props_.side - size.width()) / 2, (props_.side - size.height()) / 2);
    QBrush brush(scaled);
    brush.setTransform(QTransform::fromTranslate(corner.x(), corner.y()).scale(1 / ratio, 1 / ratio));
    // A texture brush repeats, so the fill is limited to the picture's own rectangle.
    QPainterPath picture;
    picture.addRect(QRectF(corner, size));
    painter.fillPath(picture.intersected(corners), brush);
}

void KPreviewTooltip::setProps(Props next) {
    if (toolTip() != next.caption) setToolTip(next.caption);
    setTooltipPicture(this, next.image);
    arrange({}, {std::move(next.child).expand()});
}

void KLabelledColumn::setProps(Props next) {
    arrange({.gap = theme().spacing.xs}, {std::move(next.header), std::move(next.content).expand()});
}

}  // namespace quillo
