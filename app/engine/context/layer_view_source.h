#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QImage>
#include <QPointF>

#include "app/base/change_notifier.h"
#include "app/base/ordered_set.h"
#include "app/base/layer_enums.h"

namespace quillo {

class LayerNode;
class LiveMeshRecord;
struct LayerDocument;

/// What painters ask of the layers they draw, whether the rig behind them is being edited or only
/// performs. Values are made when they are first asked for, and stay; painters may listen to them.
class LayerViewSource {
public:
    virtual ~LayerViewSource() = default;

    /// Null while there is none.
    virtual const LayerDocument* layerTree() const = 0;
    virtual const LayerNode* layerById(int layer) const = 0;

    virtual ValueNotifier<bool>& layerFlag(int layer, bool initial) = 0;
    virtual ValueNotifier<QPointF>& layerOffset(int layer) = 0;
    /// A group's counts for all that it holds; it is 1 where the layers' own already have it.
    virtual ValueNotifier<double>& layerOpacity(int layer) = 0;
    virtual ValueNotifier<LayerBlendMode>& layerBlend(int layer) = 0;
    virtual ValueNotifier<LayerLight>& layerLightingMode(int layer) = 0;
    /// The layers that this one is clipped to.
    virtual ValueNotifier<std::vector<int>>& layerIndexList(int layer) = 0;

    /// Null when there is none yet; ensureLayerImage() has it loaded.
    virtual const QImage* layerImage(int layer) const = 0;
    virtual void ensureLayerImage(int layer) = 0;
    /// Baked normals and depth of the layer: straight alpha, since depth stands in the alpha channel.
    virtual const QImage* bakedImage(int layer) const = 0;
    virtual std::shared_ptr<const LiveMeshRecord> mesh(int layer) const = 0;

    virtual std::optional<int> primarySelectedLayer() const { return std::nullopt; }
    virtual const OrderedSet<int>& selectedLayerIds() const { return noLayers(); }
    /// While layers are being collected, the others step back.
    virtual bool collectModeActive() const { return false; }
    virtual const OrderedSet<int>& collectedLayerIds() const { return noLayers(); }

protected:
    static const OrderedSet<int>& noLayers() {
        static const OrderedSet<int> none;
        return none;
    }
};

}  // namespace quillo
