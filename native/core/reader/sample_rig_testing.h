#pragma once

// A small rig for tests in which every kind of record occurs and all references hold. Every layer is
// a square with a 3 × 3 vertex grid and a cage of its four corners, so deltas are easy to foresee:
// a node moves its own corner fully, the middle of an edge by a half and the centre by a quarter.

#include <cstdint>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "native/core/reader/model_data.h"

namespace Vantor::Core {

// Cage nodes: top left, top right, bottom left, bottom right. Vertices: row by row.
inline LayerRecord squareLayer(LayerId id, std::string name, std::int32_t x, std::int32_t y, std::int32_t side) {
    LayerRecord layer;
    layer.id = id;
    layer.name = std::move(name);
    layer.x = x;
    layer.y = y;
    layer.w = layer.h = side;
    layer.texW = layer.texH = static_cast<std::uint32_t>(side);
    layer.texture.assign(4 * layer.texW * layer.texH, 255);
    const float size = static_cast<float>(side);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            const float u = 0.5f * column, v = 0.5f * row;
            layer.rest.insert(layer.rest.end(), {u * size, v * size});
            layer.uvs.insert(layer.uvs.end(), {u, v});
        }
    for (int corner : {0, 1, 3, 4})
        layer.indices.insert(layer.indices.end(), {corner, corner + 1, corner + 3, corner + 1, corner + 4, corner + 3});
    layer.cageRest = {0, 0, size, 0, 0, size, size, size};
    for (int node = 0; node < 4; ++node)
        for (int vertex = 0; vertex < 9; ++vertex) {
            const float u = layer.uvs[2 * vertex], v = layer.uvs[2 * vertex + 1];
            layer.basis.push_back((node % 2 ? u : 1 - u) * (node / 2 ? v : 1 - v));
        }
    layer.nodeRegion.assign(4, -1);
    return layer;
}

// Deltas that move all four cage nodes of a square layer by the same way.
inline PointList shift(float dx, float dy) { return {dx, dy, dx, dy, dx, dy, dx, dy}; }

// Where each vertex of `inner` lies in the mesh of `outer`: triangle (-1 when outside) and weights.
// Both layers are upright and unscaled.
struct MeshPlaces {
    std::vector<std::int32_t> triangles;
    std::vector<float> weights;
};

inline MeshPlaces placesInMesh(const LayerRecord& inner, const LayerRecord& outer) {
    MeshPlaces places;
    for (std::size_t i = 0; i < inner.rest.size(); i += 2) {
        const float px = inner.rest[i] + inner.x - outer.x, py = inner.rest[i + 1] + inner.y - outer.y;
        std::int32_t found = -1;
        float weights[3] = {0, 0, 0};
        for (std::size_t t = 0; t < outer.indices.size() / 3 && found < 0; ++t) {
            const float* a = &outer.rest[2 * outer.indices[3 * t]];
            const float* b = &outer.rest[2 * outer.indices[3 * t + 1]];
            const float* c = &outer.rest[2 * outer.indices[3 * t + 2]];
            const float area = (b[1] - c[1]) * (a[0] - c[0]) + (c[0] - b[0]) * (a[1] - c[1]);
            const float wa = ((b[1] - c[1]) * (px - c[0]) + (c[0] - b[0]) * (py - c[1])) / area;
            const float wb = ((c[1] - a[1]) * (px - c[0]) + (a[0] - c[0]) * (py - c[1])) / area;
            if (wa < 0 || wb < 0 || wa + wb > 1) continue;
            found = static_cast<std::int32_t>(t);
            weights[0] = wa, weights[1] = wb, weights[2] = 1 - wa - wb;
        }
        places.triangles.push_back(found);
        places.weights.insert(places.weights.end(), weights, weights + 3);
    }
    return places;
}

inline TransportPairRecord transportPair(const LayerRecord& child, const LayerRecord& parent) {
    MeshPlaces places = placesInMesh(child, parent);
    return {child.id, parent.id, child.rest, std::move(places.triangles), std::move(places.weights)};
}

inline MemberBindingRecord memberBinding(const LayerRecord& unified, const LayerRecord& member) {
    MeshPlaces places = placesInMesh(member, unified);
    MemberBindingRecord binding{unified.id, member.id, {}, std::move(places.weights)};
    for (std::int32_t triangle : places.triangles)
        for (int corner = 0; corner < 3; ++corner)
            binding.tri3.push_back(triangle < 0 ? -1 : unified.indices[3 * triangle + corner]);
    return binding;
}

