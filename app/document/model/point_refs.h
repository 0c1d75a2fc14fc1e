#pragma once

#include <compare>
#include <functional>

#include <QHashFunctions>

namespace quillo {

/// A control point of a layer's cage.
struct CageNodeRef {
    int layerId = 0;
    int pointIndex = 0;
    friend auto operator<=>(const CageNodeRef&, const CageNodeRef&) = default;
};

/// A node of a layer's physics model, by its id.
struct PhysicsNodeRef {
    int layerId = 0;
    int nodeId = 0;
    friend auto operator<=>(const PhysicsNodeRef&, const PhysicsNodeRef&) = default;
};

}  // namespace quillo

template <>
struct std::hash<quillo::CageNodeRef> {
    std::size_t operator()(const quillo::CageNodeRef& ref) const noexcept {
        return qHashMulti(0, ref.layerId, ref.pointIndex);
    }
};
template <>
struct std::hash<quillo::PhysicsNodeRef> {
    std::size_t operator()(const quillo::PhysicsNodeRef& ref) const noexcept {
        return qHashMulti(0, ref.layerId, ref.nodeId);
    }
};
