#pragma once

// The content of a runtime model file as plain records, each list in file order.
// Whatever the file's version, the records have the shape of the newest one.

#include <array>
#include <cstdint>
#include <memory>
#include <limits>
#include <string>
#include <vector>

#include "native/core/reader/physics_tuning.h"

namespace Vantor::Core {

using LayerId = std::int32_t;

// 2-D points stored flat: x0, y0, x1, y1, …
using PointList = std::vector<float>;

struct KeyedPointList {
    LayerId key = 0;
    PointList points;
};

struct LayerValue {
    LayerId layer = 0;
    float value = 0;
};

struct LayerFlag {
    LayerId layer = 0;
    std::uint8_t value = 0;
};

// --- The document, its layers and their pictures -------------------------------------------

struct DocRecord {
    std::int32_t width = 0;
    std::int32_t height = 0;
};

struct LayerRecord {
    static constexpr std::uint8_t kImageKind = 0;
    static constexpr std::uint8_t kPoseKind = 1;
    static constexpr std::uint8_t kUnifiedKind = 2;

    LayerId id = 0;
    std::uint8_t kind = kImageKind;
    std::string name;
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::int32_t w = 0;
    std::int32_t h = 0;
    float scale = 1;
    float scaleY = 1;
    float rotation = 0;  // radians
    float opacity = 1;
    bool visible = true;
    std::uint8_t blend = 0;  // blend mode index
    float tx = 0;
    float ty = 0;
    std::vector<LayerId> clipTargets;
    std::vector<LayerId> parents;  // layers that this one is transported by
    std::vector<LayerId> members;  // members of a unified layer
    PointList rest;                // rest position of each mesh vertex
    PointList uvs;                 // as long as `rest`
    std::vector<std::int32_t> indices;  // triangle corners, each a valid vertex
    std::uint32_t texW = 0;
    std::uint32_t texH = 0;
    std::vector<std::uint8_t> texture;  // RGBA8; empty in live files. Not checked against texW × texH
    PointList cageRest;                 // rest position of each cage node
    std::vector<float> basis;  // empty, or one row of vertex weights for each cage node
    std::shared_ptr<const std::vector<float>> liveBasis;  // the same, of a live load: others keep it too
    std::vector<std::int32_t> nodeRegion;  // region of each cage node, -1 for none

    std::uint32_t depthW = 0;
    std::uint32_t depthH = 0;
    std::vector<std::uint8_t> depthPixels;  // RGBA8, depthW × depthH
    std::int32_t atlasIndex = -1;           // index into `ModelData::atlases`, -1 for none
    std::array<float, 4> atlasRect{0, 0, 1, 1};  // u0, v0, u1, v1
    bool atlasHasDepth = false;
    bool hasPicture = false;  // set by a live load: the host holds the pixels

    std::int32_t vertexCount() const { return static_cast<std::int32_t>(rest.size() / 2); }
    std::int32_t cageNodeCount() const { return static_cast<std::int32_t>(cageRest.size() / 2); }
};

struct DepthRecord {
    LayerId layer = 0;
    std::uint32_t w = 0;
    std::uint32_t h = 0;
    std::vector<std::uint8_t> pixels;
};

struct AtlasRecord {
    std::uint32_t w = 0;
    std::uint32_t h = 0;
    std::vector<std::uint8_t> color;  // RGBA8, w × h
    std::vector<std::uint8_t> depth;   // the same size, or empty
};

struct AtlasPlacement {
    LayerId layer = 0;
    std::uint32_t atlas = 0;
    float u0 = 0;
    float v0 = 0;
    float u1 = 1;
    float v1 = 1;
    bool hasDepth = false;
};

// Offsets that a layer's cage nodes start from.
struct BaseRecord {
    LayerId layer = 0;
    PointList deltas;
};

// --- What ties layers to each other and to the head ----------------------------------------

// `child` is carried by the mesh of `parent`.
struct TransportPairRecord {
    LayerId child = 0;
    LayerId parent = 0;
    PointList bindPose;             // the child's vertices when it was bound
    std::vector<std::int32_t> tri;  // parent triangle under each vertex, -1 for none
    std::vector<float> w3;          // three weights for each vertex
};

struct MemberBindingRecord {
    LayerId unified = 0;
    LayerId member = 0;
    std::vector<std::int32_t> tri3;  // three unified-mesh vertices for each member vertex
    std::vector<float> w3;           // their weights
};

struct PoseKeyframeRecord {
    float dx = 0;
    float dy = 0;
    float roll = 0;
    PointList deltas;                       // cage offsets of the layer itself
    std::vector<KeyedPointList> overrides;  // cage offsets of other layers
    std::vector<LayerValue> opacity;
    std::vector<LayerFlag> visible;
    std::vector<LayerFlag> blend;
};

struct PoseSetRecord {
    LayerId layer = 0;
    std::vector<PoseKeyframeRecord> keyframes;
};

struct EyeKeyframeRecord {
    float hx = 0;  // head
    float hy = 0;
    float gx = 0;  // gaze
    float gy = 0;
    PointList deltas;
};

struct EyeSetRecord {
    LayerId layer = 0;
    std::vector<EyeKeyframeRecord> keyframes;
};

// --- What drives the rig -------------------------------------------------------------------

struct ClipTargets {
    LayerId layer = 0;
    std::vector<LayerId> targets;
};

// A curve that holds while coming from the expression `source`.
struct PairCurve {
    std::string source;
    PointList curve;
};

struct ExpressionRecord {
    std::string id;
    std::string name;
    std::vector<KeyedPointList> deltas;  // cage offsets for each layer at full weight
    std::vector<LayerValue> opacity;
    std::vector<LayerFlag> visible;
    std::vector<LayerFlag> blend;
    std::vector<ClipTargets> clips;
    PointList weightCurve;
    PointList opacityCurve;
    float visibilityThreshold = 0;
    float blendThreshold = 0;
    float clipThreshold = 0;
    std::vector<PairCurve> pairWeight;
    std::vector<PairCurve> pairOpacity;
};

struct ParameterSample {
    bool ownsPose = false;
    std::string exprId;
    float px = 0;
    float py = 0;
    std::vector<KeyedPointList> deltas;
};

struct ParameterRecord {
    std::string id;
    std::string name;
    std::int32_t region = 0;
    float easeMs = 0;
    std::vector<ParameterSample> samples;
    PointList samplePositions;  // px, py of each sample
};

struct ClipKeyRecord {
    static constexpr std::int8_t kUnchanged = -1;  // for `visible` and `blend`

