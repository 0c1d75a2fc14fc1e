/*
 * Brings a trained kernel down to a given number of regions without training it again. The regions
 * are ranked by how much their points move over all faces, and those that drop out hand their
 * points to the remaining one that looks at the most similar points of a face. The choices are
 * made with the old numbers; then the points, the fit and the chosen face points are renumbered
 * together, since they refer to regions by index.
 */
#include "app/rig/training/merge_regions.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "app/rig/runtime_builder/kernel_record.h"
#include "app/rig/training/fit_values.h"

namespace quillo {

namespace {

/// How much each region moves in all faces; less than nothing for one without points.
std::vector<double> motionOfRegions(const TrainedKernel& kernel) {
    std::vector<double> motion(std::size_t(kernel.regionCount), -1);
    // A region that no point names keeps its -1, so it ranks below one whose points merely rest at
    // 0.
    for (const int region : kernel.nodeRegion) motion[std::size_t(region)] = 0;
    for (const TrainedKernel::Keyframe& keyframe : kernel.keyframes) {
        const auto deltas = packKernelSampleDeltas(keyframe.target, kernel.layout);
        if (!deltas) continue;
        // Two floats belong to each point, so floats 6 and 7 count for the region of point 3.
        for (std::size_t i = 0; i < deltas->size(); ++i)
            motion[std::size_t(kernel.nodeRegion[i / 2])] += double((*deltas)[i]) * (*deltas)[i];
    }
    return motion;
}

/// For each region, the points of a face that it looks at, ascending.
std::vector<std::vector<int>> pointsOfRegions(const TrainedKernel& kernel) {
    std::vector<int> all(std::size_t(kernel.schema.cloudPoints));
    std::iota(all.begin(), all.end(), 0);
    std::vector<std::vector<int>> points(std::size_t(kernel.regionCount), all);
    for (auto [region, chosen] : kernel.cloudPoints) {
        std::ranges::sort(chosen);
        points[std::size_t(region)] = std::move(chosen);
    }
    return points;
}

/// 1 for the same points, 0 for quite other ones.
double likeness(const std::vector<int>& a, const std::vector<int>& b) {
    // Two empty lists end here, which keeps 0 / 0 out of the division below.
    if (a == b) return 1;
    std::vector<int> shared;
    std::ranges::set_intersection(a, b, std::back_inserter(shared));
    // Shared points over all different ones: {1, 2, 3} and {2, 3, 4} share 2 of 4, which gives
    // 0.5.
    return double(shared.size()) / double(a.size() + b.size() - shared.size());
}

}  // namespace

std::vector<int> mergeRegions(TrainedKernel& kernel, int most) {
    if (kernel.regionCount <= most) return {};
    std::vector<int> left(std::size_t(kernel.regionCount));
    std::iota(left.begin(), left.end(), 0);
    const std::vector<double> motion = motionOfRegions(kernel);
    std::ranges::stable_sort(left, std::greater(), [&](int region) { return motion[std::size_t(region)]; });
    left.resize(std::size_t(most));
    while (left.size() > 1 && motion[std::size_t(left.back())] < 0) left.pop_back();

    const std::vector<std::vector<int>> points = pointsOfRegions(kernel);
    std::vector<int> joined(std::size_t(kernel.regionCount));
    for (std::size_t region = 0; region < joined.size(); ++region) {
        const auto likenessTo = [&](int other) { return likeness(points[region], points[std::size_t(other)]); };
        auto into = std::ranges::find(left, int(region));
        // A region that has no points and didn't stay gets the index left.size(), which no point
        // looks up.
        if (into == left.end() && motion[region] >= 0) into = std::ranges::max_element(left, {}, likenessTo);
        joined[region] = int(into - left.begin());
    }

    for (int& region : kernel.nodeRegion) region = joined[std::size_t(region)];
    kernel.regionCount = int(left.size());
    kernel.fit = ofRegions(kernel.fit, left);
    // Old and new numbers overlap, so the map is emptied before it is filled anew; writing in
    // place could overwrite an entry still to be read.
    const auto chosen = std::exchange(kernel.cloudPoints, {});
    for (std::size_t region = 0; region < left.size(); ++region)
        if (const auto found = chosen.find(left[region]); found != chosen.end())
            kernel.cloudPoints[int(region)] = found->second;
    return left;
}

}  // namespace quillo
