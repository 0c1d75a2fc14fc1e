// Makes a layer's dense basis from its cage's loops: the loops are solved once at rest and once per
// control point with that point moved, and the difference is the point's column of weights. Touches no
// engine, so it can run in the background; the engine then takes over what was built.
#pragma once

#include <cstdint>
#include <span>

#include "native/core/ffd/dense_basis.h"
#include "native/core/ffd/multi_loop_setup.h"
#include "native/rigbridge.h"

// What the C interface hands out as a build.
struct FfdBasisBuildResult {
    Vantor::Core::MultiLoopSetup setup;
    Vantor::Core::DenseBasis basis;
};

namespace Vantor::Core {

// `probes`: for each control point all loop samples, with that point moved by (step, 0). False, with
// nothing of use in `build`, for missing data, sizes that don't add up to the samples, or a step of 0.
bool buildFfdBasis(const MeshView& mesh, const LoopSet& loops, std::int32_t maxDepth, std::span<const float> probes,
                   std::int32_t controlCount, float step, FfdBasisBuildResult& build);

}  // namespace Vantor::Core
