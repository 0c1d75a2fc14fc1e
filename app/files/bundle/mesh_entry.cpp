/*
 * Turns a mesh into bytes and back. The bytes are four lists in a row, each a 4-byte count
 * followed by its raw elements. Nothing in them names a list, so decoding must take them in the
 * order in which encoding appends them; each take() moves the view past what it has read.
 */
#include "app/files/bundle/mesh_entry.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <stdexcept>

namespace quillo {

namespace {

// Numbers are copied to and from memory as they lie there, so the file's layout rests on these two
// facts.
static_assert(std::endian::native == std::endian::little && sizeof(int) == 4);

template <class Value>
void append(QByteArray& bytes, const std::vector<Value>& list) {
    const int count = int(list.size());
    bytes.append(reinterpret_cast<const char*>(&count), sizeof count);
    bytes.append(reinterpret_cast<const char*>(list.data()), qsizetype(list.size() * sizeof(Value)));
}

template <class Value>
std::vector<Value> take(QByteArrayView& bytes) {
    // With fewer than 4 bytes left the count stays -1, and the check below throws. That check also
    // comes before the list is sized, so a false count can't claim more memory than the bytes
    // account for.
    int count = -1;
    if (bytes.size() >= qsizetype(sizeof count)) std::memcpy(&count, bytes.data(), sizeof count);
    const qsizetype size = qsizetype(count) * qsizetype(sizeof(Value));
    if (count < 0 || size > bytes.size() - qsizetype(sizeof count)) throw std::out_of_range("the mesh ends early");
    std::vector<Value> list;
    list.resize(std::size_t(count));
    if (count > 0) std::memcpy(list.data(), bytes.data() + sizeof count, std::size_t(size));
    bytes = bytes.sliced(size + qsizetype(sizeof count));
    return list;
}

void dropTrianglesOutside(std::vector<int>& indices, std::size_t vertexCount) {
    std::size_t kept = 0;
    // Kept triangles move forward over dropped ones. One or two indices left over at the end are
    // never reached, and resize() cuts them off.
    for (std::size_t i = 0; i + 3 <= indices.size(); i += 3) {
        const bool isInside = std::all_of(&indices[i], &indices[i] + 3,
                                          [&](int index) { return index >= 0 && std::size_t(index) < vertexCount; });
        if (!isInside) continue;
        std::copy_n(&indices[i], 3, &indices[kept]);
        kept += 3;
    }
    indices.resize(kept);
}

}  // namespace

QByteArray encodeMesh(const BundleMesh& mesh) {
    QByteArray bytes;
    // 16 is the four counts of 4 bytes; each element takes 4 bytes as well.
    bytes.reserve(qsizetype(16 + 4 * (mesh.restVertices.size() + mesh.vertices.size() + mesh.uvs.size() + mesh.indices.size())));
    append(bytes, mesh.restVertices);
    append(bytes, mesh.vertices);
    append(bytes, mesh.uvs);
    append(bytes, mesh.indices);
    return bytes;
}

BundleMesh decodeMesh(QByteArrayView bytes, MeshLayout layout) {
    BundleMesh mesh;
    if (layout == MeshLayout::withRestVertices) mesh.restVertices = take<float>(bytes);
    mesh.vertices = take<float>(bytes);
    mesh.uvs = take<float>(bytes);
    mesh.indices = take<int>(bytes);
    if (mesh.restVertices.size() != mesh.vertices.size()) mesh.restVertices = mesh.vertices;
    // Two floats make a vertex: 6 floats allow the indices 0 to 2.
    dropTrianglesOutside(mesh.indices, mesh.vertices.size() / 2);
    return mesh;
}

}  // namespace quillo
