#pragma once

#include <optional>
#include <set>
#include <span>
#include <vector>

#include <QPointF>

#include "app/animation/model/physics_tuning.h"
#include "app/rig/model/cage_handle_ref.h"

namespace quillo {

/// How a layer's soft body moves.
struct PhysicsParams : BodyTuning {
    bool enabled = true;
    int substeps = 6;
    double settle = 1.0;

    friend bool operator==(const PhysicsParams&, const PhysicsParams&) = default;
};

/// Applies wherever a model has no parameters of its own.
inline constexpr PhysicsParams defaultPhysicsParams{};

/// A cage point that carries a node, and its share of the weight.
struct PhysicsAnchor {
    CageHandleRef handle;
    double weight = 1.0;

    friend bool operator==(const PhysicsAnchor&, const PhysicsAnchor&) = default;
};

/// A point of the soft body. Values of its own stand in place of the model's.
struct PhysicsNode : NodeTuning {
    int id = -1;  // stable within the model, which gives it
    QPointF point;  // at rest, in the layer's pixels
    bool fixed = false;

    std::set<int> links;  // indices in PhysicsModel::nodes; each link stands at both of its ends
    std::vector<PhysicsAnchor> anchors;
    QPointF bindOffset;
    std::optional<CageHandleRef> ownedBy;  // the cage point that the node was made on and is shown at
    std::vector<CageHandleRef> handles;    // further cage points bound to the node; never the owner

    /// Whether a cage point owns the node or is bound to it.
    bool isBoundTo(const CageHandleRef& handle) const;

    /// Makes the owner the node's only anchor. Nothing without an owner.
    void anchorToOwner();

    bool hasOverrides() const;
    /// Gives every value that the node lacks the model's.
    void fillOverrides(const PhysicsParams& params);
    void clearOverrides();

    friend bool operator==(const PhysicsNode&, const PhysicsNode&) = default;
};

/// A cage point that is to get a node.
struct PhysicsNodeOnHandle {
    CageHandleRef handle;
    QPointF point;                      // in the layer's pixels
    std::vector<int> neighbourHandles;  // ids of the points that share an edge with it in the same cage
};

/// The soft body of one layer.
struct PhysicsModel {
    int layerId = 0;
    std::vector<PhysicsNode> nodes;
    std::optional<PhysicsParams> params;
    int nextNodeId = 0;  // above every node's id

    std::optional<int> indexOfNode(int nodeId) const;
    /// The first node bound to a cage point.
    std::optional<int> indexOfNodeBoundTo(const CageHandleRef& handle) const;

    /// Appends a node, with an id of its own when it has none.
    PhysicsNode& addNode(PhysicsNode node);
    /// Nothing for an index outside the model, or for a node with itself.
    void linkNodes(int a, int b);
    /// The links of the other nodes follow.
    void removeNodeAt(int index);
    void removeNodesById(std::span<const int> nodeIds);

    /// Makes a node on each cage point and links it to those on neighbouring points. The first node of a
    /// model is fixed.
    void createNodesForHandles(std::span<const PhysicsNodeOnHandle> entries);

    friend bool operator==(const PhysicsModel&, const PhysicsModel&) = default;
};

Json physicsModelToJson(const PhysicsModel& model);
Json physicsNodeToJson(const PhysicsNode& node);
Json physicsParamsToJson(const PhysicsParams& params);

// The readers throw JsonError for a value of the wrong type.
PhysicsModel physicsModelFromJson(const Json& json);
PhysicsParams physicsParamsFromJson(const Json& json);  // absent values take their defaults

}  // namespace quillo
