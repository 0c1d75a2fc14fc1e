/*
 * Turns a mesh's triangle indices into the lists that painting needs: the usable triangles, those
 * near each part of a picture, and the edges of a wireframe. Indices are read in threes, and an
 * incomplete triple at the end is ignored. The output vectors are emptied first, so they must not
 * hold the input. splitTriangles() doesn't check its indices against the points, unlike the other
 * two, so missing vertices have to be dropped before it.
 */
#include "app/canvas/layer_triangles.h"

#include <algorithm>

namespace quillo {

namespace {

constexpr float kLargestStretch = 6.0f;
constexpr float kShortestRestEdge = 1e-6f;

float squaredLength(std::span<const float> points, std::size_t a, std::size_t b) {
    const float dx = points[2 * a] - points[2 * b];
    const float dy = points[2 * a + 1] - points[2 * b + 1];
    return dx * dx + dy * dy;
}

}  // namespace

void dropStretchedTriangles(std::span<const float> rest, std::span<const float> positions,
                            std::span<const std::uint16_t> indices, std::size_t vertexCount,
                            std::vector<std::uint16_t>& kept) {
    const bool hasRest = !rest.empty() && rest.size() == positions.size();
    const auto isStretched = [&](std::size_t a, std::size_t b) {
        const float before = squaredLength(rest, a, b);
        // Squares are compared, which spares the roots: the limit of 6 becomes 36. An edge with
        // almost no length at rest doesn't count as stretched, which also keeps the division from
        // zero.
        return before >= kShortestRestEdge * kShortestRestEdge &&
               squaredLength(positions, a, b) / before > kLargestStretch * kLargestStretch;
    };
    kept.clear();
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const std::size_t a = indices[i], b = indices[i + 1], c = indices[i + 2];
        // Has to come before the lengths are measured, which would read a missing vertex beyond
        // the end of the points.
        if (std::max({a, b, c}) >= vertexCount) continue;
        if (hasRest && (isStretched(a, b) || isStretched(b, c) || isStretched(c, a))) continue;
        kept.insert(kept.end(), {indices[i], indices[i + 1], indices[i + 2]});
    }
}

void splitTriangles(std::span<const float> uvs, std::span<const std::uint16_t> triangles,
                    std::span<const PicturePart> parts, std::vector<std::uint16_t>& sorted,
                    std::vector<std::size_t>& ends) {
    sorted.clear();
    ends.clear();
    for (const auto& [left, top, right, bottom] : parts) {
        for (std::size_t i = 0; i + 2 < triangles.size(); i += 3) {
            const float* const a = &uvs[2 * triangles[i]];
            const float* const b = &uvs[2 * triangles[i + 1]];
            const float* const c = &uvs[2 * triangles[i + 2]];
            const auto [low, high] = std::minmax({a[0], b[0], c[0]});
            const auto [upper, lower] = std::minmax({a[1], b[1], c[1]});
            // Compares bounding boxes, borders included, so a triangle may be listed for a part
            // that only its box touches.
            if (high < left || low > right || lower < top || upper > bottom) continue;
            sorted.insert(sorted.end(), {triangles[i], triangles[i + 1], triangles[i + 2]});
        }
        // Cumulative: part k has the indices from ends[k - 1], or 0 for the first, up to ends[k].
        // A part without triangles repeats the number before it.
        ends.push_back(sorted.size());
    }
}

std::vector<std::uint16_t> wireframeEdges(std::span<const std::uint16_t> indices, std::size_t vertexCount) {
    std::vector<std::uint32_t> keys;
    keys.reserve(indices.size());
    for (std::size_t i = 0; i + 2 < indices.size(); i += 3) {
        const std::uint32_t corners[] = {indices[i], indices[i + 1], indices[i + 2]};
        if (*std::ranges::max_element(corners) >= vertexCount) continue;
        for (int side = 0; side < 3; ++side) {
            // The smaller vertex goes into the upper 16 bits, so that 1-2 and 2-1 both give 65538
            // and sorting brings equal edges together for unique().
            const auto [low, high] = std::minmax(corners[side], corners[(side + 1) % 3]);
            keys.push_back(low << 16 | high);
        }
    }
    std::ranges::sort(keys);
    keys.erase(std::ranges::unique(keys).begin(), keys.end());

    std::vector<std::uint16_t> edges;
    edges.reserve(2 * keys.size());
    for (const std::uint32_t key : keys) {
        edges.push_back(static_cast<std::uint16_t>(key >> 16));
        edges.push_back(static_cast<std::uint16_t>(key));
    }
    return edges;
}

}  // namespace quillo
