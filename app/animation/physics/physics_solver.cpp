/*
 * Flattens a group of model nodes into the float and index arrays that the engine takes, and keeps
 * the handle of the body that comes back. The constructor does all the translating; later calls
 * are passed on behind a check of that handle, which stays 0 for an empty group or a refused body.
 * Positions come back through buffers that are sized once, from the engine's own counts.
 */
#include "app/animation/physics/physics_solver.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <unordered_map>

#include "app/engine/bindings/engine_bindings.h"

namespace quillo {

static_assert(std::size(kPhysicsValues) == kPhysicsValueCount, "the engine takes another number of values");

PhysicsSolver::PhysicsSolver(const EngineBindings& engine, const PhysicsModel& model, std::span<const int> nodes,
                             const std::function<bool(int)>& isPinned, std::optional<double> sag)
    : engine_(engine) {
    if (nodes.empty()) return;
    // Links name nodes by their index in the model, but the engine wants places in this body, so
    // each link is translated through this map.
    std::unordered_map<int, int> placeOf;
    for (std::size_t i = 0; i < nodes.size(); ++i) placeOf.emplace(nodes[i], int(i));

    std::vector<float> values;
    // The neighbours of node i lie from offsets[i] up to, not including, offsets[i + 1]. A chain
    // of three nodes gives offsets 0, 1, 3, 4 and neighbours 1, 0, 2, 1.
    std::vector<int> offsets{0}, neighbours;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const PhysicsNode& node = model.nodes[std::size_t(nodes[i])];
        // A copy, so that replacing the sag leaves the model as it was.
        NodeTuning tuning = node;
        if (sag) tuning.sag = sag;
        values.insert(values.end(), {float(node.point.x()), float(node.point.y()), isPinned(int(i)) ? 1.0f : 0.0f});
        std::ranges::copy(numbersOf(tuning), std::back_inserter(values));
        for (const int link : node.links)
            if (const auto place = placeOf.find(link); place != placeOf.end()) neighbours.push_back(place->second);
        offsets.push_back(int(neighbours.size()));
    }
    if (neighbours.empty()) neighbours.push_back(0);  // the engine wants an address; no node refers to it

    PhysicsParams params = model.params.value_or(defaultPhysicsParams);
    params.sag = sag.value_or(params.sag);
    // The array carries no names, only an order: substeps, the tuning numbers, then settle.
    std::vector<float> settings{float(params.substeps)};
    std::ranges::copy(numbersOf<double>(params), std::back_inserter(settings));
    settings.push_back(float(params.settle));
    body_ = engine_.Xpbd_CreateFromCage(settings.data(), values.data(), int(nodes.size()), offsets.data(),
                                        neighbours.data(), 0);
    if (!body_) return;

    std::array<int, 4> counts{};  // nodes, links, bends, anchors
    engine_.Xpbd_Describe(body_, counts.data());
    positions_.resize(std::size_t(counts[0]));
    read_.resize(2 * positions_.size());
    anchorNodes_.resize(std::size_t(counts[3]));
    std::vector<float> anchors(5 * anchorNodes_.size());
    if (!anchorNodes_.empty())
        engine_.Xpbd_ReadSpec(body_, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, anchorNodes_.data(),
                              anchors.data());
}

PhysicsSolver::~PhysicsSolver() {
    if (body_) engine_.Xpbd_Destroy(body_);
}

void PhysicsSolver::setAnchorTarget(int anchor, QPointF target) {
    if (body_) engine_.Xpbd_SetAnchorTarget(body_, anchor, float(target.x()), float(target.y()));
}

void PhysicsSolver::setNodePosition(int node, QPointF position) {
    if (body_) engine_.Xpbd_SetNodePosition(body_, node, float(position.x()), float(position.y()), 1);
}

void PhysicsSolver::wake() {
    if (body_) engine_.Xpbd_Wake(body_);
}

bool PhysicsSolver::step() { return body_ && engine_.Xpbd_Step(body_, float(kPhysicsStep)) != 0; }

std::span<const QPointF> PhysicsSolver::positions() {
    if (!body_) return {};
    engine_.Xpbd_Positions(body_, read_.data());
    // The engine's floats alternate x and y, so node 3 is read from 6 and 7.
    for (std::size_t i = 0; i < positions_.size(); ++i) positions_[i] = {read_[2 * i], read_[2 * i + 1]};
    return positions_;
}

}  // namespace quillo
