/*
 * Keeps one mesh's points, texture coordinates and index lists in OpenGL buffers, and uploads only
 * what changed. update() compares versions and contents and must come before drawing; split()
 * sorts the triangles by picture part, and must follow update() before drawPart() is used.
 * Clearing partEnds_ or partBounds_ is how one method tells another that the split or its
 * rectangles are out of date. The OpenGL context has to be current from construction to
 * destruction.
 */
#include "app/canvas/vertex_cache.h"

#include <algorithm>
#include <limits>

#include "app/document/model/live_mesh.h"

namespace quillo {

namespace {

// Grows a rectangle around points. It starts inside out, with left beyond right, so the first
// point sets all four edges and having had none can be recognized.
class Bounds {
public:
    void add(const float* point) {
        left_ = std::min(left_, point[0]);
        right_ = std::max(right_, point[0]);
        top_ = std::min(top_, point[1]);
        bottom_ = std::max(bottom_, point[1]);
    }
    /// Null without points.
    QRectF rectangle() const {
        return left_ <= right_ && top_ <= bottom_ ? QRectF(QPointF(left_, top_), QPointF(right_, bottom_)) : QRectF();
    }

private:
    static constexpr float kFar = std::numeric_limits<float>::max();
    float left_ = kFar, top_ = kFar, right_ = -kFar, bottom_ = -kFar;
};

}  // namespace

VertexCacheEntry::VertexCacheEntry(Gl& gl) : gl_(gl) {
    gl_.glGenBuffers(bufferCount, buffers_);
    trianglesArray_ = vertexArray({positions, uvs}, triangles);
    partsArray_ = vertexArray({positions, uvs}, partTriangles);
    edgesArray_ = vertexArray({positions}, edges);
}

// The enum value serves both as the index into buffers_ and as the attribute's location, so
// shaders have to use the same numbers.
GLuint VertexCacheEntry::vertexArray(std::initializer_list<Buffer> attributes, Buffer indices) {
    GLuint array = 0;
    gl_.glGenVertexArrays(1, &array);
    gl_.glBindVertexArray(array);
    for (const Buffer attribute : attributes) {
        gl_.glBindBuffer(GL_ARRAY_BUFFER, buffers_[attribute]);
        gl_.glEnableVertexAttribArray(attribute);
        gl_.glVertexAttribPointer(attribute, 2, GL_FLOAT, GL_FALSE, 0, nullptr);
    }
    // The vertex array remembers this binding, so it has to be made while the array is bound.
    // Unbinding the array afterwards keeps later bindings out of it.
    gl_.glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[indices]);
    gl_.glBindVertexArray(0);
    return array;
}

VertexCacheEntry::~VertexCacheEntry() {
    gl_.glDeleteVertexArrays(1, &trianglesArray_);
    gl_.glDeleteVertexArrays(1, &partsArray_);
    gl_.glDeleteVertexArrays(1, &edgesArray_);
    gl_.glDeleteBuffers(bufferCount, buffers_);
}

// The mesh must not be null. It is shared and kept, as split() and drawWireframe() read its points
// and indices later.
void VertexCacheEntry::update(std::shared_ptr<const LiveMeshRecord> mesh) {
    const bool isSame = mesh == mesh_;
    if (isSame && mesh->version() == version_ && mesh->restVersion() == restVersion_) return;
    // A change of the rest shape alone leaves the points as they are, but may change which
    // triangles are kept.
    const bool moved = !isSame || mesh->version() != version_;
    mesh_ = std::move(mesh);
    version_ = mesh_->version();
    restVersion_ = mesh_->restVersion();

    // Two floats make a vertex, and only vertices that have both a position and a texture
    // coordinate count.
    const std::size_t vertexCount = std::min(mesh_->vertices().size(), mesh_->uvs().size()) / 2;
    dropStretchedTriangles(mesh_->restVertices(), mesh_->vertices(), mesh_->indices(), vertexCount, keptTriangles_);
    if (moved) {
        upload(positions, mesh_->vertices(), GL_STREAM_DRAW);
        Bounds bounds;
        for (std::size_t i = 0; i + 1 < mesh_->vertices().size(); i += 2) bounds.add(&mesh_->vertices()[i]);
        bounds_ = bounds.rectangle();
        // Moved points change the parts' rectangles but not which triangle belongs to which part,
        // so the split itself stays.
        partBounds_.clear();
    }
    if (uploadedUvs_ != mesh_->uvs()) {
        partEnds_.clear();
        uploadedUvs_ = mesh_->uvs();
        upload(uvs, uploadedUvs_, GL_STATIC_DRAW);
    }
    // The kept triangles depend on the points and are worked out at every change, yet mostly
    // uploading them again can be spared by this comparison.
    if (uploadedTriangles_ != keptTriangles_) {
        partEnds_.clear();
        uploadedTriangles_ = keptTriangles_;
        upload(triangles, uploadedTriangles_, GL_STATIC_DRAW);
    }
}

