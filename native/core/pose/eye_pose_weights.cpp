/*
 * Computes eye keyframe weights in two passes. The first sorts keyframes into groups of nearly
 * equal head direction and sums the gaze closeness within each group. The second multiplies a
 * keyframe's part of its group's sum by the group's part of the summed head closeness, so both
 * factors are normalised.
 */
#include "native/core/pose/eye_pose_weights.h"

#include <cmath>
#include <cstddef>
#include <vector>

namespace Vantor::Core {

namespace {

// Keyframes of one head direction, that of the first of them.
struct HeadGroup {
    // Points into the caller's array, so it holds only until the call returns.
    const float* head;
    double gazeWeight = 0;  // of all members
};

double closeness(const float* direction, double x, double y) {
    const double dx = direction[0] - x, dy = direction[1] - y;
    // The 1e-9 caps it at 1e9 on a direct hit instead of dividing by zero.
    return 1 / (dx * dx + dy * dy + 1e-9);
}

std::size_t groupOf(std::vector<HeadGroup>& groups, const float* head) {
    // A direction is compared with the first member alone, so a group can't creep along a row of
    // close directions.
    constexpr double kSameHead = 0.05;
    for (std::size_t i = 0; i < groups.size(); ++i)
        if (std::hypot(double(head[0]) - groups[i].head[0], double(head[1]) - groups[i].head[1]) < kSameHead) return i;
    groups.push_back({head});
    return groups.size() - 1;
}

}  // namespace

std::int32_t computeEyePoseWeights(const float* heads, const float* gazes, std::int32_t count, float headX,
                                   float headY, float gazeX, float gazeY, float* weights) {
    if (count <= 0 || !heads || !gazes || !weights) return 0;

    // Kept by each thread, so that a frame allocates nothing.
    thread_local std::vector<HeadGroup> groups;
    thread_local std::vector<std::size_t> membership;
    groups.clear();
    membership.clear();
    for (std::ptrdiff_t i = 0; i < count; ++i) {
        const std::size_t group = groupOf(groups, heads + 2 * i);
        groups[group].gazeWeight += closeness(gazes + 2 * i, gazeX, gazeY);
        membership.push_back(group);
    }
    double headWeight = 0;
    for (const HeadGroup& group : groups) headWeight += closeness(group.head, headX, headY);
    // Needs the finished sums, hence a second pass.
    for (std::ptrdiff_t i = 0; i < count; ++i) {
        const HeadGroup& group = groups[membership[i]];
        weights[i] = float(closeness(gazes + 2 * i, gazeX, gazeY) / group.gazeWeight *
                           closeness(group.head, headX, headY) / headWeight);
    }
    return count;
}

}  // namespace Vantor::Core
