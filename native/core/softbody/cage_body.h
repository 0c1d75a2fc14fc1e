// Soft bodies from a layer's cage. Artists set springs as frequencies and damping ratios; the body wants
// compliances.
#pragma once

#include <cstdint>
#include <span>

#include "native/core/reader/physics_tuning.h"
#include "native/core/softbody/xpbd_body.h"

namespace Vantor::Core {

struct PhysicsRecord;

// Floats in the order in which the C interface takes them.
struct CageBodySettings {
    float substeps;  // 1 to 16
    PhysicsTuning tuning;
    float settle;  // seconds; see XpbdParts::settleTime
};

// The same of a node.
struct CageNodeSpec {
    float x;
    float y;
    float fixed;  // other than 0: pinned
    PhysicsTuning tuning;
};

// The nodes joined to each node: those of node i stand from offsets[i] to offsets[i + 1]. Indices that name
// no node are passed over.
struct CageNeighbours {
    std::span<const std::int32_t> offsets;
    std::span<const std::int32_t> indices;
};

// `limitSpeeds` off lets nodes and targets jump any distance without resetting the body.
//
// Throws std::length_error when nodes have so many neighbours that the bends between them would not fit.
XpbdBody buildFromCage(const CageBodySettings& settings, std::span<const CageNodeSpec> nodes,
                      const CageNeighbours& neighbours, bool limitSpeeds);
// The body of a model file's physics, with speeds limited.
XpbdBody bodyFromRecord(const PhysicsRecord& record);

}  // namespace Vantor::Core
