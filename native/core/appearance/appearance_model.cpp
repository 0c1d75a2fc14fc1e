/*
 * Holds the samples of an appearance model and learns how far each of them reaches. setSamples
 * lays them out as flat arrays sorted by layer and resets what was learned. fit then descends on
 * the leave-one-out error of the opacities, or adoptTraining copies the result from a model with
 * equal samples. settleVisibility comes after either, because it narrows the bandwidth that they
 * set, this time looking at the visibilities.
 */
#include "native/core/appearance/appearance_model.h"

#include <algorithm>
#include <cmath>
#include <compare>
#include <tuple>
#include <utility>

#include "native/core/appearance/leave_one_out.h"

namespace Vantor::Core {

namespace {

// Training keeps the logarithms of the bandwidth and of the feature weights, and the biases, within these.
constexpr double kLeastLogBandwidth = -3, kGreatestLogBandwidth = 5;
// Weights thus stay between e^-3, about 0.05, and e^3, about 20.
constexpr double kGreatestLogFeatureWeight = 3;
constexpr double kGreatestBias = 8;

// Below it samples count as lying in one place, which tells nothing about how far they reach.
constexpr double kLeastSpacing = 1e-8;

// How much of the weight at a sample's place may lie on those that contradict it.
constexpr double kGreatestDissent = 0.25;

// Compares each sample with those before it, so every pair counts once. One feature at 0, 1 and 3
// gives (1 + 9 + 4) / 3, about 4.67. Needs two samples at least, or it divides by zero.
double meanSquaredSpacing(const Eigen::Map<const Eigen::MatrixXd>& features) {
    const Eigen::Index samples = features.cols();
    double sum = 0;
    for (Eigen::Index sample = 1; sample < samples; ++sample)
        sum += (features.leftCols(sample).colwise() - features.col(sample)).squaredNorm();
    return sum / (0.5 * double(samples) * double(samples - 1));
}

// Descends along a gradient, with a step length of its own for every parameter.
class Adam {
public:
    Adam(Eigen::Index parameterCount, double learningRate)
        : learningRate_(learningRate),
          mean_(Eigen::ArrayXd::Zero(parameterCount)),
          spread_(Eigen::ArrayXd::Zero(parameterCount)) {}

    void step(Eigen::ArrayXd& parameters, const Eigen::ArrayXd& gradient) {
        // Both averages start at zero and are too small at first; dividing by 1 minus what is left
        // of the zeros corrects that. In the first step this gives the gradient over its own
        // magnitude, so each parameter moves by about the learning rate, however steep the slope.
        // The shares must shrink before the division, which would be by zero otherwise.
        meanLeft_ *= kMeanDecay;
        spreadLeft_ *= kSpreadDecay;
        mean_ = kMeanDecay * mean_ + (1 - kMeanDecay) * gradient;
        spread_ = kSpreadDecay * spread_ + (1 - kSpreadDecay) * gradient.square();
        parameters -=
            learningRate_ * (mean_ / (1 - meanLeft_)) / ((spread_ / (1 - spreadLeft_)).sqrt() + kLeastDeviation);
    }

private:
    static constexpr double kMeanDecay = 0.9, kSpreadDecay = 0.999, kLeastDeviation = 1e-8;

