/*
 * Drops look values by kind, by layer or altogether. The entries own the notifiers, so references
 * handed out earlier are invalid afterwards and must be asked for anew. Clearing doesn't raise the
 * revision.
 */
#include "app/document/model/layer_looks.h"

namespace quillo {

void LayerLookNotifiers::clear(LayerLook look) {
    switch (look) {
        case LayerLook::visible: return visible_.entries.clear();
        case LayerLook::offset: return offsets_.entries.clear();
        case LayerLook::opacity: return opacities_.entries.clear();
        case LayerLook::blendMode: return blendModes_.entries.clear();
        case LayerLook::clipTargets: return clipTargets_.entries.clear();
        case LayerLook::lightMode: return lightModes_.entries.clear();
    }
}

void LayerLookNotifiers::clearAll() {
    // A new kind of look is reached here through the enum once clear() has its case, but remove()
    // needs a line of its own.
    for (const LayerLook look : enumMembers<LayerLook>()) clear(look);
}

void LayerLookNotifiers::remove(int layer) {
    visible_.entries.erase(layer);
    offsets_.entries.erase(layer);
    opacities_.entries.erase(layer);
    blendModes_.entries.erase(layer);
    clipTargets_.entries.erase(layer);
    lightModes_.entries.erase(layer);
}

}  // namespace quillo
