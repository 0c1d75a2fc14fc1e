/*
 * Predicts each sample's opacities from the other samples and tells how far off they are, with the
 * gradient for training. The constructor sorts the cells into holders, the samples that give a
 * layer an opacity, and targets, the opacities to predict. measure then holds out one sample at a
 * time, weighs the others by distance and bias, and lets measureSample add up the error and fill
 * pull_, which measure carries back to the parameters.
 */
#include "native/core/appearance/leave_one_out.h"

#include <cmath>
#include <limits>

namespace Vantor::Core {

namespace {

constexpr double kLeastWeight = 1e-12;

}  // namespace

// The map only refers to the features, so their memory must outlive this object.
LeaveOneOut::LeaveOneOut(Eigen::Map<const Eigen::MatrixXd> features, std::span<const LayerCell> opacities)
    : features_(features), targets_(std::size_t(features.cols())) {
    for (std::size_t begin = 0, end = 0; begin < opacities.size(); begin = end) {
        const std::size_t firstHolder = holders_.size();
        for (; end < opacities.size() && opacities[end].layer == opacities[begin].layer; ++end) {
            const LayerCell& cell = opacities[end];
            // Finds repeats among neighbours only, hence the order by sample. The first value
            // becomes the holder, but each repeat is still a target.
            const bool repeated = end > begin && opacities[end - 1].sample == cell.sample;
            if (!repeated) holders_.push_back({cell.sample, cell.value});
        }
        if (holders_.size() - firstHolder < 2) {
            holders_.resize(firstHolder);  // nobody else to predict it
            continue;
        }
        // Targets keep positions, since holders_ may move as it grows.
        for (std::size_t i = begin; i < end; ++i)
            targets_[std::size_t(opacities[i].sample)].push_back({opacities[i].value, firstHolder, holders_.size()});
    }
}

LeaveOneOut::Error LeaveOneOut::measure(const Eigen::ArrayXd& parameters, Eigen::ArrayXd& gradient) {
    const Eigen::Index featureCount = features_.rows(), sampleCount = features_.cols();
    // Parameters are logarithms, so bandwidth and feature weights stay positive whatever step
    // training takes.
    const double bandwidth = std::exp(parameters[0]);
    const Eigen::VectorXd featureWeights = parameters.segment(1, featureCount).exp();
    const auto biases = parameters.tail(sampleCount);
    gradient.setZero(parameters.size());

    Error error;
    Eigen::MatrixXd squares(featureCount, sampleCount);
    Eigen::VectorXd distances(sampleCount), push(sampleCount), featurePush(featureCount);
    for (Eigen::Index held = 0; held < sampleCount; ++held) {
        if (targets_[std::size_t(held)].empty()) continue;
        squares = (features_.colwise() - features_.col(held)).cwiseAbs2();
        distances.noalias() = squares.transpose() * featureWeights;
        weights_ = biases - distances.array() / bandwidth;
        // Becomes exactly 0 after exp, which also removes the held sample from the gradient.
        weights_[held] = -std::numeric_limits<double>::infinity();
        weights_ = (weights_ - weights_.maxCoeff()).exp();
        const double sum = weights_.sum();
        if (!(sum > 0)) continue;
        weights_ /= sum;

        const Error sampleError = measureSample(held);
        error.sumOfSquares += sampleError.sumOfSquares;
        error.terms += sampleError.terms;

        // The weights sum to 1, so raising one lowers the others; taking off the mean pull
        // accounts for that.
        push = weights_ * (pull_ - (weights_ * pull_).sum());
        // Distances enter as -distance / bandwidth: a larger bandwidth raises that term, hence
        // plus here, and a larger feature weight lowers it, hence minus below.
        gradient[0] += push.dot(distances) / bandwidth;
        featurePush.noalias() = squares * push;
        gradient.segment(1, featureCount) -= featurePush.array() * featureWeights.array() / bandwidth;
        gradient.tail(sampleCount) += push.array();
    }
    return error;
}

// The held sample's own weight is 0, so that it takes no part in its prediction.
LeaveOneOut::Error LeaveOneOut::measureSample(Eigen::Index held) {
    Error error;
    pull_.setZero(weights_.size());
    for (const Target& target : targets_[std::size_t(held)]) {
        const std::span holders(holders_.data() + target.firstHolder, holders_.data() + target.endHolder);
        double blended = 0, weight = 0;
        for (const Holder& holder : holders) {
            blended += weights_[holder.sample] * holder.value;
            weight += weights_[holder.sample];
        }
        // Leaves out a target whose other holders weigh next to nothing, rather than divide by
        // that.
        if (!(weight > kLeastWeight)) continue;
        const double predicted = blended / weight;
        const double miss = predicted - target.value;
        error.sumOfSquares += miss * miss;
        ++error.terms;
        const double slope = 2 * miss / weight;
        // Values 1 and 0 with weights 0.25 and 0.75 predict 0.25. For a target of 0 the slope is
        // 0.5, and the pulls are 0.375 and -0.125.
        for (const Holder& holder : holders) pull_[holder.sample] += slope * (holder.value - predicted);
    }
    return error;
}

}  // namespace Vantor::Core