    double learningRate_;
    double meanLeft_ = 1, spreadLeft_ = 1;  // how much of the zeros at the start is left in the averages
    Eigen::ArrayXd mean_, spread_;
};

}  // namespace

// A negative feature count is taken as 0. The number of samples is from then on the size of
// sampleTransitions_, so each sample adds one there, even without a transition.
void AppearanceModel::setSamples(std::int32_t featureCount, std::span<const AppearanceSample> samples) {
    featureCount_ = std::max(featureCount, 0);
    const auto width = std::size_t(featureCount_);
    features_.assign(width * samples.size(), 0.0);
    sampleTransitions_.clear();
    opacities_.clear();
    visibilities_.clear();
    blends_.clear();
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const AppearanceSample& sample = samples[i];
        std::copy_n(sample.features.begin(), std::min(width, sample.features.size()), features_.begin() + i * width);
        sampleTransitions_.push_back(sample.transitionId);
        const auto take = [&](const std::vector<AppearanceEntry>& entries, std::vector<LayerCell>& cells) {
            for (const AppearanceEntry& entry : entries)
                cells.push_back({entry.layer, static_cast<std::int32_t>(i), entry.value});
        };
        take(sample.opacityEntries, opacities_);
        take(sample.visibilityEntries, visibilities_);
        take(sample.blendEntries, blends_);
    }
    const auto byLayer = [](const LayerCell& a, const LayerCell& b) { return a.layer < b.layer; };
    // Cells were added sample by sample, and a stable sort keeps that order within a layer.
    std::stable_sort(opacities_.begin(), opacities_.end(), byLayer);
    std::stable_sort(visibilities_.begin(), visibilities_.end(), byLayer);
    // Brings equal blend modes of a layer together. strong_order ranks NaN too, where a plain
    // comparison would give the sort no valid order.
    std::stable_sort(blends_.begin(), blends_.end(), [](const LayerCell& a, const LayerCell& b) {
        return a.layer != b.layer ? a.layer < b.layer : std::strong_order(a.value, b.value) < 0;
    });

    // One entry for each transition that samples name, ascending and without repeats. Samples with
    // a negative id belong to none.
    masses_.clear();
    for (const std::int32_t transition : sampleTransitions_)
        if (transition >= 0) masses_.push_back({transition, 0});
    std::sort(masses_.begin(), masses_.end(),
              [](const TransitionMass& a, const TransitionMass& b) { return a.transition < b.transition; });
    const auto repeated = std::unique(masses_.begin(), masses_.end(), [](const auto& a, const auto& b) {
        return a.transition == b.transition;
    });
    masses_.erase(repeated, masses_.end());

    bandwidth_ = 1;
    featureWeights_.assign(width, 1.0);
    sampleBiases_.assign(samples.size(), 0.0);
}

AppearanceFit AppearanceModel::fit(std::int32_t iterations, float learningRate, float* error) {
    if (error) *error = 0;
    const Eigen::Index samples = sampleCount(), features = featureCount_;
    // Starts afresh, so the early returns below leave a model with neutral parameters instead of
    // an earlier training.
    bandwidth_ = 1;
    featureWeights_.assign(std::size_t(features), 1.0);
    sampleBiases_.assign(std::size_t(samples), 0.0);
    if (samples == 0 || features == 0) return AppearanceFit::nothingToTrain;
    if (samples == 1) return AppearanceFit::singleSample;

    const Eigen::Map<const Eigen::MatrixXd> positions(features_.data(), features, samples);
    const double spacing = meanSquaredSpacing(positions);
    // The logarithm of the bandwidth, then those of the feature weights, then the biases: with 2
    // features and 3 samples, indices 0, 1 to 2 and 3 to 5. Logarithms let the descent move freely
    // while bandwidth and weights stay positive.
    Eigen::ArrayXd parameters = Eigen::ArrayXd::Zero(1 + features + samples);
    // Starts with a bandwidth as large as the usual squared distance. Samples in one place, or a
    // spacing that isn't finite, start at e^0 = 1.
    parameters[0] = spacing > kLeastSpacing && std::isfinite(spacing) ? std::log(spacing) : 0;

    AppearanceFit result = AppearanceFit::nothingMeasurable;
    LeaveOneOut leaveOneOut(positions, opacities_);
    Adam adam(parameters.size(), learningRate);
    Eigen::ArrayXd gradient;
    for (std::int32_t iteration = 0; iteration < iterations; ++iteration) {
        const LeaveOneOut::Error measured = leaveOneOut.measure(parameters, gradient);
        if (measured.terms == 0) break;
        result = AppearanceFit::trained;
        // Measured before the step, so the error reported at the end belongs to the parameters
        // before the last step.
        if (error) *error = float(std::sqrt(measured.sumOfSquares / measured.terms));

        adam.step(parameters, gradient);
        parameters[0] = std::clamp(parameters[0], kLeastLogBandwidth, kGreatestLogBandwidth);
        // A view into parameters, not a copy: assigning to it limits the values there. The same
        // holds for biases.
        auto logWeights = parameters.segment(1, features);
        logWeights = logWeights.max(-kGreatestLogFeatureWeight).min(kGreatestLogFeatureWeight);
        auto biases = parameters.tail(samples);
        biases = biases.max(-kGreatestBias).min(kGreatestBias);
    }

    // Also reached when nothing was measured. Weights are then 1 and biases 0, but the bandwidth
    // is the starting value, which the limits in the loop haven't touched.
    bandwidth_ = std::exp(parameters[0]);
    Eigen::Map<Eigen::ArrayXd>(featureWeights_.data(), features) = parameters.segment(1, features).exp();
    Eigen::Map<Eigen::ArrayXd>(sampleBiases_.data(), samples) = parameters.tail(samples);
    return result;
}

