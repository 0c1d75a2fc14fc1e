#pragma once

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include <QByteArray>
#include <QPointF>

#include "app/document/model/layer_tree.h"
#include "app/engine/bindings/engine_bindings.h"
#include "app/files/runtime/layer_chunks.h"
#include "app/files/runtime/runtime_blob_writer.h"
#include "app/rig/model/live/eye_queries.h"
#include "app/rig/model/live/pose_direction_state.h"

namespace quillo {

class Cage;
class DocumentState;
struct LiveModelInputs;

/// Carries edits into the running model between two rebuilds: places, looks, cages, directions, physics.
/// It keeps what it sent last, and sends only what differs.
class LiveInputUploader {
public:
    LiveInputUploader(const CoreBindings& core, const EngineBindings& engine, DocumentState& document)
        : core_(core), engine_(engine), document_(document) {}

    /// Looks for edits when there may be some, now and then in any case, and always with `force`. True when
    /// anything was sent.
    bool run(CoreModel* model, bool force);

    void markDirty() { dirty_ = true; }
    void markPhysicsDirty() { physicsDirty_ = true; }

    /// Another model is there, made with these inputs. With `carriedOver` it goes on from the one before.
    void reset(const LiveModelInputs& inputs, bool carriedOver);

    /// Holds every cage at rest, in models to come too. Nothing swings meanwhile.
    void holdAtRest(bool hold) {
        isAtRest_ = hold;
        dirty_ = physicsDirty_ = true;
    }
    bool isAtRest() const { return isAtRest_; }
    /// Whether something holds the layer's cage here: what the rig makes of it is not the document's.
    bool isHeld(int layer) const { return isAtRest_ || editedLayers_.contains(layer); }

    /// Whether the layer's cage follows its direction: it was not shaped since it was turned.
    bool isPosed(int layer) const {
        const auto found = sent_.find(layer);
        return found != sent_.end() && found->second.posedBy;
    }

    // The document took this from the model: it is not to be sent back.
    void cacheCage(const Cage& cage);
    void cachePoseDirection(int layer);

    /// The model poses an eye layer for this. What the document keeps of the layer goes along, so that edits begin at
    /// what is shown.
    void followGaze(int layer, const EyeQuery& query);
    /// The same for what the model was asked by others.
    void followLiveGaze(int layer, const EyeQuery& query);

private:
    template <class Value>
    struct Directed {
        Value value;
        bool taken = false;  // by the model, which may not know the layer
    };
    // What the model was told of one layer; nothing yet where a value is missing.
    struct Sent {
        QSizeF pictureScale{1, 1};  // as the model has it
        std::optional<LayerChunkLook> place;
        std::optional<LayerChunkLook> look;
        std::optional<Directed<PoseDirection>> pose;
        std::optional<qint64> posedBy;  // the state of the keyframes through which its cage follows that direction
        std::optional<Directed<EyeQuery>> eyes;
        std::optional<std::vector<QPointF>> cage;
        std::vector<QPointF> heldCage;  // empty while nothing holds it
        std::optional<double> baseBlend;
        std::optional<std::vector<QPointF>> residual;  // empty for none
        QByteArray physics;
    };

    void sendLayers(const LayerList& layers, double opacity, bool visible);
    void sendLayer(const LayerNode& layer, double opacity, bool visible);
    void sendLook(const LayerNode& layer, double opacity, bool visible, Sent& sent);
    void sendDirections(const LayerNode& layer, Sent& sent);
    void sendCage(const Cage& cage, Sent& sent);
    void holdWhatIsDragged(const Cage& cage);
    std::vector<QPointF> leadOf(int layer, const std::vector<QPointF>& deltas);
    void followAgain(int layer);
    void letGazeGo(int layer);
    void sendDeparture(const Cage& cage, Sent& sent);
    void sendPhysics();
    bool sendPhysics(int layer);
    const float* flat(std::span<const QPointF> points);

    const CoreBindings& core_;
    const EngineBindings& engine_;
    DocumentState& document_;

    CoreModel* model_ = nullptr;  // while run() runs
    bool sentAny_ = false;
    bool dirty_ = true;
    bool physicsDirty_ = false;
    bool isAtRest_ = false;
    bool isFresh_ = false;  // no model went before
    int runsSincePass_ = 0;

    std::unordered_map<int, Sent> sent_;
    std::unordered_map<int, std::vector<QPointF>> seenDeltas_;  // of the cages, in the last pass
    /// The layers whose cage the artist's hand holds, each with what leadOf() gave when the hand took it.
    std::unordered_map<int, std::vector<QPointF>> editedLayers_;
    std::vector<float> floats_;
    RuntimeBlobWriter payload_;
};

}  // namespace quillo
