/*
 * Fits the log weights, scales and biases of one region so that a blend of the other keyframes
 * reproduces a held-out one. trainRegion lays the fit out as a single parameter vector, has
 * RegionTraining::descentAt compute the gradient for each step, and writes the vector back after
 * the last one. descentAt turns the squared differences of keyframe pairs into logits, lets
 * addPass blend and compare, and carries the outcome back to the parameters. pairDifferences and
 * descentAt must number the pairs alike, which forEachPair takes care of.
 */
#include "native/core/kernel/region_training.h"

#include <cmath>
#include <limits>
#include <utility>

namespace Vantor::Core {
namespace {

// The gradient gets kDecay * p, which is the slope of a penalty of 0.001 * p^2.
constexpr float kDecay = 0.002f;
constexpr float kStep = 0.05f;
constexpr float kMomentumKept = 0.9f;
constexpr float kSquaresKept = 0.999f;

// Calls visit(pair, a, b) for every two keyframes a > b.
template <class Visit>
void forEachPair(Eigen::Index keyframeCount, Visit visit) {
    // The pair (a, b) has the index a * (a - 1) / 2 + b: (2, 1) is 2 and (3, 1) is 4.
    Eigen::Index pair = 0;
    for (Eigen::Index a = 1; a < keyframeCount; ++a)
        for (Eigen::Index b = 0; b < a; ++b) visit(pair++, a, b);
}

// Where each part of the parameters begins.
struct Layout {
    // With 6 local coordinates and 3 features the parts begin at 0, 6, 7, 10 and 11. Members are
    // initialised in the order of this declaration, and featureScale and bias read earlier ones,
    // so the order must stay.
    Eigen::Index local, localScale, features, featureScale, bias;

