/*
 * Works out where a layer lies in the document, as a path along its mesh boundary or as an upright
 * rectangle around it. Points go through the layer's own placement; the live offset is added only
 * in the bounds, so users of the path must add it themselves. The vertices come from the live
 * mesh, which has to be handed to the layer after a change.
 */
#include "app/document/model/layer_outline.h"

#include <algorithm>
#include <array>

#include "app/document/model/document_state.h"

namespace quillo {

namespace {

std::array<QPointF, 4> placedCorners(const LayerNode& layer, const QRectF& local) {
    return {layer.toDocument(local.topLeft()), layer.toDocument(local.topRight()),
            layer.toDocument(local.bottomRight()), layer.toDocument(local.bottomLeft())};
}

}  // namespace

QPainterPath layerOutlinePath(const LayerNode& layer, std::span<const float> vertices) {
    QPainterPath path;
    // Without a boundary or vertices, the layer's full rectangle is the outline.
    if (!layer.boundaryIndices || layer.boundaryIndices->empty() || vertices.empty()) {
        const auto corners = placedCorners(layer, QRectF(0, 0, layer.width, layer.height));
        path.moveTo(corners[0]);
        for (int i = 1; i < 4; ++i) path.lineTo(corners[i]);
        path.closeSubpath();
        return path;
    }
    // Vertices are flat pairs of x and y, so six floats make three points.
    const std::size_t count = vertices.size() / 2;
    bool loopIsOpen = false;
    for (const int index : *layer.boundaryIndices) {
        // -1 ends a loop: 0, 1, 2, -1, 3, 4, 5 gives two triangles. Other indices outside the
        // vertices are skipped, and the loop goes on with the next valid one.
        if (index == -1) {
            if (loopIsOpen) path.closeSubpath();
            loopIsOpen = false;
        } else if (index >= 0 && std::size_t(index) < count) {
            const QPointF point = layer.toDocument({vertices[2 * index], vertices[2 * index + 1]});
            loopIsOpen ? path.lineTo(point) : path.moveTo(point);
            loopIsOpen = true;
        }
    }
    // The last loop needs no -1 after it.
    if (loopIsOpen) path.closeSubpath();
    return path;
}

QRectF outlineBounds(const LayerNode& layer, QPointF offset, const QRectF& local) {
    const auto corners = placedCorners(layer, local);
    double left = corners[0].x(), right = left;
    double top = corners[0].y(), bottom = top;
    // All four corners count, since after the placement any of them may be the outermost. Corners
    // at x 3, 12, 9 and 0 give a left of 0 and a width of 12.
    for (const QPointF& corner : corners) {
        left = std::min(left, corner.x());
        right = std::max(right, corner.x());
        top = std::min(top, corner.y());
        bottom = std::max(bottom, corner.y());
    }
    return QRectF(left, top, right - left, bottom - top).translated(offset);
}

QRectF outlineBounds(const LayerNode& layer, QPointF offset) {
    return outlineBounds(layer, offset, QRectF(0, 0, layer.width, layer.height));
}

void applyVertexList(const DocumentState& document, int layer) {
    const auto mesh = document.meshes.of(layer);
    LayerNode* node = document.layers.layerNodeById(layer);
    // Does nothing when the layer has no mesh or is no longer in the tree.
    if (mesh && node) node->setOutlineVertices(mesh->vertices());
}

}  // namespace quillo
