#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Vantor::Core {

// RGBA8 pixels, rows from the top without gaps.
struct PictureView {
    const std::uint8_t* pixels;
    std::int32_t width;
    std::int32_t height;
};

struct AdaptiveMeshOptions {
    float minSpacing = 1;      // pixels between neighbouring vertices near the outline, at least 1
    std::int32_t padding = 0;  // pixels from the outline out to the mesh's border
    float maxSpacing = 1;      // pixels between vertices deep inside
    bool followEdge = false;   // put vertices along the outline itself and fill the band around it
};

// The triangle mesh over one layer's picture. Positions and texture coordinates are x, y pairs in
// the layer's pixels, y downwards, always as many of the one as of the other.
//
// What the getters return stays valid until the mesh changes; an empty array has no data pointer.
class LayerMesh {
public:
    std::span<const float> positions() const { return view(positions_); }
    std::span<const float> textureCoordinates() const { return view(textureCoordinates_); }
    // Rows of three vertex indices.
    std::span<const std::int32_t> triangles() const { return view(triangles_); }
    // Loops of vertex indices around the mesh and its holes, with -1 between two loops. Only
    // setupAdaptiveMesh() writes them; other changes leave them as they are.
    std::span<const std::int32_t> boundaryIndices() const { return view(boundaryIndices_); }

    // As many texture coordinates as positions. One or two indices too many are ignored.
    void set(std::span<const float> positions, std::span<const float> textureCoordinates,
             std::span<const std::int32_t> triangles);

    void scale(float factor);

    // A regular grid that reaches `padding` pixels beyond the picture on every side. Nothing changes
    // when there is no picture or no cell to lay.
    void setupGrid(float width, float height, float padding, std::int32_t columns, std::int32_t rows);

    // A mesh whose border follows the picture's outline, with holes where the picture has large
    // ones. Nothing changes when the picture has no visible part or its outline cannot be
    // triangulated; the latter is told on standard output. The same picture gives the same mesh.
    void setupAdaptiveMesh(const PictureView& picture, const AdaptiveMeshOptions& options);

private:
    template <class Value>
    static std::span<const Value> view(const std::vector<Value>& values) {
        return values.empty() ? std::span<const Value>() : std::span<const Value>(values);
    }

    std::vector<float> positions_;
    std::vector<float> textureCoordinates_;
    std::vector<std::int32_t> triangles_;
    std::vector<std::int32_t> boundaryIndices_;
};

}  // namespace Vantor::Core
