/*
 * Turns an icon name into a coloured pixmap and paints it. paintIcon gets its pixmap from
 * iconPixmap, which looks in one cache for the whole process and has render draw the SVG only on a
 * miss. QPixmap and the unlocked cache keep all of this on the GUI thread.
 */
#include "app/ui/kit/icon.h"

#include <cmath>

#include <QCache>
#include <QPainter>
#include <QSvgRenderer>

#include "app/base/log.h"
#include "app/settings/assets/asset_path.h"

namespace quillo {

namespace {

// Holds only a view of the name, so its characters must live as long as the cache; those of string
// literals do.
struct IconKey {
    QLatin1StringView name;
    int pixels;
    QRgb color;

    friend bool operator==(const IconKey& a, const IconKey& b) {
        return a.pixels == b.pixels && a.color == b.color && a.name == b.name;
    }
    friend std::size_t qHash(const IconKey& key, std::size_t seed) {
        return qHashMulti(seed, key.name, key.pixels, key.color);
    }
};

QPixmap render(const IconKey& key) {
    const QString path = assetPath(QStringLiteral("icons/%1.svg").arg(key.name));
    QPixmap pixmap(key.pixels, key.pixels);
    pixmap.fill(Qt::transparent);
    QSvgRenderer renderer(path);
    if (!renderer.isValid()) {
        logLine("Icon", QStringLiteral("no icon in %1; is it listed in assets/icons.txt?").arg(path));
        return pixmap;
    }
    QPainter painter(&pixmap);
    renderer.render(&painter);
    // SourceIn keeps the coverage just drawn and replaces its colour, so the SVG's own colours do
    // not matter.
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(pixmap.rect(), QColor::fromRgba(key.color));
    return pixmap;
}

}  // namespace

double iconSizeFor(const ThemeTokens& theme, KIconSize size) {
    switch (size) {
        case KIconSize::small: return theme.sizes.iconSmall;
        case KIconSize::regular: return theme.sizes.icon;
        case KIconSize::large: return theme.sizes.iconLarge;
    }
    return theme.sizes.icon;
}

QPixmap iconPixmap(Icon icon, double size, const QColor& color, double devicePixelRatio) {
    static QCache<IconKey, QPixmap> cache(2000);
    if (!icon || size <= 0) return {};
    // Size 16 at a ratio of 1.25 gives 20 pixels; a tiny size that rounds to 0 still gets 1.
    const IconKey key{icon.name(), std::max(1, int(std::lround(size * devicePixelRatio))), color.rgba()};
    QPixmap* found = cache.object(key);
    if (!found) {
        // An icon that cannot be loaded is kept too, as an empty pixmap, so it is not logged at
        // every painting.
        found = new QPixmap(render(key));
        found->setDevicePixelRatio(devicePixelRatio);
        cache.insert(key, found);
    }
    return *found;
}

void paintIcon(QPainter& painter, const QRectF& rect, Icon icon, double size, const QColor& color) {
    if (!icon) return;
    const QPixmap pixmap = iconPixmap(icon, size, color, painter.device()->devicePixelRatioF());
    const QPointF corner = rect.center() - QPointF(size, size) / 2;
    painter.drawPixmap(QPointF(std::round(corner.x()), std::round(corner.y())), pixmap);
}

}  // namespace quillo
