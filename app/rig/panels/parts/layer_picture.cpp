/*
 * Gives a layer's image as a small pixmap, starting the load if the image is not there yet and
 * keeping the scaled result in Qt's shared pixmap cache.
 */
#include "app/rig/panels/parts/layer_picture.h"

#include <QPixmapCache>

#include "app/document/model/layer_image_cache.h"
#include "app/engine/context/editor_context.h"

namespace quillo {

QPixmap layerPicture(EditorContext& session, int layer) {
    constexpr int kSide = 64;
    if (!session.images.has(layer)) spawn(session.images.loadOnce(layer), "layerPicture");
    const QImage* const image = session.images.image(layer);
    if (!image) return {};
    // The key follows the image's content, so changed pixels get a new picture instead of the
    // cached one.
    const QString key = QStringLiteral("layer-picture-%1").arg(image->cacheKey());
    QPixmap picture;
    if (!QPixmapCache::find(key, &picture)) {
        picture = QPixmap::fromImage(image->scaled(kSide, kSide, Qt::KeepAspectRatio, Qt::SmoothTransformation));
        QPixmapCache::insert(key, picture);
    }
    return picture;
}

}  // namespace quillo
