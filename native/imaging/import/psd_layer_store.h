#pragma once

#include "native/imaging/import/psd_document.h"

namespace Vantor::Psd {

// The pixels of the document imported last. Nothing guards it: callers don't overlap.
class PsdLayerStore {
public:
    static PsdLayerStore& instance();

    void replace(LayerPixelTable pixels) { pixels_ = std::move(pixels); }
    // Null for a layer without pixels. The pixels stay until they are released or replaced.
    const LayerPixels* findLayerPixels(std::int32_t id) const;
    void release(std::int32_t id) { pixels_.erase(id); }
    void clear() { pixels_.clear(); }

private:
    LayerPixelTable pixels_;
};

}  // namespace Vantor::Psd
