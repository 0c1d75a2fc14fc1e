#pragma once

// The document, its layers with their pictures, and what ties their meshes to each other.
// Points in flat lists are x, y, x, y, …; pictures are RGBA with 8 bits a channel.

#include <algorithm>
#include <vector>

#include <QByteArray>
#include <QPointF>
#include <QSizeF>
#include <QString>

#include "app/base/layer_enums.h"

namespace quillo {

class RuntimeBlobWriter;

struct DocChunk {
    int width = 0;
    int height = 0;
};

/// How a layer is placed and shown. The live rig sends this to a loaded model directly.
struct LayerChunkLook {
    int x = 0;
    int y = 0;
    double scale = 1;
    double scaleY = 1;
    double rotation = 0;
    double opacity = 1;
    bool visible = true;
    LayerBlendMode blend = LayerBlendMode::normal;
    double tx = 0;
    double ty = 0;
    std::vector<int> clipTargets;
};

enum class RuntimeLayerKind : quint8 { image, pose, unified };

struct LayerChunk {
    int id = 0;
    RuntimeLayerKind kind = RuntimeLayerKind::image;
    QString name;
    int w = 0;
    int h = 0;
    LayerChunkLook look;
    std::vector<int> parents;  // layers that carry this one
    std::vector<int> members;  // of a unified layer
    std::vector<float> rest;   // mesh vertices
    std::vector<float> uvs;    // as long as `rest`
    std::vector<int> indices;  // three vertices for each triangle
    int texW = 0;
    int texH = 0;
    QByteArray texture;              // empty for the live rig, and when the picture lies in an atlas
    std::vector<float> cageRest;     // cage nodes
    std::vector<float> basis;        // empty, or one row of vertex weights for each cage node
    std::vector<int> nodeRegion;     // for each cage node, -1 for none

    /// How many pixels of the picture lie along one of the layer. The engine takes meshes to be as large as the
    /// picture, and they are as large as the layer: the scales of `look` have to make up for it.
    QSizeF pictureScale() const {
        if (texW == 0 || texH == 0) return {1, 1};
        return {double(texW) / std::max(w, 1), double(texH) / std::max(h, 1)};
    }
};

struct DepthChunk {
    int layer = 0;
    int w = 0;
    int h = 0;
    QByteArray pixels;
};

struct AtlasChunk {
    struct Atlas {
        int w = 0;
        int h = 0;
        QByteArray color;
        QByteArray depth;  // as large as `color`, or empty
    };
    /// Where a layer's picture lies, in parts of the atlas's width and height.
    struct Placement {
        int layer = 0;
        int atlas = 0;
        double left = 0;
        double top = 0;
        double right = 1;
        double bottom = 1;
        bool hasDepth = false;
    };
    std::vector<Atlas> atlases;
    std::vector<Placement> placements;
};

/// Offsets that a layer's cage nodes start from.
struct BaseChunk {
    int layer = 0;
    std::vector<QPointF> deltas;
};

/// `child` is carried by the mesh of `parent`.
struct TransformChunk {
    int child = 0;
    int parent = 0;
    std::vector<float> bindPose;  // the child's vertices when it was bound
    std::vector<int> tri;         // parent triangle under each vertex, -1 for none
    std::vector<float> w3;        // three weights for each vertex
};

struct MembersChunk {
    int unified = 0;
    int member = 0;
    std::vector<int> tri3;  // three unified-mesh vertices for each member vertex, -1 where unbound
    std::vector<float> w3;  // their weights
};

void writeDocChunk(const DocChunk& chunk, RuntimeBlobWriter& out);
void writeLayerChunk(const LayerChunk& chunk, const LayerChunkLook& look, RuntimeBlobWriter& out);
void writeDepthChunk(const DepthChunk& chunk, RuntimeBlobWriter& out);
void writeAtlasChunk(const AtlasChunk& chunk, RuntimeBlobWriter& out);
void writeBaseChunk(const BaseChunk& chunk, RuntimeBlobWriter& out);
void writeTransformChunk(const TransformChunk& chunk, RuntimeBlobWriter& out);
void writeMembersChunk(const MembersChunk& chunk, RuntimeBlobWriter& out);

}  // namespace quillo
