#pragma once

#include <array>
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

/// Carries edits into the running model between two rebuilds: places, looks, cages, head poses, directions, physics.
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

    /// Only these, and at once.
    void sendPhysicsTo(CoreModel* model);

    /// Another model is there, made with these inputs.
    void reset(const LiveModelInputs& inputs);
    /// The model knows the eye keyframes that these inputs were made with.
    void knowEyes(const LiveModelInputs& inputs);

    /// Head and eyes look ahead, whoever turned them, and no hand holds a cage.
    void lookAhead(bool ahead) {
        looksAhead_ = ahead;
        dirty_ = true;
    }
    bool looksAhead() const { return looksAhead_; }
    /// Whether a hand holds the layer's cage: what the rig makes of it is not the document's.
    bool isInHand(int layer) const { return !looksAhead_ && editedLayers_.contains(layer); }

    // The document took this from the model: it is not to be sent back.
    void cacheCage(const Cage& cage);
    void cachePoseDirection(int layer);

    /// The model was asked by others to pose an eye layer for this.
    void cacheEyes(int layer, const EyeQuery& query);
    /// A trained face shapes the eyes meanwhile, and takes their gaze from the eye keyframes.
    void followTrainedFace(bool follows) {
        dirty_ |= followsTrainedFace_ != follows;
        followsTrainedFace_ = follows;
    }
    /// Whether the layer is as its eye keyframes have it, with nothing of anybody else.
    bool isLeftToEyeKeyframes(int layer) const;

private:
    // What the model was told of one layer; nothing yet where a value is missing.
    struct Sent {
        QSizeF pictureScale{1, 1};  // as the model has it
        std::vector<float> cageRest;
        std::optional<LayerChunkLook> place;
        std::optional<LayerChunkLook> look;
        std::array<bool, 3> heldLooks{};  // opacity, visibility, blend mode
        qint64 poses = 0;  // the generation of the head poses that it was given since it was made
        std::optional<PoseDirection> pose;
        std::optional<EyeQuery> eyes;  // while its eye keyframes have the cage
        std::optional<std::vector<QPointF>> cage;
        std::vector<QPointF> heldCage;  // empty while nothing holds it
        std::optional<double> baseBlend;
        std::optional<std::vector<QPointF>> residual;  // empty for none
        QByteArray physics;
    };

    void sendLayers(const LayerList& layers, double opacity, bool visible);
    void sendLayer(const LayerNode& layer, double opacity, bool visible);
    void sendLook(const LayerNode& layer, double opacity, bool visible, Sent& sent);
    void sendPoses(int layer, Sent& sent);
    bool hasOtherCage(int layer);
    void sendDirection(int layer, Sent& sent);
    void sendCage(const Cage& cage, Sent& sent);
    void sendShape(const Cage& cage, Sent& sent);
    std::vector<QPointF> shapeOf(const Cage& cage);
    bool sendEyes(const Cage& cage, Sent& sent);
    bool isOfTrainedFace(int layer) const;
    void holdWhatIsDragged(const Cage& cage);
    std::vector<QPointF> leadOf(int layer, const std::vector<QPointF>& deltas);
    void sendDeparture(const Cage& cage, Sent& sent);
    std::vector<QPointF> departureOf(const Cage& cage);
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
    bool looksAhead_ = false;
    bool followsTrainedFace_ = false;
    int runsSincePass_ = 0;
    // The generations of the keyframes that the model was made with.
    qint64 poseKeyframes_ = 0;
    qint64 eyeKeyframes_ = 0;

    std::unordered_map<int, Sent> sent_;
    std::unordered_map<int, std::vector<QPointF>> seenDeltas_;  // of the cages, in the last pass
    /// The layers whose cage the artist's hand holds, each with what leadOf() gave when the hand took it.
    std::unordered_map<int, std::vector<QPointF>> editedLayers_;
    std::vector<float> floats_;
    RuntimeBlobWriter payload_;
};

}  // namespace quillo
