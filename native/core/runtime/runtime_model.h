// The rig of one loaded runtime model file, alive: drivers are set, frames are stepped, and the layers'
// vertices, cages and looks are read back.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "native/core/appearance/appearance_memory.h"
#include "native/core/reader/model_data.h"
#include "native/core/runtime/driver_states.h"
#include "native/core/runtime/layer_state.h"
#include "native/rigbridge.h"

namespace Vantor::Core {

// Each driver of a layer has an id in the mixer: the kind in the high byte, the position in the file below.
inline constexpr std::int32_t kKernelContributor = 0;
inline constexpr std::int32_t kExpressionContributors = 0x1000000;
inline constexpr std::int32_t kParameterContributors = 0x2000000;
inline constexpr std::int32_t kClipContributors = 0x3000000;

struct ChildBatch;
struct ChildPlan;
struct CompanionPlan;
struct FramePlan;
struct MemberPlan;
struct ShapePlan;
struct SwingPlan;

enum class KernelPush { stored = 0, mismatch = 1, noFit = 2 };

struct LayerHit {
    LayerId layer = -1;
    std::int32_t region = -1;
};

// One call at a time, and none while `step` runs. Spans and pointers that are returned stay valid until the
// next frame or driver call. Indices are positions in the file's lists; calls with one that is out of range
// do nothing. Layer ids that the model doesn't know are answered with false, null or nothing.
class RuntimeModel {
public:
    RuntimeModel();
    ~RuntimeModel();
    RuntimeModel(const RuntimeModel&) = delete;
    RuntimeModel& operator=(const RuntimeModel&) = delete;

    // Makes the model from the bytes of a file, up to its first published frame. `prepare` may complete the
    // records before anything is built from them. False, with the reason, for a file that is refused; the
    // model is then to be dropped. What tracked faces teach takes long with many samples: `memory` spares it the
    // models of one session.
    bool load(std::span<const std::uint8_t> bytes, std::string& error,
              const std::function<void(ModelData&)>& prepare = {}, AppearanceMemory* memory = nullptr);

    // --- Frames ---------------------------------------------------------------------------------

    // Computes a frame `dt` seconds on. With 0, parameters go straight to their targets and nothing else moves.
    void step(float dt);
    // Makes the last frame visible to the queries; copies nothing.
    void publish();
    void update(float dt) {
        step(dt);
        publish();
    }

    // --- Drivers ----------------------------------------------------------------------------------

    void setParameter(std::int32_t index, float value, bool ease);
    void setParameterDirection(std::int32_t index, float x, float y);
    // `whole`: layers that the expression doesn't name are drawn to rest.
    void setExpression(std::int32_t index, float value, std::span<const std::int32_t> regions, bool whole);
    // A looping clip that already plays fades out instead.
    void playClip(std::int32_t index, float weight, float fadeInMs, float fadeOutMs, bool loops,
                  std::span<const std::int32_t> regions);
    void stopClip(std::int32_t index);
    void seekClip(std::int32_t index, float timeMs);
    void setHeadDirection(float yaw, float pitch, float roll);
    void setGaze(float x, float y);
    bool setPoseDirection(LayerId layer, float yaw, float pitch, float roll);
    void setPhysicsEnabled(bool enabled);
    bool setPhysicsStrength(LayerId layer, float strength);  // -1: every body
    void setPhysicsWind(float x, float y);
    void resetToRest();

    // A tracked face, or the weights that somebody else made of one. `schema` may be null.
    KernelPush pushKernelSample(const char* schema, std::span<const float> features, std::span<const float> cloud,
                                std::string& error);
    KernelPush pushKernelWeights(const char* schema, std::span<const float> features, std::span<const float> weights,
                                 std::int32_t regionCount, std::int32_t sampleCount, std::string& error);
    void clearKernelSample();

    // --- Live authoring ---------------------------------------------------------------------------

    // Takes over where the drivers of `old` stand, matched by id. Layers stay as they were built.
    void carryOver(const RuntimeModel& old);

    // Points are x, y per cage node; a list of another length is refused.
    bool setAuthoredCage(LayerId layer, std::span<const float> points);
    bool setCageOverride(LayerId layer, std::span<const float> points);
    bool clearCageOverride(LayerId layer);
    bool setAuthoredAppearance(LayerId layer, float opacity, bool visible, std::int32_t blend,
                               std::span<const LayerId> clipTargets);
    // Head poses leave these looks of the layer alone.
    bool holdLooks(LayerId layer, HeldLooks looks);
    bool setChildBaseBlend(LayerId layer, float blend);
    bool setChildResidual(LayerId layer, std::span<const float> points);
    bool clearChildResidual(LayerId layer);
    bool setEyeQuery(LayerId layer, float headX, float headY, float gazeX, float gazeY);
    bool setLayerTransform(LayerId layer, std::int32_t x, std::int32_t y, float scaleX, float scaleY, float rotation,
                           float pivotX, float pivotY);
    // The payload of a physics chunk of the newest version; empty removes the layer's physics.
    bool setPhysics(LayerId layer, std::span<const std::uint8_t> payload);
    bool setPoseContext(LayerId layer, float yaw, float pitch, float roll);
    // The payload of a pose chunk; empty removes the layer's head poses.
    bool setHeadPoses(LayerId layer, std::span<const std::uint8_t> payload);