void AppearanceModel::settleVisibility() {
    const Eigen::Index samples = sampleCount(), features = featureCount_;
    Eigen::Array<bool, Eigen::Dynamic, Eigen::Dynamic> contradict(samples, samples);
    contradict.setConstant(false);
    forEachLayer(visibilities_, [&](std::span<const LayerCell> cells) {
        // Marks both directions of a pair. If sample 0 shows a layer that 1 and 2 hide, 0
        // contradicts both, while 1 and 2 don't contradict each other.
        for (const LayerCell& a : cells)
            for (const LayerCell& b : cells)
                if ((a.value != 0) != (b.value != 0)) contradict(a.sample, b.sample) = true;
    });
    if (!contradict.any()) return;

    const Eigen::Map<const Eigen::MatrixXd> positions(features_.data(), features, samples);
    const Eigen::Map<const Eigen::VectorXd> featureWeights(featureWeights_.data(), features);
    const Eigen::Map<const Eigen::ArrayXd> biases(sampleBiases_.data(), samples);
    Eigen::ArrayXXd distances(samples, samples);
    for (Eigen::Index i = 0; i < samples; ++i)
        distances.col(i) = (positions.colwise() - positions.col(i)).cwiseAbs2().transpose() * featureWeights;
    // Such pairs would keep their weight at any bandwidth and could drive it down to the least for
    // nothing.
    contradict = contradict && distances > kLeastSpacing;  // nothing can be told apart in one place

    // Weights are relative to the sample's own, which is 1, so their sum can't be zero. One
    // opponent with equal bias at distance 1 has e^-1, about 0.37, at bandwidth 1: a share of
    // 0.27, too much. At bandwidth 0.8 it has about 0.29, a share of 0.22, and the sample
    // prevails.
    const auto isOutvoted = [&](Eigen::Index sample) {
        const Eigen::ArrayXd weights = (biases - biases[sample] - distances.col(sample) / bandwidth_).exp();
        return (weights * contradict.col(sample).cast<double>()).sum() > kGreatestDissent * weights.sum();
    };
    const double least = std::exp(kLeastLogBandwidth);
    // All samples share the bandwidth, so it only shrinks, and isOutvoted reads the new value in
    // each round. The lower limit ends the loop where biases outweigh any distance.
    for (Eigen::Index sample = 0; sample < samples; ++sample)
        while (bandwidth_ > least && isOutvoted(sample)) bandwidth_ = std::max(0.8 * bandwidth_, least);
}

bool AppearanceModel::adoptTraining(const AppearanceModel& other) {
    // Exact equality of what fit reads; visibilities, blend modes and transitions may differ. The
    // number of samples is compared as well because without features features_ is empty for any
    // number, and the biases need one value per sample.
    if (features_ != other.features_ || featureCount_ != other.featureCount_ || opacities_ != other.opacities_ ||
        sampleCount() != other.sampleCount())
        return false;
    bandwidth_ = other.bandwidth_;
    featureWeights_ = other.featureWeights_;
    sampleBiases_ = other.sampleBiases_;
    return true;
}

void AppearanceModel::setTransition(std::int32_t id, AppearanceTransition transition) {
    transitions_.insert_or_assign(id, std::move(transition));
}

// Returns a copy, so later changes to the transitions don't affect it. Asking for an unknown id
// adds nothing to the map.
AppearanceTransition AppearanceModel::transitionOrDefault(std::int32_t id) const {
    const auto found = transitions_.find(id);
    return found == transitions_.end() ? AppearanceTransition() : found->second;
}

}  // namespace Vantor::Core
