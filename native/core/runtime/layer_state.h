// One layer of a running model: its cage, its vertices on their way from drivers to the screen, and its looks.
#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "native/core/mix/layer_appearance.h"
#include "native/core/reader/model_data.h"
#include "native/rigbridge.h"

namespace Vantor::Core {

class DenseBasis;

// A layer kind never seen in the studio's own files; such a layer is not drawn.
inline constexpr std::uint8_t kUndrawnKind = 3;

// An affine map a, b, tx, c, d, ty: x' = a x + b y + tx, y' = c x + d y + ty.
using Placement = std::array<float, 6>;
inline constexpr Placement kIdentityPlacement{1, 0, 0, 0, 1, 0};

// From the layer's own pixels to the document's.
Placement layerPlacement(const LayerRecord& record);
// All zeros for a placement that can't be inverted.
Placement invertPlacement(const Placement& placement);
// First `first`, then `second`.
Placement composePlacements(const Placement& first, const Placement& second);

// As far as both lists go.
inline void addScaled(const PointList& deltas, float weight, PointList& sum) {
    const std::size_t count = std::min(deltas.size(), sum.size());
    for (std::size_t i = 0; i < count; ++i) sum[i] += weight * deltas[i];
}

// The head pose that a layer is seen in.
struct PoseContext {
    bool set = false;
    float dx = 0;  // 60 times the pose direction
    float dy = 0;
    float roll = 0;     // degrees
    float centreX = 0;  // of the pose layer, as a fraction of the document's size
    float centreY = 0;

    friend bool operator==(const PoseContext&, const PoseContext&) = default;
};

// What the head poses of its parents make of a layer's looks. In a keyframe that has a look as the layer's own, others
// have the say.
struct LooksInPose {
    float opacityShare = 1;  // of the opacity that the layer has without them
    float opacity = 0;       // on top of it
    std::optional<bool> visible;
    std::optional<std::int32_t> blend;

    friend bool operator==(const LooksInPose&, const LooksInPose&) = default;
};

// The looks of a layer that head poses leave alone.
struct HeldLooks {
    bool opacity = false;
    bool visible = false;
    bool blend = false;
};

// How a unified layer moves that shares members with others: on a way of its own, by which it leaves the place where
// the layers that it rides on would have it, and along with the others' ways.
struct SharedWay {
    PointList driven;  // the cage without coming along: by its drivers, what it rides on and the artist's hand
    PointList ridden;  // the cage as the layers that it rides on alone would have it
    PointList along;   // what coming along adds to the cage
    bool isNew = true;  // the others have yet to come along

    PointList vertices{};       // how far the way brings each vertex; empty until that is worked out
    PointList alongVertices{};  // how far `along` does

    // When one of the first two has changed, or the hand has taken hold or let go.
    void renew() {
        isNew = true;
        vertices.clear();
    }
};

// Deltas are x, y per cage node, vertices x, y per mesh vertex. Versions only grow; what is derived from a
// list is made again when the version that it was made from is not the list's own any more.
//
// A layer with `transportParents` rides on them: what its own drivers want goes to `childDeltas`, and the
// transport makes its `ownDeltas` from that and the parents' motion. Every other layer is driven through
// `ownDeltas`.
struct LayerState {
    LayerRecord* record = nullptr;
    DenseBasis* basis = nullptr;  // the engine's, with the record's weights; null for a layer that stays at rest
    Placement placement = kIdentityPlacement;
    Placement placementInverse = kIdentityPlacement;

    PointList ownDeltas;
    std::int32_t ownDeltasVersion = 0;
    std::optional<SharedWay> way;
    PointList rigVertices;  // of ownDeltas
    std::int32_t evaluatedOwnVersion = -1;
    std::int32_t rigVerticesVersion = 0;

    bool mixed = false;     // the mixer has a say in the layer
    PointList mixedDeltas;  // what it last gave
    LayerAppearance mixedAppearance;

    PointList childDeltas;
    std::int32_t childDeltasVersion = 0;
    PointList childMesh;  // vertices of childDeltas
    std::int32_t childMeshDeltasVersion = -1;
    std::int32_t childMeshBasisGeneration = -1;
    std::int32_t childMeshVersion = 0;
    PointList childCompositionBase;      // what the transport alone gave
    PointList childCompositionResidual;  // the same with the head poses of the parents on top
    PointList childResidual;             // authored live
    std::vector<std::int32_t> looseVertices;  // that no node of the cage moves
    PointList carried;                        // where the parents take those; empty until they do
    float childBaseBlend = 0;            // 0 to 1: how much the layer keeps to its baseline
    std::int32_t childCompositionVersion = 0;  // of childResidual and childBaseBlend

