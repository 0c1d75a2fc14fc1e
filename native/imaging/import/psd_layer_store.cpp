/*
 * Keeps one table of layer pixels for the whole process and hands out pointers into it, not
 * copies.
 */
#include "native/imaging/import/psd_layer_store.h"

namespace Vantor::Psd {

PsdLayerStore& PsdLayerStore::instance() {
    static PsdLayerStore store;
    return store;
}

const LayerPixels* PsdLayerStore::findLayerPixels(std::int32_t id) const {
    const auto found = pixels_.find(id);
    return found == pixels_.end() ? nullptr : &found->second;
}

}  // namespace Vantor::Psd
