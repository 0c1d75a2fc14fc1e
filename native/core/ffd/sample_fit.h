// Fits control points to thousands of samples at once, as a brush asks for with every step.
#pragma once

#include <cstdint>
#include <span>

namespace Vantor::Core {

class WorkerPool;

// Samples as `FfdBasisFitSamples` takes them: three vertices and three weights each, targets as displacements.
struct FitSamples {
    const std::int32_t* vertices = nullptr;
    const float* weights = nullptr;
    const float* targets = nullptr;
    std::int32_t count = 0;
};

// `basis`: vertexCount weights per control point, one column after another. Writes a displacement for each control point.
// Samples that name a missing vertex are left out; false when none is left. `regularisation` must be above 0: it is what
// the solution's precision rests on.
bool fitManySamples(std::span<const float> basis, std::int32_t vertexCount, const FitSamples& samples,
                    float regularisation, float* displacements, WorkerPool& pool);

}  // namespace Vantor::Core
