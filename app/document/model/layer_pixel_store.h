#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>

#include <QFuture>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/base/ordered_map.h"
#include "app/base/task.h"
#include "app/document/model/layer_pixels.h"

namespace quillo {

class LayerModel;

/// The pixels of one layer. They never change: an edit puts another record into the store, so a record's
/// identity tells whether a layer's pixels were saved. Only their form does: raw at first, compressed soon
/// after.
class LayerPixelRecord {
public:
    /// Throws what checkPixels() throws. `finer` is the picture that this one was reduced from, if there is one.
    explicit LayerPixelRecord(LayerPixels pixels, std::shared_ptr<LayerPixelRecord> finer = nullptr);

    int width() const { return pixels_.width; }
    int height() const { return pixels_.height; }
    /// What is known now; background work takes a copy.
    const LayerPixels& pixels() const { return pixels_; }

    /// The raw bytes, inflated in the background when they are no longer kept.
    Task<QByteArray> rawBytes() const;

private:
    friend class LayerPixelStore;
    friend Task<QString> contentHash(std::shared_ptr<LayerPixelRecord> record);
    friend std::shared_ptr<LayerPixelRecord> finestOf(std::shared_ptr<LayerPixelRecord> record);

    LayerPixels pixels_;
    const std::shared_ptr<LayerPixelRecord> finer_;
};

using LayerPixelRecordPtr = std::shared_ptr<LayerPixelRecord>;

/// The picture as files hold it: the working resolution reduces only what is shown. Null for null.
LayerPixelRecordPtr finestOf(LayerPixelRecordPtr record);

/// The hash of the record's raw bytes; worked out in the background and kept when it isn't known yet.
Task<QString> contentHash(LayerPixelRecordPtr record);

/// The engine's own layer store, which an import fills: GetLayerPixelsFFI and ReleaseLayerPixelsFFI.
struct EngineLayerPixels {
    std::function<const std::uint8_t*(std::int32_t layer, std::int32_t* width, std::int32_t* height, std::int32_t* bytes)>
        get{};
    std::function<void(std::int32_t layer)> release{};
};

/// The pixels of the open document's layers, by layer id.
class LayerPixelStore : public ChangeNotifier {
public:
    /// Borrows the model.
    explicit LayerPixelStore(const LayerModel& layers, EngineLayerPixels engine = {});

    /// Raw bytes as LayerPixels has them.
    LayerPixelRecordPtr put(int layer, QByteArray raw, int width, int height);
    /// Takes the place of the layer's present record. Raw pixels are compressed in the background.
    void putRecord(int layer, LayerPixelRecordPtr record);
    /// Moves a layer's pixels from the engine's layer store into this one. False when the engine has none,
    /// or none that fit the layer.
    bool fetchFromEngine(int layer);

    /// Replaces every record whose pixels are damaged, or removes it when there are no others. Whoever reads projects
    /// sets it.
    std::function<Task<>()> mendDamaged;
    /// For who found the pixels of a record damaged: true when the layer has others by now, or none. Any number of calls
    /// make one round.
    Task<bool> mend(int layer, LayerPixelRecordPtr damaged) const;

    struct RawPixels {
        LayerPixelRecordPtr record{};  // null when the layer has none
        QByteArray bytes{};
    };
    /// The raw bytes of the layer's present pixels, mended before when they are damaged. Throws DamagedPixelsError when
    /// that can't be done.
    Task<RawPixels> read(int layer) const;

    bool contains(int layer) const { return records_.contains(layer); }
    /// Null when the layer has no pixels.
    LayerPixelRecordPtr get(int layer) const { return records_.valueOr(layer, nullptr); }
    const OrderedMap<int, LayerPixelRecordPtr>& records() const { return records_; }

    void remove(int layer);
    void clear();

    /// The layer had a picture, and nobody has it any more. A project that was saved without pictures lost none.
    void markLost(int layer) { lost_.insert(layer); }
    bool isLost(int layer) const { return lost_.contains(layer) && !contains(layer); }

private:
    static Task<> compress(LayerPixelRecordPtr record);

    const LayerModel& layers_;
    EngineLayerPixels engine_;
    OrderedMap<int, LayerPixelRecordPtr> records_;
    std::set<int> lost_;
    mutable std::optional<QFuture<void>> mending_;
    LifetimeGuard guard_;
};

}  // namespace quillo
