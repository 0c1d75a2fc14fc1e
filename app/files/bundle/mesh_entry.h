#pragma once

#include <vector>

#include <QByteArray>

namespace quillo {

/// The mesh of a layer. Points are flat x, y pairs in the layer's pixels; triangles have three indices each.
struct BundleMesh {
    std::vector<float> restVertices{};
    std::vector<float> vertices{};
    std::vector<float> uvs{};
    std::vector<int> indices{};

    friend bool operator==(const BundleMesh&, const BundleMesh&) = default;
};

QByteArray encodeMesh(const BundleMesh& mesh);

/// Old bundles have no rest vertices; the others then stand for them, as they do where the two lists don't match.
/// Triangles that point outside the mesh are dropped. Throws std::out_of_range when the bytes end early.
enum class MeshLayout { withRestVertices, withoutRestVertices };
BundleMesh decodeMesh(QByteArrayView bytes, MeshLayout layout);

}  // namespace quillo
