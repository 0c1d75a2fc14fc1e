#pragma once

#include <map>
#include <optional>
#include <set>

#include "app/animation/model/joint_rig_store.h"
#include "app/animation/model/physics_model.h"
#include "app/rig/model/kernel/kernel_regions.h"

namespace quillo {

class Cage;
class DocumentState;

/// What is bound to the points of a layer's cage: training regions, joints and the layer's physics.
class BoundPoints {
public:
    static BoundPoints of(DocumentState& document, const Cage& cage);

    /// The same for another shape of the cage. New points go with the nearest old ones; what was bound only to points
    /// that are gone is bound to the nearest ones that are left.
    BoundPoints carriedTo(const Cage& now, const Cage& before) const;

    /// In place of all that is bound to the cage.
    void put(DocumentState& document, const Cage& cage) const;

private:
    KernelRegionSet::LayerNodes regions_;
    std::map<QString, std::map<int, std::set<int>>> joints_;  // by rig and joint
    std::map<int, QPointF> jointRests_;                       // by point, in document coordinates
    std::optional<PhysicsModel> body_;
};

}  // namespace quillo
