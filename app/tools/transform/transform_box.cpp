/*
 * Works out where the handles of a selection lie and which of them a point hits. A rectangle or
 * the outline of one layer gives four corners, from which the edge middles and the rotate handle
 * are derived; hitHandle() and isWithin() then test points against those places. Distances meant
 * for the screen are divided by the viewport's scale, so they look the same at every zoom. Mesh
 * bounds are cached for each layer until its mesh or the mesh's version changes.
 */
#include "app/tools/transform/transform_box.h"

#include <cmath>

#include <QPolygonF>

#include "app/document/model/document_state.h"
#include "app/document/model/layer_outline.h"
#include "app/engine/context/editor_context.h"
#include "app/engine/context/viewport.h"
#include "app/rig/geometry/layer_geometry.h"

namespace quillo {

namespace {

using enum TransformHandle;

// Pixels of the screen.
constexpr double kRotateDistance = 26;  // from the upper edge
constexpr double kHandleRadius = 20;
constexpr double kRotateRadius = 15;

// In order around the box: isInMiddle() and isWithin() join each corner to the next, and another
// order would cross the sides.
constexpr TransformHandle kCorners[] = {topLeft, topRight, bottomRight, bottomLeft};
constexpr TransformHandle kScaleHandles[] = {topLeft, topRight, bottomRight, bottomLeft,
                                             midTop,  midBottom, midLeft,    midRight};

double distance(QPointF a, QPointF b) { return std::hypot(a.x() - b.x(), a.y() - b.y()); }

QPointF& at(TransformBox::Handles& handles, TransformHandle handle) { return handles[std::size_t(handle)]; }
QPointF at(const TransformBox::Handles& handles, TransformHandle handle) { return handles[std::size_t(handle)]; }

/// From the four corners; `up` leads from the lower edge to the upper one.
void placeOthers(TransformBox::Handles& handles, QPointF up, double rotateDistance) {
    const auto between = [&](TransformHandle a, TransformHandle b) { return (at(handles, a) + at(handles, b)) / 2; };
    at(handles, midTop) = between(topLeft, topRight);
    at(handles, midBottom) = between(bottomLeft, bottomRight);
    at(handles, midLeft) = between(topLeft, bottomLeft);
    at(handles, midRight) = between(topRight, bottomRight);
    const double length = std::hypot(up.x(), up.y());
    // `up` is brought to length 1 first. A box without height has no direction of its own, so its
    // handle goes straight up, which is negative y. At a scale of 2 the caller passes 26 / 2 = 13,
    // and the handle stands 13 document pixels beyond the upper edge.
    at(handles, rotate) = at(handles, midTop) + (length < 1e-9 ? QPointF(0, -1) : up / length) * rotateDistance;
}

/// Handles reach into their box by a quarter of its sides at most: the rest is there to move it.
bool isInMiddle(const TransformBox::Handles& handles, QPointF point) {
    // The middle of a diagonal is the centre for a turned box too.
    const QPointF centre = (at(handles, topLeft) + at(handles, bottomRight)) / 2;
    QPolygonF middle;
    // Halfway from the centre to each corner: a box from 0 to 100 has its middle from 25 to 75,
    // which leaves a quarter at each side.
    for (const TransformHandle corner : kCorners) middle << (at(handles, corner) + centre) / 2;
    return middle.containsPoint(point, Qt::OddEvenFill);
}

QRectF boundsOfVertices(const std::vector<float>& vertices) {
    // Coordinates come as x, y pairs; fewer than two points span no box.
    if (vertices.size() < 4) return {};
    float left = vertices[0], right = left, top = vertices[1], bottom = top;
    for (std::size_t i = 2; i + 1 < vertices.size(); i += 2) {
        left = std::min(left, vertices[i]);
        right = std::max(right, vertices[i]);
        top = std::min(top, vertices[i + 1]);
        bottom = std::max(bottom, vertices[i + 1]);
    }
    return QRectF(QPointF(left, top), QPointF(right, bottom));
}

}  // namespace

TransformBox::Handles TransformBox::handlePositions(const QRectF& rect) const {
    Handles handles;
    at(handles, topLeft) = rect.topLeft();
    at(handles, topRight) = rect.topRight();
    at(handles, bottomRight) = rect.bottomRight();
    at(handles, bottomLeft) = rect.bottomLeft();
    placeOthers(handles, {0, -1}, kRotateDistance / context_.viewport.scale());
    return handles;
}

// Corners are placed one by one, since a turned layer's box is not upright in the document.
TransformBox::Handles TransformBox::layerHandles(int layer) {
    const QRectF outline = cachedLayerOutline(layer);
    const LayerPlacement placement = LayerGeometry(context_.document.layers).placementOf(layer);
    Handles handles;
    at(handles, topLeft) = placement.toDocument(outline.topLeft());
    at(handles, topRight) = placement.toDocument(outline.topRight());
    at(handles, bottomRight) = placement.toDocument(outline.bottomRight());
    at(handles, bottomLeft) = placement.toDocument(outline.bottomLeft());
    // The left edge gives the direction, so the rotate handle turns with the layer.
    placeOthers(handles, at(handles, topLeft) - at(handles, bottomLeft), kRotateDistance / context_.viewport.scale());
    return handles;
}

QRectF TransformBox::boundsOf(const std::vector<int>& layers) const {
    QRectF all;
    for (const int id : layers) {
        const LayerNode* const layer = context_.document.layers.layerNodeById(id);
        if (!layer) continue;
        const QPointF offset = context_.document.layers.looks().offsetOf(id).value();
        const QPainterPath* const outline = layer->outline();
        // Uniting with a null rectangle gives the other one, so the first layer needs no case of
        // its own.
        all |= outline ? outline->boundingRect().translated(offset) : outlineBounds(*layer, offset);
    }
    return all;
}

QRectF TransformBox::cachedLayerOutline(int id) {
    constexpr double kThinnest = 1e-6;
    const LayerNode* const layer = context_.document.layers.layerNodeById(id);
    if (!layer) return {};
    const auto mesh = context_.document.meshes.of(id);
    const QRectF whole(0, 0, layer->width, layer->height);
    // Without a mesh the layer's full size serves as the outline.
    if (!mesh) return whole;
    Outline& known = outlines_[id];
    // A new entry has an empty pointer and never matches. The version catches a mesh that was
    // changed in place, and the weak pointer keeps no mesh alive for the cache's sake.
    if (known.mesh.lock() != mesh || known.version != mesh->version())
        known = {mesh, mesh->version(), boundsOfVertices(mesh->vertices())};
    // A mesh squeezed to a line or a point would give sides without length to scale by, so the
    // full size stands in.
    return known.bounds.width() < kThinnest || known.bounds.height() < kThinnest ? whole : known.bounds;
}

TransformHandle TransformBox::hitHandle(QPointF point, const Handles& handles) const {
    const double zoom = context_.viewport.scale();
    // Tested before the middle and the other handles, so it wins wherever the areas overlap.
    if (distance(point, at(handles, rotate)) < kRotateRadius / zoom) return rotate;
    // Comes before the search because in a small box the handle radii would cover the whole inside
    // and leave no place to move it by.
    if (isInMiddle(handles, point)) return none;
    TransformHandle hit = none;
    // Starts at the reach of a handle and shrinks with each closer one. At equal distance the
    // earlier in the list stays, so corners win over edges.
    double nearest = kHandleRadius / zoom;
    for (const TransformHandle handle : kScaleHandles) {
        const double away = distance(point, at(handles, handle));
        if (away >= nearest) continue;
        nearest = away;
        hit = handle;
    }
    return hit;
}

TransformHandle oppositeHandle(TransformHandle handle) {
    switch (handle) {
        case topLeft: return bottomRight;
        case topRight: return bottomLeft;
        case bottomRight: return topLeft;
        case bottomLeft: return topRight;
        case midTop: return midBottom;
        case midBottom: return midTop;
        case midLeft: return midRight;
        case midRight: return midLeft;
        default: return none;
    }
}

// The sign of the cross product tells on which side of an edge the point lies; within the box it
// is the same for all four, whichever way round the corners run. For a square from 0 to 10, (5, 5)
// gives 50 at each edge, while (5, -5) gives -50 at the upper edge and 150 at the lower one.
bool isWithin(const TransformBox::Handles& handles, QPointF point) {
    bool isLeft = false, isRight = false;
    for (int i = 0; i < 4; ++i) {
        const QPointF corner = at(handles, kCorners[i]);
        const QPointF side = at(handles, kCorners[(i + 1) % 4]) - corner, to = point - corner;
        const double cross = side.x() * to.y() - side.y() * to.x();
        // A point on the line of an edge counts for neither side, so the border belongs to the
        // box.
        if (std::abs(cross) < 1e-12) continue;
        (cross > 0 ? isLeft : isRight) = true;
    }
    return !(isLeft && isRight);
}

}  // namespace quillo
