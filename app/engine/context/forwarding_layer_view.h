/*
 * Passes each question about layers on to another source, so that a subclass overrides only the
 * answers that should differ. Nothing is copied or kept here: pointers and references come
 * straight from the shown source, and whoever listens to a value or sets it through the view does
 * so on that source's own notifier. As a view is itself a source, views can be stacked.
 */
#pragma once

#include "app/engine/context/layer_view_source.h"

namespace quillo {

/// Shows what another source shows, but for what a subclass has of its own.
class ForwardingLayerView : public LayerViewSource {
public:
    /// `shown` must outlive the view.
    explicit ForwardingLayerView(LayerViewSource& shown) : shown_(shown) {}

    const LayerDocument* layerTree() const override { return shown_.layerTree(); }
    const LayerNode* layerById(int layer) const override { return shown_.layerById(layer); }
    ValueNotifier<bool>& layerFlag(int layer, bool initial) override { return shown_.layerFlag(layer, initial); }
    ValueNotifier<QPointF>& layerOffset(int layer) override { return shown_.layerOffset(layer); }
    ValueNotifier<double>& layerOpacity(int layer) override { return shown_.layerOpacity(layer); }
    ValueNotifier<LayerBlendMode>& layerBlend(int layer) override { return shown_.layerBlend(layer); }
    ValueNotifier<LayerLight>& layerLightingMode(int layer) override { return shown_.layerLightingMode(layer); }
    ValueNotifier<std::vector<int>>& layerIndexList(int layer) override { return shown_.layerIndexList(layer); }
    const QImage* layerImage(int layer) const override { return shown_.layerImage(layer); }
    void ensureLayerImage(int layer) override { shown_.ensureLayerImage(layer); }
    const QImage* bakedImage(int layer) const override { return shown_.bakedImage(layer); }
    // DrawingAtRest overrides this, and calls this version to get the moved mesh.
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override { return shown_.mesh(layer); }
    // The base class has defaults for this and the next three; without these overrides a view
    // would report no selection and no collecting, whatever its source says.
    std::optional<int> primarySelectedLayer() const override { return shown_.primarySelectedLayer(); }
    const OrderedSet<int>& selectedLayerIds() const override { return shown_.selectedLayerIds(); }
    bool collectModeActive() const override { return shown_.collectModeActive(); }
    const OrderedSet<int>& collectedLayerIds() const override { return shown_.collectedLayerIds(); }

private:
    // Not owned, and bound for the view's whole life.
    LayerViewSource& shown_;
};

}  // namespace quillo
