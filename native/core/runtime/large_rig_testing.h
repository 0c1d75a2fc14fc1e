/*
 * Builds the data of a rig in memory, without a file: largeRig asks largeLayer for one layer after
 * another, with ids from 1 up, and each gets a mesh, a coarser cage over the same area and the
 * weights that tie the two together.
 */
#pragma once

// A rig of the size that artists make, for benchmarks: every layer has a grid of 40 x 25 vertices and a cage of
// 10 x 6 nodes.

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "native/core/reader/model_data.h"

namespace Vantor::Core {

inline LayerRecord largeLayer(LayerId id, std::uint32_t textureSide) {
    constexpr int kColumns = 40, kRows = 25, kCageColumns = 10, kCageRows = 6;
    // The mesh is 390 by 240 in size, so the cage steps are 390 / 9 = 43.3 and 240 / 5 = 48, and
    // the outermost nodes lie on the outermost vertices.
    constexpr float kStep = 10, kCageStepX = kStep * (kColumns - 1) / (kCageColumns - 1),
                    kCageStepY = kStep * (kRows - 1) / (kCageRows - 1);
    LayerRecord layer;
    layer.id = id;
    layer.w = layer.h = 400;
    layer.texW = layer.texH = textureSide;
    layer.texture.assign(std::size_t{4} * textureSide * textureSide, 200);
    for (int row = 0; row < kRows; ++row)
        for (int column = 0; column < kColumns; ++column) {
            layer.rest.insert(layer.rest.end(), {kStep * column, kStep * row});
            layer.uvs.insert(layer.uvs.end(), {column / (kColumns - 1.0f), row / (kRows - 1.0f)});
            // Each vertex closes the cell to its upper left, which the first row and column don't
            // have. Vertex 41 gives the triangles 0, 1, 40 and 1, 41, 40.
            if (row == 0 || column == 0) continue;
            const int corner = row * kColumns + column;
            layer.indices.insert(layer.indices.end(), {corner - kColumns - 1, corner - kColumns, corner - 1,
                                                       corner - kColumns, corner, corner - 1});
        }
    // Each node moves what lies between it and its neighbours.
    for (int node = 0; node < kCageColumns * kCageRows; ++node) {
        const float x = kCageStepX * (node % kCageColumns), y = kCageStepY * (node / kCageColumns);
        layer.cageRest.insert(layer.cageRest.end(), {x, y});
        // The weights are stored node after node, one for each vertex: 60 times 1000.
        for (std::size_t i = 0; i < layer.rest.size(); i += 2) {
            // Falls evenly from 1 at the node to 0 at the next one, so the weights of a vertex add
            // up to 1, but for rounding.
            const float nearX = std::max(0.0f, 1 - std::abs(layer.rest[i] - x) / kCageStepX);
            const float nearY = std::max(0.0f, 1 - std::abs(layer.rest[i + 1] - y) / kCageStepY);
            layer.basis.push_back(nearX * nearY);
        }
    }
    layer.nodeRegion.assign(kCageColumns * kCageRows, -1);
    return layer;
}

inline ModelData largeRig(int layerCount, std::uint32_t textureSide = 1) {
    ModelData rig;
    rig.width = rig.height = 2048;
    for (LayerId id = 1; id <= layerCount; ++id) rig.layers.push_back(largeLayer(id, textureSide));
    return rig;
}

}  // namespace Vantor::Core
