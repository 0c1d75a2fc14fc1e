#pragma once

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/engine/context/layer_view_source.h"

namespace quillo {

class DocumentState;
class EngineSessionHolder;

/// The document as its editing engine moves it: what painters show while there is no live model. All but
/// the meshes is the editor's.
class LiveMeshMirror final : public ChangeNotifier, public LayerViewSource {
public:
    /// All must outlive the mirror.
    LiveMeshMirror(const DocumentState& document, const EngineSessionHolder& engine, LayerViewSource& editor);

    /// A mirror that nobody looks at costs nothing; it keeps the meshes that it gave.
    void pause();
    void resume();

    const LayerDocument* layerTree() const override { return editor_.layerTree(); }
    const LayerNode* layerById(int layer) const override { return editor_.layerById(layer); }
    ValueNotifier<bool>& layerFlag(int layer, bool initial) override { return editor_.layerFlag(layer, initial); }
    ValueNotifier<QPointF>& layerOffset(int layer) override { return editor_.layerOffset(layer); }
    ValueNotifier<double>& layerOpacity(int layer) override { return editor_.layerOpacity(layer); }
    ValueNotifier<LayerBlendMode>& layerBlend(int layer) override { return editor_.layerBlend(layer); }
    ValueNotifier<LayerLight>& layerLightingMode(int layer) override { return editor_.layerLightingMode(layer); }
    ValueNotifier<std::vector<int>>& layerIndexList(int layer) override { return editor_.layerIndexList(layer); }
    const QImage* layerImage(int layer) const override { return editor_.layerImage(layer); }
    void ensureLayerImage(int layer) override { editor_.ensureLayerImage(layer); }
    const QImage* bakedImage(int layer) const override { return editor_.bakedImage(layer); }
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override;
    std::optional<int> primarySelectedLayer() const override { return editor_.primarySelectedLayer(); }
    const OrderedSet<int>& selectedLayerIds() const override { return editor_.selectedLayerIds(); }
    bool collectModeActive() const override { return editor_.collectModeActive(); }
    const OrderedSet<int>& collectedLayerIds() const override { return editor_.collectedLayerIds(); }

private:
    struct Entry {
        std::shared_ptr<LiveMeshRecord> original;
        std::shared_ptr<LiveMeshRecord> mirrored;
        Subscription watch;
    };

    void followRecords();
    void refresh(int layer, const LiveMeshRecord& original, LiveMeshRecord& mirrored) const;

    const DocumentState& document_;
    const EngineSessionHolder& engine_;
    LayerViewSource& editor_;
    OrderedMap<int, std::shared_ptr<Entry>> entries_;
    Subscription records_;
};

}  // namespace quillo