    struct ClipLane {
        LayerId layer = 0;
        PointList deltas;
        float opacity = std::numeric_limits<float>::quiet_NaN();  // NaN: unchanged
        std::int8_t visible = kUnchanged;
        std::int8_t blend = kUnchanged;
    };

    float timeMs = 0;
    std::uint8_t easing = 0;
    std::vector<ClipLane> lanes;

    // Only version 1 files fill these; loading turns them into a lane.
    PointList deltas;
    float opacity = std::numeric_limits<float>::quiet_NaN();
    std::int8_t visible = kUnchanged;
    std::int8_t blend = kUnchanged;
};

struct ClipRecord {
    std::string id;
    std::string name;
    LayerId layer = 0;
    bool loop = false;
    PointList timing;
    std::vector<ClipKeyRecord> keys;
};

struct KernelLayoutEntry {
    LayerId layer = 0;
    std::uint32_t floatCount = 0;
};

struct KernelOverride {
    std::int32_t region = 0;
    std::vector<std::int32_t> points;
};

struct KernelSampleRecord {
    std::string name;
    std::string exprId;
    std::vector<float> cloud;     // x, y, z of each cloud point
    std::vector<float> features;  // one value for each feature name
    std::vector<float> deltas;    // the layout's layers one after another
};

struct KernelRegionName {
    std::int32_t id = 0;
    std::string name;
};

struct KernelRecord {
    std::string source;
    std::vector<std::string> features;
    std::uint32_t cloudPoints = 0;
    std::vector<KernelLayoutEntry> layout;
    std::vector<std::int32_t> nodeRegion;
    std::uint32_t regionCount = 0;
    std::uint32_t localPointsPerRegion = 40;
    std::vector<KernelOverride> overrides;
    std::vector<KernelSampleRecord> samples;
    std::vector<float> fit;
    bool transitions = false;
    std::vector<KernelRegionName> regionNames;
};

struct PhysicsAnchor {
    LayerId layer = 0;
    std::int32_t cp = 0;  // cage node of that layer, not range-checked
    float weight = 0;
};

struct PhysicsBound {
    LayerId layer = 0;
    std::int32_t cp = 0;
};

struct PhysicsNodeRecord : PhysicsTuning {
    PhysicsNodeRecord() : PhysicsTuning(kTuningOfTheBody) {}

    float rx = 0;
    float ry = 0;
    bool fixed = false;

    // Only in files older than version 5.
    float linkCompliance = 0;
    float speed = 0;
    float bend = 0;
    float drag = 0;
    float stretch = 0;

    std::vector<std::int32_t> links;
    std::vector<PhysicsAnchor> anchors;
    float bx = 0;
    float by = 0;
    std::vector<PhysicsBound> bound;
    LayerId ownerLayer = -1;
    std::int32_t ownerCp = -1;
};

struct PhysicsRecord : PhysicsTuning {
    LayerId layer = 0;
    bool enabled = true;
    float gravity = 0;
    std::int32_t substeps = 6;
    float speed = 0;
    float bounce = 0;
    float bend = 0;
    float shape = 0;
    float drag = 0;
    float stretch = 0;
    float settle = 1;
    std::vector<PhysicsNodeRecord> nodes;
};

// -------------------------------------------------------------------------------------------

struct ModelData {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::vector<LayerRecord> layers;
    std::vector<AtlasRecord> atlases;
    std::vector<BaseRecord> bases;
    std::vector<TransportPairRecord> transportPairs;
    std::vector<MemberBindingRecord> memberBindings;
    std::vector<PoseSetRecord> poseSets;
    std::vector<EyeSetRecord> eyeSets;
    std::vector<ExpressionRecord> expressions;
    std::vector<ParameterRecord> parameters;
    std::vector<ClipRecord> clips;
    KernelRecord kernel;
    bool hasKernel = false;
    std::vector<PhysicsRecord> physics;
};

// The first layer with that id, or null.
inline LayerRecord* findLayerById(ModelData& model, LayerId id) {
    for (LayerRecord& layer : model.layers)
        if (layer.id == id) return &layer;
    return nullptr;
}

inline const LayerRecord* findLayerById(const ModelData& model, LayerId id) {
    return findLayerById(const_cast<ModelData&>(model), id);
}

}  // namespace Vantor::Core
