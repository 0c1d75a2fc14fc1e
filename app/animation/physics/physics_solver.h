#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include <QPointF>

#include "app/animation/model/physics_model.h"

namespace quillo {

class EngineBindings;

/// A soft body in the engine, for previews that run by themselves. It stays empty when the engine refuses it: then
/// there are no positions, and everything else does nothing. Belongs to the thread that made it.
class PhysicsSolver {
public:
    /// `nodes` are indices in the model, in the order that the body's nodes take. Links to others are left out.
    /// `isPinned` gets a node's place in that order. `sag` replaces that of the model and of every node.
    PhysicsSolver(const EngineBindings& engine, const PhysicsModel& model, std::span<const int> nodes,
                  const std::function<bool(int)>& isPinned, std::optional<double> sag = std::nullopt);
    ~PhysicsSolver();
    PhysicsSolver(const PhysicsSolver&) = delete;
    PhysicsSolver& operator=(const PhysicsSolver&) = delete;

    bool isEmpty() const { return body_ == 0; }
    /// The node that each anchor pulls.
    const std::vector<int>& anchorNodes() const { return anchorNodes_; }

    void setAnchorTarget(int anchor, QPointF target);
    /// The node starts the next step without speed.
    void setNodePosition(int node, QPointF position);
    void wake();
    /// One sixtieth of a second.
    bool step();
    /// Until the next call.
    std::span<const QPointF> positions();

private:
    const EngineBindings& engine_;
    std::uint64_t body_ = 0;
    std::vector<int> anchorNodes_;
    std::vector<float> read_;
    std::vector<QPointF> positions_;
};

inline constexpr double kPhysicsStep = 1.0 / 60;  // seconds

}  // namespace quillo
