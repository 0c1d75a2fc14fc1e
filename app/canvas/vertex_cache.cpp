#include "app/canvas/vertex_cache.h"

#include "app/canvas/layer_triangles.h"
#include "app/document/model/live_mesh.h"

namespace quillo {

VertexCacheEntry::VertexCacheEntry(Gl& gl) : gl_(gl) {
    gl_.glGenBuffers(bufferCount, buffers_);
    trianglesArray_ = vertexArray({positions, uvs}, triangles);
    edgesArray_ = vertexArray({positions}, edges);
}

GLuint VertexCacheEntry::vertexArray(std::initializer_list<Buffer> attributes, Buffer indices) {
    GLuint array = 0;
    gl_.glGenVertexArrays(1, &array);
    gl_.glBindVertexArray(array);
    for (const Buffer attribute : attributes) {
        gl_.glBindBuffer(GL_ARRAY_BUFFER, buffers_[attribute]);
        gl_.glEnableVertexAttribArray(attribute);
        gl_.glVertexAttribPointer(attribute, 2, GL_FLOAT, GL_FALSE, 0, nullptr);
    }
    gl_.glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[indices]);
    gl_.glBindVertexArray(0);
    return array;
}

VertexCacheEntry::~VertexCacheEntry() {
    gl_.glDeleteVertexArrays(1, &trianglesArray_);
    gl_.glDeleteVertexArrays(1, &edgesArray_);
    gl_.glDeleteBuffers(bufferCount, buffers_);
}

void VertexCacheEntry::update(std::shared_ptr<const LiveMeshRecord> mesh) {
    const bool isSame = mesh == mesh_;
    if (isSame && mesh->version() == version_ && mesh->restVersion() == restVersion_) return;
    const bool moved = !isSame || mesh->version() != version_;
    mesh_ = std::move(mesh);
    version_ = mesh_->version();
    restVersion_ = mesh_->restVersion();

    const std::size_t vertexCount = std::min(mesh_->vertices().size(), mesh_->uvs().size()) / 2;
    dropStretchedTriangles(mesh_->restVertices(), mesh_->vertices(), mesh_->indices(), vertexCount, keptTriangles_);
    if (moved) {
        upload(positions, mesh_->vertices(), GL_STREAM_DRAW);
        updateBounds();
    }
    if (uploadedUvs_ != mesh_->uvs()) {
        uploadedUvs_ = mesh_->uvs();
        upload(uvs, uploadedUvs_, GL_STATIC_DRAW);
    }
    if (uploadedTriangles_ != keptTriangles_) {
        uploadedTriangles_ = keptTriangles_;
        upload(triangles, uploadedTriangles_, GL_STATIC_DRAW);
    }
}

void VertexCacheEntry::updateBounds() {
    constexpr float kFar = std::numeric_limits<float>::max();
    float left = kFar, top = kFar, right = -kFar, bottom = -kFar;
    const std::vector<float>& points = mesh_->vertices();
    for (std::size_t i = 0; i + 1 < points.size(); i += 2) {
        left = std::min(left, points[i]);
        right = std::max(right, points[i]);
        top = std::min(top, points[i + 1]);
        bottom = std::max(bottom, points[i + 1]);
    }
    bounds_ = left <= right && top <= bottom ? QRectF(QPointF(left, top), QPointF(right, bottom)) : QRectF();
}

void VertexCacheEntry::drawTriangles() {
    gl_.glBindVertexArray(trianglesArray_);
    gl_.glDrawElements(GL_TRIANGLES, GLsizei(uploadedTriangles_.size()), GL_UNSIGNED_SHORT, nullptr);
}

void VertexCacheEntry::drawWireframe() {
    const std::size_t vertexCount = mesh_->vertices().size() / 2;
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
    gl_.glBufferData(GL_ARRAY_BUFFER, GLsizeiptr(bytes), values.data(), usage);
    uploadedBytes_ += bytes;
}

}  // namespace quillo