    // --- What the file holds ----------------------------------------------------------------------

    const ModelData& data() const { return data_; }
    const std::vector<LayerId>& drawOrder() const { return drawOrder_; }  // bottom first
    // Owners and transport parents before what depends on them.
    const std::vector<LayerId>& evaluationOrder() const { return evaluationOrder_; }
    const std::vector<LayerId>& poseLayerIds() const { return poseLayerIds_; }
    const std::vector<std::int32_t>& regionIds() const { return regionIds_; }  // ascending
    bool regionKnown(std::int32_t region) const;
    const std::string& regionName(std::int32_t region) const;
    const std::string& kernelSchemaId() const { return kernelSchemaId_; }  // empty without a kernel fit

    // -1 for an id that the file doesn't have.
    std::int32_t expressionIndex(std::string_view id) const;
    std::int32_t parameterIndex(std::string_view id) const;
    std::int32_t clipIndex(std::string_view id) const;

    // --- Where the rig stands ---------------------------------------------------------------------

    const LayerState* layer(LayerId layer) const;

    // Of the last published frame.
    const std::vector<LayerId>& changedLayers() const { return changedLayers_; }
    const std::vector<LayerCost>& layerCosts() const { return layerCosts_; }
    std::optional<std::span<const float>> layerVertices(LayerId layer) const;

    bool layerAppearance(LayerId layer, CoreLayerAppearance& appearance) const;
    std::span<const float> layerCageDeltas(LayerId layer) const;
    const Placement* layerTransform(LayerId layer) const;
    std::span<const LayerId> layerClipTargets(LayerId layer) const;
    std::optional<LayerHit> hitTest(float x, float y) const;

    float parameterValue(std::int32_t index) const;
    float clipDurationMs(std::int32_t index) const;
    bool clipIsPlaying(std::int32_t index) const;
    float clipPlayheadMs(std::int32_t index) const;  // -1 while it doesn't play
    const std::vector<std::int32_t>& clipRegions(std::int32_t index) const;

    // Regions x samples; empty when there is none.
    std::span<const float> kernelLastWeights();

    // For the editor's own drawing; all as the last step left them.
    std::span<const float> rigCage(LayerId layer) const;      // before physics
    std::span<const float> rigVertices(LayerId layer) const;  // likewise; empty for a layer that physics leaves alone
    PointList childComposition(LayerId layer, bool withPoses) const;
    const PoseState* poseDirection(LayerId layer) const;
    const PhysicsBodyState* physicsBody(LayerId layer) const;

private:
    LayerState* findLayer(LayerId layer);

    // The way from records to a model, in this order. The checks refuse a file with a reason.
    void buildLayerStates();
    bool checkBindings(std::string& error);
    bool checkTransportPairs(std::string& error);
    bool checkMemberBindings(std::string& error);
    bool buildPoseStates(std::string& error);
    bool buildEyePoseStates(std::string& error);
    void buildClipStates();
    void buildExpressionIndex();
    void applyStoredBases();
    bool checkKernel(std::string& error);
    void buildKernelWarps();
    void buildAppearanceModel(AppearanceMemory* memory);
    void buildPhysicsBodies();
    void buildDrawOrder();
    void buildEvaluationOrder();
    // Bases that something will be fitted to, once it is known which these are.
    void prepareFits();
    void buildFramePlan();
    void planDrivers();
    void planChildren();
    void planPoses();
    void planMembers();
    void planCompanions();
    bool ridesOn(const LayerState& layer, const LayerState& other);
    void planSwings();

    // The stages of a frame, in this order.
    void easeParameters(float dtMs);
    void advanceClips(float dtMs);
    void predictKernel();
    void applyHeadPoses();
    void applyEyePoses();
    void turnTrainedEyes();
    void updatePoseContexts();
    void mixLayers();
    void evaluateOwn();
    void composeChildren();
    void followMembers();
    void stepPhysics(float dt);
    void shapeLayers();
    void collectChanges();

    // Hand a driver's share to the mixer.
    void applyParameter(std::int32_t index);
    void applyExpression(std::int32_t index);
    void applyClip(std::int32_t index, float weight);
    // Moves the layer's mesh by its cage. `serial`: not over the worker pool.
    void evaluateLayer(LayerState& layer, bool serial);
    // All of them, side by side. The time goes to that stage of `LayerCost`.
    void evaluateLayers(std::span<LayerState* const> layers, std::int32_t stage);

    KernelPush checkKernelPush(const char* schema, std::span<const float> features, std::string& error) const;

    void carryDriversOver(const RuntimeModel& old);
    void carryDirectionsOver(const RuntimeModel& old);
    void carryKernelOver(const RuntimeModel& old);
    void carryPhysicsOver(const RuntimeModel& old);

