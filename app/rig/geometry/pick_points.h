#pragma once

// What lies under the pointer: points of the selected layer's cages and mesh. Radii are in screen pixels,
// so that a point is as easy to hit at any zoom.

#include <optional>

#include <QPointF>
#include <QString>

namespace quillo {

class Viewport;
struct EditorContext;

/// The document point under the pointer, as tools get it (CanvasPointer::position). None while the view can't be
/// inverted: ignore the gesture.
std::optional<QPointF> documentPointUnder(const Viewport& viewport, QPointF pointer);

struct PickedCagePoint {
    QString cageId;
    int index = -1;
};
/// The first point within the radius, in the order of the layer's cages.
std::optional<PickedCagePoint> pickCagePoint(const EditorContext& context, int layer, QPointF document, double radius);

constexpr double kMeshVertexRadius = 14;
/// The nearest vertex of the layer's mesh within the radius.
std::optional<int> pickMeshVertex(const EditorContext& context, int layer, QPointF document,
                                  double radius = kMeshVertexRadius);

// Press tests: whether a press meets nothing that the tool edits, so that the canvas may pick a layer.
// They look at the layer selected first. A press that must be ignored counts as met.

bool pressMissesCagePoints(const EditorContext& context, QPointF pointer, double radius);
bool pressMissesMeshVertices(const EditorContext& context, QPointF pointer);

}  // namespace quillo
