// The calls that read layered pictures.
#include <exception>

#include "native/imaging/import/diagnostics.h"
#include "native/imaging/import/psd_import.h"
#include "native/imaging/import/psd_layer_store.h"
#include "native/imaging/psd/layered_view.h"
#include "native/rigbridge.h"

using Vantor::Psd::PsdLayerStore;

// Nothing thrown may cross into the calling language, so anything caught here turns into a JSON
// error. That text is a literal and needs no memory, which matters when memory has run out.
const char* LoadPsdMetadata(const char* path, int32_t downsampleFactor) {
    try {
        Vantor::Psd::report("[FFI] LoadPsdMetadata: ", path);
        return Vantor::Psd::loadPsdMetadataJson(path, downsampleFactor);
    } catch (...) {
        return R"({"error":true,"message":"There is not enough memory"})";
    }
}

// Lends the pixels of a layer that the store holds; the store stays their owner. When the layer is
// unknown the result is null and the three outputs are not written.
const uint8_t* GetLayerPixelsFFI(int32_t layer, int32_t* width, int32_t* height, int32_t* byteCount) {
    const Vantor::Psd::LayerPixels* pixels = PsdLayerStore::instance().findLayerPixels(layer);
    if (!pixels) return nullptr;
    *width = pixels->width;
    *height = pixels->height;
    *byteCount = static_cast<int32_t>(pixels->size());
    return pixels->bytes.get();
}

void ReleaseLayerPixelsFFI(int32_t layer) { PsdLayerStore::instance().release(layer); }

void ClearLayerPixelsFFI() { PsdLayerStore::instance().clear(); }

// Reads a fixed test picture and unpacks the alpha and color channels of its image layers. It
// returns 0 after a failure too; the failure shows in the report alone.
int32_t readPsdFFI() {
    using namespace Vantor::Psd;
    try {
        const FileBytes file("test_resources/test.psd");
        readStructure(file);
        const LayeredView view(file, readStructure(file));
        for (const Layer& layer : view.layers()) {
            if (layer.kind != LayerKind::Image) continue;
            for (const StoredChannel& channel : layer.channels) {
                if (channel.id >= ChannelId::Alpha) view.channel(layer, channel.id).rest();
            }
        }
    } catch (const std::exception& error) {
        reportError("readPsdFFI: ", error.what());
    }
    return 0;
}
