/*
 * Turns loop probes into a dense basis. The input is checked first, then the setup is prepared for
 * the mesh and loops, the probes are run through it, and the changes, divided by the step, become
 * the weights that the basis takes over.
 */
#include "native/core/ffd/basis_build.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace Vantor::Core {

bool buildFfdBasis(const MeshView& mesh, const LoopSet& loops, std::int32_t maxDepth, std::span<const float> probes,
                   std::int32_t controlCount, float step, FfdBasisBuildResult& build) {
    const std::size_t vertexCount = mesh.points.size() / 2;
    const std::size_t probeSize = loops.points.size();
    if (vertexCount == 0 || mesh.indices.size() < 3 || probeSize == 0 || loops.sizes.empty() || controlCount < 1 ||
        probes.size() != probeSize * controlCount || step == 0 || !std::isfinite(step)) {
        return false;
    }
    std::size_t samples = 0;
    for (const std::int32_t size : loops.sizes) {
        // A negative size could hide in the sum: 11 and -1 add up to 10.
        if (size < 0) return false;
        samples += size;
    }
    if (samples != probeSize / 2) return false;

    build.setup.precompute(mesh, loops, maxDepth);
    std::vector<float> weights;
    weights.reserve(vertexCount * controlCount);
    // x and y follow the loops alike, so one axis tells the weight of both.
    build.setup.changesOfX(probes, static_cast<std::size_t>(controlCount), [&](std::span<const double> changes) {
        // With a step of 100, a vertex that moves by 25 gets the weight 0.25.
        for (const double change : changes) weights.push_back(static_cast<float>(change / step));
    });
    // The weights are moved into shared ownership, so this large list isn't copied.
    return build.basis.assign(mesh.points.data(), static_cast<std::int32_t>(vertexCount),
                              std::make_shared<const std::vector<float>>(std::move(weights)));
}

}  // namespace Vantor::Core