    Layout(Eigen::Index localCount, Eigen::Index featureCount)
        : local(0),
          localScale(localCount),
          features(localCount + 1),
          featureScale(features + featureCount),
          bias(featureScale + 1) {}
};

}  // namespace

PairDifferences pairDifferences(const Eigen::Ref<const Eigen::MatrixXf>& columns) {
    const Eigen::MatrixXf keyframes = columns.transpose();
    const Eigen::Index count = keyframes.cols();
    PairDifferences differences(keyframes.rows(), count * (count - 1) / 2);
    forEachPair(count, [&](Eigen::Index pair, Eigen::Index a, Eigen::Index b) {
        differences.col(pair) = (keyframes.col(a) - keyframes.col(b)).array().square();
    });
    return differences;
}

RegionTraining::RegionTraining(PairDifferences local, const PairDifferences& features, Eigen::MatrixXf deltas,
                               float selfWeight)
    : local_(std::move(local)), features_(features), deltas_(std::move(deltas)), selfWeight_(selfWeight) {}

float RegionTraining::descentAt(const Eigen::VectorXf& parameters, Eigen::VectorXf& gradient) {
    const Eigen::Index keyframes = deltas_.cols();
    const Layout at(local_.rows(), features_.rows());
    const auto localLogWeights = parameters.segment(at.local, local_.rows()).array();
    const auto featureLogWeights = parameters.segment(at.features, features_.rows()).array();
    const auto bias = parameters.segment(at.bias, keyframes);
    const Eigen::VectorXf localWeights = (localLogWeights - parameters[at.localScale]).exp();
    const Eigen::VectorXf featureWeights = (featureLogWeights - parameters[at.featureScale]).exp();

    pairs_.noalias() = local_.transpose() * localWeights;
    pairs_.noalias() += features_.transpose() * featureWeights;
    // Row j of column i is how strongly keyframe j speaks for keyframe i: the bias of j minus
    // their distance. The distance is the same both ways, so it comes off twice; on the diagonal
    // it is 0.
    logits_ = bias.replicate(1, keyframes);
    forEachPair(keyframes, [&](Eigen::Index pair, Eigen::Index a, Eigen::Index b) {
        logits_(a, b) -= pairs_[pair];
        logits_(b, a) -= pairs_[pair];
    });

    logitGradient_.setZero(keyframes, keyframes);
    addPass(false, 1);
    // Must be read between the passes: the second one overwrites residuals_, and the error
    // returned is that of the held-out prediction alone.
    const float error = std::sqrt(residuals_.squaredNorm() / static_cast<float>(residuals_.size()));
    if (selfWeight_ > 0) addPass(true, selfWeight_);
    logitGradient_ /= static_cast<float>(keyframes);

    // pairs_ is reused: it held distances and now holds the slope of the error along both logits
    // that share a distance.
    forEachPair(keyframes, [&](Eigen::Index pair, Eigen::Index a, Eigen::Index b) {
        pairs_[pair] = logitGradient_(a, b) + logitGradient_(b, a);
    });
    // A logit falls with a coordinate's weight and rises with the scale, which divides all weights.
    gradient.resize(parameterCount());
    auto local = gradient.segment(at.local, local_.rows());
    auto features = gradient.segment(at.features, features_.rows());
    local.noalias() = local_ * pairs_;
    local.array() *= -localWeights.array();
    features.noalias() = features_ * pairs_;
    features.array() *= -featureWeights.array();
    // Summed before the decay is added below, since the scales themselves do not decay.
    gradient[at.localScale] = -local.sum();
    gradient[at.featureScale] = -features.sum();
    gradient.segment(at.bias, keyframes) = logitGradient_.rowwise().sum();

    local.array() += kDecay * localLogWeights;
    features.array() += kDecay * featureLogWeights;
    gradient.segment(at.bias, keyframes) += kDecay * bias;
    return error;
}

// Predicts every keyframe from its likes, with or without itself, and adds how the squared error changes
// with each logit.
void RegionTraining::addPass(bool includeSelf, float weight) {
    blend_ = logits_;
    if (!includeSelf) blend_.diagonal().setConstant(-std::numeric_limits<float>::infinity());
    // The largest entry becomes e^0 = 1, so the sum cannot vanish or overflow. Logits of -200 and
    // -201 would both be 0 as floats; shifted, they give 0.73 and 0.27.
    for (auto column : blend_.colwise()) column = (column.array() - column.maxCoeff()).exp();
    // Makes the held-out keyframe's own share exactly zero.
    if (!includeSelf) blend_.diagonal().setZero();
    for (auto column : blend_.colwise()) column /= column.sum();

    residuals_.noalias() = deltas_ * blend_;
    residuals_ -= deltas_;
    for (Eigen::Index i = 0; i < blend_.cols(); ++i) {
        // One NaN logit spoils its whole column through the sum. The column is cleared in both
        // matrices before the products below can carry it into the gradient.
        if (blend_.col(i).allFinite()) continue;
        blend_.col(i).setZero();  // a keyframe that cannot be compared teaches nothing
        residuals_.col(i).setZero();
    }

    // Softmax slope: a logit's share times how far its own pull on the residual exceeds the
    // blend's mean pull. Where all keyframes pull alike, shifting weight between them changes
    // nothing and the slope is 0.
    pull_.noalias() = deltas_.transpose() * residuals_;
    const Eigen::RowVectorXf mean = blend_.cwiseProduct(pull_).colwise().sum();
    const float scale = 2 * weight / static_cast<float>(deltas_.rows());
    logitGradient_ += scale * blend_.cwiseProduct(pull_.rowwise() - mean);
}

std::optional<float> trainRegion(KernelRegionFit& region, std::span<const float> cloudColumns,
                                 const PairDifferences& features, float selfWeight, std::int32_t iterations,
                                 const std::function<bool(float share)>& goesOn) {
    constexpr std::int32_t kStepsBetweenQuestions = 16;
    const auto keyframes = static_cast<Eigen::Index>(region.keyframeBias.size());
    // With two keyframes the only other one has the weight 1 whatever the parameters are, so there
    // is nothing to descend.
    if (keyframes < 3) return 0;
    if (iterations < 1) return -1;

    const auto localCount = static_cast<Eigen::Index>(region.localLogWeights.size());
    // Must equal the rows of `features`, and the local log weights must number three per local
    // point, or the parts of the parameter vector would not line up with those in descentAt.
    const auto featureCount = static_cast<Eigen::Index>(region.featureLogWeights.size());
    Eigen::MatrixXf columns(keyframes, localCount);
    for (Eigen::Index i = 0; i < localCount; ++i) {
        // Column 4 is the y of the second local point: 3 * localPoints[1] + 1.
        const std::size_t coordinate = 3 * std::size_t(region.localPoints[i / 3]) + i % 3;
        columns.col(i) = Eigen::Map<const Eigen::VectorXf>(&cloudColumns[coordinate * keyframes], keyframes);
    }
    const auto components = static_cast<Eigen::Index>(2 * region.nodes.size());
    RegionTraining training(pairDifferences(columns), features,
                            Eigen::Map<const Eigen::MatrixXf>(region.deltas.data(), components, keyframes),
                            selfWeight);

    const Layout at(localCount, featureCount);
    Eigen::VectorXf parameters(training.parameterCount());
    const auto list = [](std::vector<float>& values) {
        return Eigen::Map<Eigen::VectorXf>(values.data(), static_cast<Eigen::Index>(values.size()));
    };
    // The order has to match Layout, by which descentAt reads this vector.
    parameters << list(region.localLogWeights), region.localLogScale, list(region.featureLogWeights),
        region.featureLogScale, list(region.keyframeBias);

    float error = -1;
    Eigen::VectorXf gradient;
    Eigen::ArrayXf momentum = Eigen::ArrayXf::Zero(parameters.size());
    Eigen::ArrayXf squares = momentum;
    for (std::int32_t t = 1; t <= iterations; ++t) {
        // Asks at steps 1, 17, 33 and so on. The region is still untouched here, so ending leaves
        // the fit as it was.
        if (t % kStepsBetweenQuestions == 1 && !goesOn(static_cast<float>(t) / static_cast<float>(iterations)))
            return std::nullopt;
        // Measured before this step moves the parameters; with one iteration it is the error of
        // the starting fit.
        error = training.descentAt(parameters, gradient);
        momentum = kMomentumKept * momentum + (1 - kMomentumKept) * gradient.array();
        squares = kSquaresKept * squares + (1 - kSquaresKept) * gradient.array().square();
        // Both averages start at zero, and this makes up for it. At t = 1 the momentum is 0.1 g
        // and is divided by 0.1, the squares likewise, so the first step moves a parameter by
        // about kStep against the sign of its slope.
        const float momentumSeen = 1 - std::pow(kMomentumKept, static_cast<float>(t));
        const float squaresSeen = 1 - std::pow(kSquaresKept, static_cast<float>(t));
        parameters.array() -= kStep * (momentum / momentumSeen) / ((squares / squaresSeen).sqrt() + 1e-8f);
    }

    list(region.localLogWeights) = parameters.segment(at.local, localCount);
    region.localLogScale = parameters[at.localScale];
    list(region.featureLogWeights) = parameters.segment(at.features, featureCount);
    region.featureLogScale = parameters[at.featureScale];
    list(region.keyframeBias) = parameters.segment(at.bias, keyframes);
    return error;
}

}  // namespace Vantor::Core
