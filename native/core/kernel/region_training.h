// Learns which differences between tracked faces matter to a region, by predicting each keyframe from
// the others and descending the error (Adam).
#pragma once

#include <Eigen/Core>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>

#include "native/core/kernel/kernel_region_fit.h"

namespace Vantor::Core {

// The squared differences of every two keyframes, coordinate by pair; pairs in the order (1,0), (2,0),
// (2,1), (3,0), ...
using PairDifferences = Eigen::MatrixXf;
// `columns`: coordinate after coordinate, one value per keyframe.
PairDifferences pairDifferences(const Eigen::Ref<const Eigen::MatrixXf>& columns);

class RegionTraining {
public:
    // `deltas`: component by keyframe. `features` must outlive this.
    RegionTraining(PairDifferences local, const PairDifferences& features, Eigen::MatrixXf deltas, float selfWeight);

    // Parameters in this order: log weights of the local coordinates, their log scale, log weights of the
    // features, their log scale, biases of the keyframes.
    Eigen::Index parameterCount() const { return local_.rows() + features_.rows() + deltas_.cols() + 2; }

    // Sets the gradient of what is descended: the mean squared error of predicting each keyframe from the
    // others, the self weight times that of predicting it from all, and a small decay. Returns the root
    // of the first.
    float descentAt(const Eigen::VectorXf& parameters, Eigen::VectorXf& gradient);

private:
    void addPass(bool includeSelf, float weight);

    PairDifferences local_;
    const PairDifferences& features_;
    Eigen::MatrixXf deltas_;
    float selfWeight_;

    // Keyframe by held-out keyframe.
    Eigen::MatrixXf logits_, blend_, pull_, logitGradient_;
    Eigen::MatrixXf residuals_;  // component by held-out keyframe
    Eigen::VectorXf pairs_;
};

// Returns the error after `iterations` steps; 0 with fewer than three keyframes, which teach nothing,
// and -1 without iterations. Both leave the fit alone. `goesOn` is told the share of the steps that are done; where it
// says no, nothing is returned, and the fit is left alone too.
std::optional<float> trainRegion(KernelRegionFit& region, std::span<const float> cloudColumns,
                                 const PairDifferences& features, float selfWeight, std::int32_t iterations,
                                 const std::function<bool(float share)>& goesOn);

}  // namespace Vantor::Core
