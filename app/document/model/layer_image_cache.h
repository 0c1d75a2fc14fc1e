#pragma once

#include <unordered_map>

#include <QFuture>
#include <QImage>

#include "app/base/change_notifier.h"
#include "app/base/lifetime_guard.h"
#include "app/document/model/layer_pixel_store.h"

namespace quillo {

/// The images that the canvas draws, by layer id: premultiplied RGBA.
class LayerImageCache : public ChangeNotifier {
public:
    /// Borrows the store.
    explicit LayerImageCache(const LayerPixelStore& pixels) : pixels_(pixels) {}

    /// Null when there is none. After a change of the layer's pixels the old image stays until the new one
    /// is loaded.
    const QImage* image(int layer) const;
    /// Whether the image of the layer's present pixels is there.
    bool has(int layer) const;

    /// Done when the image of the layer's present pixels is there or can't be. Any number of calls make
    /// one load.
    Task<> loadOnce(int layer);

    void remove(int layer);
    void clear();

private:
    struct Entry {
        QImage image;
        LayerPixelRecordPtr record;
    };

    const LayerPixelStore& pixels_;
    std::unordered_map<int, Entry> images_;
    std::unordered_map<int, QFuture<void>> pending_;
    LifetimeGuard guard_;
};

/// Makes sure that a layer has pixels and an image, whatever it takes.
class LayerPixelFetcher {
public:
    /// Borrows both.
    LayerPixelFetcher(LayerPixelStore& pixels, LayerImageCache& images) : pixels_(pixels), images_(images) {}
    Task<> ensureLayerImage(int layer);

private:
    LayerPixelStore& pixels_;
    LayerImageCache& images_;
};

}  // namespace quillo