    // Steps of the stages.
    void predictKernelDeltas();
    void predictKernelLooks();
    void endClip(std::int32_t index);
    void askEyePoses();
    bool blendHeadPose(const PoseState& pose, const LayerState& layer);
    bool hasGaze(const EyePoseState& eyes) const;
    bool blendEyePose(const EyePoseState& eyes, float headX, float headY, float gazeX, float gazeY);
    void setBaseline(LayerState& layer, std::span<const float> deltas);
    void shapeCage(LayerState& layer, std::span<const float> points);
    void wearResidual(const LayerState& layer, float times);
    void changeResidual(LayerState& layer, std::span<const float> points);
    void updateAppearance(LayerState& layer);
    void mixLayer(LayerState& layer);
    // Shows the layer's vertices to those that ride on it.
    void placeParent(const LayerState& parent);
    void composeBatch(ChildBatch& batch);
    void takeComposition(const ChildBatch& batch, std::int32_t i, const float* carried);
    void takeComposedCage(const ChildPlan& child, std::span<const float> cage);
    void takePoseLooks(const ChildPlan& child);
    void takeWay(LayerState& layer);
    bool bringCompanionsAlong();  // false when none has moved
    void comeAlong(const CompanionPlan& plan);
    // `vertices`: where the unified layer's are.
    void moveMember(const LayerState& unified, const PointList& vertices, LayerState& member);
    // `ways`: how far the unified layer's vertices go; added to `vertices`, the member's.
    void displaceMember(const LayerState& unified, const PointList& ways, const LayerState& member,
                        PointList& vertices) const;
    void moveSharedMember(const MemberPlan& plan);
    void stepBody(PhysicsBodyState& body, float dt);
    void aimPhysicsBody(PhysicsBodyState& body, const LayerState& layer);
    void continueBody(PhysicsBodyState& body);
    void swingCage(SwingPlan& swing);
    void shapeLayer(const ShapePlan& shape);
    // How far physics has each vertex from the rig.
    const PointList& swingOf(const LayerState& layer);
    void carryPhysics(const ChildPlan& child);

    ModelData data_;  // what it holds is pointed to from below
    std::unique_ptr<LiveEngine> engine_;
    std::map<LayerId, LayerState> layerStates_;

    std::vector<PoseState> poseStates_;        // one for each set in the file
    std::vector<EyePoseState> eyePoseStates_;  // one for each set that has keyframes
    bool headSet_ = false;
    bool gazeSet_ = false;
    float headX_ = 0;
    float headY_ = 0;
    float gazeX_ = 0;
    float gazeY_ = 0;

    std::vector<ClipState> clipStates_;            // one for each clip in the file
    std::vector<ParameterState> parameterStates_;  // likewise
    std::vector<float> expressionValues_;          // likewise, 0 to 1
    std::vector<std::vector<std::int32_t>> expressionRegions_;  // that the value is limited to; empty: all
    std::vector<std::uint8_t> expressionWhole_;
    std::map<std::string, std::int32_t, std::less<>> expressionIndex_;

    std::vector<PhysicsBodyState> physicsBodies_;
    bool physicsEnabled_ = true;
    float windX_ = 0;
    float windY_ = 0;

    std::string kernelSchemaId_;
    bool kernelSamplePending_ = false;  // data was pushed since the last clear
    bool kernelSampleFresh_ = false;    // and was not predicted from yet
    bool kernelWeightsGiven_ = false;   // it is weights, not a sample
    std::vector<float> kernelFeatures_;
    std::vector<float> kernelCloud_;
    std::vector<float> kernelWeights_;  // as pushed, regions x samples
    bool kernelRan_ = false;            // kernelOutput_ holds a prediction
    std::vector<float> kernelOutput_;   // deltas of the fit's layers one after another
    bool trainedEyesWait_ = false;      // for turnTrainedEyes(): the prediction or the gaze is new
    std::vector<float> kernelLastWeights_;
    AppearanceModel appearanceModel_;
    AppearancePrediction kernelPrediction_;
    // What the tracked face makes of each layer's looks. With transitions all but the opacity stays until the
    // appearance model says something new.
    std::map<LayerId, LayerAppearance> kernelLooks_;

    std::vector<LayerId> poseLayerIds_;
    std::vector<std::int32_t> regionIds_;
    std::map<std::int32_t, std::string> regionNames_;
    std::vector<LayerId> drawOrder_;
    std::vector<LayerId> evaluationOrder_;

    // The published lists, and those of the frame that is being made.
    std::vector<LayerId> changedLayers_;
    std::vector<LayerId> pendingChangedLayers_;
    std::vector<LayerCost> layerCosts_;
    std::vector<LayerCost> pendingLayerCosts_;

    std::unique_ptr<FramePlan> plan_;

    // Room for the stages of a frame.
    std::vector<LayerId> touchedLayers_;
    std::vector<LayerState*> movedLayers_;
    std::vector<float> scratchWeights_;
    std::vector<float> scratchDeltas_;
    std::vector<float> scratchVertices_;
};

}  // namespace Vantor::Core
