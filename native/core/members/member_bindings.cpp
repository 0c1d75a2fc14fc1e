#include "native/core/members/member_bindings.h"

#include <algorithm>

#include "native/core/plane/plane.h"

namespace Vantor::Core {

bool MemberBindings::upload(std::int32_t unified, std::int32_t member, const std::int32_t* triangleVertices,
                            const float* weights, std::int32_t vertexCount) {
    if (!triangleVertices || !weights || vertexCount < 1) return false;
    const std::size_t entries = 3 * static_cast<std::size_t>(vertexCount);
    Binding binding;
    binding.triangleVertices.assign(triangleVertices, triangleVertices + entries);
    binding.weights.assign(weights, weights + entries);
    bindings_.insert_or_assign({unified, member}, std::move(binding));
    return true;
}

bool MemberBindings::evaluate(std::int32_t unified, std::int32_t member, const float* unifiedPoints,
                              std::int32_t unifiedCount, const float* affine, float* memberPoints,
                              std::int32_t memberCount) const {
    const auto found = bindings_.find({unified, member});
    if (found == bindings_.end() || !unifiedPoints || !affine || !memberPoints || unifiedCount <= 0) return false;
    const Binding& binding = found->second;
    if (binding.vertexCount() != memberCount) return false;

    const Affine2 toMember = Affine2::from(affine);
    const auto inMesh = [&](std::int32_t vertex) { return vertex >= 0 && vertex < unifiedCount; };
    for (std::size_t i = 0; i < static_cast<std::size_t>(memberCount); ++i) {
        const std::int32_t* corner = &binding.triangleVertices[3 * i];
        const float* weight = &binding.weights[3 * i];
        if (!std::all_of(corner, corner + 3, inMesh)) continue;
        const Vector2 point = weight[0] * pointAt(unifiedPoints, corner[0]) +
                              weight[1] * pointAt(unifiedPoints, corner[1]) +
                              weight[2] * pointAt(unifiedPoints, corner[2]);
        storePoint(memberPoints, i, toMember(point));
    }
    return true;
}

bool MemberBindings::fitSibling(const DenseBasis& unifiedBasis, std::int32_t unified, std::int32_t member,
                                const float* before, const float* after, std::int32_t memberCount, const float* matrix,
                                float regularisation, float* displacements, std::int32_t controlCount) {
    const auto found = bindings_.find({unified, member});
    if (found == bindings_.end() || !before || !after || !matrix || !displacements) return false;
    Binding& binding = found->second;
    if (binding.vertexCount() != memberCount || unifiedBasis.controlCount() != controlCount) return false;

    const Matrix2 toUnified = Matrix2::from(matrix);
    moved_.clear();
    targets_.clear();
    for (std::int32_t i = 0; i < memberCount; ++i) {
        const Vector2 displacement = pointAt(after, i) - pointAt(before, i);
        if (binding.triangleVertices[3 * std::size_t(i)] < 0 || (displacement.x == 0 && displacement.y == 0)) continue;
        const Vector2 target = toUnified * displacement;
        moved_.push_back(i);
        targets_.push_back(target.x);
        targets_.push_back(target.y);
    }
    if (moved_.empty()) return false;

    const SampleFitSystem& system = binding.fitSystem;
    if (binding.fitVertices != moved_ || system.generation != unifiedBasis.generation() ||
        system.regularisation != regularisation) {
        binding.fitVertices.clear();
        std::vector<std::int32_t> corners;
        std::vector<float> weights;
        for (const std::int32_t i : moved_) {
            const std::size_t first = 3 * std::size_t(i);
            corners.insert(corners.end(), &binding.triangleVertices[first], &binding.triangleVertices[first] + 3);
            weights.insert(weights.end(), &binding.weights[first], &binding.weights[first] + 3);
        }
        if (!unifiedBasis.buildSampleSystem(corners.data(), weights.data(), static_cast<std::int32_t>(moved_.size()),
                                            regularisation, binding.fitSystem)) {
            return false;
        }
        binding.fitVertices = moved_;
    }
    return unifiedBasis.solveSampleSystem(system, targets_.data(), displacements);
}

void MemberBindings::release(std::int32_t layer) {
    std::erase_if(bindings_, [&](const auto& entry) {
        return entry.first.first == layer || entry.first.second == layer;
    });
}

}  // namespace Vantor::Core