    PointList physicsOffsets;
    bool physicsActive = false;
    bool evaluatedWithPhysics = false;  // nobody needs its vertices before
    std::int32_t physicsVersion = 0;
    PointList totalDeltas;  // ownDeltas and physicsOffsets
    std::int32_t totalDeltasOwnVersion = -1;
    std::int32_t totalDeltasPhysicsVersion = -1;

    PointList shapedVertices;  // rigVertices moved on by physics
    bool shapedValid = false;
    std::int32_t shapedVersion = 0;
    std::uint64_t shapedInputHash = 0;
    LayerId ownerUnifiedId = -1;  // the unified layer that this member follows

    PointList outputVertices[2];
    std::int32_t outputVersions[2] = {-1, -1};  // of the rigVertices in them; below 0: of shapedVertices
    std::int32_t frontBuffer = 0;  // the published one
    bool backBufferWritten = false;
    bool publishMark = false;  // stands in the list of changed layers

    LayerAppearance currentAppearance;
    LayerAppearance authoredAppearance;
    LooksInPose poseLooks;
    HeldLooks heldLooks;
    PoseContext poseContext;
    PoseContext poseContextSent;

    PointList cageOverride;  // authored live; while it is set, nothing else moves the cage

    float costOwnMs = 0;
    float costComposeMs = 0;
    float costShapeMs = 0;
    std::uint32_t costPhases = 0;  // bit per stage of `LayerCost`

    bool transformDirty = false;  // what collecting a frame has to hand on: appearance and placement,
    bool rigDirty = false;        // vertices,
    bool ownDeltasDirty = false;  // cage deltas

    std::vector<LayerId> transportParents;  // in file order
    std::vector<const MemberBindingRecord*> memberBindings;  // with this layer as the unified one
    bool isMember = false;
    bool reshaped = false;  // by the artist, since the unified layers of a member last had their say

    std::int32_t nodeCount() const { return record ? record->cageNodeCount() : 0; }
    bool hasNode(std::int32_t node) const { return node >= 0 && node < nodeCount(); }
    std::int32_t vertexCount() const { return record ? record->vertexCount() : 0; }
    bool ridesOnParents() const { return !transportParents.empty(); }
    // Nothing but its own cage does.
    bool movesAlone() const { return !ridesOnParents() && (!isMember || nodeCount() > 0); }

    // rigVertices are not those of ownDeltas any more.
    bool cageMoved() const { return ownDeltasVersion != evaluatedOwnVersion; }

    // Lists of the cage's length. Nothing happens when they change nothing.
    void setOwnDeltas(std::span<const float> deltas);  // shown once it is known with whom the layer comes along
    void showCage(std::span<const float> deltas);
    // What the layer's own drivers want of its cage.
    void driveCage(std::span<const float> deltas);
    // Takes the loose ones of all vertices, as the parents carry them.
    void carryLooseVertices(std::span<const float> vertices);
    // Puts them there, once the cage has moved the others.
    void placeLooseVertices();
    // rigVertices are those of ownDeltas now.
    void takeEvaluation();
    // Brings the buffer that is not published up to date.
    void writeOutput();
};

// Adds the time until the end of its scope to one of a layer's costs. `stage`: `kCostOwn`, ...
class CostTimer {
public:
    CostTimer(LayerState& layer, std::int32_t stage) : layer_(layer), stage_(stage) {}
    CostTimer(const CostTimer&) = delete;
    CostTimer& operator=(const CostTimer&) = delete;
    ~CostTimer() {
        const std::chrono::duration<float, std::milli> elapsed = std::chrono::steady_clock::now() - start_;
        float* const costs[] = {&layer_.costOwnMs, &layer_.costComposeMs, &layer_.costShapeMs};
        *costs[stage_] += elapsed.count();
        layer_.costPhases |= 1u << stage_;
    }

private:
    LayerState& layer_;
    std::int32_t stage_;
    std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

}  // namespace Vantor::Core
