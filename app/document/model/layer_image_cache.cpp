/*
 * Turns the pixel records of layers into images for drawing and keeps each with the record it came
 * from. A cached image is current only while the store still holds that same record, which is how
 * changed pixels are noticed. Loads are coroutines: the first call for a layer does the work and
 * later ones wait for its future. Listeners hear of each image stored or removed.
 */
#include "app/document/model/layer_image_cache.h"

#include <QCoroFuture>
#include <QPromise>

#include "app/base/background.h"
#include "app/base/guarded.h"

namespace quillo {

namespace {

/// An image over the layer's own raw bytes: nothing is copied.
QImage imageOf(const LayerPixels& pixels) {
    // The byte array lives on the heap until the last copy of the image is gone; the cleanup
    // function then deletes it.
    auto bytes = std::make_unique<const QByteArray>(rawBytesOf(pixels));
    const auto* data = reinterpret_cast<const uchar*>(bytes->constData());
    const QImage image(
        data, pixels.width, pixels.height, qsizetype(pixels.width) * 4, QImage::Format_RGBA8888_Premultiplied,
        [](void* owned) { std::unique_ptr<const QByteArray>(static_cast<const QByteArray*>(owned)); },
        const_cast<QByteArray*>(bytes.get()));
    if (image.isNull()) throw std::bad_alloc();
    // Only a valid image takes over the bytes. Until here the unique_ptr frees them when the
    // constructor fails.
    bytes.release();
    return image;
}

}  // namespace

const QImage* LayerImageCache::image(int layer) const {
    const auto found = images_.find(layer);
    return found == images_.end() ? nullptr : &found->second.image;
}

bool LayerImageCache::has(int layer) const {
    const auto found = images_.find(layer);
    return found != images_.end() && found->second.record == pixels_.get(layer);
}

Task<> LayerImageCache::loadOnce(int layer) {
    if (const auto pending = pending_.find(layer); pending != pending_.end()) {
        // A copy, since the map entry may be erased while this call waits.
        const QFuture<void> load = pending->second;
        co_await load;
        co_return;
    }
    if (has(layer) || !pixels_.contains(layer)) co_return;

    const WeakGuard alive = guard_.watch();
    QPromise<void> load;
    load.start();
    // Entered before the first wait, so that a second call finds it and doesn't load too.
    pending_.emplace(layer, load.future());
    try {
        // Pixels that change meanwhile are loaded anew: what is shown belongs to the present record.
        while (alive && !has(layer)) {
            const LayerPixelRecordPtr record = pixels_.get(layer);
            if (!record) break;
            QImage image;
            bool isDamaged = false;
            try {
                if (record->pixels().raw.isEmpty()) {
                    image = co_await runInBackground(imageOf, record->pixels());
                } else {
                    image = imageOf(record->pixels());  // at once: after an import, compressions fill the background
                }
            } catch (const DamagedPixelsError&) {
                // Only noted here, because a catch block can't contain co_await.
                isDamaged = true;
            }
            // The cache may have been destroyed during the wait, so no member may be touched
            // before this check.
            if (!alive) break;
            if (isDamaged) {
                const bool isMended = co_await pixels_.mend(layer, record);
                if (!isMended) throw DamagedPixelsError();
            }
            // Mended or replaced pixels go round again and load the record that the store holds by
            // then.
            if (!alive || isDamaged || pixels_.get(layer) != record) continue;
            images_[layer] = {std::move(image), record};
            notifyListeners();
        }
    } catch (...) {
        // A failure is logged and not passed on; callers that wait return normally and can ask
        // has().
        logCurrentError("LayerImageCache: layer " + QByteArray::number(layer));
    }
    if (alive) pending_.erase(layer);
    // Finished even when the cache is gone, so that waiting calls go on. The entry is erased
    // first, which lets a later call start a new load.
    load.finish();
}

void LayerImageCache::remove(int layer) {
    if (images_.erase(layer)) notifyListeners();
}

void LayerImageCache::clear() {
    if (images_.empty()) return;
    images_.clear();
    notifyListeners();
}

Task<> LayerPixelFetcher::ensureLayerImage(int layer) {
    if (!images_.has(layer) && !pixels_.contains(layer)) pixels_.fetchFromEngine(layer);
    return images_.loadOnce(layer);
}

}  // namespace quillo
