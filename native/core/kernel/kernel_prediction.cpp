// What the model does at every frame. Nothing here allocates once the sizes have been seen.
#include <Eigen/Core>
#include <algorithm>

#include "native/core/kernel/kernel_expression_model.h"

namespace Vantor::Core {
namespace {

using Array = Eigen::Map<Eigen::ArrayXf>;
using ConstArray = Eigen::Map<const Eigen::ArrayXf>;

// A view, not a copy: it is valid until the vector reallocates, and `count` must not exceed the
// vector's size.
Array arrayOf(std::vector<float>& values, std::size_t count) { return {values.data(), Eigen::Index(count)}; }

std::int32_t copyUpTo(std::int32_t capacity, const std::vector<float>& from, float* to) {
    // A negative capacity has to be caught here, because the cast below would make it a huge
    // unsigned number.
    if (!to || capacity <= 0) return 0;
    const std::size_t count = std::min(from.size(), std::size_t(capacity));
    std::copy_n(from.begin(), count, to);
    return static_cast<std::int32_t>(count);
}

// Makes the weights sum to 1 again; takes the raw ones when nothing is left of them.
void normalise(std::vector<float>& weights, const std::vector<float>& raw) {
    // Weights 0.2 and 0.2 become 0.5 and 0.5. A NaN sum fails the comparison too and so also ends
    // in the raw weights.
    const float sum = arrayOf(weights, weights.size()).sum();
    if (sum > 1e-6f)
        arrayOf(weights, weights.size()) /= sum;
    else
        weights = raw;
}

}  // namespace

// Takes the regions one by one through `compare`, `shapeWeights` and `blend`, which hand over
// their results in `answer_`. Each node names one region, so together the regions fill `deltas`
// and it needs no clearing first.
std::int32_t KernelExpressionModel::predict(const float* cloud, std::int32_t cloudFloatCount, const float* features,
                                            std::int32_t featureCount, float* deltas, std::int32_t capacity,
                                            double seconds) {
    if (!takesInput(cloud, cloudFloatCount, features, featureCount) || !takesDeltas(deltas, capacity)) return -1;
    // Once per frame and before the first region is smoothed, as all regions share this frame's
    // time.
    if (smoothing_.enabled()) smoothing_.beginFrame(seconds, regions_.size());
    // Starts at 0 because `shapeWeights` raises each entry to the highest similarity of any
    // region.
    lastSims_.assign(keyframes_.size(), 0);
    lastRegionWeights_.resize(regions_.size());
    for (std::size_t i = 0; i < regions_.size(); ++i) {
        // Such a region may have no fit to compare with. Its old weights are cleared so that
        // `lastRegionWeights` does not report an earlier frame.
        if (regions_[i].nodes.empty()) {
            lastRegionWeights_[i].clear();
            continue;
        }
        compare(regions_[i], cloud, features, answer_);
        shapeWeights(i);
        lastRegionWeights_[i] = answer_.weights;
        blend(regions_[i], answer_.weights.data(), deltas);
    }
    return deltaFloatCount();
}

std::int32_t KernelExpressionModel::predictFromWeights(const float* weights, std::int32_t regionCount,
                                                       std::int32_t keyframeCount, float* deltas,
                                                       std::int32_t capacity) {
    // The parameters hide the member functions of the same name, hence `this->`. Smoothing, warps
    // and the values of the last `predict` are left alone.
    if (!isReady() || !weights || regionCount != this->regionCount() || keyframeCount != this->keyframeCount() ||
        !takesDeltas(deltas, capacity))
        return -1;
    for (const KernelRegionFit& region : regions_) {
        if (!region.nodes.empty()) blend(region, weights, deltas);
        // Regions without nodes have a row too, so the pointer moves on for them as well: with 3
        // keyframes, region 2 reads from float 6.
        weights += keyframeCount;
    }
    return deltaFloatCount();
}

std::int32_t KernelExpressionModel::regionWeightsFor(std::int32_t region, const float* cloud,
                                                     std::int32_t cloudFloatCount, const float* features,
                                                     std::int32_t featureCount, float* weights,
                                                     std::int32_t capacity) const {
    if (!takesInput(cloud, cloudFloatCount, features, featureCount) || !hasRegion(region) ||
        regions_[region].nodes.empty() || !weights || capacity < keyframeCount())
        return -1;
    // A local answer keeps this query from disturbing `answer_`, at the price of allocating on
    // each call.
    RegionAnswer answer;
    compare(regions_[region], cloud, features, answer);
    return copyUpTo(capacity, answer.weights, weights);
}

std::int32_t KernelExpressionModel::lastRegionWeights(std::int32_t region, float* weights,
                                                      std::int32_t capacity) const {
    // Checked against the stored results and not the regions, since `predict` sizes this list and
    // it is empty before the first one.
    if (region < 0 || std::size_t(region) >= lastRegionWeights_.size()) return 0;
    return copyUpTo(capacity, lastRegionWeights_[region], weights);
}

std::int32_t KernelExpressionModel::lastSims(float* similarities, std::int32_t capacity) const {
    return copyUpTo(capacity, lastSims_, similarities);
}

bool KernelExpressionModel::takesInput(const float* cloud, std::int32_t cloudFloatCount, const float* features,
                                       std::int32_t featureCount) const {
    // Unlike `addKeyframe`, this accepts null for an array of count 0. `isReady` also guarantees a
    // keyframe, without which `compare` would have no maximum to take.
    return isReady() && cloudFloatCount == cloudFloatCount_ && featureCount == featureCount_ &&
           (cloud || cloudFloatCount == 0) && (features || featureCount == 0);
}

bool KernelExpressionModel::takesDeltas(const float* deltas, std::int32_t capacity) const {
    return capacity >= deltaFloatCount() && (deltas || deltaFloatCount() == 0);
}

void KernelExpressionModel::compare(const KernelRegionFit& region, const float* cloud, const float* features,
                                    RegionAnswer& answer) const {
    const std::size_t count = keyframes_.size();
    // Coordinate i of all keyframes lies together from i * count on, so one subtraction handles
    // every keyframe at once.
    const auto cloudColumn = [&](std::size_t i) { return ConstArray(&cloudColumns_[i * count], Eigen::Index(count)); };
    const auto featureColumn = [&](std::size_t i) {
        return ConstArray(&featureColumns_[i * count], Eigen::Index(count));
    };
    // Subtracting the log scale divides the weight by the scale: log weight 0 and log scale log(4)
    // give 0.25. Both uses share one buffer, so the second call overwrites the local weights and
    // must come after the loop over points.
    const auto weigh = [&](const std::vector<float>& logWeights, float logScale) {
        answer.coordinateWeights.resize(std::max(answer.coordinateWeights.size(), logWeights.size()));
        arrayOf(answer.coordinateWeights, logWeights.size()) =
            (ConstArray(logWeights.data(), Eigen::Index(logWeights.size())) - logScale).exp();
        return answer.coordinateWeights.data();
    };

    // The exponential of whole packets and of what remains differ in the last bit, and equal keyframes
    // must get equal weights: so there is no remainder.
    const std::size_t padded = (count + 15) / 16 * 16;
    answer.logits.assign(padded, 0);
    // Assigning to a map writes through it, so the next statement copies the biases into the
    // buffer and does not redirect the view.
    Array logits = arrayOf(answer.logits, count);
    logits = ConstArray(region.keyframeBias.data(), Eigen::Index(count));

    const float* weight = weigh(region.localLogWeights, region.localLogScale);
    for (const std::int32_t point : region.localPoints) {
        // Columns go by point number, weights by position in the list. For points 5 and 2, point 5
        // reads columns 15 to 17 with weights 0 to 2, and point 2 reads columns 6 to 8 with
        // weights 3 to 5.
        const std::size_t x = 3 * std::size_t(point);
        logits -= weight[0] * (cloudColumn(x) - cloud[x]).square() +
                  weight[1] * (cloudColumn(x + 1) - cloud[x + 1]).square() +
                  weight[2] * (cloudColumn(x + 2) - cloud[x + 2]).square();
        weight += 3;
    }
    weight = weigh(region.featureLogWeights, region.featureLogScale);
    for (std::size_t i = 0; i < region.featureLogWeights.size(); ++i)
        logits -= weight[i] * (featureColumn(i) - features[i]).square();

    // Makes the best exponent 0, so with finite scores the sum below is at least 1. Without this,
    // scores around -1000 would all underflow to 0 and the division would fail. The padding is
    // left out of the maximum and is not read later.
    const float best = logits.maxCoeff();
    arrayOf(answer.logits, padded) = (arrayOf(answer.logits, padded) - best).exp();
    answer.similarities.assign(answer.logits.begin(), answer.logits.begin() + Eigen::Index(count));
    answer.weights.resize(count);
    arrayOf(answer.weights, count) = logits / logits.sum();
}

// Smooths and warps what `compare` found for the region, and notes the similarities.
void KernelExpressionModel::shapeWeights(std::size_t region) {
    std::vector<float>& weights = answer_.weights;
    std::vector<float>& similarities = answer_.similarities;
    // Kept from before smoothing, as the fallback for both calls of `normalise`.
    rawWeights_ = weights;
    if (smoothing_.enabled()) {
        smoothing_.smoothWeights(region, weights);
        normalise(weights, rawWeights_);
        smoothing_.smoothSimilarities(region, similarities);
    }
    // Noted after smoothing but before the warps, so `lastSims` does not show their effect.
    for (std::size_t k = 0; k < lastSims_.size(); ++k) lastSims_[k] = std::max(lastSims_[k], similarities[k]);
    if (transitionEnabled_ && !warps_.empty()) {
        warps_.apply(weights, similarities);
        normalise(weights, rawWeights_);
    }
}

// Column k of the matrix holds this region's displacements in keyframe k, so the product is their
// weighted sum: dx of 0 and 4 with weights 0.25 and 0.75 give 3.
void KernelExpressionModel::blend(const KernelRegionFit& region, const float* weights, float* deltas) {
    const std::size_t floats = 2 * region.nodes.size();
    const auto count = static_cast<Eigen::Index>(keyframes_.size());
    // Only grows, so regions of different sizes can take turns without reallocating. The product
    // is written straight into it, which needs a buffer apart from both factors.
    regionDeltas_.resize(std::max(regionDeltas_.size(), floats));
    arrayOf(regionDeltas_, floats).matrix().noalias() =
        Eigen::Map<const Eigen::MatrixXf>(region.deltas.data(), Eigen::Index(floats), count) *
        Eigen::Map<const Eigen::VectorXf>(weights, count);
    const float* delta = regionDeltas_.data();
    // Scatters the packed result: for nodes 4 and 7, floats 0 and 1 go to 8 and 9, floats 2 and 3
    // to 14 and 15.
    for (const std::int32_t node : region.nodes) {
        deltas[2 * node] = *delta++;
        deltas[2 * node + 1] = *delta++;
    }
}

}  // namespace Vantor::Core