// Layers: 1 "head" (a pose layer), 2 "face" (two regions; expressions, clip, kernel and gaze move it),
// 3 "nose" (carried by the face), 4 "hair" (physics), 5 "eyes" (unified) with its member 6 "iris".
inline ModelData sampleRig() {
    ModelData rig;
    rig.width = rig.height = 64;
    rig.layers = {squareLayer(1, "head", 0, 0, 8), squareLayer(2, "face", 8, 8, 8),  squareLayer(3, "nose", 10, 10, 4),
                  squareLayer(4, "hair", 8, 0, 8), squareLayer(5, "eyes", 32, 8, 8), squareLayer(6, "iris", 34, 10, 4)};
    LayerRecord &head = rig.layers[0], &face = rig.layers[1], &nose = rig.layers[2], &eyes = rig.layers[4],
                &iris = rig.layers[5];
    head.kind = LayerRecord::kPoseKind;
    face.nodeRegion = {0, 0, 1, 1};
    nose.parents = {face.id};
    nose.clipTargets = {face.id};
    eyes.kind = LayerRecord::kUnifiedKind;
    eyes.members = {iris.id};

    face.depthW = face.depthH = 2;
    face.depthPixels.assign(16, 128);
    iris.texture.clear();
    iris.atlasIndex = 0;
    iris.atlasRect = {0, 0, 0.5f, 0.5f};
    iris.atlasHasDepth = true;
    rig.atlases = {{8, 8, std::vector<std::uint8_t>(256, 200), std::vector<std::uint8_t>(256, 100)}};
    rig.bases = {{4, shift(0, 1)}};

    rig.transportPairs = {transportPair(nose, face)};
    rig.memberBindings = {memberBinding(eyes, iris)};
    const PoseKeyframeRecord ahead{0, 0, 0, shift(0, 0), {}, {}, {}, {}};
    const PoseKeyframeRecord turned{1, 0, 0, shift(2, 0), {{face.id, shift(3, 0)}},
                                    {{face.id, 0.5f}}, {{face.id, 1}}, {{face.id, 2}}};
    rig.poseSets = {{head.id, {ahead, turned}}};
    rig.eyeSets = {{face.id, {{0, 0, 0, 0, shift(0, 0)}, {0, 0, 1, 0, shift(0.5f, 0)}}}};

    ExpressionRecord neutral;
    neutral.id = "neutral";
    neutral.name = "Neutral";
    neutral.visibilityThreshold = neutral.blendThreshold = neutral.clipThreshold = 0.5f;
    ExpressionRecord smile = neutral;
    smile.id = "smile";
    smile.name = "Smile";
    smile.deltas = {{face.id, shift(0, -2)}};
    smile.opacity = {{face.id, 0.75f}};
    smile.visible = {{3, 0}};
    smile.blend = {{face.id, 1}};
    smile.clips = {{face.id, {head.id}}};
    smile.weightCurve = {0, 0, 1, 1};
    smile.opacityCurve = {0, 0, 1, 1};
    smile.pairWeight = {{"neutral", {0, 0, 0.5f, 0.25f, 1, 1}}};
    smile.pairOpacity = {{"neutral", {0, 0, 1, 1}}};
    rig.expressions = {neutral, smile};

    const std::vector<ParameterSample> mouth = {{false, "neutral", 0, 0, {}}, {false, "smile", 1, 0, {}}};
    rig.parameters = {{"mouth", "Mouth", -1, 0, mouth, {0, 0, 1, 0}}};

    constexpr float kUnset = std::numeric_limits<float>::quiet_NaN();
    rig.clips = {{"nod", "Nod", face.id, true, {0, 0, 1, 1},
                  {{0, 0, {{face.id, shift(0, 0), 1, 1, -1}}, {}, kUnset, -1, -1},
                   {1000, 3, {{face.id, shift(0, 4), 0.5f, -1, -1}}, {}, kUnset, -1, -1}}}};

    rig.hasKernel = true;
    rig.kernel.source = "tracker";
    rig.kernel.features = {"jawOpen", "smile"};
    rig.kernel.cloudPoints = 2;
    rig.kernel.layout = {{face.id, 8}};
    rig.kernel.nodeRegion = face.nodeRegion;
    rig.kernel.regionCount = 2;
    rig.kernel.overrides = {{0, {1}}};
    rig.kernel.samples = {{"Neutral", "neutral", {0, 0, 0, 1, 0, 0}, {0, 0}, shift(0, 0)},
                          {"Smile", "smile", {0, 0, 0, 1, 1, 0}, {0, 1}, shift(0, -2)}};
    // Layout version, regions, features, samples; then for each region its counts, scales and weights.
    rig.kernel.fit = {1, 2, 2, 2,                                  //
                      3, 2, -0.7f, -0.7f, 0, 0, 0, 0, 0, 0, 0,     // one local point
                      6, 2, -0.7f, -0.7f, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};  // two
    rig.kernel.transitions = true;
    rig.kernel.regionNames = {{0, "Brow"}, {1, "Jaw"}};

    PhysicsRecord hair;
    hair.layer = 4;
    for (int i = 0; i < 4; ++i) {
        PhysicsNodeRecord node;
        node.rx = node.bx = rig.layers[3].cageRest[2 * i];
        node.ry = node.by = rig.layers[3].cageRest[2 * i + 1];
        node.fixed = i < 2;
        node.links = {i < 2 ? i + 2 : i - 2};
        node.bound = {{hair.layer, i}};
        if (node.fixed) node.anchors = {{face.id, i, 1}};
        node.ownerLayer = hair.layer;
        node.ownerCp = i;
        hair.nodes.push_back(node);
    }
    rig.physics = {hair};
    return rig;
}

}  // namespace Vantor::Core
