/*
 * Keeps, for pairs of a unified layer and a member, which triangle of the unified mesh holds each
 * member vertex and with what weights. `evaluate` and `displace` carry points or displacements
 * from the unified layer to the member through one shared walk, `eachPlace`. `fitSibling` goes the
 * other way: it turns a member's edit into targets and has the basis solve for control point
 * displacements. It keeps the prepared system in the binding, so repeated fits of the same
 * vertices only need the solve.
 */
#include "native/core/members/member_bindings.h"

#include <algorithm>

#include "native/core/plane/plane.h"

namespace Vantor::Core {

bool MemberBindings::upload(std::int32_t unified, std::int32_t member, const std::int32_t* triangleVertices,
                            const float* weights, std::int32_t vertexCount) {
    if (!triangleVertices || !weights || vertexCount < 1) return false;
    const std::size_t entries = 3 * static_cast<std::size_t>(vertexCount);
    // A fresh binding rather than new arrays in the old one: the stored fit was built from the old
    // triangles and weights and has to go with them.
    Binding binding;
    binding.triangleVertices.assign(triangleVertices, triangleVertices + entries);
    binding.weights.assign(weights, weights + entries);
    bindings_.insert_or_assign({unified, member}, std::move(binding));
    return true;
}

// All refusals come before the first call of `place`, so a false result means that nothing was
// written.
template <class Place>
bool MemberBindings::eachPlace(std::int32_t unified, std::int32_t member, const float* unifiedPoints,
                               std::int32_t unifiedCount, std::int32_t memberCount, Place place) const {
    const auto found = bindings_.find({unified, member});
    if (found == bindings_.end() || !unifiedPoints || unifiedCount <= 0) return false;
    const Binding& binding = found->second;
    if (binding.vertexCount() != memberCount) return false;

    const auto inMesh = [&](std::int32_t vertex) { return vertex >= 0 && vertex < unifiedCount; };
    for (std::size_t i = 0; i < static_cast<std::size_t>(memberCount); ++i) {
        const std::int32_t* corner = &binding.triangleVertices[3 * i];
        const float* weight = &binding.weights[3 * i];
        // One test covers vertices in no triangle, marked by a negative index, and triangles that
        // reach past the end of a mesh which has become smaller. A corner counts even if its
        // weight is 0.
        if (!std::all_of(corner, corner + 3, inMesh)) continue;
        place(i, weight[0] * pointAt(unifiedPoints, corner[0]) + weight[1] * pointAt(unifiedPoints, corner[1]) +
                     weight[2] * pointAt(unifiedPoints, corner[2]));
    }
    return true;
}

bool MemberBindings::evaluate(std::int32_t unified, std::int32_t member, const float* unifiedPoints,
                              std::int32_t unifiedCount, const float* affine, float* memberPoints,
                              std::int32_t memberCount) const {
    if (!affine || !memberPoints) return false;
    const Affine2 toMember = Affine2::from(affine);
    return eachPlace(unified, member, unifiedPoints, unifiedCount, memberCount,
                     [&](std::size_t i, Vector2 point) { storePoint(memberPoints, i, toMember(point)); });
}

bool MemberBindings::displace(std::int32_t unified, std::int32_t member, const float* unifiedDisplacements,
                              std::int32_t unifiedCount, const float* affine, float* memberPoints,
                              std::int32_t memberCount) const {
    if (!affine || !memberPoints) return false;
    // Only the linear part: a displacement is a difference of two points, in which the translation
    // cancels out.
    const Matrix2 toMember = Affine2::from(affine).linear;
    return eachPlace(unified, member, unifiedDisplacements, unifiedCount, memberCount,
                     [&](std::size_t i, Vector2 way) {
                         storePoint(memberPoints, i, pointAt(memberPoints, i) + toMember * way);
                     });
}

bool MemberBindings::fitSibling(const DenseBasis& unifiedBasis, std::int32_t unified, std::int32_t member,
                                const float* before, const float* after, std::int32_t memberCount, const float* matrix,
                                float regularisation, float* displacements, std::int32_t controlCount) {
    const auto found = bindings_.find({unified, member});
    if (found == bindings_.end() || !before || !after || !matrix || !displacements) return false;
    Binding& binding = found->second;
    if (binding.vertexCount() != memberCount || unifiedBasis.controlCount() != controlCount) return false;

    const Matrix2 toUnified = Matrix2::from(matrix);
    // Each thread keeps its own buffers, so fits of different pairs do not disturb each other and
    // repeated fits reuse the memory. They hold the last call's content until cleared.
    thread_local std::vector<std::int32_t> moved;
    thread_local std::vector<float> targets;
    moved.clear();
    targets.clear();
    for (std::int32_t i = 0; i < memberCount; ++i) {
        const Vector2 displacement = pointAt(after, i) - pointAt(before, i);
        // The exact comparison with 0 picks out the vertices that were edited. Those left alone do
        // not enter the fit at all, so they do not hold the cage in place.
        if (binding.triangleVertices[3 * std::size_t(i)] < 0 || (displacement.x == 0 && displacement.y == 0)) continue;
        const Vector2 target = toUnified * displacement;
        moved.push_back(i);
        targets.push_back(target.x);
        targets.push_back(target.y);
    }
    if (moved.empty()) return false;

    const SampleFitSystem& system = binding.fitSystem;
    // The system depends on which vertices moved, on the basis and on the regularisation, but not
    // on how far they moved. While a drag moves the same vertices, only `targets` changes and the
    // system is kept.
    if (binding.fitVertices != moved || system.generation != unifiedBasis.generation() ||
        system.regularisation != regularisation) {
        // Cleared before the build: should that fail, the empty list cannot equal `moved`, which
        // has at least one entry here, and the next call builds again instead of solving with a
        // half-made system.
        binding.fitVertices.clear();
        std::vector<std::int32_t> corners;
        std::vector<float> weights;
        for (const std::int32_t i : moved) {
            const std::size_t first = 3 * std::size_t(i);
            corners.insert(corners.end(), &binding.triangleVertices[first], &binding.triangleVertices[first] + 3);
            weights.insert(weights.end(), &binding.weights[first], &binding.weights[first] + 3);
        }
        if (!unifiedBasis.buildSampleSystem(corners.data(), weights.data(), static_cast<std::int32_t>(moved.size()),
                                            regularisation, binding.fitSystem)) {
            return false;
        }
        // Set only once the system stands, as this list is what declares it usable.
        binding.fitVertices = moved;
    }
    return unifiedBasis.solveSampleSystem(system, targets.data(), displacements);
}

void MemberBindings::release(std::int32_t layer) {
    // A layer may be the unified one in some bindings and a member in others, so both halves of
    // the key are compared.
    std::erase_if(bindings_, [&](const auto& entry) {
        return entry.first.first == layer || entry.first.second == layer;
    });
}

}  // namespace Vantor::Core
