/*
 * Keeps one record of pixels per layer id and leaves the slow work on them to the background. A
 * new record goes through putRecord(), which tells the listeners and lets compress() swap the
 * record's form later. read() asks the record for its bytes and, when they are damaged, goes
 * through mend(), whose running round is shared through mending_. Both may outlast the store, so
 * after a wait they ask guard_ before they touch it.
 */
#include "app/document/model/layer_pixel_store.h"

#include <QCoroFuture>
#include <QPromise>

#include "app/base/background.h"
#include "app/base/guarded.h"
#include "app/document/model/layer_model.h"

namespace quillo {

namespace {

// Takes the pixels by value: the coroutine holds its own copy while the record may change or go.
Task<QByteArray> inflateInBackground(LayerPixels pixels) {
    if (!pixels.raw.isEmpty()) co_return pixels.raw;
    co_return co_await runInBackground(rawBytesOf, pixels);
}

QString hashOf(const LayerPixels& pixels) { return pixelHash(rawBytesOf(pixels)); }

}  // namespace

LayerPixelRecord::LayerPixelRecord(LayerPixels pixels, LayerPixelRecordPtr finer)
    : pixels_(std::move(pixels)), finer_(std::move(finer)) {
    checkPixels(pixels_);
}

LayerPixelRecordPtr finestOf(LayerPixelRecordPtr record) {
    return record && record->finer_ ? record->finer_ : record;
}

Task<QByteArray> LayerPixelRecord::rawBytes() const { return inflateInBackground(pixels_); }

Task<QString> contentHash(LayerPixelRecordPtr record) {
    if (!record->pixels_.hash) {
        const QString hash = co_await runInBackground(hashOf, record->pixels_);
        record->pixels_.hash = hash;
    }
    co_return QString(*record->pixels_.hash);
}

LayerPixelStore::LayerPixelStore(const LayerModel& layers, EngineLayerPixels engine)
    : layers_(layers), engine_(std::move(engine)) {}

LayerPixelRecordPtr LayerPixelStore::put(int layer, QByteArray raw, int width, int height) {
    auto record = std::make_shared<LayerPixelRecord>(
        LayerPixels{.width = width, .height = height, .raw = std::move(raw)});
    putRecord(layer, record);
    return record;
}

void LayerPixelStore::putRecord(int layer, LayerPixelRecordPtr record) {
    records_.set(layer, record);
    if (record->pixels_.compressed.isEmpty()) spawn(compress(std::move(record)), "LayerPixelStore: compress");
    notifyListeners();
}

Task<> LayerPixelStore::compress(LayerPixelRecordPtr record) {
    LayerPixels compressed = co_await runWhenIdle(compressPixels, record->pixels_);
    // Checked again after the wait, because a record that was put twice may have been compressed
    // by the other run.
    if (record->pixels_.compressed.isEmpty()) record->pixels_ = std::move(compressed);
}

Task<bool> LayerPixelStore::mend(int layer, LayerPixelRecordPtr damaged) const {
    const WeakGuard alive = guard_.watch();
    if (mending_) {
        // A copy, because the coroutine that runs the round resets mending_ while this one waits.
        const QFuture<void> round = *mending_;
        co_await round;
    } else if (mendDamaged && get(layer) == damaged) {
        QPromise<void> round;
        round.start();
        mending_ = round.future();
        try {
            co_await mendDamaged();
        } catch (...) {
            logCurrentError("LayerPixelStore: mend");
        }
        // Without the reset, later damage would join a round that is long over. It comes before
        // finish(), so whoever that wakes finds no round running. The promise is a local and can
        // be finished even when the store is gone.
        if (alive) mending_.reset();
        round.finish();
    }
    co_return alive && get(layer) != damaged;
}

Task<LayerPixelStore::RawPixels> LayerPixelStore::read(int layer) const {
    const WeakGuard alive = guard_.watch();
    for (;;) {
        RawPixels pixels{.record = get(layer)};
        if (!pixels.record) co_return pixels;
        try {
            pixels.bytes = co_await pixels.record->rawBytes();
            co_return pixels;
        } catch (const DamagedPixelsError&) {
        }
        // A mended layer has another record, or none, so the loop starts over with get().
        const bool isMended = alive && co_await mend(layer, pixels.record);
        if (!isMended) throw DamagedPixelsError();
    }
}

bool LayerPixelStore::fetchFromEngine(int layer) {
    const LayerNode* node = layers_.layerNodeById(layer);
    if (!node || !engine_.get) return false;
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t byteCount = 0;
    const std::uint8_t* pixels = engine_.get(layer, &width, &height, &byteCount);
    // Pixels may be smaller than the layer but not larger. The count is worked out in 64 bits,
    // since 30000 * 30000 * 4 = 3.6 billion doesn't fit a 32-bit int.
    if (!pixels || width <= 0 || height <= 0 || width > node->width || height > node->height ||
        byteCount != qint64(width) * height * 4) {
        return false;
    }
    QByteArray copy(reinterpret_cast<const char*>(pixels), byteCount);
    // The bytes are the engine's, so the copy has to be made before they are released.
    engine_.release(layer);
    put(layer, std::move(copy), width, height);
    return true;
}

void LayerPixelStore::remove(int layer) {
    if (records_.erase(layer)) notifyListeners();
}

void LayerPixelStore::clear() {
    lost_.clear();
    if (records_.empty()) return;
    records_.clear();
    notifyListeners();
}

}  // namespace quillo