void VertexCacheEntry::drawTriangles() {
    gl_.glBindVertexArray(trianglesArray_);
    gl_.glDrawElements(GL_TRIANGLES, GLsizei(uploadedTriangles_.size()), GL_UNSIGNED_SHORT, nullptr);
}

void VertexCacheEntry::split(std::span<const PicturePart> parts) {
    if (partEnds_.empty() || !std::ranges::equal(parts, parts_)) {
        parts_.assign(parts.begin(), parts.end());
        splitTriangles(uploadedUvs_, uploadedTriangles_, parts_, partTriangles_, partEnds_);
        upload(partTriangles, partTriangles_, GL_STATIC_DRAW);
        partBounds_.clear();
    }
    // Filled rectangles are still valid: update() clears them when points move, and a new split
    // does so above.
    if (!partBounds_.empty()) return;
    std::size_t next = 0;
    for (const std::size_t end : partEnds_) {
        Bounds bounds;
        for (; next < end; ++next) bounds.add(&mesh_->vertices()[2 * std::size_t(partTriangles_[next])]);
        partBounds_.push_back(bounds.rectangle());
    }
}

// partEnds_ holds the running end of each part in one index list. With ends 6 and 15, part 1 draws
// 9 indices, or three triangles, from index 6, which is byte 12.
void VertexCacheEntry::drawPart(std::size_t part) {
    const std::size_t begin = part == 0 ? 0 : partEnds_[part - 1];
    gl_.glBindVertexArray(partsArray_);
    gl_.glDrawElements(GL_TRIANGLES, GLsizei(partEnds_[part] - begin), GL_UNSIGNED_SHORT,
                       reinterpret_cast<const void*>(begin * sizeof(std::uint16_t)));
}

void VertexCacheEntry::drawWireframe() {
    const std::size_t vertexCount = mesh_->vertices().size() / 2;
    // Edges are built at the first wireframe and again only for other indices or another vertex
    // count. They come from all of the mesh's triangles, including those that update() dropped as
    // stretched.
    if (edgesSource_ != mesh_->indices() || edgesVertexCount_ != vertexCount) {
        edgesSource_ = mesh_->indices();
        edgesVertexCount_ = vertexCount;
        const std::vector<std::uint16_t> lines = wireframeEdges(edgesSource_, vertexCount);
        edgeCount_ = lines.size();
        upload(edges, lines, GL_STATIC_DRAW);
    }
    gl_.glBindVertexArray(edgesArray_);
    gl_.glDrawElements(GL_LINES, GLsizei(edgeCount_), GL_UNSIGNED_SHORT, nullptr);
}

template <class T>
void VertexCacheEntry::upload(Buffer buffer, const std::vector<T>& values, GLenum usage) {
    const std::size_t bytes = values.size() * sizeof(T);
    // Not GL_ELEMENT_ARRAY_BUFFER: that binding belongs to the vertex array in use.
    gl_.glBindBuffer(GL_ARRAY_BUFFER, buffers_[buffer]);
    // Replaces the buffer's whole storage, so the list may be of another length than before.
    gl_.glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), values.data(), usage);
    uploadedBytes_ += bytes;
}

}  // namespace quillo
