#pragma once

#include <memory>

#include <QRectF>

#include "app/canvas/gl.h"
#include "app/canvas/layer_triangles.h"

namespace quillo {

class LiveMeshRecord;

/// One layer's mesh on the graphics card. Only what changed since the last paint is sent there: a layer
/// that moves sends its vertices, and its triangles only when some became stretched.
class VertexCacheEntry {
public:
    explicit VertexCacheEntry(Gl& gl);
    ~VertexCacheEntry();
    VertexCacheEntry(const VertexCacheEntry&) = delete;
    VertexCacheEntry& operator=(const VertexCacheEntry&) = delete;

    void update(std::shared_ptr<const LiveMeshRecord> mesh);

    /// Around all vertices, in the layer's pixels. Null when there is nothing to paint.
    const QRectF& bounds() const { return bounds_; }
    void drawTriangles();
    /// For a picture of several textures: what follows is about the triangles that show something of each.
    void split(std::span<const PicturePart> parts);
    const QRectF& partBounds(std::size_t part) const { return partBounds_[part]; }
    void drawPart(std::size_t part);
    /// As GL_LINES.
    void drawWireframe();

    /// What was sent to the graphics card so far.
    std::size_t uploadedBytes() const { return uploadedBytes_; }

private:
    enum Buffer { positions, uvs, triangles, partTriangles, edges, bufferCount };

    GLuint vertexArray(std::initializer_list<Buffer> attributes, Buffer indices);
    template <class T>
    void upload(Buffer buffer, const std::vector<T>& values, GLenum usage);

    Gl& gl_;
    GLuint trianglesArray_ = 0;
    GLuint partsArray_ = 0;
    GLuint edgesArray_ = 0;
    GLuint buffers_[bufferCount] = {};

    std::shared_ptr<const LiveMeshRecord> mesh_;
    qint64 version_ = -1;
    qint64 restVersion_ = -1;
    std::vector<float> uploadedUvs_;
    std::vector<std::uint16_t> uploadedTriangles_;
    std::vector<std::uint16_t> keptTriangles_;
    std::vector<PicturePart> parts_;
    std::vector<std::uint16_t> partTriangles_;
    std::vector<std::size_t> partEnds_;       // empty: to be split anew
    std::vector<QRectF> partBounds_;          // empty: to be found anew
    std::vector<std::uint16_t> edgesSource_;  // what the edges were made from
    std::size_t edgesVertexCount_ = 0;
    std::size_t edgeCount_ = 0;
    QRectF bounds_;
    std::size_t uploadedBytes_ = 0;
};

}  // namespace quillo
