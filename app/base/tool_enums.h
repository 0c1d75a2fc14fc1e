#pragma once

// The canvas and its tools.

#include <span>

#include <QPointF>

#include "app/base/enum_names.h"

namespace quillo {

/// The part of a transform box under the pointer; `move` is its body.
QUILLO_ENUM(TransformHandle, none, move, rotate, topLeft, topRight, bottomRight, bottomLeft, midTop, midBottom, midLeft,
            midRight)

QUILLO_ENUM(BrushMode, push, pull, grab, expand, shrink)

/// What the mesh tool edits: the mesh, its rest positions, or a delta over a pose.
QUILLO_ENUM(MeshToolMode, remesh, rest, delta)

QUILLO_ENUM(LatticeApplyMode, direct, inverse)
QUILLO_ENUM(RotationToolPhase, idle, placing, placeAnchor, binding)

/// The role of a mesh vertex in a layer's cage binding.
QUILLO_ENUM(FfdBindRole, bound, outside, interior, cageAnchor)

/// The role that a layer's stored weights give a vertex; `outside` beyond their end.
FfdBindRole ffdBindRole(std::span<const float> weights, std::size_t vertex);

QUILLO_ENUM(HitTargetType, layer, none)

QUILLO_ENUM(MirrorAxis, vertical, horizontal)

/// The mirror partner of a point: across the upright line through the centre for `vertical`, across
/// the level one for `horizontal`.
inline QPointF mirrored(QPointF point, MirrorAxis axis, QPointF centre) {
    return axis == MirrorAxis::vertical ? QPointF(2 * centre.x() - point.x(), point.y())
                                        : QPointF(point.x(), 2 * centre.y() - point.y());
}

QUILLO_ENUM(WorldAxis, x, y, z)

}  // namespace quillo
