/*
 * Smooths weights and similarities over time, with one filter state per value and region.
 * `beginFrame` must come first: it sets the step that all filters of the frame share and makes
 * room for the regions, which the smoothing calls index unchecked. Each value then updates a
 * smoothed speed, and that speed decides how closely the value is followed.
 */
#include "native/core/kernel/weight_smoothing.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numbers>

namespace Vantor::Core {
namespace {

constexpr float kDerivativeCutoff = 1.0f;  // Hz
constexpr float kFirstStep = 1.0f / 30;

// How far a low-pass filter moves towards a new value within one step.
float passed(float cutoff, float step) {
    const float timeConstant = 1 / (2 * std::numbers::pi_v<float> * cutoff);
    // At 1 Hz and a step of 1/30 s the time constant is 0.159 s, so the result is 1 / (1 + 4.77),
    // about 0.17 of the way.
    return 1 / (1 + timeConstant / step);
}

}  // namespace

double monotonicSeconds() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void WeightSmoothing::configure(bool enabled, float minCutoff, float beta) {
    if (enabled && !enabled_) reset();
    enabled_ = enabled;
    // Written so that NaN fails the comparison and also ends at the lower bound. A cutoff of 0
    // would divide by zero in `passed`.
    minCutoff_ = minCutoff >= 0.01f ? minCutoff : 0.01f;
    beta_ = beta > 0 ? beta : 0;
}

void WeightSmoothing::reset() {
    regions_.clear();
    lastTime_.reset();
}

void WeightSmoothing::beginFrame(double seconds, std::size_t regionCount) {
    // The lower bound keeps the division by the step finite when two frames carry the same time or
    // time runs backwards. The upper one makes a long pause count as a quarter of a second.
    step_ = lastTime_ ? static_cast<float>(std::clamp(seconds - *lastTime_, 0.001, 0.25)) : kFirstStep;
    lastTime_ = seconds;
    // Another region count drops all states, since they could no longer be matched to their
    // regions.
    if (regions_.size() != regionCount) regions_.assign(regionCount, {});
}

void WeightSmoothing::smoothWeights(std::size_t region, std::span<float> weights) {
    follow(regions_[region].weights, weights);
    // With 0 as the first argument, `std::max` also turns NaN into 0.
    for (float& weight : weights) weight = std::max(0.0f, weight);
}

void WeightSmoothing::smoothSimilarities(std::size_t region, std::span<float> similarities) {
    follow(regions_[region].similarities, similarities);
    for (float& similarity : similarities) similarity = std::clamp(similarity, 0.0f, 1.0f);
}

void WeightSmoothing::follow(std::vector<WeightFilterState>& states, std::span<float> values) const {
    if (states.size() != values.size()) states.assign(values.size(), {});
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = follow(states[i], values[i]);
}

float WeightSmoothing::follow(WeightFilterState& state, float value) const {
    // A NaN input turns the state into NaN through the sums below, so the value after it restarts
    // the filter here, with no speed.
    if (!std::isfinite(state.value)) {
        state = {value, 0};
        return value;
    }
    const float a = passed(kDerivativeCutoff, step_);
    state.derivative = a * (value - state.value) / step_ + (1 - a) * state.derivative;
    // The faster the value moves, either way, the higher the cutoff and the smaller the lag. At
    // rest only `minCutoff_` is left.
    const float b = passed(minCutoff_ + beta_ * std::abs(state.derivative), step_);
    state.value = (1 - b) * state.value + b * value;
    return state.value;
}

}  // namespace Vantor::Core
