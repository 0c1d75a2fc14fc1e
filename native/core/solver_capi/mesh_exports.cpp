// Triangle meshes over a layer's picture, and triangulations over plain arrays.
#include <algorithm>

#include "native/core/mesh/mesh_registry.h"
#include "native/core/solver_capi/solver_call.h"
#include "native/core/triangulation/flat_triangulation.h"
#include "native/rigbridge.h"

using namespace Vantor::Core;

// Gives the handle by which every other mesh call finds its mesh. guardedCall turns a throw into
// its first argument, so 0 means that no mesh was made; uint64_t{0} also fixes the type of the
// answer.
uint64_t MeshCreate() {
    return guardedCall(uint64_t{0}, [] { return meshRegistry().create(); });
}

void MeshDestroy(uint64_t mesh) { meshRegistry().destroy(mesh); }

void MeshSet(uint64_t mesh, const float* vertices, int32_t vertexCount, const float* uvs, const int32_t* indices,
             int32_t indexCount) {
    // Points and texture coordinates both hold two floats a vertex and share vertexCount, so the
    // two arrays must be equally long. indexCount counts single indices: the two triangles of a
    // square are 6.
    const GivenList positions{vertices, vertexCount, 2}, coordinates{uvs, vertexCount, 2};
    const GivenList triangles{indices, indexCount};
    // All three lists are checked before the mesh is looked up, so one bad list leaves the mesh as
    // it was, not half replaced.
    if (!positions.valid() || !coordinates.valid() || !triangles.valid()) return;
    changeOn(findMesh(mesh), [&](LayerMesh& found) { found.set(positions, coordinates, triangles); });
}

void MeshSetupGrid(uint64_t mesh, float width, float height, float padding, int32_t columns, int32_t rows) {
    changeOn(findMesh(mesh), [&](LayerMesh& found) { found.setupGrid(width, height, padding, columns, rows); });
}

void MeshScale(uint64_t mesh, float factor) {
    changeOn(findMesh(mesh), [&](LayerMesh& found) { found.scale(factor); });
}

void GenerateAdaptiveMeshFromBufferFFI(uint64_t mesh, const uint8_t* rgba, int32_t width, int32_t height,
                                       float minSpacing, int32_t padding, float maxSpacing, int32_t followEdge) {
    // A missing or empty picture is refused here, before a view of it is made, and the mesh keeps
    // its former content.
    if (!rgba || width <= 0 || height <= 0) return;
    changeOn(findMesh(mesh), [&](LayerMesh& found) {
        // The first braces join pixels and size to one picture, the second the spacing settings in
        // the order of their fields. followEdge comes as an integer, and each value but 0 turns it
        // on.
        found.setupAdaptiveMesh({rgba, width, height}, {minSpacing, padding, maxSpacing, followEdge != 0});
    });
}

const float* MeshGetVertices(uint64_t mesh, int32_t* pointCount) {
    const LayerMesh* found = findMesh(mesh);
    // The empty span stands in for an unknown mesh, so handOut runs in both cases and pointCount
    // is set even then. The 2 makes it count points, not floats: 8 floats are 4 points.
    return handOut(found ? found->positions() : std::span<const float>(), pointCount, 2);
}

const float* MeshGetUVs(uint64_t mesh, int32_t* pointCount) {
    const LayerMesh* found = findMesh(mesh);
    return handOut(found ? found->textureCoordinates() : std::span<const float>(), pointCount, 2);
}

const int32_t* MeshGetIndices(uint64_t mesh, int32_t* indexCount) {
    const LayerMesh* found = findMesh(mesh);
    // No group size is given here, so the count is in single indices, three to a triangle.
    return handOut(found ? found->triangles() : std::span<const int32_t>(), indexCount);
}

const int32_t* MeshGetBoundaryIndices(uint64_t mesh, int32_t* count) {
    const LayerMesh* found = findMesh(mesh);
    return handOut(found ? found->boundaryIndices() : std::span<const int32_t>(), count);
}

int32_t TriangulateCDTFFI(const float* points, int32_t pointCount, const int32_t* edges, int32_t edgeCount,
                          int32_t* indices, int32_t indexCapacity, float* addedPoints, int32_t addedCapacity,
                          int32_t* addedCount) {
    // Cleared before the checks, so a refused call can't leave the caller with the count of an
    // earlier one.
    if (addedCount) *addedCount = 0;
    const GivenList given{points, pointCount, 2};
    const GivenList constraints{edges, edgeCount, 2};
    if (!given.valid() || !constraints.valid() || !indices || indexCapacity <= 0) return 0;
    return guardedCall(0, [&] {
        const FlatTriangulation result = triangulateConstrained(given, constraints);
        // Rounds the room down to whole triangles, so that none is cut: room for 5 indices becomes
        // 5 - 2 = 3, one triangle.
        const std::ptrdiff_t room = indexCapacity - indexCapacity % 3;
        const auto written = std::min<std::ptrdiff_t>(result.triangles.size(), room);
        std::copy_n(result.triangles.begin(), written, indices);
        // The result lists the given points first and the new ones after them. A square whose
        // diagonals cross gives 10 floats, so 10 / 2 - 4 = 1 point was added.
        const auto added = static_cast<int32_t>(result.points.size() / 2) - pointCount;
        if (addedPoints && addedCount && added > 0) {
            *addedCount = std::clamp(addedCapacity, 0, added);
            // Skips the given points, two floats each: with 4 of them the copy starts at float 8.
            // The products are made in ptrdiff_t, since twice a large int32_t count could
            // overflow.
            std::copy_n(result.points.begin() + 2 * std::ptrdiff_t(pointCount), 2 * std::ptrdiff_t(*addedCount),
                        addedPoints);
        }
        // Counts indices, not triangles: four triangles give 12. With too little room it is the
        // number written, not the number found.
        return static_cast<int32_t>(written);
    });
}

void BindMeshVerticesToCDTFFI(const float* points, int32_t pointCount, const int32_t* indices, int32_t indexCount,
                              const float* vertices, int32_t vertexCount, int32_t* outPoints, float* outWeights) {
    if (!outPoints || !outWeights || vertexCount <= 0) return;
    // Filled before the lists are checked, so a refused call, a throw and a vertex in no triangle
    // all read the same: corners -1 and weights 0. The caller must give room for three entries a
    // vertex in both arrays.
    std::fill_n(outPoints, 3 * std::ptrdiff_t(vertexCount), -1);
    std::fill_n(outWeights, 3 * std::ptrdiff_t(vertexCount), 0.0f);
    const GivenList given{points, pointCount, 2}, queries{vertices, vertexCount, 2};
    const GivenList triangles{indices, indexCount};
    if (!given.valid() || !triangles.valid() || !queries.valid()) return;
    guardedCall(0, [&] {
        // Each binding names its vertex in `query`, which picks the slot: query 1 goes to entries
        // 3 to 5. Vertices without a binding keep the filling from above.
        for (const TriangleBinding& binding : bindPointsToTriangles(given, triangles, queries)) {
            std::copy_n(binding.vertices.begin(), 3, outPoints + 3 * std::ptrdiff_t(binding.query));
            std::transform(binding.weights.begin(), binding.weights.end(),
                           outWeights + 3 * std::ptrdiff_t(binding.query),
                           [](double weight) { return static_cast<float>(weight); });
        }
        return 0;
    });
}
