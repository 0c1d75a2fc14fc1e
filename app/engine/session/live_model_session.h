#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include <QString>

#include "app/base/change_notifier.h"
#include "app/base/ordered_map.h"
#include "app/base/ordered_set.h"
#include "app/document/model/layer_looks.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/engine/context/layer_view_source.h"
#include "app/engine/session/load_live_model.h"
#include "app/engine/session/model_catalogue.h"

namespace quillo {

class LayerModel;
struct BareModel;
struct LiveDriveRequest;

/// A runtime model that moves, and its layers as they look after each frame. Painters draw it as a
/// LayerViewSource: meshes and looks are the model's own. The layer tree, the pictures and the selection
/// are the editor's; a bare session, without an editor, reads them from the model.
///
/// Frames run by beginUpdate(), which leaves the work to the engine's thread and shows the frame before, or
/// by updateNow(). Listeners are told after each read-back that brought something.
class LiveModelSession final : public ChangeNotifier, public LayerViewSource {
public:
    /// A bare session. `core` must outlive it. Throws LiveRigError for a model that can't be drawn.
    LiveModelSession(const CoreBindings& core, CoreModelPtr model);
    /// For a model made from an editor's document. `editor` shows that document, `layers` are its layers;
    /// both must outlive the session.
    LiveModelSession(const CoreBindings& core, CoreModelPtr model, LayerViewSource& editor, LayerModel& layers);
    /// Unloads the model.
    ~LiveModelSession() override;

    const CoreBindings& core() const { return core_; }
    CoreModel* model() const { return model_.get(); }
    QSize documentSize() const { return documentSize_; }
    const ModelCatalogue& catalogue() const { return catalogue_; }
    /// None for a model without a kernel.
    const std::optional<KernelSchema>& kernelSchema() const { return kernelSchema_; }

    void applyDriveRequest(const LiveDriveRequest& drive);
    /// Whether any clip runs. Waits for the frame under way.
    bool isPlaying() const;
    bool isPlaying(const QString& clip) const;

    // Frames. `dt` in seconds.

    /// Finishes the frame under way and begins the next one on the engine's thread.
    void beginUpdate(float dt);
    /// Waits for the frame under way, if any.
    void finishUpdate(bool readBack = true);
    /// A whole frame on this thread.
    void updateNow(float dt);

    /// Takes over what the last frame changed, or all layers.
    void readBack(bool all = false);
    /// Whether the editor's layers are lit as this model turns them.
    bool turnsEditorLayers = true;
    /// Called at the end of each read-back.
    std::function<void()> afterReadBack;

    // What the last read-back brought.

    /// Rises with each read-back.
    int readBackVersion() const { return readBackVersion_; }
    const std::vector<int>& layersReadBack() const { return layersReadBack_; }
    /// A layer's moved vertices, as x, y pairs. Until the next read-back; empty when it has none.
    std::span<const float> vertices(int layer) const;
    /// Whether vertices() also answers for layers that are not drawn. Holds from the next read-back on.
    bool readsUndrawnLayers = false;

    /// Shows what was moved in a layer's mesh at rest since the model was made. False when it does so already.
    bool followRest(int layer, const LiveMeshRecord& edited);
    /// The same for vertices that were read from the model elsewhere.
    void addMovedRest(int layer, std::span<float> vertices) const;

    /// The layers whose cage deltas are read back too.
    void setCageDeltaLayers(OrderedSet<int> layers);
    /// x, y pairs; null when there are none.
    const std::vector<float>* cageDeltas(int layer) const;
    /// Rises whenever some cage's deltas have changed.
    int cageDeltasVersion() const { return cageDeltasVersion_; }

    // Milliseconds.

    double engineMs() const { return engineMs_; }
    double readBackMs() const { return readBackMs_; }
    /// A whole frame, smoothed.
    double frameMs() const { return frameMs_; }

    // LayerViewSource

    const LayerDocument* layerTree() const override;
    const LayerNode* layerById(int layer) const override;
    ValueNotifier<bool>& layerFlag(int layer, bool initial) override;
    ValueNotifier<QPointF>& layerOffset(int layer) override { return looks_.offsetOf(layer); }
    ValueNotifier<double>& layerOpacity(int layer) override { return looks_.opacityOf(layer, 1); }
    ValueNotifier<LayerBlendMode>& layerBlend(int layer) override { return looks_.blendModeOf(layer); }
    ValueNotifier<LayerLight>& layerLightingMode(int layer) override;
    ValueNotifier<std::vector<int>>& layerIndexList(int layer) override { return looks_.clipTargetsOf(layer); }
    const QImage* layerImage(int layer) const override;
    void ensureLayerImage(int layer) override;
    const QImage* bakedImage(int layer) const override;
    std::shared_ptr<const LiveMeshRecord> mesh(int layer) const override { return meshes_.valueOr(layer, nullptr); }
    std::optional<int> primarySelectedLayer() const override;
    const OrderedSet<int>& selectedLayerIds() const override;
    bool collectModeActive() const override;
    const OrderedSet<int>& collectedLayerIds() const override;

private:
    LiveModelSession(const CoreBindings& core, CoreModelPtr model, LayerViewSource* editor, LayerModel* layers);

    LayerNode* node(int layer) const;
    void createMesh(int layer);
    std::vector<int> changedLayers() const;
    void takeOver(std::vector<int> layers);
    void readVertices(int layer, LiveMeshRecord& mesh);
    std::span<const float> withMovedRest(int layer, std::span<const float> vertices);
    void readLook(int layer);
    void readCageDeltas();
    void addFrameTime(double milliseconds);
    void logFailure(int status);

    const CoreBindings& core_;
    const CoreModelPtr model_;
    LayerViewSource* const editor_;  // null for a bare session, as the layers
    LayerModel* const editorLayers_;
    std::unique_ptr<const BareModel> bare_;  // of a bare session

    QSize documentSize_;
    ModelCatalogue catalogue_;
    std::optional<KernelSchema> kernelSchema_;

    OrderedMap<int, std::shared_ptr<LiveMeshRecord>> meshes_;
    LayerLookNotifiers looks_;
    std::vector<int> layersReadBack_;
    std::unordered_map<int, std::span<const float>> undrawnVertices_;  // in the engine's memory
    struct MovedRest {
        qint64 version = -1;       // of the edited mesh
        std::vector<float> by{};   // empty for nothing
        std::vector<float> sum{};  // kept between frames
    };
    std::unordered_map<int, MovedRest> movedRest_;
    std::vector<int> layersToShow_;  // with the next read-back, changed by the model or not
    OrderedSet<int> cageDeltaLayers_;
    std::unordered_map<int, std::vector<float>> cageDeltas_;
    int cageDeltasVersion_ = 0;
    int readBackVersion_ = 0;

    bool updating_ = false;
    double engineMs_ = 0;
    double readBackMs_ = 0;
    double frameMs_ = 0;
    QString loggedFailure_;
};

}  // namespace quillo
