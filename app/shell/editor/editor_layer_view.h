/*
 * Lets code that knows only LayerViewSource read the layers, looks, images and selection of a
 * document in the editor. The view holds just two references, and its methods look things up anew
 * at each call.
 */
#pragma once

#include "app/engine/context/layer_view_source.h"

namespace quillo {

class DocumentState;
class LayerImageCache;

/// Shows the document that is being edited.
class EditorLayerView final : public LayerViewSource {
public:
    /// Borrows both.
    EditorLayerView(DocumentState& document, LayerImageCache& images) : document_(document), images_(images) {}

    const LayerDocument* layerTree() const override;
    const LayerNode* layerById(int layer) const override;

    ValueNotifier<bool>& layerFlag(int layer, bool initial) override;
    ValueNotifier<QPointF>& layerOffset(int layer) override;
    ValueNotifier<double>& layerOpacity(int layer) override;
    ValueNotifier<LayerBlendMode>& layerBlend(int layer) override;
    ValueNotifier<LayerLight>& layerLightingMode(int layer) override;
    ValueNotifier<std::vector<int>>& layerIndexList(int layer) override;

    // Callers must expect null here and from bakedImage().
    const QImage* layerImage(int layer) const override;
    void ensureLayerImage(int layer) override;
    const QImage* bakedImage(int layer) const override;
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override;

    std::optional<int> primarySelectedLayer() const override;
    const OrderedSet<int>& selectedLayerIds() const override;
    bool collectModeActive() const override;
    const OrderedSet<int>& collectedLayerIds() const override;

private:
    // As references, this and the cache must outlive the view. They also rule out assigning one
    // view to another.
    DocumentState& document_;
    LayerImageCache& images_;
};

}  // namespace quillo
