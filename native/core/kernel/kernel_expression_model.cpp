/*
 * Learns from keyframes how a face's point cloud and features move a mesh's nodes, with a separate
 * fit for each region of nodes. Keyframes come first, then setRegions lays them out in columns and
 * gives each region that has nodes its points and starting weights. After that, fitMetric trains
 * the weights, or importFit replaces them with exported ones. `fitted_` guards this order: adding
 * a keyframe clears it, so setRegions has to run again. `regionFloats_` keeps count of the memory
 * that the regions ask for.
 */
#include "native/core/kernel/kernel_expression_model.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <optional>
#include <span>

#include "native/core/kernel/point_motion.h"
#include "native/core/kernel/region_training.h"

namespace Vantor::Core {
namespace {

constexpr float kFitVersion = 1;
// Both the export as a whole and each region's block in it start with four numbers.
constexpr std::size_t kFitHead = 4;

// What all regions may hold together, 64 MB. Every region has numbers of its own for each point that it
// looks at, so a small file could ask for thousands of times its size.
constexpr std::size_t kMostRegionFloats = 16 << 20;
constexpr std::size_t kFloatsPerRegion = 64;  // its record and lists when they are empty

// Coordinate after coordinate, one value per keyframe.
template <class Keyframes, class List>
std::vector<float> columnsOf(const Keyframes& keyframes, List list) {
    // Needs at least one keyframe, and lists of equal length in all of them, which addKeyframe
    // sees to.
    const std::size_t rows = keyframes.size(), columns = (keyframes[0].*list).size();
    std::vector<float> result(rows * columns);
    for (std::size_t row = 0; row < rows; ++row)
        for (std::size_t column = 0; column < columns; ++column)
            result[column * rows + row] = (keyframes[row].*list)[column];
    return result;
}

// The mean of (a - b)^2 over all pairs, for every column.
std::vector<float> spreadOf(std::span<const float> columns, std::size_t rows) {
    // `rows` must not be 0. With a single row there are no pairs and the spread stays 0.
    std::vector<float> spread(columns.size() / rows);
    if (rows < 2) return spread;
    for (std::size_t i = 0; i < spread.size(); ++i) {
        const auto column = columns.subspan(i * rows, rows);
        const double mean = std::accumulate(column.begin(), column.end(), 0.0) / double(rows);
        double squares = 0;
        for (const float value : column) squares += (value - mean) * (value - mean);
        // Gives the mean over pairs without visiting them. For the values 0 and 2 the mean is 1
        // and the squares add up to 2, so the result is 2 * 2 / 1 = 4, which is (0 - 2)^2.
        spread[i] = static_cast<float>(2 * squares / double(rows - 1));
    }
    return spread;
}

// The logarithm of half the mean squared distance: 8 gives log 4, about 1.39. The lower limit
// keeps it finite when all keyframes are alike.
float logScaleFor(double meanSquaredDistance) {
    return std::log(std::max(1e-6f, static_cast<float>(meanSquaredDistance * 0.5)));
}

// How far the region's nodes move in each keyframe.
std::vector<float> motionOf(const KernelRegionFit& region, std::size_t keyframeCount) {
    std::vector<float> motion(keyframeCount);
    // Walks straight through the list, so it relies on the order in which collectDeltas writes:
    // keyframe after keyframe, and in each the region's nodes. The region must have nodes, or the
    // mean would divide by 0.
    const float* delta = region.deltas.data();
    for (float& distance : motion) {
        for (std::size_t node = 0; node < region.nodes.size(); ++node, delta += 2)
            distance += std::sqrt(delta[0] * delta[0] + delta[1] * delta[1]);
        distance /= static_cast<float>(region.nodes.size());
    }
    return motion;
}

// A region without nodes has empty lists and still takes up its four head numbers.
std::size_t fitLength(const KernelRegionFit& region) {
    return kFitHead + region.localLogWeights.size() + region.featureLogWeights.size() + region.keyframeBias.size();
}

bool isCount(float value, std::size_t count) { return std::trunc(value) == static_cast<float>(count); }

}  // namespace

std::int32_t KernelExpressionModel::addKeyframe(const float* cloud, std::int32_t cloudFloatCount,
                                                const float* features, std::int32_t featureCount,
                                                const float* deltas, std::int32_t deltaFloatCount) {
    if (!cloud || !features || !deltas) return -1;
    if (cloudFloatCount < 0 || featureCount < 0 || deltaFloatCount < 0) return -1;
    // The first keyframe sets the sizes, and later ones must match them.
    const bool first = keyframes_.empty();
    if (!first && (cloudFloatCount != cloudFloatCount_ || featureCount != featureCount_ ||
                   deltaFloatCount != this->deltaFloatCount()))
        return -1;

    // Deltas are (x, y) pairs; of 5 floats, the first 4 are kept as 2 nodes.
    const std::int32_t nodeCount = deltaFloatCount / 2;
    keyframes_.push_back(
        {{cloud, cloud + cloudFloatCount}, {features, features + featureCount}, {deltas, deltas + 2 * nodeCount}});
    cloudFloatCount_ = cloudFloatCount;
    featureCount_ = featureCount;
    nodeCount_ = nodeCount;
    // The regions hold a bias and deltas for each keyframe, and those lists don't cover the new
    // one.
    fitted_ = false;
    return keyframeCount() - 1;
}

void KernelExpressionModel::clearKeyframes() {
    smoothing_.reset();
    warps_.clear();
    lastRegionWeights_.clear();
    keyframes_.clear();
    regions_.clear();
    // With the sizes back at 0 and no keyframes left, the next keyframe may have other sizes.
    cloudFloatCount_ = featureCount_ = nodeCount_ = 0;
    fitted_ = false;
}

bool KernelExpressionModel::setRegions(const std::int32_t* nodeRegion, std::int32_t nodeCount,
                                       std::int32_t regionCount, std::int32_t localPointCount) {
    // Cleared before the checks, so after a refusal the model counts as not fitted, even if it was
    // before.
    fitted_ = false;
    smoothing_.reset();
    if (nodeCount != nodeCount_ || regionCount <= 0 || localPointCount < 0 || keyframes_.empty()) return false;
    if (nodeCount > 0 && !nodeRegion) return false;
    // Checked before the regions are allocated: at 64 floats each, more than 262,144 regions are
    // refused at once.
    regionFloats_ = std::size_t(regionCount) * kFloatsPerRegion;
    if (regionFloats_ > kMostRegionFloats) return false;

    regions_.assign(regionCount, {});
    for (std::int32_t node = 0; node < nodeCount; ++node) {
        if (!hasRegion(nodeRegion[node])) return false;
        regions_[nodeRegion[node]].nodes.push_back(node);
    }

    // Two keyframes always correlate, so they say nothing about which points matter.
    const std::size_t keyframeCount = keyframes_.size();
    const bool choose = keyframeCount > 2 && localPointCount < cloudPointCount();
    const std::size_t used = std::count_if(regions_.begin(), regions_.end(),
                                           [](const KernelRegionFit& region) { return !region.nodes.empty(); });
    // Only regions with nodes get a fit, so only they are charged for one. This too is settled
    // before the large lists are built.
    regionFloats_ += used * fitFloats(choose ? localPointCount : cloudPointCount());
    if (regionFloats_ > kMostRegionFloats) return false;

    // Must precede the loop below: startFit reads the spreads, and PointMotion the cloud's
    // columns.
    arrangeKeyframes();
    std::vector<std::int32_t> points(cloudPointCount());
    std::iota(points.begin(), points.end(), 0);
    // Built once for all regions, and only if points are to be chosen.
    std::optional<PointMotion> motion;
    if (choose) motion.emplace(cloudColumns_, keyframeCount);
    for (KernelRegionFit& region : regions_) {
        if (region.nodes.empty()) continue;
        // Comes before startFit's arguments are worked out, because motionOf reads these deltas.
        collectDeltas(region);
        startFit(region, motion ? motion->mostAlike(motionOf(region, keyframeCount), localPointCount) : points);
    }
    fitted_ = true;
    return true;
}

// Gives a region other points and starts its fit afresh, so what training or an import had set for
// this region is lost.
bool KernelExpressionModel::setRegionLocalPoints(std::int32_t region, const std::int32_t* points,
                                                 std::int32_t count) {
    if (!fitted_ || !hasRegion(region) || !points || count < 1) return false;
    const auto exists = [&](std::int32_t point) { return point >= 0 && point < cloudPointCount(); };
    if (!std::all_of(points, points + count, exists)) return false;

    KernelRegionFit& fit = regions_[region];
    // startFit makes one bias for each keyframe, so an empty list means that the region had no fit
    // and hasn't been charged for one.
    const std::size_t before = fit.keyframeBias.empty() ? 0 : fitFloats(fit.localPoints.size());
    // Takes off the old share and adds the new one: going from 40 points to 50 costs 40 floats
    // more. The total is stored only once the new fit is in place.
    const std::size_t floats = regionFloats_ - before + fitFloats(count);
    if (floats > kMostRegionFloats) return false;
    startFit(fit, {points, points + count});
    regionFloats_ = floats;
    return true;
}

float KernelExpressionModel::fitMetric(std::int32_t iterations, const std::function<bool(float)>& proceed) {
    if (!fitted_) return -1;
    // All regions share the features, so their differences between keyframes are computed once.
    const PairDifferences features = pairDifferences(
        Eigen::Map<const Eigen::MatrixXf>(featureColumns_.data(), keyframeCount(), featureCount_));
    float sum = 0;
    int trained = 0;
    for (std::size_t r = 0; r < regions_.size(); ++r) {
        if (regions_[r].nodes.empty()) continue;
        const auto goesOn = [&](float share) {
            // Progress counts regions, those without nodes included: halfway through region 3 of
            // 12 it is 3.5 / 12, about 0.29.
            return !proceed || proceed((static_cast<float>(r) + share) / static_cast<float>(regions_.size()));
        };
        const auto error = trainRegion(regions_[r], cloudColumns_, features, fitSelfWeight_, iterations, goesOn);
        // No result ends the whole training. Regions that were done before keep what they learned.
        if (!error) return -1;
        // A negative error isn't a measurement, so the region is left out of the mean.
        if (*error < 0) continue;
        sum += *error;
        ++trained;
    }
    return trained > 0 ? sum / static_cast<float>(trained) : -1;
}

std::int32_t KernelExpressionModel::exportFit(float* values, std::int32_t capacity) const {
    if (!isReady()) return -1;
    std::size_t length = kFitHead;
    for (const KernelRegionFit& region : regions_) length += fitLength(region);
    // Too little room, or no buffer at all, writes nothing and returns the length needed. A caller
    // can ask first, then allocate and call again.
    if (!values || capacity < 0 || std::size_t(capacity) < length) return static_cast<std::int32_t>(length);

    // Counts are written as floats too, which hold whole numbers exactly up to 16,777,216.
    const auto put = [&](auto value) { *values++ = static_cast<float>(value); };
    const auto putAll = [&](const std::vector<float>& list) { values = std::copy(list.begin(), list.end(), values); };
    put(kFitVersion);
    put(regions_.size());
    put(featureCount_);
    put(keyframes_.size());
    for (const KernelRegionFit& region : regions_) {
        // importFit reads this head by position: the two counts at 0 and 1, the two scales at 2
        // and 3.
        put(region.localLogWeights.size());
        put(region.keyframeBias.size());
        put(region.localLogScale);
        put(region.featureLogScale);
        putAll(region.localLogWeights);
        putAll(region.featureLogWeights);
        putAll(region.keyframeBias);
    }
    return static_cast<std::int32_t>(length);
}

// Goes through the values twice, first to check all blocks and then to copy, so a refused import
// leaves the model unchanged. The chosen points aren't part of the export; only their number is
// compared, so the same points must be set beforehand.
bool KernelExpressionModel::importFit(const float* values, std::int32_t count) {
    if (!values || count < std::int32_t(kFitHead) || !isReady()) return false;
    if (values[0] != kFitVersion || !isCount(values[1], regions_.size()) || !isCount(values[2], featureCount_) ||
        !isCount(values[3], keyframes_.size()))
        return false;

    std::size_t left = count - kFitHead;
    const float* block = values + kFitHead;
    for (const KernelRegionFit& region : regions_) {
        // The length comes from the region itself and not from the values, so no number in the
        // input decides how far the reading goes.
        const std::size_t length = fitLength(region);
        // The length is tested first, as block[0] and block[1] may lie past the end otherwise.
        if (left < length || !isCount(block[0], region.localLogWeights.size()) ||
            !isCount(block[1], region.keyframeBias.size()))
            return false;
        block += length;
        left -= length;
    }

    const float* next = values + kFitHead;
    const auto takeAll = [&](std::vector<float>& list) {
        // The lists keep their size, which the first pass has compared with the input.
        std::copy_n(next, list.size(), list.begin());
        next += list.size();
    };
    for (KernelRegionFit& region : regions_) {
        region.localLogScale = next[2];
        region.featureLogScale = next[3];
        next += kFitHead;
        takeAll(region.localLogWeights);
        takeAll(region.featureLogWeights);
        takeAll(region.keyframeBias);
    }
    return true;
}

bool KernelExpressionModel::setKeyframeWarp(std::int32_t keyframe, const float* points, std::int32_t pointCount) {
    if (!hasKeyframe(keyframe)) return false;
    return warps_.setKeyframeWarp(keyframe, keyframes_.size(), {points, pointCount});
}

bool KernelExpressionModel::setPairWarp(std::int32_t keyframe, std::int32_t source, const float* points,
                                        std::int32_t pointCount) {
    if (!hasKeyframe(keyframe) || !hasKeyframe(source) || keyframe == source) return false;
    return warps_.setPairWarp(keyframe, source, keyframes_.size(), {points, pointCount});
}

std::int32_t KernelExpressionModel::regionLocalPoints(std::int32_t region, std::int32_t* points,
                                                      std::int32_t capacity) const {
    if (!fitted_ || !hasRegion(region)) return -1;
    const std::vector<std::int32_t>& chosen = regions_[region].localPoints;
    const auto count = static_cast<std::int32_t>(chosen.size());
    // Unlike exportFit, a short buffer yields -1 and not the length needed.
    if (capacity < count || (count > 0 && !points)) return -1;
    std::copy(chosen.begin(), chosen.end(), points);
    return count;
}

std::int32_t KernelExpressionModel::regionGlobalWeights(std::int32_t region, float* weights,
                                                        std::int32_t capacity) const {
    if (!fitted_ || !hasRegion(region) || capacity < featureCount_ || (featureCount_ > 0 && !weights)) return -1;
    const std::vector<float>& logWeights = regions_[region].featureLogWeights;
    if (logWeights.size() != std::size_t(featureCount_)) return -1;  // the region has no fit
    // Stored as logarithms: a fresh fit's 0 comes out as weight 1.
    std::transform(logWeights.begin(), logWeights.end(), weights, [](float value) { return std::exp(value); });
    return featureCount_;
}

void KernelExpressionModel::arrangeKeyframes() {
    cloudColumns_ = columnsOf(keyframes_, &Keyframe::cloud);
    featureColumns_ = columnsOf(keyframes_, &Keyframe::features);
    cloudSpread_ = spreadOf(cloudColumns_, keyframes_.size());
    featureSpread_ = spreadOf(featureColumns_, keyframes_.size());
}

void KernelExpressionModel::collectDeltas(KernelRegionFit& region) const {
    // Appends, so the region's list must be empty. setRegions sees to that by assigning new
    // regions first.
    region.deltas.reserve(2 * region.nodes.size() * keyframes_.size());
    for (const Keyframe& keyframe : keyframes_)
        for (const std::int32_t node : region.nodes)
            region.deltas.insert(region.deltas.end(), {keyframe.deltas[2 * node], keyframe.deltas[2 * node + 1]});
}

void KernelExpressionModel::startFit(KernelRegionFit& region, std::vector<std::int32_t> localPoints) const {
    // A single keyframe has no distances to measure, so both stay at 1.
    double localDistance = 1, featureDistance = 1;
    if (keyframes_.size() > 1) {
        localDistance = 0;
        for (const std::int32_t point : localPoints)
            for (int axis = 0; axis < 3; ++axis) localDistance += cloudSpread_[3 * point + axis];
        featureDistance = std::accumulate(featureSpread_.begin(), featureSpread_.end(), 0.0);
    }
    region.localLogScale = logScaleFor(localDistance);
    region.featureLogScale = logScaleFor(featureDistance);
    // Logarithms again: at 0 all coordinates count equally, and only the scales tell clouds and
    // features apart.
    region.localLogWeights.assign(3 * localPoints.size(), 0);
    region.featureLogWeights.assign(featureCount_, 0);
    region.keyframeBias.assign(keyframes_.size(), 0);
    // Moved last, because the lines above still need the list.
    region.localPoints = std::move(localPoints);
}

// A region's own numbers: points with three weights each, features, and for each keyframe a bias, a last
// weight and the states of two filters.
std::size_t KernelExpressionModel::fitFloats(std::size_t localPointCount) const {
    // 40 points, 52 features and 60 keyframes make 160 + 52 + 360 = 572 floats. setRegions and
    // setRegionLocalPoints both count with this, so a new list in the region's fit has to be added
    // here.
    return 4 * localPointCount + featureCount_ + 6 * keyframes_.size();
}

}  // namespace Vantor::Core
