#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace quillo {

/// The triangles of a mesh that are painted: without those that name a missing vertex, and without those
/// that have an edge more than six times as long as at rest, which would smear the art across the canvas.
/// Points are x, y pairs; rest points of another number are ignored.
void dropStretchedTriangles(std::span<const float> rest, std::span<const float> positions,
                            std::span<const std::uint16_t> indices, std::size_t vertexCount,
                            std::vector<std::uint16_t>& kept);

/// A part of a layer's picture in the mesh's texture coordinates: left, top, right, bottom.
using PicturePart = std::array<float, 4>;

/// Sorts triangles by the parts that they touch; some come several times. `ends`: where those of each part end.
void splitTriangles(std::span<const float> uvs, std::span<const std::uint16_t> triangles,
                    std::span<const PicturePart> parts, std::vector<std::uint16_t>& sorted,
                    std::vector<std::size_t>& ends);

/// Every edge of the triangles once, as pairs of vertices.
std::vector<std::uint16_t> wireframeEdges(std::span<const std::uint16_t> indices, std::size_t vertexCount);

}  // namespace quillo
